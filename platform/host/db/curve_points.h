#pragma once

#include "platform/host/db/entity.h"

/// The points of any curve: its vertices, and along its arcs so many more that no chord lies farther off than the
/// tolerance. A closed curve does not repeat its first point. Empty for what is no curve.
std::vector<CxGePoint3d> pointsOf(const CxDbEntity& entity, double tolerance);
