/*
 * Fills the record of one subassembly in the roadway state before its code runs. The record is
 * built in layers whose order matters: its own parameters, in a corridor the values referred to in
 * other subassemblies, then the parameter sets that overrule them, and last the targets. The
 * choice of targets reads the side from the record, so it has to follow the layers that can change
 * it.
 */
#include "roadway/subassembly/run/run_setup.h"

#include "platform/host/db/database.h"
#include "roadway/subassembly/run/target_choice.h"

namespace {

/// The side on which targets are chosen. A subassembly that says it lies on neither has those on the right.
SubassemblySide sideOf(const RvcSubassemblyData& record) {
    const auto side = record.findParam("Side", ParamKind::integer);
    const auto value = side ? side.value->get<int32_t>() : std::nullopt;
    if (!value) return SubassemblySide::undetermined;
    // Only 1 means left: 0 and 2 both give right. Undetermined is kept for a record without a
    // readable "Side".
    return *value == 1 ? SubassemblySide::left : SubassemblySide::right;
}

/// Gives parameters that refer to a parameter of another subassembly the value with which that one has run. They stay
/// where it has not run.
void takeReferences(RvcSubassemblyData& record, const RvcVantrelRoadwayParams& own,
                    const RvcCurrentRoadwayState& context) {
    for (const ParamKind kind : {ParamKind::boolean, ParamKind::integer, ParamKind::real, ParamKind::text})
        for (const auto& [name, value] : own.map(kind).values())
            if (const auto* source = value.reference() ? context.savedParam(*value.reference(), kind) : nullptr)
                record.setRunParam(name, kind, false)->takeValue(*source);
}

/// The targets of a list that are chosen at the current station.
TargetList chosenOf(const RvcVantrelParamValue& target, ParamKind kind, SubassemblySide side,
                    const RvcCurrentRoadwayState& context) {
    const TargetList* all = target.getIf<TargetList>();
    // A target that holds no list counts as an empty one, and `takeTargets` then stores an empty
    // list for it.
    if (!all) return {};
    const auto selection = static_cast<TargetSelection>(target.selection);
    // Only offset targets are chosen by distance and heed `bySide`; elevation targets are chosen
    // at the station.
    return kind == ParamKind::offsetTargets ? chooseTargetByDistance(*all, context, side, target.bySide, selection)
                                            : chooseTargetAtStation(*all, context, side, selection);
}

/// Takes over the object targets and then the lists, in the order in which code is promised them.
void takeTargets(RvcSubassemblyData& record, const RvcVantrelRoadwayParams& targets,
                 const RvcCurrentRoadwayState& context) {
    for (const ParamKind kind : {ParamKind::alignment, ParamKind::surface, ParamKind::profile})
        for (const auto& [name, target] : targets.map(kind).values())
            *record.setRunParam(name, kind, false) = target;
    for (const ParamKind kind : {ParamKind::offsetTargets, ParamKind::elevationTargets})
        for (const auto& [name, target] : targets.map(kind).values()) {
            RvcVantrelParamValue* taken = record.setRunParam(name, kind, false);
            *taken = target;
            taken->set(chosenOf(target, kind, sideOf(record), context));
        }
}

} // namespace

RvcDbRoadwayState* roadwayStateOf(const RvcDbSubassembly& subassembly) {
    CxDbDatabase* drawing = subassembly.database();
    return RvcDbRoadwayState::getRoadwayState(drawing ? drawing : CxDbDatabase::working());
}

RvcDbRoadwayState* setUpRunParameters(const RvcDbSubassembly& subassembly, RunMode mode,
                                      const std::string& baselineName, const RvcDbSubassembly::ParamSets& targets) {
    RvcDbRoadwayState* state = roadwayStateOf(subassembly);
    if (!state) return nullptr;

    const RvcImpSubassembly& own = subassembly.imp();
    const CxDbObjectId id = subassembly.objectId();
    RvcCurrentRoadwayState& context = state->imp().context;
    state->imp().runMode = mode;
    context.baselineName = baselineName;
    context.subassemblyName = own.subassemblyName;
    state->codeFile = own.code.assemblyPath.text();
    state->className = own.code.className;
    // Has to come before the record is fetched, as the next step takes it for granted that this id
    // has one.
    state->setSubassemblyId(id);

    RvcSubassemblyData& record = *state->imp().data.getSubassemblyData(id);
    // Removes what an earlier station left. `draw` also counts on this when it prepares again
    // after a failure.
    record.clear();
    record.setRunStatus({});
    record.setParams(own.layoutData.params(), Usage::both, Usage::both, false);
    // A layout run skips this: there a parameter with a reference keeps its own value.
    if (mode == RunMode::corridor) takeReferences(record, own.layoutData.params(), context);
    if (context.useParamSets) {
        const auto overruling = context.paramSets.find(id);
        // A set without input parameters overrules nothing and is passed over.
        if (overruling != context.paramSets.end() && !overruling->second.isEmpty(Usage::input))
            record.setParams(overruling->second, Usage::both, Usage::both, true);
    }
    // Stands last because `sideOf` must see a "Side" that a parameter set has overruled.
    if (const auto found = targets.find(id); found != targets.end()) takeTargets(record, found->second, context);
    return state;
}
