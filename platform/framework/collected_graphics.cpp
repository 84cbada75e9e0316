/*
 * Draws an entity under a view key that stands for no view, and sorts the resulting primitives
 * into line segments and arcs.
 */
#include "platform/framework/collected_graphics.h"

#include "platform/framework/entity.h"

Picture drawUnseen(const CxDbEntity& entity) {
    View nobody;
    nobody.key = noViewKey;
    return drawOne(const_cast<CxDbEntity&>(entity), nobody); // drawing changes no data
}

CollectedGraphics collectGraphics(const CxDbEntity& entity) {
    CollectedGraphics collected;
    for (const Primitive& drawn : drawUnseen(entity)) {
        const CxGePoint3dArray& points = drawn.points;
        // Five points give four segments; a polyline with one point or none gives nothing.
        if (drawn.kind == Primitive::Kind::polyline)
            for (size_t i = 1; i < points.size(); ++i)
                collected.segments.push_back({points[i - 1], points[i]});
        if (drawn.kind == Primitive::Kind::arc) collected.arcs.push_back(arcOf(drawn));
    }
    return collected;
}
