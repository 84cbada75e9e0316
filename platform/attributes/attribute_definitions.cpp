#include "platform/attributes/attribute_definitions.h"

#include "platform/attributes/attribute.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/resource_texts.h"

#include <algorithm>
#include <unordered_map>

namespace {

struct Table {
    std::string name;
    std::span<const AttributeDefinition> rows;
    bool taken = false;
};

struct Registry {
    std::vector<Table> tables;
    std::unordered_map<uint32_t, AttributeDefinition> rows;
    std::unordered_map<std::string_view, uint32_t> ids;

    Registry();
    void take(const AttributeDefinition& row) {
        const auto [place, isNew] = rows.try_emplace(row.id, row);
        if (!isNew) {
            if (const auto old = ids.find(place->second.name); old != ids.end() && old->second == row.id)
                ids.erase(old);
            place->second = row;
        }
        if (!row.name.empty()) ids.insert_or_assign(row.name, row.id);
    }
};

/// The tables of all modules. Made on first use: modules register them while they are loaded.
Registry& registry() {
    static Registry all;
    return all;
}

/// Attributes that the platform's own objects answer, so that their values can be shown.
std::span<const AttributeDefinition> ownRows() {
    constexpr std::string_view module = "RvcvBase130";
    static const AttributeDefinition rows[] = {
        {.id = attr::name, .name = "Name", .displayName = {60000, module}, .kind = ValueKind::nameText},
        {.id = attr::description, .name = "Description", .displayName = {60001, module}, .kind = ValueKind::text},
        {.id = attr::nextNumber,
         .name = "NextCounterValue",
         .displayName = {60002, module},
         .isField = true,
         .kind = ValueKind::integer},
        {.id = attr::offsetFormat, .name = "OffsetFormat", .kind = ValueKind::distance},
        {.id = attr::elevationFormat, .name = "ElevationFormat", .kind = ValueKind::elevation},
        {.id = attr::percentFormat, .name = "PercentFormat", .kind = ValueKind::percentSlope},
        {.id = attr::side,
         .name = "Side",
         .displayName = {60003, module},
         .isField = true,
         .kind = ValueKind::choice,
         .choices = {{1, leftSide}, {2, rightSide}}},
        {.id = attr::startStation,
         .name = "StartStation",
         .displayName = {60006, module},
         .isField = true,
         .kind = ValueKind::station},
        {.id = attr::endStation,
         .name = "EndStation",
         .displayName = {60007, module},
         .isField = true,
         .kind = ValueKind::station},
        {.id = attr::station,
         .name = "Station",
         .displayName = {60008, module},
         .isField = true,
         .kind = ValueKind::station},
        {.id = attr::rawStation,
         .name = "RawStation",
         .displayName = {60009, module},
         .isField = true,
         .kind = ValueKind::station},
        {.id = attr::offset,
         .name = "Offset",
         .displayName = {60010, module},
         .isField = true,
         .kind = ValueKind::distance},
        {.id = attr::parentOffset,
         .name = "ParentOffset",
         .displayName = {60011, module},
         .isField = true,
         .kind = ValueKind::distance},
        {.id = attr::profileSlope,
         .name = "ProfileSlope",
         .displayName = {60012, module},
         .isField = true,
         .kind = ValueKind::slope},
        {.id = attr::surfaceElevation,
         .name = "SurfaceElevation",
         .displayName = {60013, module},
         .isField = true,
         .kind = ValueKind::elevation},
        {.id = attr::sampleStation,
         .name = "SampleLineStation",
         .displayName = {60008, module},
         .isField = true,
         .kind = ValueKind::station},
        {.id = attr::sectionStation,
         .name = "SectionStation",
         .displayName = {60008, module},
         .isField = true,
         .kind = ValueKind::station},
    };
    return rows;
}

Registry::Registry() {
    for (const AttributeDefinition& row : ownRows())
        take(row);
}

} // namespace

RvcAttributeInitializer::RvcAttributeInitializer(std::string_view name, std::span<const AttributeDefinition> rows) {
    registry().tables.push_back({std::string(name), rows});
}

void RvcAttributeInitializer::run(std::string_view name) {
    for (Table& table : registry().tables) {
        if (table.taken || table.name != name) continue;
        table.taken = true;
        for (const AttributeDefinition& row : table.rows)
            registry().take(row);
    }
}

const AttributeDefinition* attributeDefinition(uint32_t id) {
    const auto found = registry().rows.find(id);
    return found == registry().rows.end() ? nullptr : &found->second;
}

std::string displayTextOf(const AttributeDefinition& definition) {
    return definition.displayText.empty() ? resourceText(definition.displayName) : definition.displayText;
}

std::string descriptionOf(const AttributeDefinition& definition) {
    return definition.descriptionText.empty() ? resourceText(definition.description) : definition.descriptionText;
}

uint32_t attributeId(std::string_view name) {
    const auto found = registry().ids.find(name);
    return found == registry().ids.end() ? 0 : found->second;
}

bool isInRange(const RvcAttribute& attribute) {
    const AttributeDefinition* definition = attributeDefinition(attribute.id());
    const auto number = attribute.asDouble();
    return !definition || !definition->range || !number || definition->range->contains(*number);
}

bool attributeApplies(uint32_t id, const IRvcAttributeBin& values) {
    const auto has = [id](const std::vector<uint32_t>& ids) { return std::ranges::find(ids, id) != ids.end(); };
    return std::ranges::all_of(registry().rows, [&](const auto& entry) {
        const auto& [governor, row] = entry;
        if (has(row.dependents) && !valueOf(values, governor, false)) return false;
        return std::ranges::none_of(row.rules, [&, governor = governor](const ChoiceRule& rule) {
            return has(rule.excluded) && valueOf<int32_t>(values, governor, 0) == rule.value;
        });
    });
}
