// Units and formats as a drawing keeps them.
#include "platform/attributes/attribute_definitions.h"
#include "platform/host/db/database.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"

#include <algorithm>
#include <cmath>

namespace {

// Enlarges sizes on paper to sizes in the drawing: in a drawing in metres, 38 mm become 38 / 1000
// * 100 = 3.8.
constexpr double sectionScale = 100;

struct GroupRow {
    ValueKind kind;
    FormatGroup group;
    int dimension;
    Unit metric, other; // 0: the drawing's linear unit
    int32_t precision;
};
// The kinds whose format can be set in a drawing. A kind without a row here gets fixed values in
// valueFormat, which then reads no settings.
constexpr GroupRow groups[] = {
    {ValueKind::distance, FormatGroup::distance, 1, 0, 0, 3},
    {ValueKind::elevation, FormatGroup::elevation, 1, 0, 0, 3},
    {ValueKind::station, FormatGroup::station, 1, 0, 0, 2},
    {ValueKind::area, FormatGroup::area, 2, unit::squareMetre, unit::squareFoot, 3},
    {ValueKind::volume, FormatGroup::volume, 3, unit::cubicMetre, unit::cubicYard, 3},
};

bool isMetricUnit(Unit unit) { return unit == unit::metre || unit == unit::kilometre; }

// Areas and volumes do not follow the linear unit itself, only its system: a drawing in kilometres
// still shows square metres.
Unit shownUnit(const GroupRow& row, Unit linear) {
    if (row.metric == 0) return linear;
    return isMetricUnit(linear) ? row.metric : row.other;
}

int32_t delimiterPosition(Unit linear) {
    return isMetricUnit(linear) ? ValueFormat::threeDigits : ValueFormat::twoDigits;
}

/// The factor from drawing units, to the power of the dimension, to the unit that is shown.
double scaleTo(Unit shown, Unit linear, int dimension) {
    // Indexed by the dimension less one, so the dimension must lie between 1 and 3.
    constexpr Unit metres[] = {unit::metre, unit::squareMetre, unit::cubicMetre};
    if (dimension == 1) return convertUnits(1, linear, shown);
    // The length of one drawing unit goes to metres before it is raised to the power. For an area
    // in a drawing in kilometres that is 1000 squared, so the factor to square metres is
    // 1,000,000.
    return convertUnits(std::pow(convertUnits(1, linear, unit::metre), dimension), metres[dimension - 1], shown);
}

} // namespace

// The unit set for distances counts as the unit of the whole drawing; where it is not set, metre
// does.
Unit linearUnit(const CxDbDatabase* database) {
    return setting(const_cast<CxDbDatabase*>(database), "", formatAttribute(FormatGroup::distance, FormatItem::unit),
                   unit::metre);
}

// Changes all groups together, so that the distance unit, which linearUnit reads, agrees with the
// others. With feet, the three kinds of length get feet, areas square feet and volumes cubic
// yards. Nothing happens if the settings cannot be opened for writing.
void setLinearUnit(CxDbDatabase& database, Unit unit) {
    const auto settings = open<RvcDbSettings>(commandSettings(&database, ""), Access::write);
    if (!settings) return;
    for (const GroupRow& row : groups)
        setValue(*settings, formatAttribute(row.group, FormatItem::unit), shownUnit(row, unit));
    setValue(*settings, formatAttribute(FormatGroup::station, FormatItem::delimiterPosition), delimiterPosition(unit));
}

bool isMetric(const CxDbDatabase* database) { return isMetricUnit(linearUnit(database)); }

// The caller gives a length for each system; the drawing's unit picks one of them, and the result
// is in that unit.
double drawingLength(const CxDbDatabase* database, double metres, double feet) {
    const Unit linear = linearUnit(database);
    return isMetricUnit(linear) ? convertUnits(metres, unit::metre, linear) : convertUnits(feet, unit::foot, linear);
}

double plotSize(const CxDbDatabase* database, double millimetres, double inches) {
    const Unit linear = linearUnit(database);
    return sectionScale * (isMetricUnit(linear) ? convertUnits(millimetres / 1000, unit::metre, linear)
                                                : convertUnits(inches, unit::inch, linear));
}

ValueFormat valueFormat(uint32_t attributeId, CxDbObjectId settings) {
    ValueFormat format;
    if (const AttributeDefinition* definition = attributeDefinition(attributeId)) format.kind = definition->kind;
    const auto* row = std::ranges::find(groups, format.kind, &GroupRow::kind);
    // Kinds without a row keep the default format apart from the precision: 3 for none, number and
    // ratio, 2 for the others.
    if (row == std::end(groups)) {
        const bool isPlain = format.kind == ValueKind::none || format.kind == ValueKind::number;
        format.precision = isPlain || format.kind == ValueKind::ratio ? 3 : 2;
        return format;
    }

    const auto source = open<RvcDbSettings>(settings, Access::read);
    // Each item falls back on its own, so settings that hold only some of the items still give a
    // full format.
    const auto read = [&](FormatItem item, int32_t otherwise) {
        return source ? valueOf(*source, formatAttribute(row->group, item), otherwise) : otherwise;
    };
    // Null settings belong to no drawing that could be asked for its unit, so metre is assumed.
    const Unit linear = settings.isNull() ? unit::metre : linearUnit(settings.database());
    format.scale = scaleTo(read(FormatItem::unit, shownUnit(*row, linear)), linear, row->dimension);
    format.precision = read(FormatItem::precision, row->precision);
    format.rounding = read(FormatItem::rounding, format.rounding);
    format.sign = read(FormatItem::sign, format.sign);
    // Only stations read these items; for the other kinds they keep the defaults of ValueFormat.
    if (format.kind == ValueKind::station) {
        format.stationFormat = read(FormatItem::stationFormat, format.stationFormat);
        format.delimiter = read(FormatItem::delimiter, format.delimiter);
        format.delimiterPosition = read(FormatItem::delimiterPosition, delimiterPosition(linear));
        format.dropDecimals = read(FormatItem::dropDecimals, format.dropDecimals);
        format.minimumWidth = read(FormatItem::minimumWidth, format.minimumWidth);
    }
    return format;
}
