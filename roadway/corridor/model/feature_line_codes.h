// What a corridor does with each point code that its cross-sections have.
#pragma once

#include "platform/host/db/open.h"
#include "platform/sections/pay_item.h"

#include <map>
#include <vector>

class RvcDbFeatureLineStyle;

struct FeatureLineCodeInfo {
    bool isShown = true;  // its feature lines are drawn
    bool isFormed = true; // it has feature lines
    CxDbObjectId styleId;
    std::vector<RvcPayItemId> payItems;

    bool operator==(const FeatureLineCodeInfo&) const = default;
    void fields(FieldList& file);
};

/// The settings of each code, as it is called here: these names are stored as they are.
using RvcFeatureLineCodeMap = std::map<std::string, FeatureLineCodeInfo, std::less<>>;

/// Opens the style in which the feature lines of a code are drawn. None: they are not shown.
Opened<RvcDbFeatureLineStyle> shownStyleOf(const RvcFeatureLineCodeMap& codes, std::string_view code);
