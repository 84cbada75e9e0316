// One window on a drawing.
#pragma once

#include "platform/geometry/extents.h"
#include "platform/geometry/matrix.h"
#include "platform/host/db/object_id.h"

struct View {
    /// Visual styles: lines only, seen flat; all others show faces.
    static constexpr int shaded = 1, wireframe2d = 4;

    int64_t key = 1; // the same at every redraw
    CxDbObjectId viewport;
    int16_t window = 0;
    /// The corners of the window in eye coordinates: x to the right, y up, z towards the eye.
    CxGePoint2d lowerLeft, upperRight;
    CxGeMatrix3d eyeToWorld;
    int visualStyle = wireframe2d;
    bool dragging = false;
    CxGePoint2d windowSize{1600, 1000}; // pixels

    /// How many pixels a unit takes across and up, which is the same everywhere for lack of perspective. Never 0; 1
    /// while the window is empty.
    CxGePoint2d pixelsPerUnit(const CxGePoint3d& world = {}) const;

    /// A view of a box from above (the direction points from the drawing to the eye), with a margin around it.
    static View of(const CxDbExtents& box, const CxGeVector3d& towardsEye = {0, 0, 1});
};
