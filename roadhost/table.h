// Tables for people to read: columns side by side under their headings.
#pragma once

#include <string>
#include <vector>

class Table {
public:
    enum Side { left, right }; // where cells stand in their column: numbers on the right
    struct Column {
        std::string heading;
        Side side = right;
    };
    explicit Table(std::vector<Column> columns) : columns_(std::move(columns)) {}

    /// Adds a row; takes a cell for each column.
    void add(std::vector<std::string> cells) { rows_.push_back(std::move(cells)); }
    void print() const;

private:
    std::vector<Column> columns_;
    std::vector<std::vector<std::string>> rows_;
};

/// A number as tables have it, never "-0.00".
std::string rounded(double value, int decimals);
/// A heading with the unit in which the working drawing measures: "Area (m²)".
std::string lengthHeading(const std::string& heading);
std::string areaHeading(const std::string& heading);
std::string volumeHeading(const std::string& heading);
