/*
 * Declares the settings of the corridor section view and fills in their defaults. definitions()
 * describes the attributes, and a static object hands them over when the module is loaded. The
 * table `rows` holds the default for each setting that has a fixed rule, either as a plain value
 * or as a function for what depends on the drawing or on the value already there.
 * setSectionViewDefaults applies that table to a settings object and adds the one default that its
 * caller chooses. Both tables use the same attribute ids, so a new setting usually needs a row in
 * each.
 */
#include "roadway/corridor/model/section_view_settings.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/framework/display.h"
#include "platform/geometry/fuzzy.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/settings.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/style_classes.h"

#include <limits>

namespace {

using namespace headings;
// Headings for the rows below that this file adds to those from `headings`; the number in each
// picks a resource text.
constexpr ResourceText view{3731}, grid{3735}, gridTexts{3736}, slider{3741};

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    // Each row ties an attribute id to a quoted name, its texts, a kind of value and mostly a
    // heading. The scale and both grid intervals are limited with fromZero, and majorLineEvery
    // starts at 2. The clip distances have no range here, since one of them is negative by
    // default; clipDistance below looks after their sign. axisAtProfile has neither a second text
    // nor a heading, and its kind is none.
    return {
        attributeRow(attr::arrangesViewports, "CorridorViewSectionAutoViewportConfig", {1580}, {1634}, onOff, view),
        attributeRow(attr::sectionViewScale, "DefaultCorridorViewSectionViewScale", {1581}, {1608}, number, view,
                     {.range = fromZero}),
        attributeRow(attr::createsProfile, "CreateProfileFromCorridorCmdProps", {1582}, {1609}, yesNo, featureLines),
        attributeRow(attr::rebuildsLittleOnExit, "DefaultCorridorViewSectionMinRebuildOnExit", {1583}, {1610}, yesNo,
                     view),
        attributeRow(attr::hidesOtherLayers, "DefaultCorridorViewSectionTurnoffUnassociatedLayers", {1584}, {1611},
                     yesNo, view),
        attributeRow(attr::showsSlider, "DefaultCorridorViewSectionSlider", {1585}, {1616}, yesNo, slider),
        attributeRow(attr::rebuildsOnEdit, "DefaultCorridorViewSectionRebuildOnEdit", {1586}, {1612}, yesNo, view),
        attributeRow(attr::sectionViewCodeSetStyle, "DefaultCorridorViewSectionCodeSetStyle", {1587}, {1613}, style,
                     defaultStyles),
        attributeRow(attr::frontClipDistance, "DefaultCorridorViewSectionFrontClipDistance", {1588}, {1614}, number,
                     view),
        attributeRow(attr::backClipDistance, "DefaultCorridorViewSectionBackClipDistance", {1589}, {1615}, number,
                     view),
        attributeRow(attr::showsHorizontalGrid, "DefaultCorridorViewSectionHorizontalGrid", {1590}, {1617}, yesNo,
                     grid),
        attributeRow(attr::showsVerticalGrid, "DefaultCorridorViewSectionVerticalGrid", {1591}, {1618}, yesNo, grid),
        attributeRow(attr::horizontalGridInterval, "DefaultCorridorViewSectionHorizontalGridInterval", {1592}, {1621},
                     distance, grid, {.range = fromZero}),
        attributeRow(attr::verticalGridInterval, "DefaultCorridorViewSectionVerticalGridInterval", {1593}, {1622},
                     distance, grid, {.range = fromZero}),
        attributeRow(attr::adaptsGrid, "DefaultCorridorViewSectionAdaptGridEnable", {1594}, {1619}, onOff, grid),
        attributeRow(attr::majorLineEvery, "DefaultCorridorViewSectionAdaptGridMajorLineEvery", {1595}, {1620}, integer,
                     grid, {.range = Range{2, std::numeric_limits<int32_t>::max()}}),
        attributeRow(attr::gridColour, "DefaultCorridorViewSectionGridColor", {1596}, {1623}, colour, grid),
        attributeRow(attr::majorGridColour, "DefaultCorridorViewSectionMajorGridColor", {1597}, {1624}, colour, grid),
        attributeRow(attr::showsCentreAxis, "DefaultCorridorViewSectionCenterAxis", {1598}, {1625}, yesNo, grid),
        attributeRow(attr::centreAxisColour, "DefaultCorridorViewSectionCenterAxisColor", {1599}, {1626}, colour, grid),
        attributeRow(attr::axisAtProfile, "DefaultCorridorViewSectionHorizontalAxisAtPFGradePoint", {1600}, {}, none),
        attributeRow(attr::gridTextStyle, "DefaultCorridorViewSectionGridTextStyle", {1601}, {1627}, textStyle,
                     gridTexts),
        attributeRow(attr::gridTextColour, "DefaultCorridorViewSectionGridTextColor", {1602}, {1628}, colour,
                     gridTexts),
        attributeRow(attr::gridTextHeight, "DefaultCorridorViewSectionGridTextHeightPercentage", {1603}, {1629},
                     percentage, gridTexts, {.range = Range{0, 0.5}}),
        attributeRow(attr::labelsCentreAxis, "DefaultCorridorViewSectionGridTextCenterAxisAnnotation", {1604}, {1630},
                     yesNo, gridTexts),
        attributeRow(attr::widthWithoutRegion, "CorrCSVWidthForNoRegion", {1605}, {1631}, distance, view),
        attributeRow(attr::sliderColour, "CoorCSVAlignmentSliderColor", {1606}, {1632}, colour, slider),
        attributeRow(attr::profileSliderColour, "CoorCSVProfileViewSliderColor", {1607}, {1633}, colour, slider),
    };
}
// Does its work in the constructor, during static initialization. Nothing else here names it, yet
// without it the definitions would not be handed over.
const RvcAttributeInitializer initializer("RvcCsiCorridor", definitions());

