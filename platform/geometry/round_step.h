// Distances of lines at which people read values.
#pragma once

#include <cmath>

/// The distance of grid lines or contours: 1, 2 or 5 times a power of ten, and no less than `closest`.
inline double roundStep(double closest) {
    const double power = std::pow(10, std::floor(std::log10(closest)));
    for (const double factor : {1, 2, 5})
        if (factor * power >= closest * (1 - 1e-9)) return factor * power;
    return 10 * power;
}
