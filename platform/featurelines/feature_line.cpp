#include "platform/featurelines/feature_line.h"

#include "platform/common/reset.h"
#include "platform/geometry/matrix.h"
#include "platform/geometry/path_boxes.h"
#include "platform/styles/style.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

constexpr double samePlace = 1e-9;  // of parameters
constexpr double longestTilt = 0.1; // radians of a sloping arc that one tilted arc stands for

CurvePiece planSegment(const FeatureVertex& from, const FeatureVertex& to) {
    const CxGePoint3d start{from.point.x, from.point.y, 0}, end{to.point.x, to.point.y, 0};
    if (from.bulge == 0 || start == end) return LineSegment{start, end};
    return CxGeCircArc3d::withBulge(start, end, from.bulge);
}

CurvePath planPathOf(const std::vector<FeatureVertex>& vertices) {
    CurvePath path;
    for (size_t i = 0; i + 1 < vertices.size(); ++i)
        path.push_back(planSegment(vertices[i], vertices[i + 1]));
    return path;
}

struct Knot {
    double parameter, elevation;
};

/// The vertices and elevation points on both sides of a parameter.
std::pair<Knot, Knot> knotsAround(const RvcImpFeatureLine& line, double parameter) {
    const auto& vertices = line.vertices();
    const auto& points = line.elevationPoints();
    const size_t segment = std::min(static_cast<size_t>(parameter), vertices.size() - 2);
    Knot before{static_cast<double>(segment), vertices[segment].point.z};
    Knot after{static_cast<double>(segment + 1), vertices[segment + 1].point.z};
    const auto next = std::ranges::upper_bound(points, parameter, {}, &ElevationPoint::parameter);
    if (next != points.begin() && std::prev(next)->parameter > before.parameter)
        before = {std::prev(next)->parameter, std::prev(next)->elevation};
    if (next != points.end() && next->parameter < after.parameter) after = {next->parameter, next->elevation};
    return {before, after};
}

CxGePoint3d raised(CxGePoint3d point, double elevation) {
    point.z = elevation;
    return point;
}

/// Tilts a level arc about its middle, so that its ends lie this much apart.
CurvePath tilted(const CxGeCircArc3d& arc, double middleElevation, double rise) {
    const CxGePoint3d middle = pointAt(arc, 0.5);
    const CxGeVector3d chord = pointAt(arc, 1) - pointAt(arc, 0);
    const CxGeVector3d slope = chord * (rise / chord.dot(chord));
    CxGeMatrix3d tilt;
    tilt(2, 0) = slope.x;
    tilt(2, 1) = slope.y;
    tilt(2, 3) = middleElevation - slope.x * middle.x - slope.y * middle.y;
    return transformed({arc}, tilt);
}

/// Appends the stretch of a segment between two knots.
void appendStretch(CurvePath& path, const CurvePiece& plan, double segment, const Knot& from, const Knot& to) {
    const double first = from.parameter - segment, last = to.parameter - segment;
    const auto* whole = std::get_if<CxGeCircArc3d>(&plan);
    if (!whole) {
        path.push_back(
            LineSegment{raised(pointAt(plan, first), from.elevation), raised(pointAt(plan, last), to.elevation)});
        return;
    }
    const double sweep = whole->sweep(), rise = to.elevation - from.elevation;
    const double count = rise == 0 ? 1 : std::ceil(sweep * (last - first) / longestTilt);
    for (double i = 0; i < count; ++i) {
        CxGeCircArc3d arc = *whole;
        arc.startAngle = whole->startAngle + sweep * std::lerp(first, last, i / count);
        arc.endAngle = whole->startAngle + sweep * std::lerp(first, last, (i + 1) / count);
        if (rise == 0) {
            arc.centre.z = from.elevation;
            path.push_back(arc);
        } else
            for (const CurvePiece& piece : tilted(arc, from.elevation + rise * (i + 0.5) / count, rise / count))
                path.push_back(piece);
    }
}

void appendSegment(CurvePath& path, const RvcImpFeatureLine& line, size_t number) {
    const FeatureVertex &start = line.vertices()[number], &end = line.vertices()[number + 1];
    const CurvePiece plan = planSegment(start, end);
    const double segment = static_cast<double>(number);
    Knot from{segment, start.point.z};
    const auto& points = line.elevationPoints();
    for (auto point = std::ranges::upper_bound(points, segment, {}, &ElevationPoint::parameter);
         point != points.end() && point->parameter < segment + 1; ++point) {
        const Knot to{point->parameter, point->elevation};
        appendStretch(path, plan, segment, from, to);
        from = to;
    }
    appendStretch(path, plan, segment, from, {segment + 1, end.point.z});
}

} // namespace

void FeatureVertex::fields(FieldList& file) {
    file.value(point);
    file.value(bulge);
}

void ElevationPoint::fields(FieldList& file) {
    file.value(parameter);
    file.value(elevation);
}

void RvcImpFeatureLine::fields(FieldList& file) {
    RvcImpLandEntity::fields(file);
    file.list(vertices_);
    if (file.reading()) boxes_.reset();
    file.list(elevationPoints_);
}

const PlanBoxTree& RvcImpFeatureLine::boxes() const {
    return boxes_ ? *boxes_ : boxes_.emplace(boxesAround(planPathOf(vertices_), 0));
}

