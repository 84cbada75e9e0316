#include "roadway/transitions/driven_subassemblies.h"

#include "platform/geometry/fuzzy.h"
#include "roadway/assembly/parameter_tables.h"

#include <algorithm>

std::optional<std::map<std::string, TransitionParameter>> getTransitionParameters(CxDbObjectId subassembly) {
    RvcParameterTable table;
    if (!open<RvcDbSubassembly>(subassembly, Access::read) || !collectParamTableForId(table, Usage::input, subassembly))
        return {};
    std::map<std::string, TransitionParameter> parameters;
    for (const RvcParameterData& row : table) {
        const ParamType type = row.value.type();
        const bool isAnyInteger = type == ParamType::integer && row.value.description().choices.empty();
        if (type == ParamType::real || isAnyInteger)
            parameters[row.name] = {type, row.description == row.name ? "" : row.description};
    }
    return parameters;
}

std::optional<RvcCorridorTransitionValue> readTransitionParameterValue(CxDbObjectId id, const std::string& name) {
    const auto parameters = getTransitionParameters(id);
    const auto found = parameters ? parameters->find(name) : decltype(parameters->end())();
    if (!parameters || found == parameters->end()) return {};
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    if (found->second.type == ParamType::integer) return subassembly->getIntParam(name);
    return subassembly->getDoubleParam(name);
}

CxDbObjectIdArray findSubassembliesWithParameter(const CxDbObjectIdArray& subassemblies, const SubassemblyKey& key,
                                                 std::string_view parameter) {
    CxDbObjectIdArray found;
    std::ranges::copy_if(subassemblies, std::back_inserter(found), [&](CxDbObjectId id) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        return subassembly && key.matches(*subassembly) &&
               (parameter.empty() || subassembly->imp().findParam(parameter, ParamKind::real) ||
                subassembly->imp().findParam(parameter, ParamKind::integer));
    });
    return found;
}

CxDbObjectIdArray keepNearestCandidates(CxDbObjectId assembly, const CxDbObjectIdArray& subassemblies,
                                        const SubassemblyKey& key, std::string_view parameter) {
    CxDbObjectIdArray candidates = findSubassembliesWithParameter(subassemblies, key, parameter);
    if (candidates.size() < 2) return candidates;
    std::map<CxDbObjectId, double> distances;
    for (const CxDbObjectId id : candidates)
        if (const auto distance = candidateDistance(assembly, id)) distances[id] = *distance;
    const auto nearest = std::ranges::min_element(distances, {}, &std::pair<const CxDbObjectId, double>::second);
    std::erase_if(candidates, [&](CxDbObjectId id) {
        const auto found = distances.find(id);
        return found == distances.end() ||
               !RvcGeUtils::fuzzyEqual(found->second, nearest->second, CxGeContext::gTol.equalPoint);
    });
    return candidates;
}

SplitTransitions splitTransitions(const RvcCorridorTransitionGroup& group) {
    SplitTransitions split;
    for (const RvcCorridorTransition& transition : group.transitions)
        (transition.isComplete() ? split.complete : split.incomplete).push_back(&transition);
    return split;
}

void setTransitionParameterNames(RvcCorridorTransitionGroup& group, const std::string& parameter) {
    for (RvcCorridorTransition& transition : group.transitions)
        transition.param = parameter;
}

SubassemblyKey keyOf(const RvcCorridorTransitionGroup& group, RvcTransitionSide side) {
    return {group.saName, static_cast<SubassemblySide>(side),
            group.nameType == RvcCorridorTransitionGroup::NameType::code};
}

CxDbObjectId representativeSubassembly(const RvcCorridorTransitionGroup& group) {
    CxDbObjectId first;
    for (const auto& [region, id] : group.saByRegion) {
        if (!open<RvcDbSubassembly>(id, Access::read)) continue;
        if (getTransitionParameters(id)) return id;
        if (first.isNull()) first = id;
    }
    return first;
}

RvcCorridorTransition* addTransition(RvcCorridorTransitionGroup& group, const std::string& parameter) {
    const auto subassembly = open<RvcDbSubassembly>(representativeSubassembly(group), Access::read);
    if (!subassembly) return nullptr;
    RvcCorridorTransition& transition = group.transitions.emplace_back();
    transition.param = parameter;
    transition.saSide = static_cast<RvcTransitionSide>(subassembly->side(true));
    return &transition;
}
