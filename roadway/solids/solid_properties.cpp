#include "roadway/solids/solid_properties.h"

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/property_sets.h"
#include "platform/settings/settings.h"
#include "platform/solid/solid_entity.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// A property set definition, by the numbers of its texts.
struct DefinitionRow {
    int32_t name;
    std::vector<int32_t> properties;
    bool hasVolume = false;
};
const DefinitionRow definitions[] = {
    {1706, {1709, 1710, 1711, 1712, 1713, 1714}},
    {1707, {1715, 1721, 1716, 1717, 1718, 1719, 1720}, true},
    {1788, {1776, 1779, 1780, 1777, 1778, 1787, 1781, 1782, 1783, 1785, 1786, 1784}},
    {1708, {}}, // for users to fill
};
constexpr const char* volume = "Volume";

void complete(PropertySetDefinition& definition, const DefinitionRow& row) {
    const std::vector<std::string> appliesTo{"CxDb3dSolid", "CxDbBody", "RvcDbCorridor"};
    const auto isKnown = [&](int32_t text) { return definition.find(roadwayText(text)); };
    if (definition.appliesTo == appliesTo && std::ranges::all_of(row.properties, isKnown) &&
        (!row.hasVolume || definition.find(volume)))
        return;
    definition.assertWriteEnabled();
    definition.appliesTo = appliesTo;
    for (const int32_t text : row.properties)
        if (const std::string name = roadwayText(text); !definition.find(name))
            definition.properties.push_back({name, name, {}});
    if (row.hasVolume && !definition.find(volume)) definition.properties.push_back({volume, volume, volume});
}

void addOnce(std::vector<std::string>& texts, const std::string& text) {
    if (!text.empty() && !std::ranges::count(texts, text)) texts.push_back(text);
}

std::string handleOf(CxDbObjectId id) { return id.handle().getIntoAsciiBuffer(); }

/// The values of a solid's properties, by the texts that name these. The format is that of stations.
std::map<int32_t, std::string> valuesOf(const RvcDbCorridor& corridor, const RvcCorridorSolidRecord& record,
                                        const ValueFormat& format) {
    const uint32_t baseline = record.baselineIndex, region = record.regionIndex;
    const CxDbObjectId alignment = corridor.baselineAlignmentId(baseline).value_or(CxDbObjectId());
    const auto line = open<RvcDbAlignment>(alignment, Access::read);
    const auto station = [&](double raw) { return formatValue(line ? line->displayStation(raw) : raw, format); };
    const CxDbObjectId profile = corridor.baselineProfileId(baseline).value_or(CxDbObjectId());
    const StationSpan span = corridor.imp().baselines[baseline].regionSpan(region);

    std::vector<std::string> payItems, codeTexts;
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::read)) {
        const bool isSolid = record.solidId.runtimeClass() == desc<CxDb3dSolid>();
        for (const std::string& code : record.codes) {
            if (const auto* entry = codeSet->styles().of(ElementKind::link).find(code))
                for (const RvcPayItemId& item : entry->payItems)
                    addOnce(payItems, item.text);
            if (const auto* entry = codeSet->styles().of(isSolid ? ElementKind::shape : ElementKind::link).find(code))
                addOnce(codeTexts, entry->extraText);
        }
    }
    std::map<int32_t, std::string> values{
        {1709, corridor.name()},
        {1710, corridor.description()},
        {1711, corridor.baselineName(baseline).value_or("")},
        {1712, nameOf(alignment)},
        {1713, nameOf(profile)},
        {1714, corridor.regionName(baseline, region).value_or("")},
        {1715, join(record.codes.names())},
        {1716, join(payItems)},
        {1717, join(codeTexts)},
        {1718, nameOf(record.assemblyId)},
        {1719, station(span.start)},
        {1720, station(span.end)},
        {1721, solidSideText(record.subassemblyId)},
        {1776, handleOf(corridor.objectId())},
        {1777, handleOf(record.assemblyId)},
        {1778, handleOf(record.subassemblyId)},
        {1779, handleOf(alignment)},
        {1780, handleOf(profile)},
        {1781, record.baselineGuid.text()},
        {1782, record.regionGuid.text()},
        {1783, record.keyGuid.text()},
        {1784, std::to_string(record.occurrenceIndex)},
        {1787, nameOf(record.subassemblyId)},
    };
    const StationSpan& made = record.making.span;
    if (made.start < made.end) { // else it was read with a drawing, and the texts there hold
        values[1785] = station(made.start);
        values[1786] = station(made.end);
    }
    return values;
}

} // namespace

