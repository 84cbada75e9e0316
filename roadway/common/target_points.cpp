#include "roadway/common/target_points.h"

#include "platform/alignments/alignment.h"
#include "platform/common/stopwatch.h"
#include "platform/common/usage.h"
#include "platform/featurelines/feature_line.h"
#include "platform/geometry/path_boxes.h"
#include "platform/hooks/pipe_network.h"
#include "platform/host/db/polyline.h"
#include "roadway/common/target_boxes.h"

#include <algorithm>
#include <tuple>

namespace {

using PointKey = std::tuple<TesObjectReference, CxDbObjectId, double, double, AlignmentSide>;
/// A target as a line, with boxes around its pieces: surveyed lines have thousands, of which a ray meets one.
struct TargetCurve {
    CurvePath path;
    PlanBoxTree boxes;
};
struct TemporaryAlignment {
    std::shared_ptr<const RvcDbAlignment> alignment;
    int64_t buildTime; // ns
};

auto& pointCache() {
    static GenericRvcCache<PointKey, TargetPoint> cache;
    return cache;
}
auto& curveCache() {
    static GenericRvcCache<CxDbObjectId, std::shared_ptr<const TargetCurve>> cache;
    return cache;
}
auto& boxesCache() {
    static GenericRvcCache<std::vector<TesObjectReference>, std::shared_ptr<const TargetBoxes>> cache;
    return cache;
}
auto& alignmentCache() {
    static GenericRvcCache<TesObjectReference, TemporaryAlignment> cache;
    return cache;
}

// What the counters of usage.h count here
enum RebuildCounter { alignmentsBuilt = 11, alignmentsReused = 12, buildTimeSaved = 13 };
enum BaselineCounter { raysRejected = 3, raysTried = 4 };

bool isOfClass(CxDbObjectId id, const CxRxClass* wanted) {
    const CxRxClass* own = id.runtimeClass();
    return own && wanted && own->derivesFrom(wanted);
}
bool isPolyline(CxDbObjectId id) {
    return isOfClass(id, desc<CxDbPolyline>()) || isOfClass(id, desc<CxDb2dPolyline>()) ||
           isOfClass(id, desc<CxDb3dPolyline>());
}

/// A ray straight across a baseline; a side that is asked for gives its direction.
struct CrossRay {
    CxGePoint3d start;
    CxGeVector3d direction;
    bool bothWays;
    Extend extend() const { return bothWays ? Extend::argument : Extend::none; }
};

CrossRay crossRay(const AlignmentFrame& frame, double offset, AlignmentSide side) {
    return {frame.pointAt(offset), side == AlignmentSide::right ? frame.right() : -frame.right(),
            side == AlignmentSide::bothSides};
}

std::shared_ptr<const TargetCurve> targetCurve(const CxDbCurve& target) {
    if (const auto* known = curveCache().find(target.objectId())) return *known;
    constexpr double margin = 0.1; // what lies on the border of a box counts
    auto curve = std::make_shared<TargetCurve>();
    curve->path = target.geometry();
    curve->boxes = boxesAround(curve->path, margin);
    curveCache().set(target.objectId(), curve);
    return curve;
}

std::shared_ptr<const TargetBoxes> boxesOf(const std::vector<TesObjectReference>& targets) {
    if (const auto* known = boxesCache().find(targets)) return *known;
    const auto boxes = std::make_shared<const TargetBoxes>(targets);
    boxesCache().set(targets, boxes);
    return boxes;
}

TargetBoxes::Ray inPlan(const CrossRay& ray) {
    return {ray.start.inPlan(), {ray.direction.x, ray.direction.y}, ray.bothWays};
}

std::optional<CrossRay> crossRay(CxDbObjectId baselineId, double station, double offset, AlignmentSide side) {
    const auto baseline = open<RvcDbAlignment>(baselineId, Access::read);
    const auto frame = baseline ? baseline->frameAt(station) : std::nullopt;
    return frame ? std::optional(crossRay(*frame, offset, side)) : std::nullopt;
}

/// The point nearest to the start in plan; of several that are equally near the first.
const CxGePoint3d* nearest(const CxGePoint3dArray& points, const CxGePoint3d& start) {
    const auto found =
        std::ranges::min_element(points, {}, [&](const CxGePoint3d& each) { return start.planDistanceTo(each); });
    return found == points.end() ? nullptr : &*found;
}

TargetPoint onAlignment(CxDbObjectId id, const CrossRay& ray) {
    const auto target = open<RvcDbAlignment>(id, Access::read);
    if (!target) return {target.status()};
    const auto hit = target->hit(ray.start, ray.direction, ray.bothWays);
    if (!hit) return {};
    return {Crvx::eOk, {hit->point.x, hit->point.y, 0}};
}

TargetPoint onCurve(CxDbObjectId id, const CrossRay& ray) {
    const auto target = open<CxDbCurve>(id, Access::read);
    if (!target) return {target.status()};
    const auto curve = targetCurve(*target);
    CurvePath passed;
    for (const size_t piece : boxesAlong(curve->boxes, ray.start.inPlan(), {ray.direction.x, ray.direction.y}))
        passed.push_back(curve->path[piece]);
    countUsage(UsageGroup::baselines, passed.empty() ? raysRejected : raysTried);
    if (passed.empty()) return {};
    const auto hits = crossings({passed}, CxDbRay(ray.start, ray.direction).reach(ray.bothWays), Plane{});
    const CxGePoint3d* point = nearest(hits, ray.start);
    return point ? TargetPoint{Crvx::eOk, *point} : TargetPoint{};
}

TargetPoint onPipeNetwork(CxDbObjectId id, const CrossRay& ray) {
    const PipeNetworkHooks& networks = pipeNetworkHooks();
    const auto parts = networks.parts ? networks.parts(id) : std::nullopt;
    TargetPoint found;
    for (const CxDbObjectId part : parts.value_or(CxDbObjectIdArray())) {
        if (!networks.hits) break;
        const auto hits = networks.hits(part, CxDbRay(ray.start, ray.direction), ray.extend());
        const CxGePoint3d* point = nearest(hits, ray.start);
        if (point &&
            (found.status != Crvx::eOk || ray.start.planDistanceTo(*point) < ray.start.planDistanceTo(found.point)))
            found = {Crvx::eOk, *point, part};
    }
    return found;
}

} // namespace

