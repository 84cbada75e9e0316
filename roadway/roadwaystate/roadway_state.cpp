#include "roadway/roadwaystate/roadway_state.h"

#include "platform/framework/drawing_data.h"

RvcDbRoadwayState* RvcDbRoadwayState::getRoadwayState(CxDbDatabase* drawing) {
    return drawing ? &drawingData<RvcDbRoadwayState>(*drawing) : nullptr;
}

void RvcDbRoadwayState::setSubassemblyId(CxDbObjectId subassembly) {
    imp().context.subassemblyId = subassembly;
    imp().data.provideSubassemblyData(subassembly);
}

void RvcDbRoadwayState::reset() {
    RvcDbRuntimeState::reset();
    imp().data.clear();
    imp().context = {};
}
