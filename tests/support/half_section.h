#pragma once

#include "platform/geometry/point.h"

#include <cmath>
#include <span>

/// The plan of half a cross-section, from the alignment outwards.
struct HalfSection {
    CxGePoint2d from, to;

    /// Whether two of them cross, not only touch at an end.
    bool crosses(const HalfSection& other) const {
        const PlanVector own = to - from, others = other.to - other.from, between = other.from - from;
        const double area = own.cross(others);
        if (std::abs(area) < 1e-6) return false; // the rounding of survey coordinates
        const auto isInside = [](double share) { return share > 1e-6 && share < 1 - 1e-6; };
        return isInside(between.cross(others) / area) && isInside(between.cross(own) / area);
    }
    /// Whether each of two reaches over the other by so much.
    bool crossesBy(double least, const HalfSection& other) const {
        const auto reachesOver = [least](const HalfSection& line, const HalfSection& over) {
            const PlanVector along = over.to - over.from;
            const double start = along.cross(line.from - over.from), end = along.cross(line.to - over.from);
            return start * end < 0 && std::min(std::abs(start), std::abs(end)) > least * along.length();
        };
        return reachesOver(*this, other) && reachesOver(other, *this);
    }
};

inline int countCrossings(std::span<const HalfSection> sections) {
    int count = 0;
    for (size_t i = 0; i < sections.size(); ++i)
        for (size_t k = 0; k < i; ++k)
            count += sections[i].crosses(sections[k]);
    return count;
}
