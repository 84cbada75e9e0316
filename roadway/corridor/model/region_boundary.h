// How far a region reaches, seen in plan.
#pragma once

#include "platform/geometry/outlines.h"
#include "roadway/corridor/model/baseline.h"

/// The boundary of a region by station, for one baseline of the assembly; the empty name means the
/// main one. Points without a code, and on no link with one, do not widen it, unless the region has no others. Stations
/// without a place are left out; all are when the alignment does not open. Looks at every result, at the first request
/// after a change; good until the next one.
const RegionBoundary& regionBoundary(const CorridorBaseline& baseline, const CorridorRegion& region,
                                     std::string_view assemblyBaseline = {});

/// Makes outlines: along the right side of the sections and back along the left one.
class BoundaryStrip {
public:
    /// Adds the part of a boundary inside the span, ends included.
    void add(const RegionBoundary& boundary, const StationSpan& span);
    /// Gives the outline of what was added and begins anew. One section makes a line.
    std::vector<CxGePoint2d> take();
    /// Appends the outline, unless it has fewer than two sections, and begins anew. Where sections are bent or cross
    /// each other there are several, some of which overlap, so that together they cover all ground.
    void finish(std::vector<std::vector<CxGePoint2d>>& outlines);

private:
    std::vector<BoundaryPoints> sections_;
};
