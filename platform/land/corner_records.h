// Where cross-sections along an alignment would cross each other at its corners, and where they end instead.
#pragma once

#include "platform/host/ge/point.h"

#include <cstdint>
#include <vector>

class RvcDbAlignment;

/// What a corridor tells about one of its baselines.
class IRvcCorridorCallbacks {
public:
    virtual ~IRvcCorridorCallbacks() = default;

    /// How far the cross-section reaches, left offsets negative; 0: there is nothing on that side.
    struct Offsets {
        double left = 0, right = 0;
    };
    virtual Offsets getMaxMinOffset(double station, uint32_t baseline) = 0;
};

/// Ends one side of all cross-sections between two stations in one point: that where the edges of the road meet which
/// lie along the straights before and behind.
///
/// On the inner side of a corner these are the sections that would cross. On the outer side it is only the one at the
/// corner itself. Corners that lie closer together than the road is wide have one point in common.
struct CornerRecord {
    double first = 0, last = 0; // stations of the corners
    double start = 0, end = 0;
    CxGePoint2d point;

    double station() const { return (first + last) / 2; }
};

/// The records of both sides in the order of their stations; at most their ends overlap.
struct CornerRecords {
    std::vector<CornerRecord> left, right;
    bool isEmpty() const { return left.empty() && right.empty(); }
};

/// The corners between two stations, as far as they reach, for a road that goes on beyond both. A closed alignment has
/// a corner where it ends, too. Takes a time that grows with the corners that lie there.
CornerRecords cornerRecords(const RvcDbAlignment& alignment, IRvcCorridorCallbacks& corridor, uint32_t baseline,
                            double from, double to);

/// The record that covers a station; null: none. At a corner it is the corner's own.
const CornerRecord* findCorner(const std::vector<CornerRecord>& records, double station);
