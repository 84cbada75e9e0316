// Units of measure, and numbers as people read them.
//
// Drawings hold plain numbers in their own linear unit. The format settings of a drawing and of its commands say in
// which unit and how exactly such a number is shown. The decimal sign is always the point.
#pragma once

#include "platform/attributes/value_kind.h"
#include "platform/host/db/object_id.h"

#include <cstdint>
#include <string>

/// A unit of measure. The numbers are filed in settings and written into reports.
using Unit = int32_t;
namespace unit {
constexpr Unit metre = 2, kilometre = 20, foot = 30 /* 0.3048 m */, inch = 31, yard = 33, mile = 44;
constexpr Unit squareMetre = 55, squareFoot = 56, acre = 57, hectare = 61, squareKilometre = 75, squareMile = 83,
               squareYard = 93;
constexpr Unit cubicMetre = 96, cubicFoot = 130, cubicYard = 153;
} // namespace unit

/// Converts a value; it comes back unchanged when one of the units is unknown or they measure different things.
double convertUnits(double value, Unit from, Unit to);

/// The sign of a unit of length, as "ft"; empty for all others.
std::string unitSign(Unit unit);

/// The unit of the drawing's coordinates; metres at first. Null: the working drawing.
Unit linearUnit(const CxDbDatabase* database);
/// Changes the unit of a drawing. Its formats follow; the numbers in it stay as they are.
void setLinearUnit(CxDbDatabase& database, Unit unit);
/// Whether the drawing's unit is metre or kilometre; every other unit is imperial.
bool isMetric(const CxDbDatabase* database);
/// A length in drawing units. The first counts in metric drawings, the second in others.
double drawingLength(const CxDbDatabase* database, double metres, double feet);
/// A size on paper in drawing units, at the scale 1:100 in which cross-sections are plotted. The first counts in metric
/// drawings, the second in others.
double plotSize(const CxDbDatabase* database, double millimetres, double inches);

/// How a number becomes text. The numbers of the choices are filed in settings.
struct ValueFormat {
    enum Rounding : int32_t { roundHalfUp = 2433 /* half away from zero */, awayFromZero = 2434, towardsZero = 2435 };
    enum Sign : int32_t { minusSign = 2593, brackets = 2594 /* "(1)" */, alwaysSigned = 2595 };
    enum StationFormat : int32_t { decimalStation = 2468, delimitedStation = 2474, stationIndex = 2475 };
    /// Digits behind the delimiter: "1+0" to "1+0000".
    enum DelimiterPosition : int32_t { oneDigit = 2673, twoDigits = 2674, threeDigits = 2675, fourDigits = 2676 };
    enum DropDecimals : int32_t { dropped = 2705, kept = 2706 };
    enum Delimiter : int32_t {
        plus = 2689,
        minus = 2690,
        automatic = 2691, // the sign of the station stands in place of the delimiter: "1+000", "1-000"
        underscore = 2692,
        slash = 2695,
        chainage = 2696,
        kilometre = 2697
    };
    enum Number : int32_t { byKind = 0, plain = 2387, withPercentSign = 2388 /* the value is in percent already */ };

    ValueKind kind = ValueKind::number;
    double scale = 1; // what the number is multiplied by to be in the unit that is shown
    int32_t precision = 3;
    int32_t rounding = roundHalfUp;
    int32_t sign = minusSign;
    int32_t number = byKind;
    // stations only
    int32_t stationFormat = delimitedStation;
    int32_t delimiter = plus;
    int32_t delimiterPosition = threeDigits;
    int32_t dropDecimals = kept; // of whole numbers
    int32_t minimumWidth = -1;   // filled with zeros in front
};

/// Writes a number like "1+234.57", "-2.00%", "6:1" or "3.600". Kinds that are no numbers are written as plain ones.
std::string formatValue(double value, const ValueFormat& format);

/// The format of an attribute, by its kind, from a settings object and its fallbacks. Null: the usual one.
ValueFormat valueFormat(uint32_t attributeId, CxDbObjectId settings);

/// The kinds of numbers that have format settings. Only stations have more than the first four items.
enum class FormatGroup : uint32_t {
    distance = 0x034080,
    elevation = 0x0340C0,
    area = 0x034100,
    volume = 0x034140,
    station = 0x0342C0
};
enum class FormatItem : uint32_t {
    unit = 0,
    precision = 1,
    rounding = 2,
    sign = 6,
    stationFormat = 3,
    delimiterPosition = 9,
    dropDecimals = 10,
    minimumWidth = 11,
    delimiter = 14
};
constexpr uint32_t formatAttribute(FormatGroup group, FormatItem item) {
    const bool isNumber = item == FormatItem::precision || item == FormatItem::minimumWidth;
    return (isNumber ? 0x01000000u : 0x0D000000u) | static_cast<uint32_t>(group) | static_cast<uint32_t>(item);
}
