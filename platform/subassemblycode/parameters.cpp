/*
 * Copies, searches and files the named values that a subassembly works with. A set has ten maps,
 * and a kind less one is the index both of its map and of its type. Each map takes values of one
 * type and shares them with its copies, so removing and clearing first check that there is
 * something to remove. One `fields` method serves reading and writing, so the order of its calls
 * is the file format.
 */
#include "platform/subassemblycode/parameters.h"

#include "platform/common/text_reading.h"
#include "platform/files/filename.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/field_list.h"

#include <algorithm>

namespace {

// In the order of ParamKind, which starts at 1: alignment is 6, so index 5 gives object. Kind and
// type numbers part from 5 on (point is kind 5 but type 6), so a kind must not be cast to a type.
constexpr std::array<ParamType, 10> typeOfKind = {
    ParamType::boolean, ParamType::integer, ParamType::real,   ParamType::text,    ParamType::point,
    ParamType::object,  ParamType::object,  ParamType::object, ParamType::objects, ParamType::objects};

bool isTargetList(ParamKind kind) { return kind == ParamKind::offsetTargets || kind == ParamKind::elevationTargets; }
// Kind 0 wraps round to the largest size_t, so one comparison refuses it as well as 11 and above.
bool exists(ParamKind kind) { return static_cast<size_t>(kind) - 1 < typeOfKind.size(); }

/// Object version from which on target lists are filed.
constexpr uint16_t withTargetLists = 632;

/// Makes lists of targets for old drawings: before there were such lists a parameter had one object.
void makeTargetLists(const RvcVantrelScriptParamMap& objects, RvcVantrelScriptParamMap& lists) {
    for (const auto& [name, value] : objects.values()) {
        if (const auto id = value.get<CxDbObjectId>()) lists.add(name).set(std::vector{TesObjectReference(*id)});
    }
}

} // namespace

std::optional<ParamType> typeOf(ParamKind kind) {
    return exists(kind) ? std::optional(typeOfKind[static_cast<size_t>(kind) - 1]) : std::nullopt;
}

void ParamChoice::fields(FieldList& file) {
    file.value(name);
    file.value(text);
    file.value(value);
}

void ParamDescription::fields(FieldList& file) {
    file.value(displayName);
    file.value(description);
    file.value(order);
    file.value(readOnly);
    file.value(typeInfo);
    file.value(format);
    bool limited = limits.has_value();
    file.value(limited);
    if (limited) {
        if (!limits) limits.emplace();
        file.value(limits->first);
        file.value(limits->second);
    }
    file.list(choices);
}

void ParamReference::fields(FieldList& file) {
    file.softPointer(subassembly);
    file.value(name);
}

// The alternative must stand at index type - 1, because `type` is worked out from the index:
// objects is 7 and sits at index 6.
RvcVantrelParamValue::Value RvcVantrelParamValue::emptyValue(ParamType type) {
    switch (type) {
    case ParamType::integer: return Value(int32_t{});
    case ParamType::real: return Value(double{});
    case ParamType::text: return Value(std::string());
    case ParamType::object: return Value(CxDbObjectId());
    case ParamType::point: return Value(CxGePoint3d());
    case ParamType::objects: return Value(CopyOnWrite<Objects>());
    default: return Value(false);
    }
}

RvcVantrelParamValue::RvcVantrelParamValue(ParamType type) : value_(emptyValue(type)) {}

bool RvcVantrelParamValue::takeValue(const RvcVantrelParamValue& other) {
    if (other.type() != type()) return false;
    value_ = other.value_;
    return true;
}

void RvcVantrelParamValue::fields(FieldList& file) {
    auto filedType = static_cast<uint32_t>(type());
    file.value(filedType);
    if (file.reading()) {
        // The number comes from the file, so it is checked before the cast: 0 or 8 would otherwise
        // become a boolean, and what follows would be read as the wrong fields.
        if (filedType < 1 || filedType > std::variant_size_v<decltype(value_)>) return file.fail(Crvx::eDamaged);
        // Switches the variant to the filed type, since the visit below reads into whichever
        // alternative is held.
        value_ = emptyValue(static_cast<ParamType>(filedType));
    }
    std::visit(
        [&file]<class V>(V& value) {
            if constexpr (std::same_as<V, CxDbObjectId>)
                file.hardPointer(value);
            else
                file.value(value);
        },
        value_);
    file.value(usage);
    bool refers = reference();
    file.valueAs<uint64_t>(refers);
    if (refers)
        file.value(reference_);
    else
        clearReference();
    file.value(selection);
    file.value(bySide);
    if (file.version() >= 1220) file.value(isDriven);

    // A value that was never described shares the empty default description, so only a flag is
    // filed for it.
    bool described = !description_.isSharedWith({});
    file.value(described);
    if (described)
        file.value(description_);
    else
        description_.reset();
}

