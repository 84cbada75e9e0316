// What a piece of road is paid as.
#pragma once

#include <string>

class FieldList;

/// The number of an item in the pay-item list. Records hold such ids since object version 715.
struct RvcPayItemId {
    std::string text;

    bool operator==(const RvcPayItemId&) const = default;
    void fields(FieldList& file);
};
