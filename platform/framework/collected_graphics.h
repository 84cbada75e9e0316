// The lines that an entity draws, as geometry.
#pragma once

#include "platform/host/ge/curves.h"

#include <vector>

class CxDbEntity;

/// The lines and arcs of an entity, each in drawing order. Faces, points and texts are left out.
struct CollectedGraphics {
    std::vector<LineSegment> segments;
    std::vector<CxGeCircArc3d> arcs;
};
CollectedGraphics collectGraphics(const CxDbEntity& entity);
