// What the attributes of corridors are called and how people edit them.

#include "platform/attributes/attribute_definitions.h"
#include "platform/settings/name_templates.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/attribute_ids.h"

#include <limits>

namespace {

using namespace headings;
constexpr ResourceText general{}, stations{3074};

/// The texts of an attribute by their numbers; 0: there is none.
struct Texts {
    int32_t name, description = 0;
};

AttributeDefinition definition(uint32_t id, std::string_view name, Texts texts, ValueKind kind,
                               const ResourceText& heading) {
    AttributeDefinition row{id, name};
    row.displayName = {texts.name};
    if (texts.description) row.description = {texts.description};
    row.kind = kind;
    row.heading = heading;
    return row;
}

/// Defines an attribute that commands offer for new corridors.
AttributeDefinition offered(uint32_t id, std::string_view name, Texts texts, ValueKind kind,
                            const ResourceText& heading) {
    AttributeDefinition row = definition(id, name, texts, kind, heading);
    row.isField = true;
    return row;
}

AttributeDefinition regionStation(uint32_t id, std::string_view name, Texts texts) {
    AttributeDefinition row = offered(id, name, texts, ValueKind::station, stations);
    row.range = {std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max()};
    return row;
}

AttributeDefinition frequency() {
    AttributeDefinition row =
        offered(0x0204A004, "CorridorAssemblyFrequency", {1052}, ValueKind::distance, information);
    row.range = {std::numeric_limits<double>::epsilon(), std::numeric_limits<double>::max(), false, false};
    return row;
}

/// Defines what stands in names of the group: a template of them, or a field of such templates.
AttributeDefinition ofNames(uint32_t id, std::string_view name, Texts texts, int group,
                            ValueKind kind = ValueKind::text) {
    AttributeDefinition row = offered(id, name, texts, kind, nameTemplates);
    row.ofClass = "RvcDbCorridor";
    row.counterGroup = group;
    return row;
}
AttributeDefinition nameTemplate(uint32_t id, std::string_view name, Texts texts, int group) {
    return ofNames(id, name, texts, group, ValueKind::nameTemplate);
}

AttributeDefinition lineNameTemplate() {
    AttributeDefinition row = ofNames(attr::corridorLineNameTemplate, "CorridorFeatureLineNameTemplate", {1703},
                                      CounterGroup::automaticFeatureLines, ValueKind::nameTemplate);
    row.displayName = {2077, "RvcLand130"};
    row.ofClass = "RvcDbAutoCorridorFeatureLine";
    return row;
}

AttributeDefinition codeSetStyleName() {
    AttributeDefinition row =
        definition(attr::codeSetStyleName, "RoadwayCodeSetStyleName", {1226}, ValueKind::nameText, general);
    row.ofClass = "RvcDbRoadwayStyleSet";
    return row;
}

AttributeDefinition lockMode() {
    AttributeDefinition row =
        offered(attr::regionLockMode, "CorridorRegionLockMode", {1506, 1507}, ValueKind::choice, regions);
    row.choices = {{1, {1417, "RvcLand130"}}, {2, {1418, "RvcLand130"}}};
    return row;
}

constexpr auto text = ValueKind::text, nameOfObject = ValueKind::nameText, integer = ValueKind::integer;
constexpr auto object = ValueKind::object, style = ValueKind::style;

const AttributeDefinition definitions[] = {
    // What commands offer for the regions of new corridors
    regionStation(attr::regionStart, "CorridorAssemblyStartStation", {1058, 1322}),
    regionStation(attr::regionEnd, "CorridorAssemblyEndStation", {1051, 1319}),
    frequency(),
    offered(0x0104A005, "CorridorAssemblyNoOffsetAlignment", {1053}, integer, information),
    offered(0x1004A006, "CorridorAssemblyOffsetAlignment", {1055, 1320}, object, information),
    offered(0x0104A007, "CorridorAssemblyNoOffsetProfile", {1054}, integer, information),
    offered(0x1004A008, "CorridorAssemblyOffsetProfile", {1057, 1321}, object, information),
    offered(0x1004A009, "CorridorHorizontalAlignmentId", {1068, 1328}, object, information),
    offered(0x1004A010, "CorridorProfileId", {1070, 1331}, object, information),

    // Names
    nameTemplate(attr::corridorNameTemplate, "CorridorNameTemplate", {1001, 1330}, CounterGroup::corridors),
    nameTemplate(attr::corridorSurfaceNameTemplate, "CorridorSurfaceNameTemplate", {1093, 1335},
                 CounterGroup::corridorSurfaces),
    nameTemplate(attr::baselineNameTemplate, "CorridorBaselineNameTemplate", {1062, 1324}, CounterGroup::baselines),
    nameTemplate(attr::regionNameTemplate, "CorridorRegionNameTemplate", {1074, 1333}, CounterGroup::regions),
    ofNames(attr::firstBaselineName, "CorridorFirstBaseline", {1066, 1326}, CounterGroup::corridors),
    ofNames(attr::firstProfileName, "CorridorFirstProfile", {1067, 1327}, CounterGroup::corridors),
    ofNames(attr::firstAssemblyName, "CorridorFirstAssembly", {1065, 1325}, CounterGroup::corridors),
    ofNames(attr::corridorName, "CorridorName", {1069, 1329}, CounterGroup::corridorSurfaces),
    ofNames(attr::nameOfBaselineAlignment, "CorridorBaselineAlignmentName", {1059, 1323}, CounterGroup::baselines),
    ofNames(attr::nameOfRegionAssembly, "CorridorRegionAssemblyName", {1073, 1332}, CounterGroup::regions),
    offered(attr::nextSurfaceNumber, "CorridorSurfaceNextNameCounterValue", {1094}, text, nameTemplates),
    definition(attr::nextBaselineNumber, "CorridorBaselineNextNameCounterValue", {1063}, text, nameTemplates),
    definition(attr::nextRegionNumber, "CorridorRegionNextNameCounterValue", {1075}, text, nameTemplates),

    // Styles
    definition(attr::corridorStyle, "CorridorStyle", {1087, 1334}, style, defaultStyles),
    definition(attr::codeSetStyle, "RoadwayCodeSetStyle", {1225, 1358}, style, defaultStyles),
    codeSetStyleName(),
    definition(attr::extractedLineCodeSetStyle, "CodeSetStyle4ExtractedFeatureLine", {1704, 1705}, style,
               defaultStyles),
    offered(attr::corridorSurfaceStyle, "CorridorSurfaceStyle", {1095, 1336}, style, defaultStyles),

    // Feature lines
    lineNameTemplate(),
    offered(attr::lineCode, "CorridorFeaturelineCode", {1064}, text, featureLines),
    offered(attr::lineOffsetAlignment, "CorridorFeaturelineBaselineName", {1060}, nameOfObject, featureLines),
    offered(attr::lineRegion, "CorridorFeaturelineRegionName", {1699}, ValueKind::none, general),
    offered(attr::lineSide, "CorridorFeaturelineSide", {1701}, ValueKind::none, general),

    // A corridor, its surfaces and its parts
    definition(0x0F04A015, "CorridorId", {1422}, object, information),
    definition(attr::corridorSurfaceGuid, "CorridorSurfaceGuid", {1091}, ValueKind::none, general),
    definition(attr::corridorSurfaceName, "CorridorSurfaceName", {1092}, nameOfObject, information),
    definition(attr::baselineAlignmentName, "CorridorBaselineName", {1061}, nameOfObject, information),
    definition(attr::regionAssemblyName, "CorridorAssemblyName", {1072}, nameOfObject, information),
    definition(attr::regionAlignmentName, "CorridorAssemblyAlignmentName", {1071}, nameOfObject, information),
    definition(attr::regionProfileName, "CorridorAssemblyProfileName", {1076}, nameOfObject, information),
    definition(attr::offsetBaselineLine, "CorridorAssemblyOffsetName", {1056}, nameOfObject, information),
    definition(attr::isStatic, "IsCorridorStatic", {1201}, ValueKind::trueFalse, information),
    lockMode(),
};
const RvcAttributeInitializer initializer("RvcRoadway130", definitions);

} // namespace
