/*
 * Draws, transforms and stores the three kinds of polyline. The light one keeps flat vertices in a
 * plane of its own and places them in the world through `toWorld`; `geometry` collects its
 * segments one by one. The 2d kind has no normal and is always level; for drawing and geometry it
 * is turned into a light one. The 3d kind holds world points joined by straight lines.
 * Transforming the flat kinds goes through `moveVertices`, which needs the old elevation, so that
 * is replaced only afterwards.
 */
#include "platform/host/db/polyline.h"

#include "platform/geometry/polygon.h"
#include "platform/host/gi/draw_context.h"

#include <cmath>

namespace {

/// Takes the vertices from one plane into another and keeps their arcs and widths right.
void moveVertices(std::vector<CxDbPolyline::Vertex>& vertices, double elevation, const CxGeMatrix3d& transform) {
    const auto [origin, x, y, z] = transform.getCoordSystem();
    // The callers let only uniform transforms through, so the length of one axis is the scale for
    // all widths.
    const double scale = x.length();
    const bool mirrors = x.cross(y).dot(z) < 0;
    for (auto& vertex : vertices) {
        vertex.point = (transform * CxGePoint3d{vertex.point.x, vertex.point.y, elevation}).inPlan();
        // A bulge is a ratio and does not change with the scale, but a mirrored arc runs the other
        // way: 1 becomes -1.
        if (mirrors) vertex.bulge = -vertex.bulge;
        // Negative widths stand for the constant width and must stay as they are.
        for (double* width : {&vertex.startWidth, &vertex.endWidth})
            if (*width >= 0) *width *= scale;
    }
}

} // namespace

void CxDbPolyline::Vertex::fields(FieldList& file) {
    file.value(point);
    file.value(bulge);
    file.value(startWidth);
    file.value(endWidth);
}

size_t CxDbPolyline::segmentCount() const {
    if (vertices.size() < 2) return 0;
    // Three vertices give two segments, or three when closed. Two closed ones give two, there and
    // back.
    return closed ? vertices.size() : vertices.size() - 1;
}

CurvePiece CxDbPolyline::segment(size_t index) const {
    // The index must be below `segmentCount()`. The remainder leads the closing segment back: with
    // four vertices, segment 3 runs from vertex 3 to vertex 0.
    const Vertex &from = vertices[index], &to = vertices[(index + 1) % vertices.size()];
    const LineSegment chord{{from.point.x, from.point.y, elevation}, {to.point.x, to.point.y, elevation}};
    // Equal ends leave no chord to bend an arc over, whatever the bulge.
    const bool isArc = from.bulge != 0 && from.point != to.point;
    if (normal == CxGeVector3d{0, 0, 1}) { // nothing is rounded
        if (isArc) return CxGeCircArc3d::withBulge(chord.start, chord.end, from.bulge);
        return chord;
    }
    const CxGeMatrix3d placed = toWorld();
    if (!isArc) return LineSegment{placed * chord.start, placed * chord.end};
    return transformed({CxGeCircArc3d::withBulge(chord.start, chord.end, from.bulge)}, placed).front();
}

CxGeMatrix3d CxDbPolyline::toWorld() const {
    // The normal may have any length but zero. The cross product makes the axes right-handed, and
    // the origin stays that of the world, so the elevation is the distance from there along the
    // normal.
    const CxGeVector3d z = normal.normalized(0), x = z.perpVector().normalized(0);
    return CxGeMatrix3d::fromCoordSystem({{}, x, z.cross(x), z});
}

CurvePath CxDbPolyline::geometry() const {
    CurvePath path;
    path.reserve(segmentCount());
    for (size_t i = 0; i < segmentCount(); ++i)
        path.push_back(segment(i));
    return path;
}

bool CxDbPolyline::subWorldDraw(CxGiWorldDraw& out) {
    out.polyline(*this);
    return true;
}

Crvx::ErrorStatus CxDbPolyline::subTransformBy(const CxGeMatrix3d& transform) {
    if (!transform.isUniformOrthogonal()) return Crvx::eNotUniform;
    assertWriteEnabled();
    // Has to be taken before the normal changes. `change` then leads from old plane coordinates
    // through the world into those of the new plane. A level line at elevation 2 that is moved by
    // (0, 0, 5) keeps its points and gets elevation 7.
    const CxGeMatrix3d before = toWorld();
    normal = (transform * normal).normalized(0);
    const CxGeMatrix3d change = toWorld().inverse().value_or(CxGeMatrix3d()) * transform * before;
    const CxGePoint3d origin = change * CxGePoint3d{0, 0, elevation};
    moveVertices(vertices, elevation, change);
    elevation = origin.z;
    constantWidth *= change.getCoordSystem().x.length();
    return Crvx::eOk;
}