bool SoughtObject::isIn(const RvcVantrelParamValue& value) const {
    if (const auto* object = value.getIf<CxDbObjectId>()) return *object == id_;
    const auto* objects = value.getIf<std::vector<TesObjectReference>>();
    if (!objects) return false;
    // Keyed by the address of the list, which all values sharing it have in common: if 500 values
    // share 2000 objects, one search and 499 look-ups do. An answer is not renewed, so it holds
    // only while the lists stay unchanged.
    const auto [known, isNew] = lists_.try_emplace(objects);
    if (isNew) known->second = std::ranges::find(*objects, TesObjectReference(id_)) != objects->end();
    return known->second;
}

// The type stays because the place of a map in its set depends on it. Values of another type are
// not converted; the map becomes empty.
RvcVantrelScriptParamMap& RvcVantrelScriptParamMap::operator=(const RvcVantrelScriptParamMap& other) {
    if (other.type_ == type_)
        values_ = other.values_;
    else
        values_.reset();
    return *this;
}

RvcVantrelScriptParamMap& RvcVantrelScriptParamMap::operator=(RvcVantrelScriptParamMap&& other) {
    if (other.type_ == type_)
        values_ = std::move(other.values_);
    else
        values_.reset();
    return *this;
}

size_t RvcVantrelScriptParamMap::count(uint32_t selector) const {
    return static_cast<size_t>(std::ranges::count_if(
        values(), [&](const auto& entry) { return Usage::admits(selector, entry.second.usage); }));
}

const RvcVantrelParamValue* RvcVantrelScriptParamMap::find(std::string_view name) const {
    const Values& all = values();
    const auto found = all.find(name);
    return found == all.end() ? nullptr : &found->second;
}

RvcVantrelParamValue* RvcVantrelScriptParamMap::find(std::string_view name) {
    // The const look-up comes first so that a missing name does not unshare the values. The second
    // is needed because `write` may have moved to a copy of its own.
    return std::as_const(*this).find(name) ? &values_.write().find(name)->second : nullptr;
}

RvcVantrelParamValue& RvcVantrelScriptParamMap::add(std::string_view name) {
    Values& values = values_.write();
    const auto place = values.lower_bound(name);
    if (place != values.end() && place->first == name) return place->second;
    return values.emplace_hint(place, name, RvcVantrelParamValue(type_))->second;
}

bool RvcVantrelScriptParamMap::remove(std::string_view name) {
    if (!values().contains(name)) return false;
    Values& values = values_.write();
    values.erase(values.find(name));
    return true;
}

void RvcVantrelScriptParamMap::clear(uint32_t selector) {
    // Counts first, so that a map without admitted values goes on sharing what it has.
    if (count(selector) == 0) return;
    std::erase_if(values_.write(), [&](const auto& entry) { return Usage::admits(selector, entry.second.usage); });
}

void RvcVantrelScriptParamMap::merge(const RvcVantrelScriptParamMap& other, uint32_t selector) {
    // Merging a map into itself would change nothing, but `write` could replace the values while
    // the loop runs over them.
    if (other.type_ != type_ || &other == this) return;
    for (const auto& [name, value] : other.values())
        if (Usage::admits(selector, value.usage)) values_.write().insert_or_assign(name, value);
}

bool RvcVantrelScriptParamMap::refersTo(const SoughtObject& object) const {
    return std::ranges::any_of(values(), [&](const auto& entry) { return object.isIn(entry.second); });
}

