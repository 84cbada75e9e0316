// Points along corridors, for the commands that set points.
#pragma once

#include "platform/services/protocols.h"

/// Places points along a corridor by its first baseline: the alignment gives the place, the profile the elevation.
class RvcProtExtCreatePointsCorridor : public RvcProtExtCreatePointsSelectable {
public:
    RvcProtExtCreatePointsCorridor() : RvcProtExtCreatePointsSelectable({0, 1}) {}
    std::optional<double> elevationAt(const CxDbEntity& object, const CxGePoint2d& place) const override;
    std::optional<CxGePoint3d> pointAt(const CxDbEntity& object, double station, double offset) const override;
};
