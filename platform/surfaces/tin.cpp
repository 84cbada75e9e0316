#include "platform/surfaces/tin.h"

#include "platform/geometry/polygon.h"
#include "platform/host/db/field_list.h"
#include "platform/surfaces/tin_builder.h"

#include <algorithm>

static bool canBound(std::span<const CxGePoint3d> polygon) {
    return polygon.size() >= 3 && RvcGeUtils::isSimplePolygon(RvcGeUtils::inPlan(polygon));
}

bool RvcSurface::addBoundary(std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type) {
    if (!canBound(polygon)) return false;
    boundaries_.push_back({std::move(polygon), type});
    built_.reset();
    return true;
}

bool RvcSurface::setBoundary(const Guid& key, std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type) {
    const auto old = std::ranges::find(boundaries_, key, &Boundary::key);
    if (!canBound(polygon)) {
        if (old != boundaries_.end()) boundaries_.erase(old);
        built_.reset();
        return false;
    }
    Boundary boundary{std::move(polygon), type, key};
    old == boundaries_.end() ? boundaries_.push_back(std::move(boundary)) : void(*old = std::move(boundary));
    built_.reset();
    return true;
}

void RvcSurface::setDataClip(std::vector<CxGePoint3d> polygon) { clip_ = std::move(polygon); }

bool RvcSurface::isInRange(const CxGePoint3d& point) const {
    return !testsElevations_ || (point.z >= excludePointsWithElevationsLessThan.value_or(point.z) &&
                                 point.z <= excludePointsWithElevationsGreaterThan.value_or(point.z));
}

void RvcSurface::Boundary::fields(FieldList& file) {
    file.list(polygon);
    file.valueAs<int32_t>(type);
    file.valueSince(1212, key, {});
}

void RvcSurface::fields(FieldList& file) {
    file.optional(excludePointsWithElevationsLessThan);
    file.optional(excludePointsWithElevationsGreaterThan);
    file.value(testsElevations_);
    file.list(boundaries_);
    file.list(clip_);
    if (file.reading()) built_.reset();
}

RvcSurfaceTin::RvcSurfaceTin(std::string name, std::string description)
    : name(std::move(name)),
      description(std::move(description)) {}

void RvcSurfaceTin::addPointArray(std::span<const CxGePoint3d> points) {
    const auto clip = RvcGeUtils::inPlan(clip_);
    for (const auto& point : points)
        if (isInRange(point) && (clip.empty() || RvcGeUtils::isInPolygon(point.inPlan(), clip)))
            points_.push_back(point);
    built_.reset();
}

void RvcSurfaceTin::addBreakline(std::span<const CxGePoint3d> points) {
    std::vector<CxGePoint3d> line;
    line.reserve(points.size());
    std::ranges::copy_if(points, std::back_inserter(line), [&](const auto& point) { return isInRange(point); });
    const auto add = [&](const CxGePoint3dArray& piece) {
        if (piece.size() < 2) return;
        breaklines_.push_back({static_cast<uint32_t>(points_.size()), static_cast<uint32_t>(piece.size())});
        points_.insert(points_.end(), piece.begin(), piece.end());
    };
    if (clip_.empty())
        add(line);
    else
        std::ranges::for_each(RvcGeUtils::clipPolyline(RvcGeUtils::inPlan(clip_), line), add);
    built_.reset();
}

const SurfaceMesh& RvcSurfaceTin::built() const {
    if (!built_) built_ = std::make_shared<SurfaceMesh>(triangulate());
    return *built_;
}

TriangleMesh RvcSurfaceTin::triangulate() const {
    TinBuilder builder(points_);
    for (const auto& [first, count] : breaklines_)
        builder.addLine(first, count);
    builder.endLines();
    TriangleMesh mesh = builder.mesh();
    if (options_ & limitAngle) mesh.deleteWideAngles(maximumAdjacentAngle);
    if (options_ & limitSide) mesh.deleteLongSides(maximumSideLength);
    if (boundaries_.empty() || mesh.triangles.empty()) return mesh;

    std::vector<CxGePoint2dArray> polygons;
    for (const auto& boundary : boundaries_)
        polygons.push_back(RvcGeUtils::inPlan(boundary.polygon));
    builder.cut(mesh, polygons);
    const bool hasRegions = std::ranges::any_of(boundaries_, &Boundary::isRegion);
    builder.deleteHidden([&](const CxGePoint2d& place) {
        bool isVisible = !hasRegions;
        for (size_t i = 0; i < polygons.size(); ++i) {
            const bool isInside = RvcGeUtils::isInPolygon(place, polygons[i]);
            if (boundaries_[i].type == outer)
                isVisible = isVisible && isInside;
            else if (isInside)
                isVisible = boundaries_[i].type == show;
        }
        return isVisible;
    });
    return builder.mesh();
}

void RvcSurfaceTin::processTrianglesForMaximumSideLength(double longest) {
    TriangleMesh mesh = built().mesh();
    mesh.deleteLongSides(longest);
    built_ = std::make_shared<SurfaceMesh>(std::move(mesh));
}

void RvcSurfaceTin::processTrianglesForMaximumAngleFaceToBorder(double widest) {
    TriangleMesh mesh = built().mesh();
    mesh.deleteWideAngles(widest);
    built_ = std::make_shared<SurfaceMesh>(std::move(mesh));
}

void RvcSurfaceTin::Breakline::fields(FieldList& file) {
    file.value(first);
    file.value(count);
}

void RvcSurfaceTin::fields(FieldList& file) {
    file.value(name);
    file.value(description);
    file.value(options_);
    file.value(maximumSideLength);
    file.value(maximumAdjacentAngle);
    RvcSurface::fields(file);
    file.list(points_);
    file.list(breaklines_);
    for (const auto& [first, count] : breaklines_)
        if (uint64_t{first} + count > points_.size()) file.fail(Crvx::eDamaged);
    if (!file) breaklines_.clear();
}