void RvcVantrelScriptParamMap::fields(FieldList& file) {
    // Writing changes nothing. Most maps have never had a value.
    if (file.writing()) {
        if (values_.isSharedWith({}))
            file.count(0);
        else
            file.map(const_cast<Values&>(*values_));
        return;
    }
    Values values;
    if (!file.reading()) values = *values_;
    file.map(values);
    if (values.empty()) return values_.reset();
    const auto isOfThisType = [this](const auto& entry) { return entry.second.type() == type_; };
    if (file && !std::ranges::all_of(values, isOfThisType)) file.fail(Crvx::eDamaged);
    values_ = std::move(values);
}

// Maps have no default constructor and assignment keeps their type, so all ten must be made with
// their types at once.
template <size_t... index> static std::array<RvcVantrelScriptParamMap, 10> emptyMaps(std::index_sequence<index...>) {
    return {RvcVantrelScriptParamMap(typeOfKind[index])...};
}

RvcVantrelParams::RvcVantrelParams() : maps_(emptyMaps(std::make_index_sequence<typeOfKind.size()>())) {}

size_t RvcVantrelParams::count(uint32_t selector) const {
    size_t total = 0;
    // Target lists count under every selector: two input values among the offset targets count as
    // 2 even when output is asked for.
    for (size_t i = 0; i < maps_.size(); ++i)
        if (!maps_[i].isEmpty())
            total += maps_[i].count(isTargetList(static_cast<ParamKind>(i + 1)) ? Usage::both : selector);
    return total;
}

void RvcVantrelParams::clear(uint32_t selector) {
    for (RvcVantrelScriptParamMap& map : maps_)
        map.clear(selector);
}

void RvcVantrelParams::clear(ParamKind kind, uint32_t selector) {
    if (exists(kind)) map(kind).clear(selector);
}

// The same index means the same type on both sides. Unlike in `count`, the selector applies to
// target lists too.
void RvcVantrelParams::merge(const RvcVantrelParams& other, uint32_t selector) {
    for (size_t i = 0; i < maps_.size(); ++i)
        maps_[i].merge(other.maps_[i], selector);
}

const RvcVantrelParamValue* RvcVantrelParams::find(std::string_view name, ParamKind kind) const {
    return exists(kind) ? map(kind).find(name) : nullptr;
}

RvcVantrelParamValue* RvcVantrelParams::find(std::string_view name, ParamKind kind) {
    return exists(kind) ? map(kind).find(name) : nullptr;
}

RvcVantrelParamValue* RvcVantrelParams::add(std::string_view name, ParamKind kind) {
    return exists(kind) ? &map(kind).add(name) : nullptr;
}

bool RvcVantrelParams::remove(std::string_view name, ParamKind kind) { return exists(kind) && map(kind).remove(name); }

void RvcVantrelParams::fields(FieldList& file) {
    const bool hasTargetLists = file.version() >= withTargetLists;
    // Before version 632 a file has only the first eight maps, so the target lists are skipped in
    // both directions.
    for (size_t i = 0; i < maps_.size(); ++i)
        if (hasTargetLists || !isTargetList(static_cast<ParamKind>(i + 1))) maps_[i].fields(file);
    if (file.reading() && !hasTargetLists) {
        // Emptied first, because `add` would keep values that were there. Alignments then become
        // offset targets and profiles elevation targets; surfaces give none.
        clear(ParamKind::offsetTargets, Usage::both);
        clear(ParamKind::elevationTargets, Usage::both);
        makeTargetLists(map(ParamKind::alignment), map(ParamKind::offsetTargets));
        makeTargetLists(map(ParamKind::profile), map(ParamKind::elevationTargets));
    }
}

std::string localisedText(std::string_view text, std::string_view module) {
    const auto number = RvcWin32Utils::numberFrom<int32_t>(text);
    return number ? resourceText({*number, module}) : std::string(text);
}

void RvcBaseParameterData::fields(FieldList& file) {
    file.value(name);
    file.value(description);
    file.value(owner);
    file.value(groupName);
    file.value(baselineName);
    file.softPointer(subassemblyId);
    // Files its type first, so a row that is read back can take a value of another type than it
    // held.
    value.fields(file);
    file.value(targetKind);
    file.value(baselineIndex);
    file.value(regionIndex);
    target.fields(file);
    file.value(targetText);
}
