#include "platform/entities/entity.h"
#include "platform/framework/collected_graphics.h"
#include "platform/host/db/polyline.h"

#include <cmath>

/// The polyline that runs along an arc; a full circle comes in two halves.
static std::unique_ptr<CxDbPolyline> polylineOf(const CxGeCircArc3d& arc) {
    auto polyline = std::make_unique<CxDbPolyline>();
    polyline->normal = arc.normal;
    polyline->closed = arc.isClosed();
    const CxGeMatrix3d toPlane = polyline->toWorld().inverse().value_or(CxGeMatrix3d());
    polyline->elevation = (toPlane * arc.centre).z;
    const double bulge = std::tan(arc.sweep() / (arc.isClosed() ? 8 : 4));
    for (const double share : {0.0, arc.isClosed() ? 0.5 : 1.0})
        polyline->vertices.push_back({(toPlane * pointAt(arc, share)).inPlan(), bulge});
    return polyline;
}

Crvx::ErrorStatus RvcDbEntity::subExplode(std::vector<std::unique_ptr<CxDbEntity>>& pieces) const {
    const auto add = [&](std::unique_ptr<CxDbEntity> piece) {
        if (layerId().isAlive()) piece->setLayer(layerId());
        piece->setColor(color());
        piece->setLinetype(linetypeId());
        piece->setLinetypeScale(linetypeScale());
        piece->setLineweight(lineweight());
        pieces.push_back(std::move(piece));
    };
    const CollectedGraphics drawn = collectGraphics(*this);
    for (const LineSegment& segment : drawn.segments)
        add(std::make_unique<CxDbLine>(segment.start, segment.end));
    for (const CxGeCircArc3d& arc : drawn.arcs)
        add(polylineOf(arc));
    return Crvx::eOk;
}
