/*
 * Gathers the definitions of attributes in one registry for the whole process, finds them by id or
 * name, and judges values by them. Modules at first only hand in named tables; `run` with that
 * name makes their rows available. The platform's own rows are there from the start. Range checks
 * and the question whether an attribute applies both read the registry, so their answers can
 * change as tables are taken over.
 */
#include "platform/attributes/attribute_definitions.h"

#include "platform/attributes/attribute.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/resource_texts.h"

#include <algorithm>
#include <span>
#include <unordered_map>

namespace {

struct Table {
    std::string name;
    std::vector<AttributeDefinition> rows;
    bool taken = false;
};

struct Registry {
    std::vector<Table> tables;
    // Elements of an unordered_map stay where they are when it grows, which keeps the pointers
    // that `attributeDefinition` hands out good.
    std::unordered_map<uint32_t, AttributeDefinition> rows;
    // The keys only view the names, so the characters must live as long as the registry, as string
    // literals do.
    std::unordered_map<std::string_view, uint32_t> ids;

    Registry();
    void take(const AttributeDefinition& row) {
        const auto [place, isNew] = rows.try_emplace(row.id, row);
        if (!isNew) {
            // Another id may have claimed the old name since; then the entry is no longer this
            // row's to erase. The check must come before the row is overwritten and its old name
            // lost.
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
    using enum ValueKind;
    constexpr std::string_view own = "RvcvBase130";
    static const AttributeDefinition rows[] = {
        attributeRow(attr::name, "Name", {60000, own}, {}, nameText),
        attributeRow(attr::description, "Description", {60001, own}, {}, text),
        attributeRow(attr::nextNumber, "NextCounterValue", {60002, own}, {}, integer, {}, {.isField = true}),
        attributeRow(attr::offsetFormat, "OffsetFormat", {}, {}, distance),
        attributeRow(attr::elevationFormat, "ElevationFormat", {}, {}, elevation),
        attributeRow(attr::percentFormat, "PercentFormat", {}, {}, percentSlope),
        attributeRow(attr::side, "Side", {60003, own}, {}, choice, {},
                     {.isField = true, .choices = {{1, leftSide}, {2, rightSide}}}),
        attributeRow(attr::startStation, "StartStation", {60006, own}, {}, station, {}, {.isField = true}),
        attributeRow(attr::endStation, "EndStation", {60007, own}, {}, station, {}, {.isField = true}),
        attributeRow(attr::station, "Station", {60008, own}, {}, station, {}, {.isField = true}),
        attributeRow(attr::rawStation, "RawStation", {60009, own}, {}, station, {}, {.isField = true}),
        attributeRow(attr::offset, "Offset", {60010, own}, {}, distance, {}, {.isField = true}),
        attributeRow(attr::parentOffset, "ParentOffset", {60011, own}, {}, distance, {}, {.isField = true}),
        attributeRow(attr::profileSlope, "ProfileSlope", {60012, own}, {}, slope, {}, {.isField = true}),
        attributeRow(attr::surfaceElevation, "SurfaceElevation", {60013, own}, {}, elevation, {}, {.isField = true}),
        attributeRow(attr::sampleStation, "SampleLineStation", {60008, own}, {}, station, {}, {.isField = true}),
        attributeRow(attr::sectionStation, "SectionStation", {60008, own}, {}, station, {}, {.isField = true}),
    };
    return rows;
}

Registry::Registry() {
    // `take` is called directly: going through `registry()` here would enter its static again
    // while that is still being made.
    for (const AttributeDefinition& row : ownRows())
        take(row);
}

} // namespace

RvcAttributeInitializer::RvcAttributeInitializer(std::string_view name, std::vector<AttributeDefinition> rows) {
    registry().tables.push_back({std::string(name), std::move(rows)});
}

void RvcAttributeInitializer::run(std::string_view name) {
    for (Table& table : registry().tables) {
        // Several tables may share a name, so the loop doesn't stop at the first. One registered
        // after a run is picked up by the next run of its name.
        if (table.taken || table.name != name) continue;
        table.taken = true;
        for (const AttributeDefinition& row : table.rows)
            registry().take(row);
    }
}

std::vector<const AttributeDefinition*> attributeDefinitions() {
    std::vector<const AttributeDefinition*> all;
    for (const auto& [id, row] : registry().rows)
        all.push_back(&row);
    return all;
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
    // Without a definition, a range or a number there is nothing to refuse. With the range
    // `aboveZero`, 0 fails and 0.5 fits; a NaN fails in any range, as its comparisons are false.
    return !definition || !definition->details.range || !number || definition->details.range->contains(*number);
}

bool attributeApplies(uint32_t id, const IRvcAttributeBin& values) {
    const auto has = [id](const std::vector<uint32_t>& ids) { return std::ranges::find(ids, id) != ids.end(); };
    // Rules are kept with the governing attribute, not the governed one, so a question may have to
    // go through all definitions.
    return std::ranges::all_of(registry().rows, [&](const auto& entry) {
        const auto& [governor, row] = entry;
        // A boolean that isn't answered counts as false, so its dependents don't apply.
        if (has(row.details.dependents) && !valueOf(values, governor, false)) return false;
        // An unanswered choice counts as 0. A rule {2, {id}} excludes the id only while the choice
        // is 2; a rule for 0 also does so when there is no answer.
        return std::ranges::none_of(row.details.rules, [&, governor = governor](const ChoiceRule& rule) {
            return has(rule.excluded) && valueOf<int32_t>(values, governor, 0) == rule.value;
        });
    });
}
