// Which baselines and regions of a corridor an intersection needs, with their assemblies and targets: worked out from
// its roads and curb returns, without touching the corridor.
#pragma once

#include "platform/subassemblycode/parameters.h"
#include "roadway/intersection/region_layout.h"

/// Lays out the regions of an intersection. One builder serves one layout.
class RvcIxCorridorRegionBuilder {
public:
    explicit RvcIxCorridorRegionBuilder(const RvcImpIntersection& intersection) : intersection_(intersection) {}

    RvcIxCorridorRegionData build();
    /// Whether the junction has no region on the main road, see RoadLayout.
    bool lacksThroughRoad() const { return lacksThroughRoad_; }

    /// Fills in what follows from what each region is for: profiles, assemblies, and the lines to aim at.
    static void complete(const RvcImpIntersection& intersection, RvcIxCorridorRegionData& data);

    struct Target {
        CxDbObjectId subassembly;
        ParamKind kind;
        std::string name;
        RvcVantrelParamValue value; // may be empty
        bool isOnTheLeft;
    };
    /// The targets that the subassemblies of a complete region get. Of all on one side the first one that asks for an
    /// offset gets the lines, the first one that asks for an elevation the profiles; the others aim at nothing.
    static std::vector<Target> targetsOf(const RvcImpIntersection& intersection, const RvcIxRegionInfo& region,
                                         bool isCurbReturn);

private:
    void addCurbReturn(const IntersectionQuadrant& quadrant);

    const RvcImpIntersection& intersection_;
    RvcIntersectionInfo info_;
    RvcIxCorridorRegionData data_;
    bool lacksThroughRoad_ = false;
};
