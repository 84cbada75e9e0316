#include "platform/land/profile.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/style.h"
#include "platform/framework/relations.h"
#include "platform/land/alignment.h"
#include "platform/surface/surface_entity.h"

CxDbObjectId RvcDbVAlignment::alignmentId() const {
    assertReadEnabled();
    return alignment_;
}

Crvx::ErrorStatus RvcDbVAlignment::setPoints(std::vector<ProfilePoint> points) {
    if (!ProfileCurve::areValid(points)) return Crvx::eInvalidInput;
    if (points == curve_.points()) return Crvx::eOk;
    editGeometry();
    curve_ = ProfileCurve(std::move(points));
    return Crvx::eOk;
}

void RvcDbVAlignment::copyPoints(const RvcDbVAlignment& other) {
    if (other.points() == curve_.points()) return;
    editGeometry();
    curve_ = other.curve();
}

std::optional<double> RvcDbVAlignment::stationOf(const CxGePoint3d& point) const {
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    const auto place = alignment ? alignment->stationOffsetOf(point) : std::nullopt;
    return place ? std::optional(place->station) : std::nullopt;
}

int RvcDbVAlignment::kind() const { return flags() & followsSurface ? sampled : designed; }

uint32_t RvcDbVAlignment::flags() const {
    return valueOf(*this, attr::samplesSurface, false) ? followsSurface | hasFixedPoints : 0u;
}

namespace {

/// A point at each edge of a triangle that the alignment crosses; its curves count as chords of 2 units.
std::vector<ProfilePoint> groundAlong(const AlignmentCurve& alignment, const RvcSurfaceTin& surface) {
    constexpr uint32_t kinds = StationKind::geometry | StationKind::rangeStart | StationKind::rangeEnd |
                               StationKind::increments | StationKind::arcIncrements;
    constexpr double chord = 2, closest = 0.0001;
    const std::vector<double> stations = alignment.sampleStations(kinds, {.curve = chord, .spiral = chord},
                                                                  alignment.startStation(), alignment.endStation());
    std::vector<ProfilePoint> points;
    for (size_t i = 1; i < stations.size(); ++i) {
        const CxGePoint3d from = *alignment.pointAt(stations[i - 1]), to = *alignment.pointAt(stations[i]);
        for (const CxGePoint3dArray& line : surface.cutAlong(from, to))
            for (const CxGePoint3d& point : line) {
                const double share = from.planDistanceTo(point) / from.planDistanceTo(to);
                const double station = std::lerp(stations[i - 1], stations[i], share);
                if (points.empty() || station > points.back().station + closest) points.push_back({station, point.z});
            }
    }
    return points;
}

} // namespace

bool RvcDbVAlignment::sampleSurface(CxDbObjectId id) {
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    const auto surface = open<RvcDbSurfaceTin>(id, Access::read);
    if (!alignment || !surface || setPoints(groundAlong(alignment->curve(), surface->surface()))) return false;
    setValue(*this, attr::samplesSurface, true);
    setValue(*this, attr::sampledSurface, id);
    return true;
}

void RvcDbVAlignment::onRelated(const RelatedChange& change) {
    LandEntity::onRelated(change);
    if (!saysGeometry(change.what)) return;
    const CxDbObjectId surface = valueOf(*this, attr::sampledSurface, CxDbObjectId()),
                       source = change.source.objectId();
    if (!(flags() & followsSurface) || (source != surface && source != alignment_) || change.source.isUndoing()) return;
    if (const WriteAccess write(*this); write) sampleSurface(surface);
}

void RvcDbVAlignment::collectReferences(ReferenceCollector& references) const {
    LandEntity::collectReferences(references);
    references.add(alignment_);
}

const StyleClass* RvcDbVAlignment::styleClass() const { return &styles::profile; }

void RvcDbVAlignment::fields(FieldList& file) {
    LandEntity::fields(file);
    file.hardPointer(alignment_);
    if (file.reading()) {
        std::vector<ProfilePoint> points;
        file.list(points);
        curve_ = ProfileCurve(std::move(points));
    } else
        file.value(curve_.points());
}
