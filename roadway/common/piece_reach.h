// How pieces along a road are told apart that have no name: what lies between two gaps.
#pragma once

#include "roadway/common/station_range.h"

/// Where a piece lies along its baseline. By that it is found again when there are more or fewer pieces.
struct PieceReach {
    StationSpan span;
    bool isWhole = false; // it leaves nothing out of its region, or of the road: then it goes wherever that goes

    /// The length that it shares with a piece that is there now; 0: that is another one.
    double sharedWith(const PieceReach& now) const;
    void fields(FieldList& file);
    bool operator==(const PieceReach&) const = default;
};
