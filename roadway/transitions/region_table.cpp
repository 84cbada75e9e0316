#include "roadway/transitions/region_table.h"

#include "platform/math/fuzzy.h"

const RvcCorridorRegionTable::value_type* regionAtStation(double station, const RvcCorridorRegionTable& regions) {
    const RvcCorridorRegionTable::value_type* found = nullptr;
    for (const auto& entry : regions)
        if (RvcGeUtils::fuzzyGreaterThanEq(station, entry.second.span.start, corridorTolerance) &&
            RvcGeUtils::fuzzyLessThanEq(station, entry.second.span.end, corridorTolerance))
            found = &entry;
    return found;
}