TargetPoint closestPointOnTarget(const TesObjectReference& target, CxDbObjectId baselineId, double station,
                                 double offset, AlignmentSide side) {
    const CxDbObjectId id = target.id();
    const auto search = isOfClass(id, desc<RvcDbAlignment>())                       ? onAlignment
                        : isOfClass(id, desc<RvcDbFeatureLine>()) || isPolyline(id) ? onCurve
                        : isPipeNetwork(id)                                         ? onPipeNetwork
                                                                                    : nullptr;
    if (!search) return {};
    const auto baseline = open<RvcDbAlignment>(baselineId, Access::read);
    if (!baseline) return {baseline.status()};
    const auto frame = baseline->frameAt(station);
    if (!frame) return {};
    const CrossRay ray = crossRay(*frame, offset, side);
    if (!target.isExternal()) return search(id, ray);

    const CxGeMatrix3d placement = target.placement();
    const auto toTarget = placement.inverse();
    if (!toTarget) return {};
    TargetPoint found = search(id, {*toTarget * ray.start, (*toTarget * ray.direction).normalized(), ray.bothWays});
    found.point.transformBy(placement);
    return found;
}

TargetPoint closestPointOnTargetCached(const TesObjectReference& target, CxDbObjectId baseline, double station,
                                       double offset, AlignmentSide side) {
    const PointKey key{target, baseline, station, offset, side};
    if (const TargetPoint* known = pointCache().find(key)) return *known;
    const TargetPoint found = closestPointOnTarget(target, baseline, station, offset, side);
    if (found.status == Crvx::eOk) pointCache().set(key, found);
    return found;
}

TargetPoint closestPointOnEitherSide(const TesObjectReference& target, CxDbObjectId baseline, double station,
                                     AlignmentSide first) {
    return onEitherSide(
        first, [&](AlignmentSide side) { return closestPointOnTargetCached(target, baseline, station, 0, side); });
}

