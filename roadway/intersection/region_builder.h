// Which baselines and regions of a corridor an intersection needs, with their assemblies and targets: worked out from
// its roads and curb returns, without touching the corridor.
#pragma once

#include "roadway/intersection/region_layout.h"

class RvcDbCorridor;

/// Lays out the regions of an intersection. One builder serves one layout.
class RvcIxCorridorRegionBuilder {
public:
    explicit RvcIxCorridorRegionBuilder(const RvcImpIntersection& intersection) : intersection_(intersection) {}

    RvcIxCorridorRegionData build();
    /// Whether the junction has no region on the main road, see RoadLayout.
    bool lacksThroughRoad() const { return lacksThroughRoad_; }

    /// Hands the targets of a region, which is in the corridor already, to the subassemblies of its assembly. Of all on
    /// one side the first one that asks for an offset gets the lines, the first one that asks for an elevation the
    /// profiles.
    static void setRegionTargets(const RvcImpIntersection& intersection, RvcDbCorridor& corridor, uint32_t baseline,
                                 uint32_t region, const RvcIxRegionInfo& info, bool isCurbReturn);

private:
    void addCurbReturn(const RvcImpIntersection::QUADRANT& quadrant);
    LineIds lineAlong(CxDbObjectId alignment) const;
    void noteBesideEdge(CxDbObjectId edge, const LineIds& curbReturn, double station);
    CxDbObjectId assemblyFor(RegionType type) const;

    const RvcImpIntersection& intersection_;
    RvcIntersectionInfo info_;
    RvcIxCorridorRegionData data_;
    bool lacksThroughRoad_ = false;
};
