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

constexpr std::string_view reports = "RvcQTO130";
constexpr ResourceText report(int32_t number) { return {number, reports}; }

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::reportType, "ComputeQTOReportType", report(19522), report(19541), choice, reporting,
                     {.choices = {{0, report(19539)}, {1, report(19540)}}}),
        attributeRow(attr::reportExtents, "ComputeQTOReportExtents", report(19523), report(19545), choice, reporting,
                     {.choices = {{0, report(19542)}, {1, report(19543)}, {2, report(19544)}}}),
        attributeRow(attr::reportSelectedItems, "ComputeQTOReportSelectedItems", report(19524), report(19546),
                     trueFalse, reporting),
        attributeRow(attr::reportBaselinePosition, "ComputeQTOReportBaselinePosition", report(19525), report(19547),
                     trueFalse, reporting),
        attributeRow(attr::reportStyleSheet, "ComputeQTOReportStyleSheet", report(19526), report(19548), text,
                     reporting),
        attributeRow(attr::reportTableFont, "ComputeQTOReportTableFont", report(19527), report(19549), font, reporting),
        attributeRow(attr::reportTableContent, "ComputeQTOReportTableContent", report(19528), {}, text, reporting,
                     {.isField = true}),
        attributeRow(attr::reportLengthType, "ComputeQTOLengthType", report(19529), report(19552), choice, reporting,
                     {.choices = {{0, report(19550)}, {1, report(19551)}}}),
        attributeRow(attr::reportPipeLengthType, "ComputeQTOPipeLengthType", report(19530), report(19555), choice,
                     reporting, {.choices = {{0, report(19553)}, {1, report(19554)}, {2, report(19564)}}}),
        attributeRow(attr::reportIncludesFormula, "ComputeQTOIncludeFormulaInReport", report(19531), report(19556),
                     trueFalse, reporting),
        attributeRow(attr::areaUsesCurrentLook, "QTOAssignPayItemToUseCurLayerAndColor", report(19532), report(19557),
                     trueFalse, areas),
        attributeRow(attr::areaHatchLayer, "QTOAssignPayItemToAreaHatchLayerName", report(19533), report(19558), layer,
                     areas),
        attributeRow(attr::areaHatchColour, "QTOAssignPayItemToAreaHatchColor", report(19534), report(19559), colour,
                     areas),
        attributeRow(attr::formulaLength, "QTOFormulaPayItemLength", report(19535), report(19560), distance,
                     information, {.isField = true}),
        attributeRow(attr::formulaArea, "QTOFormulaPayItemArea", report(19536), report(19561), area, information,
                     {.isField = true}),
        attributeRow(attr::formulaCount, "QTOFormulaPayItemCount", report(19537), report(19562), integer, information,
                     {.isField = true}),
        attributeRow(attr::formulaDepth, "QTOFormulaPayItemDepth", report(19538), report(19563), distance, information,
                     {.isField = true}),

        attributeRow(attr::appliesCurveCorrection, "QuantityTakeoffCommandPropsApplyCurveCorrectionTolerance", {1642},
                     {1646}, trueFalse, computing),
        attributeRow(attr::curveCorrectionTolerance, "QuantityTakeoffCommandPropsCurveCorrectionTolerance", {1643},
                     {1646}, angle, computing),
        attributeRow(attr::writesXmlReport, "QuantityTakeoffCommandPropsGenerateXMLReport", {1644}, {1646}, trueFalse,
                     general),
        attributeRow(attr::volumeMethod, "QuantityTakeoffCommandPropsVolumeComputationMethod", {1645}, {}, choice,
                     computing, {.choices = {{0, {1647}}, {1, {1648}}, {2, {1649}}}}),
        attributeRow(attr::namesVerticalLink, "QuantityTakeoffCommandPropsSpecifyVerticalLink", {1672}, {}, trueFalse,
                     computing, {.isField = true}),
    };
}
const RvcAttributeInitializer initializer("RvcCsiQuantityTakeoff", definitions());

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
    for (const AttributeDefinition& row : definitions()) {
        const bool isOfReport = row.displayName.module == reports;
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
