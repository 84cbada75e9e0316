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
constexpr ResourceText none{}, view{3731}, grid{3735}, gridTexts{3736}, slider{3741};

constexpr double highest = std::numeric_limits<double>::max();
constexpr Range fromZero{0, highest};

struct Look {
    int option = 0;
    std::optional<Range> range = {};
};

AttributeDefinition definition(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                               ValueKind kind, const ResourceText& heading, Look look = {}) {
    AttributeDefinition row{id, name};
    row.displayName = {displayName};
    row.description = {description};
    row.kind = kind;
    row.heading = heading;
    row.option = look.option;
    row.range = look.range;
    return row;
}

constexpr auto yesNo = ValueKind::yesNo;
constexpr auto onOff = ValueKind::onOff;
constexpr auto colour = ValueKind::colour;

const AttributeDefinition definitions[] = {
    definition(attr::arrangesViewports, "CorridorViewSectionAutoViewportConfig", 1580, 1634, onOff, view),
    definition(attr::sectionViewScale, "DefaultCorridorViewSectionViewScale", 1581, 1608, ValueKind::number, view,
               {0, fromZero}),
    definition(attr::createsProfile, "CreateProfileFromCorridorCmdProps", 1582, 1609, yesNo, featureLines),
    definition(attr::rebuildsLittleOnExit, "DefaultCorridorViewSectionMinRebuildOnExit", 1583, 1610, yesNo, view),
    definition(attr::hidesOtherLayers, "DefaultCorridorViewSectionTurnoffUnassociatedLayers", 1584, 1611, yesNo, view),
    definition(attr::showsSlider, "DefaultCorridorViewSectionSlider", 1585, 1616, yesNo, slider),
    definition(attr::rebuildsOnEdit, "DefaultCorridorViewSectionRebuildOnEdit", 1586, 1612, yesNo, view),
    definition(attr::sectionViewCodeSetStyle, "DefaultCorridorViewSectionCodeSetStyle", 1587, 1613, ValueKind::style,
               defaultStyles),
    definition(attr::frontClipDistance, "DefaultCorridorViewSectionFrontClipDistance", 1588, 1614, ValueKind::number,
               view, {5}),
    definition(attr::backClipDistance, "DefaultCorridorViewSectionBackClipDistance", 1589, 1615, ValueKind::number,
               view, {6}),
    definition(attr::showsHorizontalGrid, "DefaultCorridorViewSectionHorizontalGrid", 1590, 1617, yesNo, grid),
    definition(attr::showsVerticalGrid, "DefaultCorridorViewSectionVerticalGrid", 1591, 1618, yesNo, grid),
    definition(attr::horizontalGridInterval, "DefaultCorridorViewSectionHorizontalGridInterval", 1592, 1621,
               ValueKind::distance, grid, {1, fromZero}),
    definition(attr::verticalGridInterval, "DefaultCorridorViewSectionVerticalGridInterval", 1593, 1622,
               ValueKind::distance, grid, {1, fromZero}),
    definition(attr::adaptsGrid, "DefaultCorridorViewSectionAdaptGridEnable", 1594, 1619, onOff, grid),
    definition(attr::majorLineEvery, "DefaultCorridorViewSectionAdaptGridMajorLineEvery", 1595, 1620,
               ValueKind::integer, grid, {0, Range{2, std::numeric_limits<int32_t>::max()}}),
    definition(attr::gridColour, "DefaultCorridorViewSectionGridColor", 1596, 1623, colour, grid),
    definition(attr::majorGridColour, "DefaultCorridorViewSectionMajorGridColor", 1597, 1624, colour, grid),
    definition(attr::showsCentreAxis, "DefaultCorridorViewSectionCenterAxis", 1598, 1625, yesNo, grid),
    definition(attr::centreAxisColour, "DefaultCorridorViewSectionCenterAxisColor", 1599, 1626, colour, grid),
    definition(attr::axisAtProfile, "DefaultCorridorViewSectionHorizontalAxisAtPFGradePoint", 1600, -1, ValueKind::none,
               none),
    definition(attr::gridTextStyle, "DefaultCorridorViewSectionGridTextStyle", 1601, 1627, ValueKind::textStyle,
               gridTexts),
    definition(attr::gridTextColour, "DefaultCorridorViewSectionGridTextColor", 1602, 1628, colour, gridTexts),
    definition(attr::gridTextHeight, "DefaultCorridorViewSectionGridTextHeightPercentage", 1603, 1629,
               ValueKind::percentage, gridTexts, {1, Range{0, 0.5}}),
    definition(attr::labelsCentreAxis, "DefaultCorridorViewSectionGridTextCenterAxisAnnotation", 1604, 1630, yesNo,
               gridTexts),
    definition(attr::widthWithoutRegion, "CorrCSVWidthForNoRegion", 1605, 1631, ValueKind::distance, view, {5}),
    definition(attr::sliderColour, "CoorCSVAlignmentSliderColor", 1606, 1632, colour, slider),
    definition(attr::profileSliderColour, "CoorCSVProfileViewSliderColor", 1607, 1633, colour, slider),
};
const RvcAttributeInitializer initializer("RvcCsiCorridor", definitions);

constexpr uint32_t oldCodeSetStyle = 0x0F02E101;

/// Keeps a clip distance on its side of the section.
defaults::Repaired clipDistance(uint32_t id, double standard) {
    return {[=](const RvcAttribute& present) {
        const double distance = present.hasValue() ? present.asDouble().value_or(noValue) : 0;
        const bool isRightSide = standard > 0 ? RvcGeUtils::fuzzyGreaterThan(distance, 0, CxGeContext::gTol.equalPoint)
                                              : RvcGeUtils::fuzzyLessThan(distance, 0, CxGeContext::gTol.equalPoint);
        return isRightSide ? present : RvcAttribute(id, standard);
    }};
}

CxDbObjectId standardCodeSetStyle(CxDbDatabase* drawing) { return defaultStyle(styles::codeSet, drawing, true); }

CxDbObjectId standardGridTextStyle(CxDbDatabase* drawing) {
    const auto all = open<ObjectDictionary>(drawing->textStyles(), Access::read);
    return all ? all->find(standardTextStyle) : CxDbObjectId();
}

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
    const SettingDefault adaptive[] = {{attr::adaptsGrid, adaptsGrid}};
    return fillSettings(settings, rows) && fillSettings(settings, adaptive);
}