std::string solidSideText(CxDbObjectId subassembly) {
    const auto opened = open<RvcDbSubassembly>(subassembly, Access::read);
    const SubassemblySide side = opened ? opened->side(true) : SubassemblySide::undetermined;
    return roadwayText(side == SubassemblySide::left ? 1722 : side == SubassemblySide::right ? 1723 : 1724);
}

ValueFormat solidStationFormat(CxDbDatabase& drawing) {
    return valueFormat(attr::solidRegionStart, commandSettings(&drawing, exportToSolids));
}

CxDbObjectIdArray ensureCorridorSolidPropertySetDefs(CxDbDatabase& drawing) {
    CxDbObjectIdArray ids;
    const auto all = propertySetDefinitions(drawing);
    if (!all) return ids;
    for (const DefinitionRow& row : definitions) {
        const std::string name = roadwayText(row.name);
        const CxDbObjectId known = all->find(name);
        const auto definition = known.isNull() ? all->set(name, std::make_unique<PropertySetDefinition>())
                                               : open<PropertySetDefinition>(known, Access::write);
        if (!definition) continue;
        complete(*definition, row);
        ids.push_back(definition->objectId());
    }
    return ids;
}

CxDbObjectId getPropertySetDefsDictionary(CxDbDatabase& drawing) {
    constexpr std::string_view name = "RVC_PROPERTY_SET_DEFS";
    const auto objects = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    if (!objects) return {};
    const CxDbObjectId known = objects->find(name);
    return known.isNull() ? objects->set(name, std::make_unique<ObjectDictionary>())->objectId() : known;
}

void applyCorridorSolidProperties(const RvcDbCorridor& corridor, std::span<const RvcCorridorSolidRecord> records,
                                  CxDbDatabase& drawing) {
    // What each definition has of our properties; users may have added some to others
    std::vector<std::pair<CxDbObjectId, std::map<std::string, int32_t>>> propertiesOf;
    for (const CxDbObjectId id : ensureCorridorSolidPropertySetDefs(drawing)) {
        const auto definition = open<PropertySetDefinition>(id, Access::read);
        auto& properties = propertiesOf.emplace_back(id, std::map<std::string, int32_t>()).second;
        for (const DefinitionRow& row : definitions)
            for (const int32_t number : row.properties)
                if (const std::string name = roadwayText(number); definition->find(name))
                    properties.emplace(name, number);
    }
    const ValueFormat format = solidStationFormat(drawing);
    for (const RvcCorridorSolidRecord& record : records) {
        const auto solid = open<CxDbEntity>(record.solidId, Access::write);
        if (!solid || !corridor.getRegionGuid(record.baselineIndex, record.regionIndex)) continue;
        const std::map<int32_t, std::string> values = valuesOf(corridor, record, format);
        for (const auto& [definition, properties] : propertiesOf) {
            if (addPropertySet(*solid, definition) != Crvx::eOk) continue;
            const auto set = open<PropertySet>(propertySet(*solid, definition), Access::write);
            for (const auto& [name, number] : properties)
                if (const auto value = values.find(number); value != values.end()) set->setText(name, value->second);
        }
    }
}

void copyCorridorSolidPropertyValues(CxDbObjectId source, CxDbObjectId target) {
    const auto from = open<CxDbObject>(source, Access::read);
    const auto to = open<CxDbObject>(target, Access::write);
    if (!from || !to) return;
    const CxDbObjectIdArray own = ensureCorridorSolidPropertySetDefs(*from->database());
    for (const CxDbObjectId id : propertySets(*from)) {
        const auto values = open<PropertySet>(id, Access::read);
        const CxDbObjectId definition = values->definition();
        if (std::ranges::count(own, definition) || addPropertySet(*to, definition) != Crvx::eOk) continue;
        const auto copy = open<PropertySet>(propertySet(*to, definition), Access::write);
        for (const PropertyDefinition& property : open<PropertySetDefinition>(definition, Access::read)->properties)
            copy->setText(property.name, values->text(property.name));
    }
}
