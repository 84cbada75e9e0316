// How wide the cross-sections of a baseline are.
#pragma once

#include "platform/alignments/corner_records.h"
#include "roadway/corridor/model/baseline.h"

#include <cmath>
#include <span>
#include <unordered_map>
#include <vector>

/// One side of a cross-section, by offsets from the alignment.
struct SectionSide {
    CxGePoint2d end;            // offset and elevation of the outermost place; the upper end where that is upright
    double lowest = 0;          // the elevation of the lower end of an upright outermost place
    double slope = 0;           // where the first subassembly begins that aims at a surface; 0: there is none
    double edge = 0;            // the elevation of the road where the slope begins
    CxDbObjectIdArray surfaces; // at which the outermost subassembly aims
    bool hasTargets = false;

    /// Whether its slope is more than a place: where the edge of the road lies on the ground it has no length.
    bool hasSlope() const { return slope != 0 && !RvcGeUtils::fuzzyEqual(slope, end.x, CxGeContext::gTol.equalPoint); }
    /// Whether the outermost part is a slope: neither a path beyond it, nor a wall, which is higher than it is thick.
    bool endsWithSlope() const { return hasSlope() && !surfaces.empty() && end.y - lowest <= std::abs(end.x - slope); }
};
struct SectionSides {
    SectionSide left, right;
};

/// Measures all that stands along the alignment of the baseline.
SectionSides measureSides(const RvcRoadwayStateData& result, const CorridorRegion& region);

/// A cross-section of a baseline.
struct MeasuredSection {
    uint32_t region = 0;
    double station = 0; // on the alignment; of a closed one also in the round before or behind
    const RvcRoadwayStateData* result = nullptr;
    bool isCopy = false; // it stands in another round
};

/// The cross-sections of a stretch of a baseline, as its results have them, and how wide they are.
class RvcImpGetMaxMinOffsetAtStation : public IRvcCorridorCallbacks {
public:
    using Regions = std::vector<const CorridorRegion*>;
    RvcImpGetMaxMinOffsetAtStation(Regions regions, const RvcDbAlignment& alignment);

    /// Whether offsets reach only as far as slopes begin, not over the whole width.
    bool withoutSlopes = false;

    std::span<const double> stations() const override { return stations_; }
    Offsets getMaxMinOffset(size_t section) const override;

    const std::vector<MeasuredSection>& sections() const { return sections_; }
    const SectionSides& sidesOf(const MeasuredSection& section) const;
    const SectionSides& nearest(double station) const;

    /// Takes the sections of a stretch, and as many around it as may have to do with its corners. Gives the stretch
    /// whose own corners are complete then.
    StationSpan takeAround(const StationSpan& span);

private:
    void take(const StationSpan& span);
    void takeFrom(uint32_t region, const StationSpan& span, double shift);

    Regions regions_;
    const RvcDbAlignment& alignment_;
    std::vector<StationSpan> spans_; // of the regions
    std::vector<MeasuredSection> sections_;
    std::vector<double> stations_; // of the sections
    mutable std::unordered_map<const RvcRoadwayStateData*, SectionSides> known_;
};
