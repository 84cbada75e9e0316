/*
 * Turns numbers into text and converts between units, driven by two constant tables and the
 * settings in a ValueFormat. formatValue scales the number, has digits() round its magnitude into
 * text, and from there on edits that text: decimals dropped, delimiter set, zeros filled in,
 * ending and sign added last. The sign travels apart as a flag, so rounding and delimiting work on
 * a plain run of digits with at most one point.
 */
#include "platform/settings/units.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <numbers>
#include <string_view>

namespace {

struct UnitRow {
    Unit unit;
    int dimension;
    double inMetres; // to the power of the dimension
    // Rows of areas and volumes leave this out, which is why unitSign gives an empty text for
    // them.
    const char* sign = "";
};
constexpr double footInMetres = 0.3048, yardInMetres = 3 * footInMetres, mileInMetres = 5280 * footInMetres;
constexpr UnitRow unitTable[] = {
    {unit::metre, 1, 1, "m"},
    {unit::kilometre, 1, 1000, "km"},
    {unit::foot, 1, footInMetres, "ft"},
    {unit::inch, 1, footInMetres / 12, "in"},
    {unit::yard, 1, yardInMetres, "yd"},
    {unit::mile, 1, mileInMetres, "mi"},
    {unit::squareMetre, 2, 1},
    {unit::squareFoot, 2, footInMetres* footInMetres},
    {unit::acre, 2, 43560 * footInMetres* footInMetres},
    {unit::hectare, 2, 10'000},
    {unit::squareKilometre, 2, 1'000'000},
    {unit::squareMile, 2, mileInMetres* mileInMetres},
    {unit::squareYard, 2, yardInMetres* yardInMetres},
    {unit::cubicMetre, 3, 1},
    {unit::cubicFoot, 3, footInMetres* footInMetres* footInMetres},
    {unit::cubicYard, 3, yardInMetres* yardInMetres* yardInMetres},
};

// Null stands for a number that the table doesn't have. Otherwise the pointer leads into the
// static table and stays valid.
const UnitRow* findUnit(Unit wanted) {
    const auto* found = std::ranges::find(unitTable, wanted, &UnitRow::unit);
    return found == std::end(unitTable) ? nullptr : found;
}

/// Digits of a number that is not negative, rounded to the given number of decimals. A number within a millionth of a
/// last digit from a whole or half one counts as lying on it: 1.005 has the half that people see in it, also when it
/// was computed from the coordinates of a country.
std::string digits(double value, int decimals, int32_t rounding) {
    const double power = std::pow(10.0, decimals);
    const double scaled = value * power;
    // From 1e15 on neighbouring doubles lie an eighth or more apart, so hardly any decimals are
    // left to correct and to_chars gets the value as it came.
    if (scaled < 1e15) {
        const double halves = std::round(scaled * 2) / 2;
        // The relative part takes over at about 5.6e8, where it exceeds a millionth. For 1.005
        // with two decimals, scaled is just below 100.5 and halves is 100.5, so rounding gives
        // 1.01 instead of 1.00.
        const double noise = std::max(1e-6, 8 * std::numeric_limits<double>::epsilon() * scaled);
        const double exact = std::abs(scaled - halves) <= noise ? halves : scaled;
        value = (rounding == ValueFormat::awayFromZero  ? std::ceil(exact)
                 : rounding == ValueFormat::towardsZero ? std::floor(exact)
                                                        : std::round(exact)) /
                power;
    }
    // The largest double has 309 digits before the point; with the point and 15 decimals that
    // makes 325, so the text fits.
    std::array<char, 350> text{};
    const auto end = std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, decimals);
    return {text.data(), end.ptr};
}

bool isZero(std::string_view number) { return number.find_first_not_of("0.") == std::string_view::npos; }

std::string_view delimiterText(int32_t delimiter, bool negative) {
    switch (delimiter) {
    case ValueFormat::minus: return "-";
    case ValueFormat::automatic: return negative ? "-" : "+";
    case ValueFormat::underscore: return "_";
    case ValueFormat::slash: return "/";
    default: return "+";
    }
}

void delimitStation(std::string& number, const ValueFormat& format, bool negative) {
    // The choices are consecutive numbers: threeDigits is 2675, less 2673 is 2, plus 1 makes three
    // digits. Numbers out of range end at one or four.
    const auto behind =
        static_cast<size_t>(std::clamp<int32_t>(format.delimiterPosition - ValueFormat::oneDigit, 0, 3)) + 1;
    size_t whole = std::min(number.find('.'), number.size());
    // At least one digit has to stand before the delimiter. With three digits behind it, "5.00"
    // gets three zeros, becomes "0005.00" and then "0+005.00"; "1234.57" needs none and becomes
    // "1+234.57".
    if (whole <= behind) {
        number.insert(0, behind + 1 - whole, '0');
        whole = behind + 1;
    }
    number.insert(whole - behind, delimiterText(format.delimiter, negative));
}

std::string withSign(std::string number, bool negative, int32_t sign) {
    if (negative && sign == ValueFormat::brackets) return "(" + number + ")";
    if (negative) return "-" + number;
    return sign == ValueFormat::alwaysSigned ? "+" + number : number;
}

struct KindRow {
    ValueKind kind;
    double factor;
    std::string_view ending;
};
constexpr KindRow kindTable[] = {
    {ValueKind::slope, 100, "%"},      {ValueKind::percentSlope, 1, "%"},
    {ValueKind::percentage, 100, "%"}, {ValueKind::angle, 180 / std::numbers::pi, "°"},
    {ValueKind::ratio, 1, ":1"},
};

} // namespace

