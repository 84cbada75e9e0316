#include "roadway/subassembly/run/run_setup.h"

#include "platform/host/db/database.h"

namespace {

/// The object targets and then the lists, in the order in which code is promised them.
constexpr ParamKind targetKinds[] = {ParamKind::alignment, ParamKind::surface, ParamKind::profile,
                                     ParamKind::offsetTargets, ParamKind::elevationTargets};

void takeTargets(RvcSubassemblyData& record, const RvcVantrelRoadwayParams& targets) {
    for (const ParamKind kind : targetKinds)
        for (const auto& [name, target] : targets.map(kind).values())
            *record.setRunParam(name, kind, false) = target;
}

} // namespace

RvcDbRoadwayState* setUpRunParameters(const RvcDbSubassembly& subassembly, RunMode mode,
                                      const std::string& baselineName, const RvcDbSubassembly::ParamSets& targets) {
    CxDbDatabase* drawing = subassembly.database();
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(drawing ? drawing : CxDbDatabase::working());
    if (!state) return nullptr;

    const RvcImpSubassembly& own = subassembly.imp();
    const CxDbObjectId id = subassembly.objectId();
    RvcCurrentRoadwayState& context = state->imp().context;
    state->imp().runMode = mode;
    context.baselineName = baselineName;
    context.subassemblyName = own.subassemblyName;
    state->codeFile = own.code.assemblyPath.text();
    state->className = own.code.className;
    state->setSubassemblyId(id);

    RvcSubassemblyData& record = *state->imp().data.getSubassemblyData(id);
    record.clear();
    record.setRunStatus({});
    record.setParams(own.layoutData.params(), Usage::both, Usage::both, false);
    if (context.useParamSets) {
        const auto overruling = context.paramSets.find(id);
        if (overruling != context.paramSets.end() && !overruling->second.isEmpty(Usage::input))
            record.setParams(overruling->second, Usage::both, Usage::both, true);
    }
    if (const auto found = targets.find(id); found != targets.end()) takeTargets(record, found->second);
    return state;
}
