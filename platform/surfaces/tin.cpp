/*
 * Holds the points, breaklines and boundaries of a surface and triangulates them when triangles
 * are first asked for. A change of boundaries goes through forgetTriangles(), which keeps the
 * uncut triangulation for the next build; a change of points or breaklines goes through
 * forgetData(), which drops that as well. Data added from other surfaces waits in added_ until
 * data() merges it, so code that needs the points must go through data() or editData().
 */
#include "platform/surfaces/tin.h"

#include "platform/geometry/matrix.h"
#include "platform/geometry/polygon.h"
#include "platform/host/db/field_list.h"
#include "platform/surfaces/tin_triangles.h"

#include <algorithm>
#include <utility>

RvcSurface::CheckedPolygon RvcSurface::check(std::vector<CxGePoint3d> polygon) {
    if (polygon.size() < 3 || !RvcGeUtils::isSimplePolygon(RvcGeUtils::inPlan(polygon))) return nullptr;
    return std::make_shared<const std::vector<CxGePoint3d>>(std::move(polygon));
}

bool RvcSurface::addBoundary(std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type) {
    CheckedPolygon checked = check(std::move(polygon));
    if (!checked) return false;
    addBoundary(std::move(checked), type);
    return true;
}

// The polygon must not be null: transformBy() reads it without a test.
void RvcSurface::addBoundary(CheckedPolygon polygon, RvcSurfaceBoundaryType type) {
    forgetTriangles();
    boundaries_.push_back({std::move(polygon), type});
}

void RvcSurface::addBoundaries(const Boundaries& boundaries) {
    forgetTriangles();
    boundaries_.append(boundaries);
}

bool RvcSurface::setBoundary(const Guid& key, std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type) {
    const Boundaries& before = boundaries_;
    // An unknown key gives the size of the list. With three boundaries and the key at 1, the range
    // 1 to 2 is replaced; with an unknown key the empty range 3 to 3 is, which appends. A refused
    // polygon puts nothing in place, so the old boundary goes and the result is false.
    const auto old = static_cast<size_t>(std::distance(before.begin(), std::ranges::find(before, key, &Boundary::key)));
    const CheckedPolygon checked = check(std::move(polygon));
    Boundaries now;
    if (checked) now.push_back({checked, type, key});
    forgetTriangles();
    boundaries_.replace(old, std::min(old + 1, before.size()), now);
    return checked != nullptr;
}

void RvcSurface::clearBoundaries() {
    forgetTriangles();
    boundaries_ = {};
}

// Works on points and breaklines added from now on; those already held stay, so the triangles do
// too. An empty polygon lifts the clip.
void RvcSurface::setDataClip(std::vector<CxGePoint3d> polygon) { clip_ = std::move(polygon); }

bool RvcSurface::isInRange(const CxGePoint3d& point) const {
    // A limit that is not set is replaced by the point's own elevation, which always passes. The
    // limits themselves are in range.
    return !testsElevations_ || (point.z >= excludePointsWithElevationsLessThan.value_or(point.z) &&
                                 point.z <= excludePointsWithElevationsGreaterThan.value_or(point.z));
}

void RvcSurface::Boundary::fields(FieldList& file) {
    std::vector<CxGePoint3d> points = polygon ? *polygon : std::vector<CxGePoint3d>();
    file.list(points);
    if (file.reading()) polygon = std::make_shared<const std::vector<CxGePoint3d>>(std::move(points));
    file.valueAs<int32_t>(type);
    file.value(key);
}

void RvcSurface::fields(FieldList& file) {
    file.optional(excludePointsWithElevationsLessThan);
    file.optional(excludePointsWithElevationsGreaterThan);
    file.value(testsElevations_);
    file.value(boundaries_);
    file.list(clip_);
    if (file.reading()) forgetTriangles();
}

void RvcSurface::forgetTriangles() {
    // Without triangles uncut_ is left alone, so several boundary changes in a row still keep the
    // one from the last build.
    if (triangles_) uncut_ = triangles_->uncut();
    triangles_.reset();
}

static void transformPoints(CxGePoint3dArray& points, const CxGeMatrix3d& transform) {
    for (CxGePoint3d& point : points)
        point.transformBy(transform);
}

void RvcSurface::transformBy(const CxGeMatrix3d& transform) {
    // Each limit moves like a point above the origin: 10 becomes 20 under a scaling by 2, and 15
    // when raised by 5.
    for (auto* limit : {&excludePointsWithElevationsLessThan, &excludePointsWithElevationsGreaterThan})
        if (*limit) *limit = (transform * CxGePoint3d{0, 0, **limit}).z;
    for (Boundary& boundary : boundaries_) {
        CxGePoint3dArray polygon = *boundary.polygon;
        transformPoints(polygon, transform);
        // A new polygon instead of a change in place, because copies of the boundary share the old
        // one.
        boundary.polygon = std::make_shared<const CxGePoint3dArray>(std::move(polygon));
    }
    transformPoints(clip_, transform);
    forgetTriangles();
}

RvcSurfaceTin::RvcSurfaceTin(std::string name, std::string description)
    : name(std::move(name)),
      description(std::move(description)) {}

