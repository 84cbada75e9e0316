// The lines that an entity draws, as geometry.
#pragma once

#include "platform/host/ge/curves.h"

#include <vector>

class CxDbEntity;

/// Each in drawing order. Faces, points and texts are left out.
struct CollectedGraphics {
    std::vector<LineSegment> segments;
    std::vector<CxGeCircArc3d> arcs;
};
CollectedGraphics collectGraphics(const CxDbEntity& entity);
