#pragma once

#include "platform/geometry/point.h"

#include <optional>

/// Answers elevations: feature lines and surfaces do.
class ElevationSource {
public:
    virtual ~ElevationSource() = default;
    /// The elevation at a place; none where there is none.
    virtual std::optional<double> elevationAt(const CxGePoint3d& place) const = 0;
};
