// Which points of a cross-section go on as which ones of the next.
#pragma once

#include "roadway/roadwaystate/between_results.h"

/// What one subassembly has drawn at a station.
struct DrawnHere {
    SubassemblyOnLine subassembly;
    uint32_t group = 0; // of the assembly
    const RvcSubassemblyData* data = nullptr;
    CxGeVector3d place; // in the assembly

    /// Whether another station has the same points and links of the subassembly; only their places differ.
    bool isLike(const DrawnHere& other) const {
        return subassembly == other.subassembly && SectionPairs::areAlike(*data, *other.data);
    }
};
/// A point of a station, by the place of its subassembly among those there and by its number in what that has drawn.
struct DrawnPoint {
    uint32_t subassembly = noIndex, number = noIndex;

    bool operator==(const DrawnPoint&) const = default;
};

/// Calls `join(before, now)` for all points of two neighbouring stations of a region that a cross-section in between
/// would have on the way from one to the other: those that go on as each other, see `SectionPairs`, and those that only
/// one station has with the points out of which they grow.
void pairPoints(std::span<const DrawnHere> before, std::span<const DrawnHere> now,
                const std::function<void(const DrawnPoint&, const DrawnPoint&)>& join);
