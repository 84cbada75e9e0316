#include "roadway/sectioneditor/viewport_config.h"

#include "platform/attributes/attribute_definitions.h"

#include <algorithm>

using Config = RvcDbCSVViewportConfig;

constexpr StyleClass styles::sectionViewports{"RvcDbCSVViewportConfig", 387};

namespace {

struct Viewport {
    uint32_t attribute;
    std::string_view name;
    int32_t displayName, description;
    uint32_t standard;
};
constexpr Viewport viewports[] = {
    {0x0D07F020, "CSVViewportVP1Type", 1472, 7183, Config::plan},
    {0x0D07F021, "CSVViewportVP2Type", 1473, 7184, Config::profile},
    {0x0D07F022, "CSVViewportVP3Type", 1474, 7185, Config::section},
    {0x0D07F023, "CSVViewportVP4Type", 1729, 8516, Config::model},
};

/// The viewport with a number; null when there is none.
const Viewport* findViewport(uint32_t number) {
    return number >= 1 && number <= std::size(viewports) ? &viewports[number - 1] : nullptr;
}

const std::vector<AttributeDefinition> definitions = [] {
    constexpr ResourceText heading{385};
    std::vector<AttributeDefinition> rows;
    for (const Viewport& viewport : viewports) {
        AttributeDefinition& row = rows.emplace_back(AttributeDefinition{viewport.attribute, viewport.name});
        row.displayName = {viewport.displayName};
        row.description = {viewport.description, "RvcLand130"};
        row.kind = ValueKind::choice;
        row.heading = heading;
        row.choices = {{Config::noView, {1479}},
                       {Config::plan, {1476}},
                       {Config::profile, {1477}},
                       {Config::section, {1478}},
                       {Config::model, {1730}}};
    }
    return rows;
}();
const RvcAttributeInitializer initializer("RvcRoadway130", definitions);

/// Gives the number that a kind of view has today: kinds had other numbers up to object version 920.
int32_t presentKind(int32_t old) {
    switch (old) {
    case 4: return Config::profile;
    case 5: return Config::section;
    case 6: return Config::plan;
    default: return old;
    }
}

} // namespace

uint32_t RvcDbCSVViewportConfig::getViewportType(uint32_t number) const {
    const Viewport* viewport = findViewport(number);
    return viewport ? static_cast<uint32_t>(valueOf(*this, viewport->attribute, int32_t{noView})) : noView;
}

bool RvcDbCSVViewportConfig::setViewportType(uint32_t number, uint32_t kind) {
    const Viewport* viewport = findViewport(number);
    const auto& kinds = definitions.front().choices;
    if (!viewport || !std::ranges::count(kinds, static_cast<int32_t>(kind), &Choice::value)) return false;
    assertWriteEnabled();
    for (const Viewport& other : viewports)
        if (kind != noView && valueOf(*this, other.attribute, int32_t{noView}) == static_cast<int32_t>(kind))
            setValue(*this, other.attribute, int32_t{noView});
    return setValue(*this, viewport->attribute, static_cast<int32_t>(kind));
}

void RvcDbCSVViewportConfig::initStyleDefaults() {
    RvcDbViewportConfig::initStyleDefaults();
    for (const Viewport& viewport : viewports)
        setValue(*this, viewport.attribute, static_cast<int32_t>(viewport.standard));
}

void RvcDbCSVViewportConfig::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcDbViewportConfig::listAttributeIds(ids);
    for (const Viewport& viewport : viewports)
        ids.push_back(viewport.attribute);
}

void RvcDbCSVViewportConfig::fields(FieldList& file) {
    RvcDbViewportConfig::fields(file);
    constexpr uint16_t sinceNewNumbers = 921;
    if (!file.reading() || file.version() >= sinceNewNumbers) return;
    for (const Viewport& viewport : viewports)
        if (const RvcAttribute* old = attributes().find(viewport.attribute))
            attributes().set(RvcAttribute(viewport.attribute, presentKind(old->get<int32_t>().value_or(noView))));
}
