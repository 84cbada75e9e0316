#include "roadway/intersection/adjoining_regions.h"

#include "platform/alignments/alignment.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/editing/junction_neighbours.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/intersection.h"

void moveAdjoiningRegions(RvcImpIntersection& intersection) {
    for (IntersectionRoad& each : intersection.roads) {
        const CxDbObjectId id = each.alignmentId;
        const auto road = open<RvcDbAlignment>(id, Access::read);
        const auto now = intersection.rangeOfCurbReturns(id);
        if (!road || !now) continue;
        each.taken.follow(*road);
        if (const auto before = each.taken.span)
            for (const CxDbObjectId built : dependentsOf(id, desc<RvcDbCorridor>()))
                if (const auto corridor = open<RvcDbCorridor>(built, Access::read);
                    corridor && !corridor->isCorridorStatic()) // which follows when it is thawed
                    followJunction(*corridor, id, intersection.entity()->objectId(), *now,
                                   [&](const CorridorRegion&) { return *before; });
        each.taken = {*now, StationPlaces(road->curve())};
    }
}

std::map<CxDbObjectId, StationSpan> stretchesOfJunctions(CxDbObjectId id) {
    std::map<CxDbObjectId, StationSpan> all;
    const auto road = open<RvcDbAlignment>(id, Access::read, {.acceptErased = true});
    for (const CxDbObjectId each : namingBoth(id, id)) {
        const auto junction = open<RvcDbIntersection>(each, Access::read, {.acceptErased = true});
        const IntersectionRoad* there = junction ? std::as_const(*junction).imp().roadAlong(id) : nullptr;
        if (!road || !there) continue;
        IntersectionRoad::TakenStretch taken = there->taken;
        taken.follow(*road);
        if (taken.span) all.emplace(each, *taken.span);
    }
    return all;
}