// Appears only in the row of defaults that removes it. The id must not be given to a new
// attribute, as that row would go on removing it.
constexpr uint32_t oldCodeSetStyle = 0x0F02E101;

/// Keeps a clip distance on its side of the section.
defaults::Repaired clipDistance(uint32_t id, double standard) {
    // The sign of the standard tells which side is right. With a standard of 0.1, a stored 2.5
    // stays, while -2.5 becomes 0.1; with -0.1, a stored -3 stays and 3 becomes -0.1. A missing
    // value counts as 0, and 0 within the tolerance lies on neither side, so both give the
    // standard. The lambda copies id and standard because it is kept in the table long after this
    // call has returned.
    return {[=](const RvcAttribute& present) {
        const double distance = present.hasValue() ? present.asDouble().value_or(noValue) : 0;
        const bool isRightSide = standard > 0 ? RvcGeUtils::fuzzyGreaterThan(distance, 0, CxGeContext::gTol.equalPoint)
                                              : RvcGeUtils::fuzzyLessThan(distance, 0, CxGeContext::gTol.equalPoint);
        return isRightSide ? present : RvcAttribute(id, standard);
    }};
}

// A function and not a fixed id, because the style has to be found in the drawing whose settings
// are being filled.
CxDbObjectId standardCodeSetStyle(CxDbDatabase* drawing) { return defaultStyle(styles::codeSet, drawing, true); }

CxDbObjectId standardGridTextStyle(CxDbDatabase* drawing) {
    // If the text styles cannot be opened, the result is a null id. The drawing itself must not be
    // null.
    const auto all = open<ObjectDictionary>(drawing->textStyles(), Access::read);
    return all ? all->find(standardTextStyle) : CxDbObjectId();
}

// Three defined attributes get no default from here: createsProfile, rebuildsLittleOnExit and
// axisAtProfile. adaptsGrid is absent too, because its value comes from the caller of
// setSectionViewDefaults. Values must fit the ranges in definitions(): 10 for majorLineEvery is
// above its least value of 2, and 0.02 for gridTextHeight lies between 0 and 0.5. The two styles
// are given as functions, and the two clip distances as rules that keep a stored value if its sign
// is right.
const SettingDefault rows[] = {
    {attr::sectionViewScale, 1.25},
    {attr::hidesOtherLayers, false},
    {oldCodeSetStyle, defaults::Removed{}},
    {attr::sectionViewCodeSetStyle, defaults::Reference{standardCodeSetStyle, defaults::asReturned}},
    {attr::rebuildsOnEdit, true},
    {attr::frontClipDistance, clipDistance(attr::frontClipDistance, 0.1)},
    {attr::backClipDistance, clipDistance(attr::backClipDistance, -0.1)},
    {attr::showsSlider, true},
    {attr::showsHorizontalGrid, true},
    {attr::showsVerticalGrid, true},
    {attr::horizontalGridInterval, 10.0},
    {attr::verticalGridInterval, 10.0},
    {attr::majorLineEvery, 10},
    {attr::gridColour, defaults::ColourIndex{5}},
    {attr::majorGridColour, defaults::ColourIndex{4}},
    {attr::showsCentreAxis, true},
    {attr::centreAxisColour, defaults::ColourIndex{5}},
    {attr::gridTextStyle, defaults::Reference{standardGridTextStyle, defaults::asReturned}},
    {attr::gridTextColour, defaults::ColourIndex{5}},
    {attr::gridTextHeight, 0.02},
    {attr::labelsCentreAxis, false},
    {attr::widthWithoutRegion, defaults::Length{20, 70}},
    {attr::sliderColour, defaults::ColourIndex{7}},
    {attr::profileSliderColour, defaults::ColourIndex{7}},
    {attr::arrangesViewports, false},
};

} // namespace

bool RvcCsiCorridor::setSectionViewDefaults(RvcDbSettings* settings, bool adaptsGrid) {
    // A table of one row, built on each call because its value is an argument, whereas `rows` is
    // fixed for the whole module.
    const SettingDefault adaptive[] = {{attr::adaptsGrid, adaptsGrid}};
    // The second table is filled only if the first one succeeded, so after a failure there
    // adaptsGrid is not touched. True means that both went through.
    return fillSettings(settings, rows) && fillSettings(settings, adaptive);
}
