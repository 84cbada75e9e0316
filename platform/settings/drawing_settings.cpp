// The settings of drawings, and of the commands for alignments and profiles.
#include "platform/attributes/attribute_ids.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"

namespace {

// Collects the rows first and writes them with one call. The values describe a metric drawing and
// match what valueFormat assumes for metres when an item is missing; change both together.
bool fillFormats(RvcDbSettings* settings) {
    std::vector<SettingDefault> rows;
    const auto add = [&rows](FormatGroup group, FormatItem item, int32_t value) {
        rows.push_back({formatAttribute(group, item), value});
    };
    using enum FormatGroup;
    for (const FormatGroup group : {distance, elevation, area, volume, station}) {
        add(group, FormatItem::precision, group == station ? 2 : 3);
        add(group, FormatItem::rounding, ValueFormat::roundHalfUp);
        add(group, FormatItem::sign, ValueFormat::minusSign);
    }
    // linearUnit looks only at the distance unit, while valueFormat reads the unit of each group.
    // The units here must therefore belong to one system, as setLinearUnit keeps them later.
    for (const FormatGroup group : {distance, elevation, station})
        add(group, FormatItem::unit, unit::metre);
    add(area, FormatItem::unit, unit::squareMetre);
    add(volume, FormatItem::unit, unit::cubicMetre);
    add(station, FormatItem::stationFormat, ValueFormat::delimitedStation);
    add(station, FormatItem::delimiter, ValueFormat::plus);
    // Three digits is the choice for metric units; setLinearUnit replaces it when the drawing
    // changes to another system.
    add(station, FormatItem::delimiterPosition, ValueFormat::threeDigits);
    add(station, FormatItem::dropDecimals, ValueFormat::kept);
    add(station, FormatItem::minimumWidth, -1);
    return fillSettings(settings, rows);
}

// Defaults that hold whatever the drawing's unit is. The one that depends on the unit,
// placeDistance, is worked out in fillDrawing.
const SettingDefault drawingRows[] = {
    {attr::layer, "0"},          {attr::layerModifier, 0},      {attr::layerText, ""},
    {attr::layerAtOnce, false},  {attr::oldLayer, "0"},         {attr::oldLayerModifier, 0},
    {attr::oldLayerText, ""},    {attr::oldLayerAtOnce, false}, {attr::labelVisible, true},
    {attr::labelFlipped, false}, {attr::labelPinned, false},    {attr::labelSpacing, 100.0},
    {attr::placeMode, 1},        {attr::trafficSide, 0},        {attr::rebuildsItself, true},
    {attr::arcTolerance, 0.01},
};

// Fills in three steps and stops at the first that fails, which leaves the settings of the earlier
// steps in place.
bool fillDrawing(RvcDbSettings* settings) {
    if (!fillFormats(settings) || !fillSettings(settings, drawingRows)) return false;
    // The formats are filled before this because plotSize asks for the drawing's linear unit. In
    // metres the result is 38 / 1000 * 100 = 3.8; in a unit that is not metric the 1.5 inches
    // count instead, also times 100.
    const SettingDefault distance[] = {{attr::placeDistance, plotSize(settings->database(), 38, 1.5)}};
    return fillSettings(settings, distance);
}

const SettingDefault alignmentRows[] = {
    {attr::offsetOption, false},   {attr::creationOption, false}, {attr::creationLength, defaults::Length{100, 65}},
    {attr::creationOption2, true}, {attr::creationOption3, true}, {attr::creationChoice, 2050},
    {attr::creationChoice2, 2306}, {attr::creationKind, 2},
};
bool fillAlignment(RvcDbSettings* settings) { return fillSettings(settings, alignmentRows); }

const RvcCommandSettingsEntry entries[] = {
    {"Drawing", "", "", fillDrawing},
    {"Alignment", "RvcAlignment", "RvcAlignment", fillAlignment},
    {"Alignment", "RvcAlignment\\RvcCreateOffsetAlignment", "RvcCreateOffsetAlignment"},
    {"Profile", "RvcVAlignment", "RvcVAlignment"},
};

} // namespace
