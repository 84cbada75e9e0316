// How much of a pay item a corridor has, and where. Only other modules ask for it.
//
// An item on a point code is paid by the length of the main feature lines of that code. Any other item is paid by the
// area that links with its codes sweep from one cross-section to the next.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/attributes/attribute.h"
#include "platform/sections/pay_item.h"
#include "roadway/common/station_range.h"

#include <string>
#include <vector>

class RvcDbCorridor;

enum class PayItemMeasure : uint32_t { length = 2, area = 17 };

struct PayItemQuery {
    RvcPayItemId item;
    /// The alignment whose baselines count, and only between two stations. Null: the whole corridor.
    CxDbObjectId alignment;
    StationSpan span;
    bool inPlan = false;
    CxGePoint2dArray boundary; // of lengths only what lies inside; empty: there is none
    /// The attributes of area records whose subassembly has a parameter for them; numbers get the value of that.
    RvcAttributeBucket attributes;
};

/// One piece of a feature line, or one area without a gap in a region.
struct RvcPayItemQuantity {
    RvcPayItemId item;
    std::string code, description;
    double quantity = 0;
    // Places on the alignment of the baseline: where a line begins and ends, or twice the centroid of an area
    StationOffset start, end;
    double depth = 0; // of an area: the parameter "Depth" of its subassembly
    RvcAttributeBucket attributes;
};

struct PayItemQuantities {
    PayItemMeasure measure = PayItemMeasure::area;
    std::vector<RvcPayItemQuantity> records;
};

PayItemQuantities getPayItemQuantities(const RvcDbCorridor& corridor, const PayItemQuery& query);
double getPayItemQuantityTotal(const RvcDbCorridor& corridor, const PayItemQuery& query);
