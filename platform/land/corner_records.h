// Where cross-sections of a corridor would cross each other at the corners of its alignment, and where they end
// instead.
#pragma once

#include "platform/host/ge/point.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

class RvcDbAlignment;

/// What a corridor tells about one of its baselines. None: it has nothing at the station.
class IRvcCorridorCallbacks {
public:
    virtual ~IRvcCorridorCallbacks() = default;

    /// How far the cross-section reaches, left offsets negative; 0 on a side that stays as it is.
    struct Offsets {
        double left = 0, right = 0;
    };
    virtual std::optional<Offsets> getMaxMinOffset(double station, uint32_t baseline) = 0;
    struct Range {
        double start = 0, end = 0;
    };
    /// Of the region around the station.
    virtual std::optional<Range> getRegionRange(double station, uint32_t baseline) = 0;
};

/// One side of all cross-sections between two stations ends in one point.
struct CornerRecord {
    double start = 0, end = 0;
    CxGePoint2d point;
    bool isLeft = false;
};

/// By the station of the corner. On its inner side sections would cross; on the outer one only the section at the
/// corner itself turns, so that the edges of the road meet.
std::map<double, std::vector<CornerRecord>> cornerRecords(const RvcDbAlignment& alignment,
                                                          IRvcCorridorCallbacks& corridor, uint32_t baseline);
