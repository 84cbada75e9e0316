#include "roadway/roadwaystate/roadway_state.h"

#include "platform/framework/drawing_data.h"

RvcDbRoadwayState* RvcDbRoadwayState::getRoadwayState(CxDbDatabase* drawing) {
    return drawing ? &drawingData<RvcDbRoadwayState>(*drawing) : nullptr;
}

void RvcDbRoadwayState::setSubassemblyId(CxDbObjectId subassembly) {
    imp().context.subassemblyId = subassembly;
    imp().data.provideSubassemblyData(subassembly);
}

void RvcDbRoadwayState::saveSubassemblyParams() {
    RvcCurrentRoadwayState& context = imp().context;
    RvcVantrelRoadwayParams params;
    imp().data.copyParams(context.subassemblyId, params, RvcRoadwayStateData::ParamSource::merged);
    context.paramSets[context.subassemblyId] = std::move(params);
}

void RvcDbRoadwayState::reset() {
    RvcDbRuntimeState::reset();
    imp().data.clear();
    imp().context = {};
}
