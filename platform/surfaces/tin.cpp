#include "platform/surfaces/tin.h"

#include "platform/geometry/matrix.h"
#include "platform/geometry/order_in_plan.h"
#include "platform/geometry/path_boxes.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/polyline.h"
#include "platform/host/db/field_list.h"
#include "platform/surfaces/tin_builder.h"

#include <algorithm>
#include <utility>

namespace {

/// Says what the boundaries of a surface leave of it. Of thousands it looks only at the few that matter at a place.
class BoundaryEffects {
public:
    explicit BoundaryEffects(const RvcSurface::Boundaries& boundaries)
        : hasRegions_(std::ranges::any_of(boundaries, &RvcSurface::Boundary::isRegion)) {
        std::vector<CxGePoint2dArray> inPlan;
        std::vector<std::pair<uint64_t, size_t>> inOrder;
        for (const RvcSurface::Boundary& each : boundaries) {
            inPlan.push_back(RvcGeUtils::inPlan(*each.polygon));
            inOrder.emplace_back(orderInPlan(PlanBox::around(inPlan.back())), inOrder.size());
        }
        std::ranges::sort(inOrder);
        constexpr double far = PlanBox::nowhere;
        std::vector<PlanBox> boxes;
        for (const auto& [order, place] : inOrder) {
            polygons_.push_back(std::move(inPlan[place]));
            types_.push_back(boundaries[place].type);
            places_.push_back(place);
            const bool hidesOutside = types_.back() == RvcSurface::outer;
            boxes.push_back(hidesOutside ? PlanBox{{-far, -far}, {far, far}} : PlanBox::around(polygons_.back()));
        }
        boxes_ = PlanBoxTree(boxes);
    }

    /// The polygons of the boundaries, neighbours after each other.
    const std::vector<CxGePoint2dArray>& polygons() const { return polygons_; }
    bool isVisible(const CxGePoint2d& place) const {
        PlanBox near{place, place};
        near.expandBy(2 * RvcGeUtils::pointToleranceAt(place)); // what lies on the edge of a polygon lies in it
        std::vector<size_t> numbers = boxesTouching(boxes_, near);
        std::ranges::sort(numbers, {}, [&](size_t number) { return places_[number]; }); // later ones overrule
        bool isVisible = !hasRegions_;
        for (const size_t number : numbers) {
            const bool isInside = RvcGeUtils::isInPolygon(place, polygons_[number]);
            if (types_[number] == RvcSurface::outer)
                isVisible = isVisible && isInside;
            else if (isInside)
                isVisible = types_[number] == RvcSurface::show;
        }
        return isVisible;
    }

private:
    bool hasRegions_;
    std::vector<CxGePoint2dArray> polygons_;
    std::vector<RvcSurface::RvcSurfaceBoundaryType> types_;
    std::vector<size_t> places_; // of the polygons among the boundaries
    PlanBoxTree boxes_;          // where each boundary shows or hides something
};

} // namespace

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

void RvcSurface::addBoundary(CheckedPolygon polygon, RvcSurfaceBoundaryType type) {
    boundaries_.push_back({std::move(polygon), type});
    built_.reset();
}

void RvcSurface::addBoundaries(const Boundaries& boundaries) {
    boundaries_.append(boundaries);
    built_.reset();
}

bool RvcSurface::setBoundary(const Guid& key, std::vector<CxGePoint3d> polygon, RvcSurfaceBoundaryType type) {
    const Boundaries& before = boundaries_;
    const auto old = static_cast<size_t>(std::distance(before.begin(), std::ranges::find(before, key, &Boundary::key)));
    const CheckedPolygon checked = check(std::move(polygon));
    Boundaries now;
    if (checked) now.push_back({checked, type, key});
    boundaries_.replace(old, std::min(old + 1, before.size()), now);
    built_.reset();
    return checked != nullptr;
}

void RvcSurface::clearBoundaries() {
    boundaries_ = {};
    built_.reset();
}

void RvcSurface::setDataClip(std::vector<CxGePoint3d> polygon) { clip_ = std::move(polygon); }

bool RvcSurface::isInRange(const CxGePoint3d& point) const {
    return !testsElevations_ || (point.z >= excludePointsWithElevationsLessThan.value_or(point.z) &&
                                 point.z <= excludePointsWithElevationsGreaterThan.value_or(point.z));
}

