// What an entity draws when no view asks for it.
#pragma once

#include "platform/geometry/curves.h"
#include "platform/host/gi/picture.h"

#include <vector>

/// Draws an entity for nobody. What it has drawn in views can still be picked there.
Picture drawUnseen(const CxDbEntity& entity);

/// The lines and arcs of an entity, each in drawing order. Faces, points and texts are left out.
struct CollectedGraphics {
    std::vector<LineSegment> segments;
    std::vector<CxGeCircArc3d> arcs;
};
CollectedGraphics collectGraphics(const CxDbEntity& entity);
