#include "roadway/solids/solid_properties.h"

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/property_sets.h"
#include "platform/settings/settings.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

using namespace solidProperty;

/// A property set definition, by its texts.
struct DefinitionRow {
    ResourceText name;
    std::vector<ResourceText> properties;
    bool hasVolume = false;
};
constexpr ResourceText corridorIdentity{1706}, corridorShape{1707}, userDefined{1708}, modelInformation{1788};
const DefinitionRow definitions[] = {
    {corridorIdentity, {corridorName, corridorDescription, baselineName, alignmentName, profileName, regionName}},
    {corridorShape, {codes, side, payItems, codeDescriptions, assemblyName, regionStart, regionEnd}, true},
    {modelInformation,
     {corridorHandle, alignmentHandle, profileHandle, assemblyHandle, subassemblyHandle, subassemblyName, baselineGuid,
      regionGuid, shapeGuid, startStation, endStation, occurrence}},
    {userDefined, {}},
};
constexpr const char* volume = "Volume";

void complete(PropertySetDefinition& definition, const DefinitionRow& row) {
    const std::vector<std::string> appliesTo{"CxDb3dSolid", "CxDbBody", "RvcDbCorridor"};
    const auto isKnown = [&](const ResourceText& text) { return definition.find(resourceText(text)); };
    if (definition.appliesTo == appliesTo && std::ranges::all_of(row.properties, isKnown) &&
        (!row.hasVolume || definition.find(volume)))
        return;
    definition.assertWriteEnabled();
    definition.appliesTo = appliesTo;
    for (const ResourceText& text : row.properties)
        if (const std::string name = resourceText(text); !definition.find(name))
            definition.properties.push_back({name, name, {}});
    if (row.hasVolume && !definition.find(volume)) definition.properties.push_back({volume, volume, volume});
}

std::string handleOf(CxDbObjectId id) { return id.handle().getIntoAsciiBuffer(); }

struct ByNumber {
    bool operator()(const ResourceText& a, const ResourceText& b) const { return a.number < b.number; }
};
using PropertyValues = std::map<ResourceText, std::string, ByNumber>;

/// The values of a solid's properties, by the texts that name these. The format is that of stations.
PropertyValues valuesOf(const RvcDbCorridor& corridor, const RvcCorridorSolidRecord& record,
                        const ValueFormat& format) {
    const uint32_t baseline = record.baselineIndex, region = record.regionIndex;
    const CxDbObjectId alignment = corridor.baselineAlignmentId(baseline).value_or(CxDbObjectId());
    const auto line = open<RvcDbAlignment>(alignment, Access::read);
    const auto station = [&](double raw) { return formatValue(line ? line->displayStation(raw) : raw, format); };
    const CxDbObjectId profile = corridor.baselineProfileId(baseline).value_or(CxDbObjectId());
    const StationSpan span = corridor.imp().baselines[baseline].regionSpan(region);

    std::vector<std::string> items, codeTexts;
    if (const auto codeSet = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::read)) {
        const bool isSolid = record.solidId.runtimeClass() == desc<CxDb3dSolid>();
        for (const std::string& code : record.codes) {
            if (const auto* entry = codeSet->styles().of(ElementKind::link).find(code))
                for (const RvcPayItemId& item : entry->payItems)
                    addOnce(items, item.text);
            if (const auto* entry = codeSet->styles().of(isSolid ? ElementKind::shape : ElementKind::link).find(code))
                addOnce(codeTexts, entry->extraText);
        }
    }
    for (auto* texts : {&items, &codeTexts})
        std::erase(*texts, "");
    PropertyValues values{
        {corridorName, corridor.name()},
        {corridorDescription, corridor.description()},
        {baselineName, corridor.baselineName(baseline).value_or("")},
        {alignmentName, nameOf(alignment)},
        {profileName, nameOf(profile)},
        {regionName, corridor.regionName(baseline, region).value_or("")},
        {codes, join(record.codes.names())},
        {payItems, join(items)},
        {codeDescriptions, join(codeTexts)},
        {assemblyName, nameOf(record.assemblyId)},
        {regionStart, station(span.start)},
        {regionEnd, station(span.end)},
        {side, solidSideText(record.subassemblyId)},
        {corridorHandle, handleOf(corridor.objectId())},
        {assemblyHandle, handleOf(record.assemblyId)},
        {subassemblyHandle, handleOf(record.subassemblyId)},
        {alignmentHandle, handleOf(alignment)},
        {profileHandle, handleOf(profile)},
        {baselineGuid, record.baselineGuid.text()},
        {regionGuid, record.regionGuid.text()},
        {shapeGuid, record.keyGuid.text()},
        {occurrence, std::to_string(record.occurrenceIndex)},
        {subassemblyName, nameOf(record.subassemblyId)},
    };
    if (const auto& reach = record.making.reach) { // else it is out of an old drawing, and the texts there hold
        values[startStation] = station(reach->span.start);
        values[endStation] = station(reach->span.end);
    }
    return values;
}

} // namespace

std::string solidSideText(CxDbObjectId subassembly) {
    const auto opened = open<RvcDbSubassembly>(subassembly, Access::read);
    const SubassemblySide side = opened ? opened->side(true) : SubassemblySide::undetermined;
    constexpr ResourceText left{1722}, right{1723}, none{1724};
    return resourceText(side == SubassemblySide::left ? left : side == SubassemblySide::right ? right : none);
}

ValueFormat solidStationFormat(CxDbDatabase& drawing) {
    return valueFormat(attr::solidRegionStart, commandSettings(&drawing, exportToSolids));
}

CxDbObjectIdArray ensureCorridorSolidPropertySetDefs(CxDbDatabase& drawing) {
    CxDbObjectIdArray ids;
    const auto all = propertySetDefinitions(drawing);
    if (!all) return ids;
    for (const DefinitionRow& row : definitions) {
        const std::string name = resourceText(row.name);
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
    std::vector<std::pair<CxDbObjectId, std::map<std::string, ResourceText>>> propertiesOf;
    for (const CxDbObjectId id : ensureCorridorSolidPropertySetDefs(drawing)) {
        const auto definition = open<PropertySetDefinition>(id, Access::read);
        auto& properties = propertiesOf.emplace_back(id, std::map<std::string, ResourceText>()).second;
        for (const DefinitionRow& row : definitions)
            for (const ResourceText& text : row.properties)
                if (const std::string name = resourceText(text); definition->find(name)) properties.emplace(name, text);
    }
    const ValueFormat format = solidStationFormat(drawing);
    for (const RvcCorridorSolidRecord& record : records) {
        const auto solid = open<CxDbEntity>(record.solidId, Access::write);
        if (!solid || !corridor.getRegionGuid(record.baselineIndex, record.regionIndex)) continue;
        const PropertyValues values = valuesOf(corridor, record, format);
        for (const auto& [definition, properties] : propertiesOf) {
            if (addPropertySet(*solid, definition) != Crvx::eOk) continue;
            const auto set = open<PropertySet>(propertySet(*solid, definition), Access::write);
            for (const auto& [name, text] : properties)
                if (const auto value = values.find(text); value != values.end()) set->setText(name, value->second);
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
