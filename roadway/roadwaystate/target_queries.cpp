// What the subassemblies of a result aim at.

#include "platform/geometry/fuzzy.h"
#include "roadway/roadwaystate/roadway_state_data.h"

using namespace RvcGeUtils;

namespace {

const auto& surfacesOf(const RvcSubassemblyData& record) { return record.params().map(ParamKind::surface).values(); }

CxDbObjectId onlySurfaceOf(const RvcSubassemblyData& record) {
    const auto& surfaces = surfacesOf(record);
    return surfaces.size() == 1 ? surfaces.begin()->second.get<CxDbObjectId>().value_or(CxDbObjectId())
                                : CxDbObjectId();
}

bool hasTargets(const RvcSubassemblyData& record) {
    const auto has = [&](ParamKind kind) { return !record.params().map(kind).values().empty(); };
    return has(ParamKind::surface) || has(ParamKind::offsetTargets) || has(ParamKind::elevationTargets);
}

double tolerance() { return CxGeContext::gTol.equalPoint; }

/// Whether an offset lies farther out on a side than another one.
bool isBeyond(double offset, double other, bool left) {
    return left ? fuzzyLessThan(offset, other, tolerance()) : fuzzyGreaterThan(offset, other, tolerance());
}

} // namespace

CxDbObjectId RvcRoadwayStateData::firstSurfaceTarget() const {
    for (const auto& [subassembly, record] : records_)
        if (surfacesOf(record).size() == 1) return onlySurfaceOf(record);
    return {};
}

CxDbObjectId RvcRoadwayStateData::outermostSurfaceTarget(bool left) const {
    double extreme = 0;
    const RvcSubassemblyData* outermost = nullptr;
    for (const auto& [subassembly, record] : records_)
        for (const Point& point : record.points())
            if (isBeyond(point.y, extreme, left)) {
                extreme = point.y;
                outermost = &record;
            }
    return outermost ? onlySurfaceOf(*outermost) : CxDbObjectId();
}

bool RvcRoadwayStateData::hasTargetsOnSide(bool left) const {
    return std::ranges::any_of(records_, [&](const auto& entry) {
        const RvcSubassemblyData& record = entry.second;
        return hasTargets(record) &&
               std::ranges::any_of(record.points(), [&](const Point& point) { return isBeyond(point.y, 0, left); });
    });
}

auto RvcRoadwayStateData::innerPointExtents() const -> std::optional<InnerPoints> {
    struct Anchor {
        const RvcSubassemblyData* record = nullptr;
        double offset = 0;
    };
    Anchor left, right; // the points with a surface that lie nearest to the baseline
    for (const auto& [subassembly, record] : records_) {
        if (surfacesOf(record).empty()) continue;
        for (const Point& point : record.points())
            for (const bool onLeft : {true, false}) {
                Anchor& anchor = onLeft ? left : right;
                if (isBeyond(point.y, 0, onLeft) && (!anchor.record || isBeyond(anchor.offset, point.y, onLeft)))
                    anchor = {&record, point.y};
            }
    }
    std::optional<InnerPoints> inner;
    for (const auto& [subassembly, record] : records_) {
        if (&record == left.record || &record == right.record) continue;
        for (const Point& point : record.points()) {
            if ((left.record && isBeyond(point.y, left.offset, true)) ||
                (right.record && isBeyond(point.y, right.offset, false)))
                continue;
            const CxGePoint2d place{point.y, point.z};
            if (!inner) inner = {place, place};
            if (isBeyond(place.x, inner->right.x, false)) inner->right = place;
            if (isBeyond(place.x, inner->left.x, true)) inner->left = place;
        }
    }
    return inner;
}

CxDbObjectIdArray RvcRoadwayStateData::subassemblyIdsByExtents() const {
    std::multimap<std::pair<double, double>, CxDbObjectId> byCorner; // equal ones stay in their order
    for (const auto& [subassembly, record] : records_) {
        const CxGePoint3d corner = record.points().empty() ? CxGePoint3d() : record.getExtents().minPoint();
        byCorner.emplace(std::pair(corner.y, corner.z), subassembly.id());
    }
    CxDbObjectIdArray ids;
    for (const auto& [corner, id] : byCorner)
        ids.push_back(id);
    return ids;
}
