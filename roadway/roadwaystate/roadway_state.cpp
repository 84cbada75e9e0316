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

std::optional<RvcSubassemblyRunStatus> RvcDbRoadwayState::getRunStatus(CxDbObjectId subassembly) const {
    const RvcSubassemblyData* record = imp().data.getSubassemblyData(subassembly);
    return record ? std::optional(record->getRunStatus()) : std::nullopt;
}

CxDbObjectIdArray RvcDbRoadwayState::getBaselineSubassemblyIds(std::string_view baseline) const {
    return imp().data.getBaselineSubassemblyIds(baseline);
}

std::optional<int32_t> RvcDbRoadwayState::getSubassemblyIntParam(std::string_view name) const {
    const auto* value = imp().data.findSubassemblyParam(imp().context.subassemblyId, name, ParamKind::integer);
    return value ? value->get<int32_t>() : std::nullopt;
}

void RvcDbRoadwayState::reset() {
    RvcDbRuntimeState::reset();
    imp().data.clear();
    imp().context = {};
}
