// What the attributes of corridors are called and how people edit them.

#include "platform/attributes/attribute_definitions.h"
#include "platform/settings/name_templates.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/attribute_ids.h"

namespace {

using namespace headings;
// The heading of the first two rows, where a region starts and ends. It differs by one letter from
// `station`, the kind of value in the same rows, and the two arguments stand side by side. With a
// number alone, a text comes from the default module of `ResourceText`; a row that borrows a text
// from another module has to name it, as {2077, "RvcLand130"} does.
constexpr ResourceText stations{3074};

/// What templates of names have, and the fields of which these names are made: those of a group count together.
AttributeDetails inNames(int group) { return {.isField = true, .ofClass = "RvcDbCorridor", .counterGroup = group}; }

// Builds the whole table, one row for each attribute: its id, its fixed name, two texts of which
// the second may be empty, the kind of value, the heading and, where the defaults do not do, the
// details. The id ties a row to the code that lists and answers the attribute: `attr::regionStart`
// here is the id that `RvcDbCorridor::listProperties` adds for each region. A row only describes
// an attribute; whether a corridor shows it is decided in those lists, so a new attribute for the
// panel needs an entry in both places.
std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    // Details are given by member name, and a member left out keeps the default of
    // `AttributeDetails`. Stations take any number, zero and negative ones included, while the
    // frequency has to be above zero. The counter group is not always that of the thing named:
    // `corridorName` counts with the corridor surfaces. For the lock mode the number picks the
    // text: 1 shows text 1417 and 2 shows text 1418, both of RvcLand130. The module name matters
    // there, because 1418 without it is the text that texts.h calls `nothing`.
    return {
        // What commands offer for the regions of new corridors
        attributeRow(attr::regionStart, "CorridorAssemblyStartStation", {1058}, {1322}, station, stations,
                     {.isField = true, .range = anyNumber}),
        attributeRow(attr::regionEnd, "CorridorAssemblyEndStation", {1051}, {1319}, station, stations,
                     {.isField = true, .range = anyNumber}),
        attributeRow(attr::regionFrequency, "CorridorAssemblyFrequency", {1052}, {}, distance, information,
                     {.isField = true, .range = aboveZero}),
        attributeRow(attr::offsetAlignmentCount, "CorridorAssemblyNoOffsetAlignment", {1053}, {}, integer, information,
                     {.isField = true}),
        attributeRow(attr::regionOffsetAlignment, "CorridorAssemblyOffsetAlignment", {1055}, {1320}, object,
                     information, {.isField = true}),
        attributeRow(attr::offsetProfileCount, "CorridorAssemblyNoOffsetProfile", {1054}, {}, integer, information,
                     {.isField = true}),
        attributeRow(attr::regionOffsetProfile, "CorridorAssemblyOffsetProfile", {1057}, {1321}, object, information,
                     {.isField = true}),
        attributeRow(attr::newBaselineAlignment, "CorridorHorizontalAlignmentId", {1068}, {1328}, object, information,
                     {.isField = true}),
        attributeRow(attr::newBaselineProfile, "CorridorProfileId", {1070}, {1331}, object, information,
                     {.isField = true}),

        // Names
        attributeRow(attr::corridorNameTemplate, "CorridorNameTemplate", {1001}, {1330}, nameTemplate, nameTemplates,
                     inNames(CounterGroup::corridors)),
        attributeRow(attr::corridorSurfaceNameTemplate, "CorridorSurfaceNameTemplate", {1093}, {1335}, nameTemplate,
                     nameTemplates, inNames(CounterGroup::corridorSurfaces)),
        attributeRow(attr::baselineNameTemplate, "CorridorBaselineNameTemplate", {1062}, {1324}, nameTemplate,
                     nameTemplates, inNames(CounterGroup::baselines)),
        attributeRow(attr::regionNameTemplate, "CorridorRegionNameTemplate", {1074}, {1333}, nameTemplate,
                     nameTemplates, inNames(CounterGroup::regions)),
        attributeRow(attr::firstBaselineName, "CorridorFirstBaseline", {1066}, {1326}, text, nameTemplates,
                     inNames(CounterGroup::corridors)),
        attributeRow(attr::firstProfileName, "CorridorFirstProfile", {1067}, {1327}, text, nameTemplates,
                     inNames(CounterGroup::corridors)),
        attributeRow(attr::firstAssemblyName, "CorridorFirstAssembly", {1065}, {1325}, text, nameTemplates,
                     inNames(CounterGroup::corridors)),
        attributeRow(attr::corridorName, "CorridorName", {1069}, {1329}, text, nameTemplates,
                     inNames(CounterGroup::corridorSurfaces)),
        attributeRow(attr::nameOfBaselineAlignment, "CorridorBaselineAlignmentName", {1059}, {1323}, text,
                     nameTemplates, inNames(CounterGroup::baselines)),
        attributeRow(attr::nameOfRegionAssembly, "CorridorRegionAssemblyName", {1073}, {1332}, text, nameTemplates,
                     inNames(CounterGroup::regions)),
        attributeRow(attr::nextSurfaceNumber, "CorridorSurfaceNextNameCounterValue", {1094}, {}, text, nameTemplates,
                     {.isField = true}),
        attributeRow(attr::nextBaselineNumber, "CorridorBaselineNextNameCounterValue", {1063}, {}, text, nameTemplates),
        attributeRow(attr::nextRegionNumber, "CorridorRegionNextNameCounterValue", {1075}, {}, text, nameTemplates),

        // Styles
        attributeRow(attr::corridorStyle, "CorridorStyle", {1087}, {1334}, style, defaultStyles),
        attributeRow(attr::codeSetStyle, "RoadwayCodeSetStyle", {1225}, {1358}, style, defaultStyles),
        attributeRow(attr::codeSetStyleName, "RoadwayCodeSetStyleName", {1226}, {}, nameText, {},
                     {.ofClass = "RvcDbRoadwayStyleSet"}),
        attributeRow(attr::extractedLineCodeSetStyle, "CodeSetStyle4ExtractedFeatureLine", {1704}, {1705}, style,
                     defaultStyles),
        attributeRow(attr::corridorSurfaceStyle, "CorridorSurfaceStyle", {1095}, {1336}, style, defaultStyles,
                     {.isField = true}),

        // Feature lines
        attributeRow(attr::corridorLineNameTemplate, "CorridorFeatureLineNameTemplate", {2077, "RvcLand130"}, {},
                     nameTemplate, nameTemplates,
                     {.isField = true,
                      .ofClass = "RvcDbAutoCorridorFeatureLine",
                      .counterGroup = CounterGroup::automaticFeatureLines}),
        attributeRow(attr::lineCode, "CorridorFeaturelineCode", {1064}, {}, text, featureLines, {.isField = true}),
        attributeRow(attr::lineOffsetAlignment, "CorridorFeaturelineBaselineName", {1060}, {}, nameText, featureLines,
                     {.isField = true}),
        attributeRow(attr::lineRegion, "CorridorFeaturelineRegionName", {1699}, {}, none, {}, {.isField = true}),
        attributeRow(attr::lineSide, "CorridorFeaturelineSide", {1701}, {}, none, {}, {.isField = true}),

        // A corridor, its surfaces and its parts
        attributeRow(attr::ownCorridor, "CorridorId", {1422}, {}, object, information),
        attributeRow(attr::corridorSurfaceGuid, "CorridorSurfaceGuid", {1091}, {}, none),
        attributeRow(attr::corridorSurfaceName, "CorridorSurfaceName", {1092}, {}, nameText, information),
        attributeRow(attr::baselineAlignmentName, "CorridorBaselineName", {1061}, {}, nameText, information),
        attributeRow(attr::regionAssemblyName, "CorridorAssemblyName", {1072}, {}, nameText, information),
        attributeRow(attr::regionAlignmentName, "CorridorAssemblyAlignmentName", {1071}, {}, nameText, information),
        attributeRow(attr::regionProfileName, "CorridorAssemblyProfileName", {1076}, {}, nameText, information),
        attributeRow(attr::offsetBaselineLine, "CorridorAssemblyOffsetName", {1056}, {}, nameText, information),
        attributeRow(attr::isStatic, "IsCorridorStatic", {1201}, {}, trueFalse, information),
        attributeRow(attr::regionLockMode, "CorridorRegionLockMode", {1506}, {1507}, choice, regions,
                     {.isField = true, .choices = {{1, {1417, "RvcLand130"}}, {2, {1418, "RvcLand130"}}}}),
    };
}
// Constructing this object hands the table over while the module loads. The language does not fix
// the order in which different source files set up such objects, so the table has to be built from
// constants alone: ids, names and the numbers of texts. A text looked up with `resourceText` at
// this point could come too early. Nothing outside can name an object in an unnamed namespace, so
// the file has to be linked in for this effect alone.
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

} // namespace
