// Which attributes of a corridor people see, and under which names.

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/services/properties.h"
#include "platform/services/protocols.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/attribute_ids.h"

#include <algorithm>

// ---- What a panel shows

static const RvcDynamicPropertiesManagerT<RvcDbCorridor, RvcAttrPropertySource> propertyLists("RvcRoadway130",
                                                                                              "RvcCorridor");
// Registers a filter for corridors by being constructed; like the lists above, it is not called by
// name and lives until the module is unloaded.
static const RvcProtocolExtensionManagerT<CxDbPropertyFilterCustomizationPE, CxDbPropertyFilterCustomizationPERvc,
                                          RvcDbCorridor>
    propertyFilter("RvcRoadway130");

// What a panel shows of each region, beside its offset baselines
constexpr uint32_t shownOfRegions[] = {attr::regionAssemblyName, attr::regionAlignmentName, attr::regionProfileName,
                                       attr::regionStart, attr::regionEnd};

// Only attributes that a corridor has once are added here. Those that need the number of a
// baseline or region come from `listProperties`, with that number in their context.
void RvcDbCorridor::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcDbBridgeImpl::listAttributeIds(ids);
    ids.insert(ids.end(), {attr::corridorStyle, attr::codeSetStyle, attr::regionLockMode, attr::isStatic});
}

// Adds one entry for every value, first the names of all baselines, then region after region. One
// baseline whose only region has two offset baselines yields 1 name, 5 entries of `shownOfRegions`
// and 4 lines, 10 in all. `getAttributeDefinition` reads the same context back, so a change in how
// it is filled has to be made in both.
void RvcDbCorridor::listProperties(std::vector<ObjectProperty>& properties) const {
    RvcDbBridgeImpl::listProperties(properties);
    const auto& baselines = readable(*this).baselines;
    for (uint32_t baseline = 0; baseline < baselines.size(); ++baseline)
        properties.push_back({attr::baselineAlignmentName, {.first = baseline}});
    for (uint32_t baseline = 0; baseline < baselines.size(); ++baseline)
        for (uint32_t region = 0; region < baselines[baseline].regions.size(); ++region) {
            for (const uint32_t id : shownOfRegions)
                properties.push_back({id, {.first = baseline, .second = region}});
            const size_t lines = 2 * baselines[baseline].regions[region].offsetBaselines.size();
            for (size_t line = 0; line < lines; ++line)
                properties.push_back({attr::offsetBaselineLine,
                                      {.first = baseline, .second = region, .selector = static_cast<int64_t>(line)}});
        }
}

// ---- What name templates may use

void RvcDbCorridor::listTemplateFields(uint32_t nameTemplate, std::vector<uint32_t>& fields,
                                       const RvcAttributeContext& context) const {
    RvcDbBridgeImpl::listTemplateFields(nameTemplate, fields, context);
    const auto add = [&](std::initializer_list<uint32_t> ids) { fields.insert(fields.end(), ids); };
    switch (nameTemplate) {
    case attr::corridorSurfaceNameTemplate: return add({attr::nextSurfaceNumber, attr::corridorName});
    case attr::baselineNameTemplate:
        return add({attr::nextBaselineNumber, attr::corridorName, attr::nameOfBaselineAlignment});
    case attr::regionNameTemplate: return add({attr::nextRegionNumber, attr::nameOfRegionAssembly});
    case attr::solidLayerTemplate:
        return add({attr::nextNumber, attr::solidRegionName, attr::solidSubassemblyName, attr::solidRegionStart,
                    attr::solidRegionEnd, attr::solidShapeIndex, attr::solidCorridorName, attr::solidLinkCodes,
                    attr::solidSide});
    // Catches every template not named above, not just that of corridors.
    default:
        add({attr::nextNumber, attr::firstBaselineName, attr::firstProfileName});
        // Without a number in the context the comparison holds too, so the assembly is offered.
        if (context.first != 1) add({attr::firstAssemblyName}); // others ask with 1 where that is not to be offered
    }
}

// ---- Baselines, regions and offset baselines by their numbers

namespace {

/// A number with as many digits as the total has: "03" of 12.
std::string numberOf(size_t index, size_t total) {
    // The width is itself needed as text, to stand inside the format: a total of 120 has 3 digits,
    // the format becomes "%03u" and index 6 gives "007".
    const std::string width = std::to_string(std::to_string(total).size());
    return formatText("%0" + width + "u", index + 1);
}

std::string numbered(const ResourceText& text, size_t index, size_t total) {
    return resourceText(text, numberOf(index, total));
}

/// Names a region by its number; regions are numbered through the whole corridor.
std::string regionNumbered(const BaselineList& baselines, uint32_t baseline, uint32_t region) {
    constexpr ResourceText text{1306};
    // `before` counts the regions of the baselines ahead of this one. With 3 and 4 regions, the
    // second region of the second baseline has 3 + 1 = 4 as its index and is shown as number 5.
    size_t before = 0, total = 0;
    for (uint32_t i = 0; i < baselines.size(); ++i) {
        if (i < baseline) before += baselines[i].regions.size();
        total += baselines[i].regions.size();
    }
    return numbered(text, before + region, total);
}

/// Names a line of an offset baseline by its number. "": there is no such line, or no such offset baseline.
std::string offsetLineNumbered(const CorridorRegion& region, int64_t selector) {
    constexpr ResourceText alignment{1308}, profile{1309};
    const std::vector<std::string> names = region.offsetBaselineNames();
    // Undoes the numbering of `listProperties`. The cast to unsigned comes before the division, so
    // that a negative selector turns into a huge index and finds no name, instead of -1 / 2
    // becoming 0.
    const auto index = static_cast<uint64_t>(selector) / 2;
    const OffsetBaseline* offset = index < names.size() ? region.findOffsetBaseline(names[index]) : nullptr;
    if (!offset) return {};
    const bool isProfile = selector % 2;
    const CxDbObjectId line = isProfile ? offset->offsetProfileId : offset->offsetAlignmentId;
    return line.isNull() ? "" : numbered(isProfile ? profile : alignment, index, region.offsetBaselines.size());
}

} // namespace

std::optional<AttributeDefinition> RvcDbCorridor::getAttributeDefinition(uint32_t id,
                                                                         const RvcAttributeContext& context) const {
    auto definition = RvcDbBridgeImpl::getAttributeDefinition(id, context);
    const RvcImpCorridor& model = readable(*this);
    // Without a baseline number the question is about the attribute in general, and the general
    // texts stay.
    if (!definition || !context.first) return definition;
    const auto baseline = static_cast<uint32_t>(*context.first);
    if (id == attr::baselineAlignmentName) {
        constexpr ResourceText nameOfBaseline{1299}, aboutBaseline{1002};
        definition->displayText = numbered(nameOfBaseline, baseline, model.baselines.size());
        definition->description = aboutBaseline;
    }
    const auto place = static_cast<uint32_t>(context.second.value_or(noIndex));
    const CorridorRegion* region = model.regionAt(baseline, place);
    const bool isOffsetLine = id == attr::offsetBaselineLine;
    // An offset line gets both: the description names its region, the display text the line
    // itself. The other attributes of a region keep their display text.
    if (region && (isOffsetLine || std::ranges::count(shownOfRegions, id)))
        definition->descriptionText = regionNumbered(model.baselines, baseline, place);
    if (region && isOffsetLine) definition->displayText = offsetLineNumbered(*region, context.selector);
    return definition;
}
