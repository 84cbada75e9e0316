/*
 * Four viewports each hold the kind of view they show as one integer attribute. A single table
 * ties the viewport numbers 1 to 4 to attribute ids and starting kinds, and reading, setting,
 * defaults, id listing and filing all go through it. The attribute definitions are handed over
 * while the module's static objects are built. Objects filed before version 921 have their kinds
 * renumbered as they are read.
 */
#include "roadway/sectioneditor/viewport_config.h"

#include "platform/attributes/attribute_definitions.h"

#include <algorithm>

using Config = RvcDbCSVViewportConfig;

constexpr StyleClass styles::sectionViewports{"RvcDbCSVViewportConfig", 387};

namespace {

struct Viewport {
    uint32_t attribute, standard;
};
// The position in this table is the viewport number less one, so the order of the rows is part of
// the meaning.
constexpr Viewport viewports[] = {
    {0x0D07F020, Config::plan},
    {0x0D07F021, Config::profile},
    {0x0D07F022, Config::section},
    {0x0D07F023, Config::model},
};

/// The viewport with a number; null when there is none.
const Viewport* findViewport(uint32_t number) {
    // Zero must be ruled out before the subtraction, because `number` is unsigned and would wrap.
    // Number 4 gives `viewports[3]`, and 5 gives null.
    return number >= 1 && number <= std::size(viewports) ? &viewports[number - 1] : nullptr;
}

constexpr ResourceText heading{385};
constexpr std::string_view land = "RvcLand130";
// Must stay above `initializer`: objects of one source file are built from top to bottom, and
// `definitions()` reads this list while `initializer` is being built.
const std::vector<Choice> kinds{{Config::noView, {1479}},
                                {Config::plan, {1476}},
                                {Config::profile, {1477}},
                                {Config::section, {1478}},
                                {Config::model, {1730}}};
std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(viewports[0].attribute, "CSVViewportVP1Type", {1472}, {7183, land}, choice, heading,
                     {.choices = kinds}),
        attributeRow(viewports[1].attribute, "CSVViewportVP2Type", {1473}, {7184, land}, choice, heading,
                     {.choices = kinds}),
        attributeRow(viewports[2].attribute, "CSVViewportVP3Type", {1474}, {7185, land}, choice, heading,
                     {.choices = kinds}),
        attributeRow(viewports[3].attribute, "CSVViewportVP4Type", {1729}, {8516, land}, choice, heading,
                     {.choices = kinds}),
    };
}
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

/// Gives the number that a kind of view has today: kinds had other numbers up to object version 920.
int32_t presentKind(int32_t old) {
    // Old and present numbers overlap, so this may run only once on a value: 4 becomes 5, but a
    // second pass would turn that 5 into 6.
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
    // Both checks come before the first write, so a refused call leaves the object as it was.
    if (!viewport || !std::ranges::count(kinds, static_cast<int32_t>(kind), &Choice::value)) return false;
    assertWriteEnabled();
    // Empties the viewport that has this kind, which may be the target itself; the last line then
    // fills the target. With 3, 5, 6, 9 in the viewports, giving kind 5 to viewport 1 leaves 5, 0,
    // 6, 9. `noView` is exempt, since several viewports may be empty at once.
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
    // Without this guard, values that already have present numbers would be renumbered again.
    if (!file.reading() || file.version() >= sinceNewNumbers) return;
    for (const Viewport& viewport : viewports)
        if (const RvcAttribute* old = attributes().find(viewport.attribute))
            attributes().set(RvcAttribute(viewport.attribute, presentKind(old->get<int32_t>().value_or(noView))));
}
