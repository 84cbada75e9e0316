// Crossings of what an entity drew under a marker, for entities that are no single curve. `TesImpEnt::linesAt` gives
// the lines.
#pragma once

#include "platform/host/db/entity.h"

#include <span>

/// Where the lines meet the other entity, as `CxDbEntity::intersectWith` answers for each of them.
CxDbEntity::Crossings crossingsOf(std::span<const CxGePoint3dArray> lines, const CxDbEntity& other,
                                  Extend extend = Extend::none, const std::optional<Plane>& projection = {},
                                  int64_t otherMarker = 0);

/// Where a line crosses itself in plan, at elevation 0, in order along it. That neighbouring segments share a vertex is
/// no crossing.
CxGePoint3dArray selfCrossings(std::span<const CxGePoint3d> line);