void CxDbPolyline::fields(FieldList& file) {
    CxDbCurve::fields(file);
    file.value(closed);
    file.value(linetypeAlongWhole);
    file.value(elevation);
    file.value(constantWidth);
    file.value(normal);
    file.list(vertices);
}

std::unique_ptr<CxDbPolyline> CxDb2dPolyline::toPolyline() const {
    auto polyline = std::make_unique<CxDbPolyline>();
    polyline->vertices = vertices;
    polyline->closed = closed;
    polyline->elevation = elevation;
    // A layer that is gone is not passed on; the new line keeps the one it was made with. The
    // normal stays the default, as this kind is level.
    if (layerId().isAlive()) polyline->setLayer(layerId());
    polyline->setColor(color());
    polyline->setLinetype(linetypeId());
    polyline->setLinetypeScale(linetypeScale());
    polyline->setLineweight(lineweight());
    polyline->setVisible(isVisible());
    return polyline;
}

bool CxDb2dPolyline::subWorldDraw(CxGiWorldDraw& out) {
    out.polyline(*toPolyline());
    return true;
}

Crvx::ErrorStatus CxDb2dPolyline::subTransformBy(const CxGeMatrix3d& transform) {
    const CxGeVector3d up = transform * CxGeVector3d{0, 0, 1};
    // Without a normal of its own the line can only stay level or be turned over.
    if (!transform.isUniformOrthogonal() || !up.isParallelTo({0, 0, 1}, 1e-9)) return Crvx::eNotUniform;
    assertWriteEnabled();
    const CxGePoint3d origin = transform * CxGePoint3d{0, 0, elevation};
    // A turned-over plane is seen from behind: its arcs change direction as if it were mirrored.
    CxGeMatrix3d seen = transform;
    // Half a turn about the x axis takes (1, 2) to (1, -2) and does not mirror space, yet a bulge
    // of 1 must become -1. Reversing the z column makes `moveVertices` see a mirroring; the points
    // stay, since z adds nothing to x and y here.
    if (up.z < 0)
        for (int row = 0; row < 3; ++row)
            seen(row, 2) = -seen(row, 2);
    moveVertices(vertices, elevation, seen);
    elevation = origin.z;
    return Crvx::eOk;
}

void CxDb2dPolyline::fields(FieldList& file) {
    CxDbCurve::fields(file);
    file.value(closed);
    file.value(elevation);
    file.list(vertices);
}

std::optional<double> CxDb3dPolyline::area() const {
    if (points.size() < 3) return {};
    return RvcGeUtils::polygonArea(points, true);
}

CurvePath CxDb3dPolyline::geometry() const {
    CurvePath path;
    path.reserve(points.size());
    // Written as a sum because `size() - 1` would wrap round for an empty line.
    for (size_t i = 0; i + 1 < points.size(); ++i)
        path.push_back(LineSegment{points[i], points[i + 1]});
    if (closed && points.size() > 1) path.push_back(LineSegment{points.back(), points.front()});
    return path;
}

Crvx::ErrorStatus CxDb3dPolyline::subGetGeomExtents(CxDbExtents& extents) const {
    // Taken from the points, not the segments, so that a line of one point has extents too.
    for (const auto& point : points)
        extents.addPoint(point);
    return points.empty() ? Crvx::eNoExtents : Crvx::eOk;
}

Crvx::ErrorStatus CxDb3dPolyline::subTransformBy(const CxGeMatrix3d& transform) {
    // Any transform will do, even an uneven one, as there are no arcs to keep round.
    assertWriteEnabled();
    for (auto& point : points)
        point.transformBy(transform);
    return Crvx::eOk;
}

void CxDb3dPolyline::fields(FieldList& file) {
    CxDbCurve::fields(file);
    file.value(closed);
    file.list(points);
}

bool isPolyline(CxDbObjectId id) {
    // Asks the id for the class, so the object need not be opened.
    const CxRxClass* own = id.runtimeClass();
    return own && (own->derivesFrom(desc<CxDbPolyline>()) || own->derivesFrom(desc<CxDb2dPolyline>()) ||
                   own->derivesFrom(desc<CxDb3dPolyline>()));
}