const CopyOnWrite<TinData>& RvcSurfaceTin::data() const {
    if (added_.empty()) return data_;
    auto& [points, breaklines] = data_.write();
    size_t pointCount = points.size(), lineCount = breaklines.size();
    for (const auto& more : added_) {
        pointCount += more->points.size();
        lineCount += more->breaklines.size();
    }
    points.reserve(pointCount);
    breaklines.reserve(lineCount);
    for (const auto& more : std::exchange(added_, {})) {
        // Breaklines count from the first point of their own data, so they shift by the points
        // already here: with 100 of them, a line starting at 4 starts at 104. The number must be
        // read before the insertion.
        const auto before = static_cast<uint32_t>(points.size());
        points.insert(points.end(), more->points.begin(), more->points.end());
        for (const TinData::Breakline& line : more->breaklines)
            breaklines.push_back({before + line.first, line.count});
    }
    return data_;
}

void RvcSurfaceTin::forgetData() {
    triangles_.reset();
    uncut_.reset();
    dataSource_ = 0;
}

TinData& RvcSurfaceTin::editData() {
    forgetData();
    // Called for its effect: data still waiting in added_ is merged before anyone writes.
    data();
    return data_.write();
}

void RvcSurfaceTin::addPointArray(std::span<const CxGePoint3d> points) {
    const auto clip = RvcGeUtils::inPlan(clip_);
    TinData& data = editData();
    for (const auto& point : points)
        if (isInRange(point) && (clip.empty() || RvcGeUtils::isInPolygon(point.inPlan(), clip)))
            data.points.push_back(point);
}

void RvcSurfaceTin::addBreakline(std::span<const CxGePoint3d> points) {
    std::vector<CxGePoint3d> line;
    line.reserve(points.size());
    // Points out of range drop out before the line is clipped, and their neighbours are joined
    // straight. Clipping may then give several pieces, each a breakline of its own; a piece of a
    // single point is left out.
    std::ranges::copy_if(points, std::back_inserter(line), [&](const auto& point) { return isInRange(point); });
    auto& [all, breaklines] = editData();
    const auto add = [&](const CxGePoint3dArray& piece) {
        if (piece.size() < 2) return;
        breaklines.push_back({static_cast<uint32_t>(all.size()), static_cast<uint32_t>(piece.size())});
        all.insert(all.end(), piece.begin(), piece.end());
    };
    if (clip_.empty())
        add(line);
    else
        std::ranges::for_each(RvcGeUtils::clipPolyline(RvcGeUtils::inPlan(clip_), line), add);
}

void RvcSurfaceTin::addData(const RvcSurfaceTin& other) {
    forgetData();
    added_.push_back(other.data());
}

void RvcSurfaceTin::transformBy(const CxGeMatrix3d& transform) {
    RvcSurface::transformBy(transform);
    // Has to follow the base class, which keeps the uncut triangles of the old place; editData()
    // drops them.
    transformPoints(editData().points, transform);
    maximumSideLength *= transform.uprightScale().value_or(1);
}

const TinTriangles& RvcSurfaceTin::triangles() const {
    if (!triangles_) {
        // The uncut triangulation is handed over, not copied, and comes back through
        // forgetTriangles().
        TinTriangles::Source source{data(), boundaries_, std::exchange(uncut_, nullptr)};
        if (options_ & limitAngle) source.widestAngle = maximumAdjacentAngle;
        if (options_ & limitSide) source.longestSide = maximumSideLength;
        triangles_ = std::make_shared<TinTriangles>(std::move(source));
    }
    return *triangles_;
}

const SurfaceMesh& RvcSurfaceTin::built() const { return triangles().all(); }

std::vector<CxGePoint3dArray> RvcSurfaceTin::cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const {
    return triangles().cutAlong(from, to);
}

void RvcSurfaceTin::processTrianglesForMaximumSideLength(double longest) {
    TriangleMesh mesh = built().mesh();
    mesh.deleteLongSides(longest);
    // The thinned mesh exists only here: fields() does not file it, and forgetData() drops it.
    triangles_ = std::make_shared<TinTriangles>(std::move(mesh));
}

void RvcSurfaceTin::processTrianglesForMaximumAngleFaceToBorder(double widest) {
    TriangleMesh mesh = built().mesh();
    mesh.deleteWideAngles(widest);
    triangles_ = std::make_shared<TinTriangles>(std::move(mesh));
}

void TinData::Breakline::fields(FieldList& file) {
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
    // Writing avoids editData(), which would throw the triangles away just for saving.
    auto& [points, breaklines] = file.reading() ? editData() : const_cast<TinData&>(*data());
    file.list(points);
    file.list(breaklines);
    // Added in 64 bits, since in 32 a start of 4294967295 and a count of 2 would wrap to 1 and
    // pass. If reading fails, the breaklines are cleared so that none leads past the points.
    for (const auto& [first, count] : breaklines)
        if (uint64_t{first} + count > points.size()) file.fail(Crvx::eDamaged);
    if (file.reading() && !file) breaklines.clear();
}
