#include "roadway/quantities/settings.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/attributes/name_handle.h"
#include "platform/settings/layers.h"
#include "roadway/common/command_group.h"
#include "roadway/quantities/attribute_ids.h"
#include "roadway/quantities/criteria.h"
#include "roadway/styles/style_classes.h"

#include <numbers>

namespace {

constexpr std::string_view takeOff = "RvcQuantityTakeoff\\RvcTakeOff";
constexpr std::string_view computeMaterials = "RvcQuantityTakeoff\\RvcComputeMaterials";
constexpr std::string_view assignToArea = "RvcQuantityTakeoff\\RvcAssignPayItemToArea";

constexpr double oneDegree = std::numbers::pi / 180;

using headings::information;
constexpr ResourceText general{3748}, computing{3783}, reporting{3784}, areas{3785};

AttributeDefinition property(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                             ValueKind kind, const ResourceText& heading) {
    return {.id = id,
            .name = name,
            .displayName = {displayName},
            .description = {description},
            .kind = kind,
            .heading = heading};
}
ResourceText reportText(int32_t number) { return {number, "RvcQTO130"}; }
AttributeDefinition report(uint32_t id, std::string_view name, int32_t displayName, int32_t description, ValueKind kind,
                           const ResourceText& heading = reporting, std::initializer_list<int32_t> choices = {}) {
    AttributeDefinition row{
        .id = id, .name = name, .displayName = reportText(displayName), .kind = kind, .heading = heading};
    if (description) row.description = reportText(description);
    for (const int32_t text : choices)
        row.choices.push_back({static_cast<int32_t>(row.choices.size()), reportText(text)});
    return row;
}
AttributeDefinition field(AttributeDefinition row) {
    row.isField = true;
    return row;
}
AttributeDefinition method() {
    AttributeDefinition row = property(attr::volumeMethod, "QuantityTakeoffCommandPropsVolumeComputationMethod", 1645,
                                       0, ValueKind::choice, computing);
    row.choices = {{0, {1647}}, {1, {1648}}, {2, {1649}}};
    return row;
}

using enum ValueKind;
const AttributeDefinition definitions[] = {
    report(attr::reportType, "ComputeQTOReportType", 19522, 19541, choice, reporting, {19539, 19540}),
    report(attr::reportExtents, "ComputeQTOReportExtents", 19523, 19545, choice, reporting, {19542, 19543, 19544}),
    report(attr::reportSelectedItems, "ComputeQTOReportSelectedItems", 19524, 19546, trueFalse),
    report(attr::reportBaselinePosition, "ComputeQTOReportBaselinePosition", 19525, 19547, trueFalse),
    report(attr::reportStyleSheet, "ComputeQTOReportStyleSheet", 19526, 19548, text),
    report(attr::reportTableFont, "ComputeQTOReportTableFont", 19527, 19549, font),
    field(report(attr::reportTableContent, "ComputeQTOReportTableContent", 19528, 0, text)),
    report(attr::reportLengthType, "ComputeQTOLengthType", 19529, 19552, choice, reporting, {19550, 19551}),
    report(attr::reportPipeLengthType, "ComputeQTOPipeLengthType", 19530, 19555, choice, reporting,
           {19553, 19554, 19564}),
    report(attr::reportIncludesFormula, "ComputeQTOIncludeFormulaInReport", 19531, 19556, trueFalse),
    report(attr::areaUsesCurrentLook, "QTOAssignPayItemToUseCurLayerAndColor", 19532, 19557, trueFalse, areas),
    report(attr::areaHatchLayer, "QTOAssignPayItemToAreaHatchLayerName", 19533, 19558, layer, areas),
    report(attr::areaHatchColour, "QTOAssignPayItemToAreaHatchColor", 19534, 19559, colour, areas),
    field(report(attr::formulaLength, "QTOFormulaPayItemLength", 19535, 19560, distance, information)),
    field(report(attr::formulaArea, "QTOFormulaPayItemArea", 19536, 19561, area, information)),
    field(report(attr::formulaCount, "QTOFormulaPayItemCount", 19537, 19562, integer, information)),
    field(report(attr::formulaDepth, "QTOFormulaPayItemDepth", 19538, 19563, distance, information)),

    property(attr::appliesCurveCorrection, "QuantityTakeoffCommandPropsApplyCurveCorrectionTolerance", 1642, 1646,
             trueFalse, computing),
    property(attr::curveCorrectionTolerance, "QuantityTakeoffCommandPropsCurveCorrectionTolerance", 1643, 1646, angle,
             computing),
    property(attr::writesXmlReport, "QuantityTakeoffCommandPropsGenerateXMLReport", 1644, 1646, trueFalse, general),
    method(),
    field(property(attr::namesVerticalLink, "QuantityTakeoffCommandPropsSpecifyVerticalLink", 1672, 0, trueFalse,
                   computing)),
};
const RvcAttributeInitializer initializer("RvcCsiQuantityTakeoff", definitions);

// ---- What a drawing begins with

const SettingDefault tableDefaults[] = {
    {attr::volumeTableStyle, defaults::Reference{defaultStyle<styles::table3778>}},
    {attr::tableKind, 3778},
    {attr::volumeTableIsSplit, true},
    {attr::volumeTableRows, 20},
    {attr::volumeTableColumns, 3},
    {attr::volumeTableGap, 1.0 / 24},
    {attr::volumeTableOrder, 0},
};
const SettingDefault areaDefaults[] = {
    {attr::areaUsesCurrentLook, false},
    {attr::areaHatchLayer, defaults::Reference{[](CxDbDatabase* database) { return provideLayer("0", database); }}},
    {attr::areaHatchColour, defaults::ColourIndex{7}},
};
const SettingDefault materialDefaults[] = {
    {attr::appliesCurveCorrection, true},
    {attr::curveCorrectionTolerance, oneDegree},
    {attr::volumeMethod, 0},
    {attr::namesVerticalLink, true},
};
const SettingDefault reportDefaults[] = {{attr::writesXmlReport, false}};
const SettingDefault criteriaDefaults[] = {
    {attr::materialNameTemplate, defaults::Template{"@1524@ - (${0400101E})"}},
    {attr::materialListNameTemplate, defaults::Template{"@1525@ - (${0405F005})"}},
    {attr::defaultCriteria, defaults::Reference{defaultStyle<styles::quantityCriteria>, defaults::asReturned}},
    {attr::criteriaShapeStyle, defaults::Reference{defaultStyle<styles::shape>, defaults::asReturned}},
};
const SettingDefault takeOffDefaults[] = {
    {attr::reportType, 0},
    {attr::reportExtents, 0},
    {attr::reportSelectedItems, false},
    {attr::reportBaselinePosition, false},
    {attr::reportStyleSheet, std::string()},
    {attr::reportTableFont, defaults::Template{"{\\fCourier New|b0|i0|c0|p49;${04090036}}"}},
    {attr::reportLengthType, 1},
    {attr::reportPipeLengthType, 1},
    {attr::reportIncludesFormula, true},
};

template <const auto& rows> bool fillWithTables(RvcDbSettings* settings) {
    if (settings && settings->database()) RvcCsiQuantityTakeoff::ensureTableStyleKind(settings->database());
    return fillSettings(settings, rows);
}

const CommandGroup::Command commands[] = {
    {"RvcQuantityTakeoff", fillSettings<criteriaDefaults>},
    {"RvcAddMaterialVolumeTable", fillWithTables<tableDefaults>},
    {"RvcAddTotalVolumeTable", fillWithTables<tableDefaults>},
    {"RvcAsgnPayItemFromRtClk"},
    {"RvcAsgnPayItemToAreaRtClk"},
    {"RvcAssignPayItem"},
    {"RvcAssignPayItemToArea", fillSettings<areaDefaults>},
    {"RvcComputeMaterials", fillWithTables<materialDefaults>},
    {"RvcDeletePayItemFromObject"},
    {"RvcDetachQTOFiles"},
    {"RvcEditPayItemOnObject"},
    {"RvcEditQuantityTakeoffStyle"},
    {"RvcGenerateQuantitiesReport", fillWithTables<reportDefaults>},
    {"RvcQTOManager"},
    {"RvcShowQTOCmdSettings"},
    {"RvcTakeOff", fillSettings<takeOffDefaults>},
};
const CommandGroup group("RvcCsiQuantityTakeoff", "RvcQuantityTakeoff", commands);
const RvcCommandSettingsEntry criteria("RvcCsiQuantityTakeoff", "RvcQuantityTakeoffCriteria",
                                       "RvcQuantityTakeoffCriteria", trivialDefaults);

} // namespace

std::map<uint32_t, std::string> RvcCsiQuantityTakeoff::attributeCommandMap() {
    std::map<uint32_t, std::string> commandOf;
    for (const AttributeDefinition& row : definitions) {
        const bool isOfReport = row.displayName.module == "RvcQTO130";
        if (isOfReport) commandOf.emplace(row.id, row.heading.number == reporting.number ? takeOff : assignToArea);
    }
    return commandOf;
}

void RvcCsiQuantityTakeoff::ensureTableStyleKind(CxDbDatabase* database) {
    defaultStyle(styles::table3777, database, true);
}

EarthworkMethod earthworkMethod(CxDbDatabase* drawing) {
    EarthworkMethod method;
    method.mean = setting(drawing, computeMaterials, attr::volumeMethod, method.mean);
    method.leastTurn = setting(drawing, computeMaterials, attr::curveCorrectionTolerance, oneDegree);
    if (!setting(drawing, computeMaterials, attr::appliesCurveCorrection, true)) method.leastTurn.reset();
    return method;
}
