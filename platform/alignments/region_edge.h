// Where the cross-sections of a region end on one side, so that they don't cross beside corners and in bends.
#pragma once

#include "platform/alignments/corner_records.h"

#include <algorithm>
#include <span>

/// A cross-section before anything is known of its width, or a place between two of them at which the line turns.
struct UnmeasuredSection {
    double station = 0;
    size_t number = 0; // the corridor's; between two cross-sections that of the first one
    double share = 0;  // of the way to the next one; 0: a cross-section stands here
    CxGePoint2d centre;
    PlanVector before, after; // directions of the alignment: two at a corner that the road passes
    double turn = 0;          // there
    bool isAtCorner = false;  // also at one where the road ends; one that begins there stands straight
    double heading = 0;       // how far the alignment has turned up to it, left positive

    /// Where it ends when it reaches so far straight across the road behind it.
    CxGePoint2d endAt(double offset) const { return centre - after.perpendicular() * offset; }
};

/// One edge of a region, or of several that are equally wide where they meet.
struct RegionEdge {
    std::span<const UnmeasuredSection> sections; // of the whole road
    std::span<const double> offsets;             // at which they end
    size_t first, last;                          // sections of the region
    double reach;                                // how far along the road two sections that meet can lie apart
    bool isLeft;

    /// Finds out where the sections of the region end.
    void findEnds(CornerRecords::Side& found) const;
};
