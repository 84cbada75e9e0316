// How much of something a road has by its stored cross-sections, found without any of the ways in which people measure.
#pragma once

#include "platform/alignments/alignment_path.h"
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

    struct Amount {
        double value = 0;
        double unknown = 0; // so much more or less it may be, where the road changes on the way
        double atEnds = 0;  // and so much, because a stretch begins or ends between cross-sections, or at a step
        bool isFolded = false;

        void add(const Amount& other) {
            value += other.value;
            unknown += other.unknown;
            atEnds += other.atEnds;
            isFolded |= other.isFolded;
        }
    };
    /// The amount between two stations of the first baseline; with `inPlan` as seen from above.
    Amount between(const StationSpan& stretch, bool inPlan) const;
    /// The part of the area between two stations that links lay where they lie already: the legs of a hairpin may be
    /// wider than the ground between them. People are paid for such ground once, unless one leg passes over the other.
    double shareLaidTwice(const StationSpan& stretch) const;

    /// What stands across the road, in offsets and elevations: the elements of each region that has a cross-section
    /// there, as the road comes to them.
    struct Piece {
        uint32_t line; // of the assembly baseline
        CxGePoint2dArray corners;
    };
    using Across = std::vector<std::vector<Piece>>;
    /// Gives what a line square to the road meets. None: a cross-section follows a corner there, the road changes or
    /// bends on the way to the next one, or the line meets more of the road; or an askew line may do so that reaches
    /// this far along the road.
    std::optional<Across> across(double station, const StationSpan& offsets, double reach = 0) const;

    /// How much more or less than the links at a station a surface may have below it: it folds each strip that is
    /// twisted from one cross-section to the next into two triangles, and has one elevation where several of these end.
    double foldAt(double station) const;

    /// The corners of a shape, the ends of a link, or a point.
    using Element = CxGePoint3dArray;
    /// A cross-section.
    struct Row {
        double station = 0;
        CxGePoint3d centre;
        CxGeVector3d way;            // in which the road runs
        bool endsAtCorner = false;   // or in a tight bend, on one side or both
        bool isEdited = false;       // by hand
        bool hasGap = false;         // an edit has left one in a shape, or between links and the edges of the road
        bool isFolded = false;       // and has moved links over each other
        std::vector<uint32_t> lines; // the road and the paths that are there
        const Row* before = nullptr; // of a region before the border: lines come from there
        std::map<std::pair<uint32_t, CxDbObjectId>, std::vector<Element>> elements; // by line and subassembly
    };

private:
    const AlignmentCurve line_;
    const ElementKind kind_;
    std::vector<std::vector<Row>> regions_;
};
