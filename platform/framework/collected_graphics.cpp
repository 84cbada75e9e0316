#include "platform/framework/collected_graphics.h"

#include "platform/framework/entity.h"
#include "platform/host/gi/picture.h"

CollectedGraphics collectGraphics(const CxDbEntity& entity) {
    CollectedGraphics collected;
    View nobody; // what was drawn for others can still be picked
    nobody.key = noViewKey;
    for (const Primitive& drawn : drawOne(const_cast<CxDbEntity&>(entity), nobody)) { // drawing changes no data
        const CxGePoint3dArray& points = drawn.points;
        if (drawn.kind == Primitive::Kind::polyline)
            for (size_t i = 1; i < points.size(); ++i)
                collected.segments.push_back({points[i - 1], points[i]});
        if (drawn.kind == Primitive::Kind::arc) collected.arcs.push_back(arcOf(drawn));
    }
    return collected;
}
