/*
 * Turns the skin of a body into a mesh whose face list holds, for each triangle, a 3 and then
 * three point numbers. Body::mesh copies the skin's points first, so that their numbers serve in
 * the mesh unchanged. A ruled patch then becomes two triangles; a flat one is laid into plane
 * coordinates by FacePlane, triangulated on a grid and filtered against its loops. Points that
 * arise only in the triangulation go behind the copied ones.
 */
#include "platform/geometry/measure.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/triangulation.h"
#include "platform/solid/skin.h"

#include <algorithm>

namespace Kgm {

namespace {

/// The plane of a flat face, with coordinates in which its outline runs counter-clockwise.
struct FacePlane {
    CxGePoint3d origin;
    CxGeVector3d across, up;

    FacePlane(const Skin& skin, std::span<const Skin::Use> outline) : origin(skin.points[skin.startOf(outline[0])]) {
        CxGeVector3d normal;
        // The cross products add up to twice the area vector of the outline, so neither a concave
        // corner nor one on a straight line decides the direction.
        for (const Skin::Use use : outline)
            normal = normal + (skin.points[skin.startOf(use)] - origin).cross(skin.points[skin.endOf(use)] - origin);
        // A nearly vertical normal takes the x axis as its reference: for (0, 0, 2) up becomes (0,
        // 1, 0) and across (1, 0, 0).
        const bool isLevel = std::abs(normal.x) + std::abs(normal.y) <= std::abs(normal.z) / 1000;
        up = normal.cross(isLevel ? CxGeVector3d{1, 0, 0} : normal.perpVector()).normalized(0);
        across = up.cross(normal).normalized(0);
    }

    CxGePoint3d inPlane(const CxGePoint3d& point) const {
        return {(point - origin).dot(across), (point - origin).dot(up), 0};
    }
    CxGePoint3d inSpace(const CxGePoint2d& place) const { return origin + across * place.x + up * place.y; }
};

/// Adds the triangles of a flat face with holes. Where its loops cross each other or themselves, the mesh gets points
/// that the skin does not have.
void addFlatFace(const Skin& skin, std::span<const std::span<const Skin::Use>> loops, Mesh& mesh) {
    const FacePlane plane(skin, loops.front());
    CxGePoint3dArray places;
    std::vector<CxGePoint2dArray> outlines;
    for (const auto loop : loops) {
        CxGePoint2dArray& outline = outlines.emplace_back();
        for (const CxGePoint3d& point : skin.pointsOf(loop)) {
            places.push_back(plane.inPlane(point));
            outline.push_back(places.back().inPlan());
            if (!areMeasures({places.back().x, places.back().y})) return; // a damaged drawing has such faces
        }
    }
    const PlanGrid grid(places);
    const CxGePoint2d low = grid.reach().low, high = grid.reach().high;
    Triangulation triangles({grid.at(low), grid.at({high.x, low.y}), grid.at(high), grid.at({low.x, high.y})});
    std::vector<uint32_t> pointOf(4); // those of the frame belong to no triangle that counts
    for (const auto loop : loops) {
        std::vector<uint32_t> vertices;
        for (const Skin::Use use : loop) {
            vertices.push_back(triangles.insert(grid.at(plane.inPlane(skin.points[skin.startOf(use)]).inPlan())));
            // Only a vertex with the next free number is new; one that was there before keeps the
            // point it stands for.
            if (vertices.back() == pointOf.size()) pointOf.push_back(skin.startOf(use));
        }
        for (size_t i = 0; i < vertices.size(); ++i)
            triangles.connect(vertices[i], vertices[(i + 1) % vertices.size()], 1);
        // Crossings found by connect() need their mesh points now: the test for new vertices above
        // relies on pointOf being as long as the triangulation's points when the next loop is
        // inserted.
        while (pointOf.size() < triangles.points().size()) {
            mesh.points.push_back(plane.inSpace(grid.placeOf(triangles.points()[pointOf.size()])));
            pointOf.push_back(uint32_t(mesh.points.size() - 1));
        }
    }
    for (const auto& triangle : triangles.triangles()) {
        if (!triangle.isReal()) continue;
        const auto [a, b, c] = triangle.vertices;
        const auto at = [&](uint32_t vertex) { return grid.placeOf(triangles.points()[vertex]); };
        const CxGePoint2d middle = at(a) + ((at(b) - at(a)) + (at(c) - at(a))) * (1.0 / 3);
        const auto isAround = [&](const CxGePoint2dArray& outline) { return RvcGeUtils::isInPolygon(middle, outline); };
        // A triangle within the outer outline alone counts 1 and stays; one that is also in a hole
        // counts 2 and goes.
        if (std::ranges::count_if(outlines, isAround) % 2 == 1)
            mesh.faces.insert(mesh.faces.end(), {3, int32_t(pointOf[a]), int32_t(pointOf[b]), int32_t(pointOf[c])});
    }
}

} // namespace

Mesh Body::mesh() const {
    Mesh mesh;
    if (!content_) return mesh;
    mesh.points = skin_->points;
    forEachPatch(*skin_, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
        if (patch.isRuled) {
            // The patch is folded along the diagonal from a to c, while Skin::volume() takes the
            // mean of both folds.
            const auto [a, b, c, d] = patch.corners;
            for (const auto& [p, q, r] : {std::array{a, b, c}, std::array{a, c, d}})
                mesh.faces.insert(mesh.faces.end(), {3, int32_t(p), int32_t(q), int32_t(r)});
        } else
            addFlatFace(*skin_, loops, mesh);
    });
    return mesh;
}

} // namespace Kgm
