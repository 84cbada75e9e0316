// What happens to a road on which users have entered something: all of that has to stay where it belongs.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/host/db/undo.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"

#include <cmath>
#include <functional>

/// A road with a corridor along it. At its end there is room for a region of 5.
struct ChangedRoad {
    CxDbObjectId alignment, corridor, assembly;
    Guid baseline;            // along the alignment; it is not the first one of the corridor, which may go
    std::string split, spare; // the regions that may be split and deleted

    Opened<RvcDbCorridor> openCorridor() const { return open<RvcDbCorridor>(corridor, Access::write); }
    uint32_t baselineIndex() const { return *openCorridor()->baselineIndexFromGuid(baseline); }
    void edit(const std::function<void(AlignmentPath&)>& change) const {
        const auto line = open<RvcDbAlignment>(alignment, Access::write);
        AlignmentPath path = line->path();
        change(path);
        line->setPath(path);
    }
};

/// Makes a path longer at its start.
inline void extendStart(AlignmentPath& path, double by) {
    path.start = path.start - PlanVector{std::cos(path.direction), std::sin(path.direction)} * by;
    path.elements.front().length += by;
}

struct RoadChange {
    const char* what;
    void (*apply)(const ChangedRoad&);
    double shift = 0; // of the ground behind the first element, along that
};

inline const RoadChange roadChanges[] = {
    {"longer at its end",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { path.elements.back().length += 40; }); }},
    {"longer at its start",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { extendStart(path, 40); }); }},
    {"shorter at its end",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { path.elements.back().length -= 15; }); }},
    {"shorter at its start",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { extendStart(path, -15); }); }},
    {"longer in the middle",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { path.elements.front().length += 50; }); }, 50},
    {"another start station",
     [](const ChangedRoad& road) { road.edit([](AlignmentPath& path) { path.startStation += 1000; }); }},
    {"reversed", [](const ChangedRoad& road) { open<RvcDbAlignment>(road.alignment, Access::write)->reverse(); }},
    {"station equation",
     [](const ChangedRoad& road) {
         open<RvcDbAlignment>(road.alignment, Access::write)->setStationEquations({{250, 4000}});
     }},
    {"no station equation",
     [](const ChangedRoad& road) { open<RvcDbAlignment>(road.alignment, Access::write)->setStationEquations({}); }},
    {"region split",
     [](const ChangedRoad& road) {
         const uint32_t baseline = road.baselineIndex(),
                        region = *road.openCorridor()->findRegionByName(baseline, road.split);
         for (const auto& range : collectBaselineRegionStationRanges(road.corridor, baseline, false))
             if (range.index == region) splitRegionAtStation(range, (range.span.start + range.span.end) / 2);
     }},
    {"region inserted",
     [](const ChangedRoad& road) {
         const double end = open<RvcDbAlignment>(road.alignment, Access::read)->endStation();
         road.openCorridor()->insertRegionWithRange(road.baselineIndex(), road.assembly, {}, {end - 5, end}, 0);
     }},
    {"region deleted",
     [](const ChangedRoad& road) {
         const auto corridor = road.openCorridor();
         corridor->deleteRegion(road.baselineIndex(), *corridor->findRegionByName(road.baselineIndex(), road.spare));
     }},
    {"baseline deleted", [](const ChangedRoad& road) { road.openCorridor()->deleteBaseline(0); }},
    {"other distances and back",
     [](const ChangedRoad& road) {
         const auto corridor = road.openCorridor();
         const uint32_t baseline = road.baselineIndex();
         for (const double factor : {1.6, 1 / 1.6}) {
             for (uint32_t region = 0; region < *corridor->regionCount(baseline); ++region)
                 corridor->setRegionTangentFrequency(
                     baseline, region, factor * corridor->imp().regionAt(baseline, region)->stations.tangentFrequency);
             corridor->rebuildAll(false);
         }
     }},
};
