#include "platform/entities/entity.h"
#include "platform/framework/collected_graphics.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/text.h"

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

/// The text that fills a drawn box.
static std::unique_ptr<CxDbMText> textOf(const Primitive& drawn) {
    const CxGePoint3d &lowerLeft = drawn.points[0], &lowerRight = drawn.points[1], &upperLeft = drawn.points[2];
    constexpr int bottomLeft = 7;
    auto text = std::make_unique<CxDbMText>();
    text->contents = drawn.words;
    text->textHeight = 1;
    text->textHeight = lowerLeft.distanceTo(upperLeft) / text->actualHeight();
    text->location = lowerLeft;
    text->rotation = (lowerRight - lowerLeft).inPlan().angle();
    text->attachment = bottomLeft;
    return text;
}

Crvx::ErrorStatus RvcDbEntity::subExplode(std::vector<std::unique_ptr<CxDbEntity>>& pieces) const {
    const size_t before = pieces.size();
    for (const Primitive& drawn : drawUnseen(*this)) {
        const auto add = [&](std::unique_ptr<CxDbEntity> piece) {
            if (drawn.traits.layer.isAlive()) piece->setLayer(drawn.traits.layer);
            piece->setColor(drawn.traits.trueColor);
            piece->setLinetype(drawn.traits.linetype);
            piece->setLinetypeScale(drawn.traits.linetypeScale);
            piece->setLineweight(drawn.traits.lineweight);
            pieces.push_back(std::move(piece));
        };
        switch (drawn.kind) {
        case Primitive::Kind::polyline:
            for (size_t i = 1; i < drawn.points.size(); ++i)
                add(std::make_unique<CxDbLine>(drawn.points[i - 1], drawn.points[i]));
            break;
        case Primitive::Kind::arc: add(polylineOf(arcOf(drawn))); break;
        case Primitive::Kind::points:
            for (const CxGePoint3d& point : drawn.points)
                add(std::make_unique<CxDbPoint>(point));
            break;
        case Primitive::Kind::text: add(textOf(drawn)); break;
        case Primitive::Kind::fill: // its outline: a drawing stores no filled areas
            for (auto first = drawn.points.begin(); const int32_t count : drawn.faces) {
                if (!drawn.hides) add(std::make_unique<CxDb3dPolyline>(CxGePoint3dArray(first, first + count), true));
                first += count;
            }
            break;
        case Primitive::Kind::shell: break; // only shaded views show faces
        }
    }
    return pieces.size() > before ? Crvx::eOk : Crvx::eNotApplicable;
}
