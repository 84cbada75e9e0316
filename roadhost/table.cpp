/*
 * Lays out text tables and formats the numbers and headings that go into them. Printing takes two
 * passes over all rows, one to find the width of each column and one to pad the cells and write
 * them.
 */
#include "roadhost/table.h"

#include "platform/common/text.h"
#include "platform/common/unicode.h"
#include "platform/settings/units.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

void Table::print() const {
    // The headings become the first row, so they count towards the widths like other cells.
    std::vector<std::vector<std::string>> rows(1);
    for (const Column& column : columns_)
        rows[0].push_back(column.heading);
    rows.insert(rows.end(), rows_.begin(), rows_.end());
    std::vector<size_t> widths(columns_.size());
    // Widths are counted in characters, not bytes: "m²" takes three bytes in UTF-8 but two places
    // on the screen.
    for (const auto& row : rows)
        for (size_t i = 0; i < widths.size(); ++i)
            widths[i] = std::max(widths[i], characterCount(row[i]));
    for (const auto& row : rows) {
        std::string line;
        for (size_t i = 0; i < widths.size(); ++i) {
            const std::string space(widths[i] - characterCount(row[i]), ' ');
            line += "  " + (columns_[i].side == left ? row[i] + space : space + row[i]);
        }
        // Removes the padding after the last cell. For a blank line the search gives npos, and
        // npos + 1 is 0, so the whole line is erased.
        line.erase(line.find_last_not_of(' ') + 1);
        std::puts(line.c_str());
    }
}

std::string rounded(double value, int decimals) {
    const double unit = std::pow(10, -decimals);
    // The inner call builds the format, such as "%.2lf". Values that would round to zero are
    // replaced by 0 first: -0.004 with two decimals lies below 0.01 / 2 and prints as "0.00",
    // without a minus sign.
    return formatText(formatText("%%.%dlf", decimals), std::abs(value) < unit / 2 ? 0 : value);
}

static std::string withUnit(const std::string& heading, const char* power) {
    return heading + " (" + unitSign(linearUnit(nullptr)) + power + ")";
}
std::string lengthHeading(const std::string& heading) { return withUnit(heading, ""); }
std::string areaHeading(const std::string& heading) { return withUnit(heading, "²"); }
std::string volumeHeading(const std::string& heading) { return withUnit(heading, "³"); }
