// Masks of corridor surfaces as boundaries of other surfaces, which other modules make of them.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"

class RvcDbCorridor;

/// Draws each mask that its own surface does not heed as a polyline, and leaves of the target only what lies within
/// these; it follows the polylines from now on. Masks without a polygon are passed over; one that crosses itself is
/// only drawn. eInvalidInput: the corridor has no such surface. Any other failure is that of opening the target.
Crvx::ErrorStatus addSurfaceRegionBoundaries(const RvcDbCorridor& corridor, uint32_t surface, CxDbObjectId target);