std::optional<size_t> targetByDistance(const std::vector<TesObjectReference>& targets, CxDbObjectId baseline,
                                       double station, double offset, AlignmentSide side, bool farthest) {
    const auto ray = crossRay(baseline, station, offset, side);
    if (!ray) return {};
    std::optional<size_t> chosen;
    double best = farthest ? 0 : PlanBox::nowhere;
    std::set<size_t> seen; // lines that bend may be met repeatedly
    boxesOf(targets)->search(inPlan(*ray), farthest, [&](size_t target) {
        if (!seen.insert(target).second) return best;
        const TargetPoint found = closestPointOnTargetCached(targets[target], baseline, station, offset, side);
        if (found.status != Crvx::eOk) return best;
        const double distance = ray->start.planDistanceTo(found.point);
        if (!chosen || (farthest ? distance > best : distance < best) || (distance == best && target < *chosen)) {
            chosen = target;
            best = distance;
        }
        return best;
    });
    return chosen;
}

std::vector<size_t> targetsAcross(const std::vector<TesObjectReference>& targets, CxDbObjectId baseline, double station,
                                  AlignmentSide side) {
    const auto ray = crossRay(baseline, station, 0, side);
    if (!ray) return {};
    std::set<size_t> across;
    boxesOf(targets)->search(inPlan(*ray), false, [&](size_t target) {
        across.insert(target);
        return PlanBox::nowhere;
    });
    return {across.begin(), across.end()};
}

std::optional<TargetOffset> signedOffsetToTarget(const TesObjectReference& target, CxDbObjectId baseline,
                                                 double station, AlignmentSide side) {
    const TargetPoint found = closestPointOnEitherSide(target, baseline, station, side);
    const auto alignment = open<RvcDbAlignment>(baseline, Access::read);
    const auto frame = alignment && !found.status ? alignment->frameAt(station) : std::nullopt;
    if (!frame) return {};
    const CxGePoint2d place = found.point.inPlan();
    const CxGeVector3d beside = CxGePoint3d{place.x, place.y, frame->point.z} - frame->point;
    const bool isLeft = frame->offsetOf(found.point) < 0;
    return TargetOffset{isLeft ? -beside.length() : beside.length(), place};
}

std::shared_ptr<const RvcDbAlignment> getTemporaryAlignment(const TesObjectReference& target) {
    const CxDbObjectId id = target.id();
    if (!isOfClass(id, desc<RvcDbFeatureLine>()) && !isPolyline(id)) return nullptr;
    if (const TemporaryAlignment* known = alignmentCache().find(target)) {
        countUsage(UsageGroup::rebuild, alignmentsReused);
        countUsage(UsageGroup::rebuild, buildTimeSaved, known->buildTime);
        return known->alignment;
    }
    countUsage(UsageGroup::rebuild, alignmentsBuilt);
    const auto entity = open<CxDbEntity>(id, Access::read);
    if (!entity) return nullptr;
    Stopwatch watch;
    watch.start();
    std::shared_ptr<const RvcDbAlignment> alignment = RvcDbAlignment::fromCurve(*entity, target.placement());
    watch.stop();
    alignmentCache().set(target, {alignment, watch.elapsed()});
    return alignment;
}

GenericRvcCache<TargetStationsKey, std::set<double>>& targetStations() {
    static GenericRvcCache<TargetStationsKey, std::set<double>> cache;
    return cache;
}

struct RvcGlobalCacheScope::Scopes {
    GenericRvcCache<TesObjectReference, TemporaryAlignment>::Scope alignments{alignmentCache()};
    GenericRvcCache<CxDbObjectId, std::shared_ptr<const TargetCurve>>::Scope curves{curveCache()};
    GenericRvcCache<std::vector<TesObjectReference>, std::shared_ptr<const TargetBoxes>>::Scope boxes{boxesCache()};
    GenericRvcCache<PointKey, TargetPoint>::Scope points{pointCache()};
    GenericRvcCache<TargetStationsKey, std::set<double>>::Scope stations{targetStations()};
};
RvcGlobalCacheScope::RvcGlobalCacheScope() : scopes_(std::make_unique<Scopes>()) {}
RvcGlobalCacheScope::~RvcGlobalCacheScope() = default;

void forgetTargets() {
    alignmentCache().clear();
    curveCache().clear();
    boxesCache().clear();
    pointCache().clear();
    targetStations().clear();
}