std::optional<double> RvcImpFeatureLine::parameterOf(const CxGePoint3d& place) const {
    const CxGePoint3d level{place.x, place.y, 0};
    std::optional<double> nearest;
    double least = PlanBox::nowhere;
    const auto bound = [&](const PlanBox& box) { return box.distanceTo(level.inPlan()); };
    boxes().search(PlanBox::nowhere, bound, [&](size_t number) {
        const CurvePiece segment = planSegment(vertices_[number], vertices_[number + 1]);
        const double share = nearestShare(segment, level), parameter = static_cast<double>(number) + share;
        const double distance = pointAt(segment, share).distanceTo(level);
        if (distance < least || (distance == least && parameter < *nearest)) {
            least = distance;
            nearest = parameter;
        }
        return least;
    });
    return nearest;
}

RvcDbFeatureLine::RvcDbFeatureLine(const std::vector<CxGePoint3d>& points, CxDbObjectId site) {
    imp().site = site;
    std::vector<FeatureVertex> vertices;
    for (const CxGePoint3d& point : points)
        vertices.push_back({point});
    FeatureLineEdit(*this).setVertices(std::move(vertices));
}

std::optional<double> RvcDbFeatureLine::parameterOf(const CxGePoint3d& place) const {
    assertReadEnabled();
    return imp().parameterOf(place);
}

std::optional<CxGePoint3d> RvcDbFeatureLine::pointAt(double parameter) const {
    assertReadEnabled();
    const auto& vertices = imp().vertices();
    if (vertices.size() < 2 || !(parameter >= 0 && parameter <= endParameter())) return {};
    const size_t segment = std::min(static_cast<size_t>(parameter), vertices.size() - 2);
    const auto [before, after] = knotsAround(imp(), parameter);
    const double share = (parameter - before.parameter) / (after.parameter - before.parameter);
    return raised(
        ::pointAt(planSegment(vertices[segment], vertices[segment + 1]), parameter - static_cast<double>(segment)),
        std::lerp(before.elevation, after.elevation, share));
}

std::optional<CxGePoint3d> RvcDbFeatureLine::closestInPlan(const CxGePoint3d& place) const {
    const auto parameter = parameterOf(place);
    return parameter ? pointAt(*parameter) : std::nullopt;
}

std::optional<double> RvcDbFeatureLine::elevationAt(const CxGePoint3d& place) const {
    const auto closest = closestInPlan(place);
    return closest ? std::optional(closest->z) : std::nullopt;
}

CurvePath RvcDbFeatureLine::planPath() const {
    assertReadEnabled();
    return planPathOf(imp().vertices());
}

CurvePath RvcDbFeatureLine::geometry() const {
    assertReadEnabled();
    CurvePath path;
    path.reserve(imp().vertices().size() + imp().elevationPoints().size());
    for (size_t i = 0; i + 1 < imp().vertices().size(); ++i)
        appendSegment(path, imp(), i);
    return path;
}

double RvcDbFeatureLine::endParameter() const {
    assertReadEnabled();
    return static_cast<double>(std::max<size_t>(imp().vertices().size(), 1) - 1);
}

void RvcDbFeatureLine::scaleBy(double factor) { FeatureLineEdit(*this).transformBy(CxGeMatrix3d::scaling(factor)); }

Crvx::ErrorStatus RvcDbFeatureLine::transformGeometry(const CxGeMatrix3d& transform) {
    if (!transform.uprightScale()) return Crvx::eNotUniform;
    FeatureLineEdit(*this).transformBy(transform);
    return Crvx::eOk;
}

const StyleClass* RvcDbFeatureLine::styleClass() const { return &styles::featureLine; }

FeatureLineEdit::FeatureLineEdit(RvcDbFeatureLine& line) : line_(line.imp()) { line.editGeometry(); }

FeatureLineEdit::~FeatureLineEdit() {
    const double end = static_cast<double>(line_.vertices_.size()) - 1;
    double last = 0;
    std::erase_if(line_.elevationPoints_, [&](const ElevationPoint& point) {
        const bool isOnVertex = std::abs(point.parameter - std::round(point.parameter)) <= samePlace;
        if (isOnVertex || !(point.parameter > last + samePlace && point.parameter < end)) return true;
        last = point.parameter;
        return false;
    });
}

void FeatureLineEdit::setVertices(std::vector<FeatureVertex> vertices) {
    line_.vertices_ = std::move(vertices);
    line_.boxes_.reset();
}

void FeatureLineEdit::addElevationPoint(const ElevationPoint& point) {
    auto& points = line_.elevationPoints_;
    points.insert(std::ranges::upper_bound(points, point.parameter, {}, &ElevationPoint::parameter), point);
}

void FeatureLineEdit::removeElevationPoint(size_t index) {
    if (index < line_.elevationPoints_.size())
        line_.elevationPoints_.erase(line_.elevationPoints_.begin() + static_cast<ptrdiff_t>(index));
}

void FeatureLineEdit::transformBy(const CxGeMatrix3d& transform) {
    std::vector<FeatureVertex> vertices = line_.vertices_;
    for (FeatureVertex& vertex : vertices) {
        vertex.point.transformBy(transform);
        if (transform.mirrorsPlan()) vertex.bulge = -vertex.bulge;
    }
    setVertices(std::move(vertices));
    for (ElevationPoint& point : line_.elevationPoints_)
        point.elevation = (transform * CxGePoint3d{0, 0, point.elevation}).z;
}

namespace {
struct FeatureLineKinds {
    std::map<const CxRxClass*, int> kinds;
};
} // namespace

void registerFeatureLineKind(CxRxClass* lines, int kind) { globalState<FeatureLineKinds>().kinds[lines] = kind; }

int featureLineKindOf(const CxRxClass* lines) {
    const auto& kinds = globalState<FeatureLineKinds>().kinds;
    const auto found = kinds.find(lines);
    return found == kinds.end() ? 0 : found->second;
}
