// The lines of a slope pattern between two feature lines of a corridor.
#pragma once

#include "platform/styles/slope_pattern.h"
#include "roadway/corridor/model/feature_lines.h"

/// Walks the upper feature line and finds the place on the lower one that has the same station. Gaps of either line
/// have no pattern lines. The lower line must outlive it, and both count their stations along the same alignment.
class RvcCorridorSlopePatternIterator : public RvcSlopePatternIterator {
public:
    /// Makes the pattern between two stations.
    RvcCorridorSlopePatternIterator(const RvcCorridorFeatureLine& upper, const RvcCorridorFeatureLine& lower,
                                    const StationSpan& span);

    void start() override;
    void next(double spacing) override;
    bool isPastEnd() const override { return isDone_; }
    bool isDone() const override { return isDone_; }
    bool getCurrentLine(CxGePoint3d& upper, CxGePoint3d& lower) const override;
    bool getPatternGlyph(std::vector<CxGePoint3d>& points, const CxGePoint3d& at, double length,
                         double width) const override;

private:
    using Points = std::vector<RvcCorridorFeatureLine::Point>;

    double segmentLength() const { return upper_[segment_].location.planDistanceTo(upper_[segment_ + 1].location); }
    /// Finds the pattern line at the present place.
    void findLine();

    const Points upper_; // between the stations
    const Points& lower_;
    size_t segment_ = 0;      // of the upper line
    double intoSegment_ = 0;  // in plan
    size_t lowerSegment_ = 0; // in which the last line ended: the next one does so there or soon behind
    CxGePoint3d from_, to_;   // where the present line runs; two equal points: there is no line
    bool isDone_ = true;
};