void RvcSurface::Boundary::fields(FieldList& file) {
    std::vector<CxGePoint3d> points = polygon ? *polygon : std::vector<CxGePoint3d>();
    file.list(points);
    if (file.reading()) polygon = std::make_shared<const std::vector<CxGePoint3d>>(std::move(points));
    file.valueAs<int32_t>(type);
    file.valueSince(1212, key, {});
}

void RvcSurface::fields(FieldList& file) {
    file.optional(excludePointsWithElevationsLessThan);
    file.optional(excludePointsWithElevationsGreaterThan);
    file.value(testsElevations_);
    file.value(boundaries_);
    file.list(clip_);
    if (file.reading()) built_.reset();
}

static void transformPoints(CxGePoint3dArray& points, const CxGeMatrix3d& transform) {
    for (CxGePoint3d& point : points)
        point.transformBy(transform);
}

void RvcSurface::transformBy(const CxGeMatrix3d& transform) {
    for (auto* limit : {&excludePointsWithElevationsLessThan, &excludePointsWithElevationsGreaterThan})
        if (*limit) *limit = (transform * CxGePoint3d{0, 0, **limit}).z;
    for (Boundary& boundary : boundaries_) {
        CxGePoint3dArray polygon = *boundary.polygon;
        transformPoints(polygon, transform);
        boundary.polygon = std::make_shared<const CxGePoint3dArray>(std::move(polygon));
    }
    transformPoints(clip_, transform);
    built_.reset();
}

RvcSurfaceTin::RvcSurfaceTin(std::string name, std::string description)
    : name(std::move(name)),
      description(std::move(description)) {}

RvcSurfaceTin::Data& RvcSurfaceTin::editData() {
    built_.reset();
    uncut_.reset();
    dataSource_ = 0;
    return data_.write();
}

void RvcSurfaceTin::addPointArray(std::span<const CxGePoint3d> points) {
    const auto clip = RvcGeUtils::inPlan(clip_);
    Data& data = editData();
    for (const auto& point : points)
        if (isInRange(point) && (clip.empty() || RvcGeUtils::isInPolygon(point.inPlan(), clip)))
            data.points.push_back(point);
}

void RvcSurfaceTin::addBreakline(std::span<const CxGePoint3d> points) {
    std::vector<CxGePoint3d> line;
    line.reserve(points.size());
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
    Data& data = editData();
    const auto before = static_cast<uint32_t>(data.points.size());
    data.points.insert(data.points.end(), other.data_->points.begin(), other.data_->points.end());
    for (const Breakline& line : other.data_->breaklines)
        data.breaklines.push_back({before + line.first, line.count});
}

void RvcSurfaceTin::transformBy(const CxGeMatrix3d& transform) {
    RvcSurface::transformBy(transform);
    transformPoints(editData().points, transform);
    maximumSideLength *= transform.uprightScale().value_or(1);
}

const SurfaceMesh& RvcSurfaceTin::built() const {
    if (!built_) built_ = std::make_shared<SurfaceMesh>(triangulate());
    return *built_;
}

TriangleMesh RvcSurfaceTin::triangulate() const {
    std::shared_ptr<const TinBuilder> uncut = std::exchange(uncut_, nullptr);
    if (!uncut) {
        const auto made = std::make_shared<TinBuilder>(data_->points);
        for (const auto& [first, count] : data_->breaklines)
            made->addLine(first, count);
        made->endLines();
        uncut = made;
    }
    TriangleMesh mesh = uncut->mesh();
    if (options_ & limitAngle) mesh.deleteWideAngles(maximumAdjacentAngle);
    if (options_ & limitSide) mesh.deleteLongSides(maximumSideLength);
    const Boundaries& boundaries = boundaries_;
    if (boundaries.empty() || mesh.triangles.empty()) return mesh;

    uncut_ = uncut;
    TinBuilder builder = *uncut;
    const BoundaryEffects effects(boundaries);
    builder.cut(mesh, effects.polygons());
    builder.deleteHidden([&](const CxGePoint2d& place) { return effects.isVisible(place); });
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
    auto& [points, breaklines] = file.reading() ? editData() : const_cast<Data&>(*data_);
    file.list(points);
    file.list(breaklines);
    for (const auto& [first, count] : breaklines)
        if (uint64_t{first} + count > points.size()) file.fail(Crvx::eDamaged);
    if (file.reading() && !file) breaklines.clear();
}
