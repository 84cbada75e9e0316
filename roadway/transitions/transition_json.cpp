#include "roadway/transitions/transition_json.h"

#include "platform/host/db/database.h"
#include "roadway/common/json_text.h"

using qjx::Dom;
using qjx::member;

namespace {

template <class Value> Value numberOf(const Dom& object, std::string_view name) {
    return static_cast<Value>(static_cast<int32_t>(qjx::asInt(member(object, name))));
}

Guid guidOf(const Dom& object, std::string_view name, const Guid& otherwise = {}) {
    const Guid guid = guidFromString(member(object, name)).value_or(Guid());
    return guid.isNull() ? otherwise : guid;
}

Dom textOf(const Guid& guid) {
    Dom text;
    guidToJson(text, guid);
    return text;
}

/// Reads bindings. Subassemblies that have been erased keep their ids: the next rebuild finds what has replaced them.
RegionBindings readBindings(const Dom& list, const CxDbDatabase* drawing) {
    RegionBindings bindings;
    for (const Dom& entry : qjx::elements(list)) {
        const int64_t handle = qjx::asInt(member(entry, "_v"), -1);
        if (handle < 0 || handle >> CxDbHandle::bits != 0) continue;
        const bool isNamed = drawing && handle != 0; // a null id has a meaning of its own
        bindings.emplace(guidOf(entry, "_k"), isNamed ? CxDbObjectId(drawing->settings().drawing(),
                                                                     CxDbHandle{static_cast<uint64_t>(handle)})
                                                      : CxDbObjectId());
    }
    bindings.shareRepeated();
    return bindings;
}

/// Writes a group. Its bindings are put behind the rest as mere text: where a road has many regions, there are more of
/// them than of anything else.
std::string writeGroup(const RvcCorridorTransitionGroup& group) {
    qjx::Array transitions;
    for (const RvcCorridorTransition& transition : group.transitions)
        transitions.push_back(writeTransitionJson(transition));
    std::string text = jsonToString({{"id", textOf(group.id)},
                                     {"name", group.name},
                                     {"name-type", static_cast<int32_t>(group.nameType)},
                                     {"comment", group.comment},
                                     {"station-lock", group.stationLock},
                                     {"baseline", textOf(group.baseline)},
                                     {"sa", group.saName},
                                     {"transitions", std::move(transitions)}},
                                    false);
    text.back() = ',';
    text += "\"mmap-sa-by-region\":[";
    for (const auto& [region, subassembly] : group.saByRegion) {
        if (text.back() == '}') text += ',';
        text += "{\"_k\":\"" + region.text() + "\",\"_v\":" + std::to_string(subassembly.handle().value) + '}';
    }
    return text + "]}";
}

RvcCorridorTransitionGroup readGroup(const Dom& object, const CxDbDatabase* drawing) {
    RvcCorridorTransitionGroup group;
    group.id = guidOf(object, "id", group.id);
    group.name = qjx::asString(member(object, "name"));
    group.nameType = numberOf<RvcCorridorTransitionGroup::NameType>(object, "name-type");
    group.comment = qjx::asString(member(object, "comment"));
    group.stationLock = qjx::asBool(member(object, "station-lock"));
    group.baseline = guidOf(object, "baseline");
    group.saName = qjx::asString(member(object, "sa"));
    for (const Dom& transition : qjx::elements(member(object, "transitions")))
        group.transitions.push_back(readTransitionJson(transition));
    group.saByRegion = readBindings(member(object, "mmap-sa-by-region"), drawing);
    return group;
}

std::optional<double> readStation(const Dom& object, std::string_view name) {
    const Dom* station = qjx::findMember(object, name);
    return station ? std::optional(qjx::asDouble(*station)) : std::nullopt;
}

std::optional<RvcCorridorTransitionValue> readOptionalValue(const Dom& object, std::string_view name) {
    const Dom* value = qjx::findMember(object, name);
    if (!value) return {};
    return readTransitionValueJson(*value).value_or(0.0);
}

} // namespace

Dom writeTransitionValueJson(const RvcCorridorTransitionValue& value) {
    const bool isWhole = value.type() == ParamType::integer;
    return {{"type", static_cast<int32_t>(value.type())},
            {"value", isWhole ? Dom(static_cast<int32_t>(value.asDouble())) : Dom(value.asDouble())}};
}

std::optional<RvcCorridorTransitionValue> readTransitionValueJson(const Dom& object) {
    const Dom& value = member(object, "value");
    switch (numberOf<ParamType>(object, "type")) {
    case ParamType::integer: return static_cast<int32_t>(qjx::asInt(value));
    case ParamType::real: return qjx::asDouble(value);
    default: return {};
    }
}

Dom writeTransitionJson(const RvcCorridorTransition& transition) {
    qjx::Object members{{"id", textOf(transition.id)}, {"param", transition.param}};
    if (transition.startStation) members.emplace_back("start-station", *transition.startStation);
    if (transition.endStation) members.emplace_back("end-station", *transition.endStation);
    if (transition.startValue) members.emplace_back("start-value", writeTransitionValueJson(*transition.startValue));
    if (transition.endValue) members.emplace_back("end-value", writeTransitionValueJson(*transition.endValue));
    members.emplace_back("transition-type", static_cast<int32_t>(transition.transitionType));
    members.emplace_back("sa-side", static_cast<int32_t>(transition.saSide));
    return members;
}

RvcCorridorTransition readTransitionJson(const Dom& object) {
    RvcCorridorTransition transition;
    transition.id = guidOf(object, "id");
    transition.param = qjx::asString(member(object, "param"));
    transition.startStation = readStation(object, "start-station");
    transition.endStation = readStation(object, "end-station");
    transition.startValue = readOptionalValue(object, "start-value");
    transition.endValue = readOptionalValue(object, "end-value");
    transition.transitionType = numberOf<RvcTransitionType>(object, "transition-type");
    transition.saSide = numberOf<RvcTransitionSide>(object, "sa-side");
    return transition;
}

bool RvcCorridorTransitionDataCodecJson::decode(std::string_view text) {
    const Dom document = parseJsonFromString(text);
    if (!RvcTransitionCodecVersion::fromString(qjx::asString(member(document, "version"))).isReadable()) return false;
    RvcCorridorTransitionGroupVector read;
    for (const Dom& group : qjx::elements(member(document, "transition-groups")))
        read.push_back(readGroup(group, drawing_));
    normalizeTransitionGroups(read);
    groups = std::move(read);
    return true;
}

std::string RvcCorridorTransitionDataCodecJson::encode(bool pretty) const {
    std::string text = R"({"version":")" + RvcTransitionCodecVersion::current.toString() + R"(","transition-groups":[)";
    for (const RvcCorridorTransitionGroup& group : groups) {
        if (text.back() == '}') text += ',';
        text += writeGroup(group);
    }
    text += "]}";
    return pretty ? jsonToString(parseJsonFromString(text), true) : text;
}
