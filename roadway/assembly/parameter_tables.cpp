#include "roadway/assembly/parameter_tables.h"

#include "platform/common/text.h"
#include "platform/entities/entity.h"
#include "platform/host/rx/services.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/services/user_interface.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/mapped_target.h"
#include "roadway/common/texts.h"
#include "roadway/subassembly/run/run_code.h"

#include <algorithm>

namespace {

using Request = RvcSubassemblyMetadataRequest;

/// The object at which a value aims, or the only one of a list.
TesObjectReference targetOf(const RvcVantrelParamValue& value) {
    if (const auto id = value.get<CxDbObjectId>()) return TesObjectReference(*id);
    const auto* list = value.getIf<std::vector<TesObjectReference>>();
    return list && list->size() == 1 ? list->front() : TesObjectReference();
}

std::string targetText(const RvcVantrelParamValue& value) {
    constexpr ResourceText several{1466};
    const TesObjectReference object = targetOf(value);
    if (const auto surface = open<RvcDbSurfaceTin>(object.id(), Access::read)) return surface->name();
    if (RvcLogicalNameMappedTarget target{object}; target.refresh()) return target.displayName;
    const auto* list = value.getIf<std::vector<TesObjectReference>>();
    return resourceText(!list ? noTarget : list->empty() ? nothing : several);
}

/// What the rows of one subassembly have in common.
RvcParameterData rowOf(const RvcDbSubassembly& subassembly) {
    RvcParameterData row;
    row.subassemblyId = subassembly.objectId();
    row.owner = subassembly.subassemblyName();
    if (const auto assembly = open<RvcDbAssembly>(subassembly.assemblyId(), Access::read)) {
        const auto place = assembly->getSubassemblyEntry(row.subassemblyId);
        if (place.group) row.groupName = place.group->name;
        if (place.baseline) row.baselineName = place.baseline->name;
    }
    return row;
}

/// Gives a parameter for which the code names no choices those that the subassembly's own one has from a tool
/// catalogue.
void addOwnChoices(RvcVantrelParamValue& value, const RvcVantrelParamValue* own) {
    if (!own || own->description().choices.empty() || !value.description().choices.empty()) return;
    ParamDescription description = value.description();
    description.choices = own->description().choices;
    value.describe(std::move(description));
}

struct Declared {
    ParamKind kind;
    std::string name;
    const RvcVantrelParamValue* value;
};

/// Lists what the code declares, in its order.
std::vector<Declared> listed(const RvcVantrelRoadwayParams& declared, std::initializer_list<ParamKind> kinds) {
    std::vector<Declared> list;
    for (const ParamKind kind : kinds)
        for (const auto& [name, value] : declared.map(kind).values())
            list.push_back({kind, name, &value});
    std::ranges::stable_sort(list, {}, [](const Declared& each) { return each.value->description().order; });
    return list;
}

void addParameters(RvcParameterTable& table, const RvcParameterData& pattern, const RvcVantrelRoadwayParams& declared,
                   const RvcVantrelRoadwayParams& own, uint32_t usage) {
    using enum ParamKind;
    for (const auto& [kind, name, value] : listed(declared, {boolean, integer, real, text, point})) {
        if (!Usage::admits(usage, value->usage)) continue;
        RvcParameterData& row = table.emplace_back(pattern);
        row.name = name;
        row.description = value->description().displayName;
        row.value = *value;
        addOwnChoices(row.value, own.findParam(name, kind));
    }
}

void addLogicalNames(RvcParameterTable& table, const RvcParameterData& pattern,
                     const RvcVantrelRoadwayParams& declared) {
    for (const Declared& target : listed(declared, {ParamKind::integer})) {
        const auto type = static_cast<uint32_t>(target.value->get<int32_t>().value_or(0));
        const auto kind = LogicalName::paramKind(type);
        if (!kind) continue;
        RvcParameterData& row = table.emplace_back(pattern);
        row.name = target.name;
        row.description = target.value->description().displayName;
        row.targetKind = type;
        row.value = RvcVantrelParamValue(*typeOf(*kind));
        row.targetText = resourceText(noTarget);
    }
}

/// Asks the code and hands its answer on. False: it does not answer.
template <class AddRows>
bool ask(const RvcDbSubassembly& subassembly, RvcSubassemblyMetadataRequest request, AddRows addRows) {
    if (subassembly.hasNoCode()) return true;
    const auto declared = declaredParams(subassembly, request);
    if (declared) addRows(rowOf(subassembly), *declared);
    return declared.has_value();
}

bool collectParameters(RvcParameterTable& table, uint32_t usage, const RvcDbSubassembly& subassembly) {
    const size_t first = table.size();
    const auto add = [&](const RvcParameterData& pattern, const RvcVantrelRoadwayParams& declared) {
        RvcParameterTable rows;
        addParameters(rows, pattern, declared, subassembly.subassemblyData().params(), usage);
        for (RvcParameterData& row : rows)
            if (std::none_of(table.begin() + first, table.end(),
                             [&](const auto& known) { return known.name == row.name; }))
                table.push_back(std::move(row));
    };
    return (usage == Usage::output || ask(subassembly, Request::inputParameters, add)) &&
           (usage == Usage::input || ask(subassembly, Request::outputParameters, add));
}

/// Collects the rows of each subassembly in the order of the assembly; the answer is that of the last one.
template <class Collect> bool collectAll(CxDbObjectId assemblyId, Collect collect) {
    constexpr ResourceText unusableAssembly{1774}, unusableCode{1775};
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    if (!assembly) return false;
    bool answered = true;
    for (const CxDbObjectId id : assembly->getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        answered = subassembly && collect(*subassembly);
        if (answered) continue;
        const std::string name = subassembly ? subassembly->subassemblyName() : "";
        postEvent({RvcEvent::error, resourceText(unusableAssembly, assembly->name()), resourceText(unusableCode, name)},
                  assembly->database());
    }
    return answered;
}

} // namespace

void RvcParameterData::takeTargets(const RvcVantrelParamValue& targets) {
    value = targets;
    target = targetOf(value);
    targetText = ::targetText(value);
}

std::optional<ParamKind> LogicalName::paramKind(uint32_t kind) {
    switch (kind) {
    case surface: return ParamKind::surface;
    case alignment: return ParamKind::alignment;
    case profile: return ParamKind::profile;
    case offsetsByLayer:
    case offsets: return ParamKind::offsetTargets;
    case elevationsByLayer:
    case elevations: return ParamKind::elevationTargets;
    default: return {};
    }
}

bool collectParamTableForId(RvcParameterTable& table, uint32_t usage, CxDbObjectId id) {
    const auto collect = [&](const RvcDbSubassembly& subassembly) {
        return collectParameters(table, usage, subassembly);
    };
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    return subassembly ? collect(*subassembly) : collectAll(id, collect);
}

bool collectAssemblyLogicalNames(RvcParameterTable& table, CxDbObjectId assembly) {
    return collectAll(assembly, [&](const RvcDbSubassembly& subassembly) {
        return ask(subassembly, Request::logicalNames,
                   [&](const RvcParameterData& pattern, const RvcVantrelRoadwayParams& declared) {
                       addLogicalNames(table, pattern, declared);
                   });
    });
}
