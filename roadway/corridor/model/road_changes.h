// Whether what was computed from corridors is still good.
#pragma once

#include "platform/framework/drawing_data.h"
#include "roadway/corridor/model/corridor.h"

#include <cstdint>
#include <map>
#include <memory>

/// Counts the changes of all corridors, and of the alignments and profiles that they run along. What was computed from
/// these alone stays good while the number does, unless the corridor was open for write then.
uint64_t changesOfRoads();

/// What was last computed from each corridor of a drawing.
template <class Found> struct FoundOnRoads {
    struct OfCorridor {
        uint64_t changes = 0;
        std::shared_ptr<const Found> found;
    };
    std::map<CxDbObjectId, OfCorridor> byId;
};

/// Computes something from a corridor, once for as long as no road changes: thousands of objects ask for the same.
template <class Found, class Find> std::shared_ptr<const Found> foundOnRoad(const RvcImpCorridor& corridor, Find find) {
    if (!corridor.database() || corridor.entity()->isOpenForWrite()) return std::make_shared<const Found>(find());
    auto& known = drawingData<FoundOnRoads<Found>>(*corridor.database()).byId[corridor.entity()->objectId()];
    const uint64_t changes = changesOfRoads();
    if (!known.found || known.changes != changes) known = {changes, std::make_shared<const Found>(find())};
    return known.found;
}
