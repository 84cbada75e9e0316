#include "roadway/intersection/regions_away.h"

#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/erased_inputs.h"
#include "roadway/intersection/corridor_regions.h"

RegionsTakenBack::RegionsTakenBack(RvcDbCorridor& corridor, const RvcIxCorridorRegionData& regions)
    : corridor_(corridor) {
    if (corridor.isErased() && !corridor.isCorridorStatic()) // nobody has told it which lines came back
        takeBackBaselines(corridor, corridor.objectId());
    for (const RvcIxBaselineInfo& baseline : regions.baselines)
        if (const auto b = corridor.baselineIndexFromGuid(baseline.guid))
            for (const RvcIxRegionInfo& region : baseline.regions)
                for (const Guid& guid : region.inCorridor())
                    takeBackRegion(corridor, *b, guid);
}

RegionsTakenBack::~RegionsTakenBack() { releaseErasedInputs(corridor_); }