std::string unitSign(Unit unit) {
    const UnitRow* known = findUnit(unit);
    return known ? known->sign : "";
}

// Goes through metres to the power of the dimension: 1 mile to kilometres is 1609.344 / 1000 =
// 1.609344. Equal units return early, so the value keeps its last bit.
double convertUnits(double value, Unit from, Unit to) {
    const UnitRow* source = findUnit(from);
    const UnitRow* target = findUnit(to);
    if (from == to || !source || !target || source->dimension != target->dimension) return value;
    return value * source->inMetres / target->inMetres;
}

std::string formatValue(double value, const ValueFormat& format) {
    value *= format.scale;
    std::string_view ending;
    if (format.number == ValueFormat::withPercentSign) ending = "%";
    const auto* kind = std::ranges::find(kindTable, format.kind, &KindRow::kind);
    if (format.number == ValueFormat::byKind && kind != std::end(kindTable)) {
        value *= kind->factor;
        ending = kind->ending;
    }
    // Asked after the factors, because these can make a finite number overflow.
    if (!std::isfinite(value)) return std::isnan(value) ? "nan" : value < 0 ? "-inf" : "inf";

    const int decimals = std::clamp<int32_t>(format.precision, 0, 15);
    std::string number = digits(std::abs(value), decimals, format.rounding);
    // Decided on the rounded text, so that -0.001 with two decimals becomes "0.00" and not
    // "-0.00".
    bool negative = value < 0 && !isZero(number);
    if (format.kind == ValueKind::station && format.number == ValueFormat::byKind) {
        const size_t point = number.find('.');
        if (format.dropDecimals == ValueFormat::dropped && point != std::string::npos && isZero(number.substr(point)))
            number.erase(point);
        if (format.stationFormat != ValueFormat::decimalStation) {
            delimitStation(number, format, negative);
            // The delimiter shows the sign already; a minus or brackets would state it twice.
            if (format.delimiter == ValueFormat::automatic) negative = false;
        }
        // The width counts the delimiter and the decimals but not a sign, which is added later.
        // The usual -1 becomes 0 and fills nothing.
        const auto width = static_cast<size_t>(std::clamp<int32_t>(format.minimumWidth, 0, 40));
        if (number.size() < width) number.insert(0, width - number.size(), '0');
    }
    // "6.500" becomes "6.5" and "6.000" becomes "6". Without a point nothing may be cut, or "60"
    // would turn into "6".
    if (format.kind == ValueKind::ratio && number.find('.') != std::string::npos) {
        number.erase(number.find_last_not_of('0') + 1);
        if (number.back() == '.') number.pop_back();
    }
    return withSign(number.append(ending), negative, format.sign);
}
