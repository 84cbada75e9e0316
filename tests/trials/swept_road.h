// How much of something a road has by its stored cross-sections, found without any of the ways in which people measure.
#pragma once

#include "roadway/corridor/model/corridor.h"

#include <map>
#include <optional>
#include <string_view>
#include <vector>

/// What the elements with a code sweep from each cross-section to the next one: shapes a volume, links an area, points
/// a length.
class SweptRoad {
public:
    SweptRoad(const RvcDbCorridor& corridor, ElementKind kind, std::string_view code);

    /// An amount, and how far others may be off it.
    struct Amount {
        double value = 0, slack = 0;
        bool isFolded = false;

        void add(const Amount& other) {
            value += other.value;
            slack += other.slack;
            isFolded |= other.isFolded;
        }
    };
    /// The amount between two stations of the first baseline; with `inPlan` as seen from above.
    Amount between(const StationSpan& stretch, bool inPlan) const;

    /// What stands across the road, in offsets and elevations: the elements of each region that has a cross-section
    /// there, as the road comes to them.
    using Across = std::vector<std::vector<CxGePoint2dArray>>;
    /// Gives what a line square to the road meets at a cross-section. None: that follows a corner, or the line meets
    /// more of the road.
    std::optional<Across> across(double station, const StationSpan& offsets) const;

private:
    /// The corners of a shape, the ends of a link, or a point.
    using Element = CxGePoint3dArray;
    struct Row {
        double station = 0;
        CxGePoint3d centre;
        CxGeVector3d way;            // in which the road runs
        const Row* before = nullptr; // where a line comes from at a border
        std::map<std::pair<uint32_t, CxDbObjectId>, std::vector<Element>> elements; // by line and subassembly
    };
    Amount between(const Row& from, const Row& to, const StationSpan& shares, bool inPlan) const;

    ElementKind kind_;
    std::vector<std::vector<Row>> regions_;
};
