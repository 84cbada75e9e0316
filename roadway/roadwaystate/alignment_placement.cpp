// Cross-sections along an alignment.
#include "platform/alignments/alignment.h"
#include "platform/host/db/open.h"
#include "platform/profiles/profile.h"
#include "roadway/common/station_evaluation.h"
#include "roadway/roadwaystate/sections_in_assembly.h"

namespace {

/// Places a section that is bent: near a corner, or an intersection, it runs to where its neighbours end.
bool placeBent(RvcSubassemblyData& section, const CxGeMatrix3d& transform, const StationEvaluation& frame,
               bool elevationOnly, const RvcSectionSideTransforms& sides) {
    // Keeps the places within the assembly, x as station, y as offset and z as elevation, because
    // transformByStationFrame overwrites the points and the steps below still need station and
    // offset.
    std::vector<CxGePoint3d> local;
    for (const RvcSubassemblyPointData& point : section.points())
        local.push_back(transform * point.position());
    if (!section.transformByStationFrame(transform, frame, elevationOnly)) return false;
    for (uint32_t i = 0; i < section.pointCount(); ++i) {
        RvcSubassemblyPointData& point = *section.point(i);
        // When just elevations change, the point holds no place in plan, so that is worked out
        // from the kept one; the elevation is the one already set above.
        CxGePoint3d place = elevationOnly ? frame.locationAtStationOffset(local[i]).location : point.position();
        place.z = point.z;
        // The place at the same station with offset 0, which the sides get along with the signed
        // offset.
        const auto centre = frame.locationAtStationOffset({local[i].x, 0, 0});
        const auto moved = sides.moved(place, local[i].y, centre.location.inPlan());
        // A point that the sides do not move keeps what the frame gave it.
        if (!moved) continue;
        if (elevationOnly)
            point.z = moved->point.z;
        else
            point.setLocation(moved->point);
    }
    return true;
}

} // namespace

bool RvcRoadwayStateData::transformBaselineSubassemblies(const RvcDbAlignment* alignment,
                                                         const RvcDbVAlignment* profile, std::string_view baseline,
                                                         bool includeOffsetBaselines, bool elevationOnly) {
    if (!alignment) return false;
    const CxDbObjectIdArray ids = getBaselineSubassemblyIds(baseline);
    const RvcSubassemblyData* first = ids.empty() ? nullptr : getSubassemblyData(ids.front());
    // The side transforms bend what lies along the main alignment; an offset baseline by itself
    // goes without them.
    const bool isAlongMain = baseline.empty() || includeOffsetBaselines;
    StationEvaluation frame(alignment, profile, elevationOnly, !isAlongMain);
    if (const auto station = first ? first->firstPointX() : std::nullopt) frame.evaluateAtStation(*station);

    bool isPlaced = true;
    // Sections are overwritten in place, so the direction matters: going back to front,
    // calcSubassemblyTransform still finds the sections ahead of the current one in the list
    // untransformed.
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        RvcSubassemblyData* section = getSubassemblyData(*id);
        if (!section) continue;
        const auto transform = calcSubassemblyTransform(*id, includeOffsetBaselines);
        isPlaced = transform && (isAlongMain && sideTransforms_
                                     ? placeBent(*section, *transform, frame, elevationOnly, *sideTransforms_)
                                     : section->transformByStationFrame(*transform, frame, elevationOnly));
    }
    return isPlaced;
}

bool RvcRoadwayStateData::transformToAlignment(CxDbObjectId alignment, CxDbObjectId profile, std::string_view baseline,
                                               bool includeOffsetBaselines, bool elevationOnly) {
    const auto openAlignment = open<RvcDbAlignment>(alignment, Access::read);
    const auto openProfile = open<RvcDbVAlignment>(profile, Access::read);
    // Both have to open: the method called here can do without a profile, this one cannot.
    return openAlignment && openProfile &&
           transformBaselineSubassemblies(openAlignment.get(), openProfile.get(), baseline, includeOffsetBaselines,
                                          elevationOnly);
}

CxDbExtents RvcRoadwayStateData::placedExtents(const RvcDbAlignment& alignment, const RvcDbVAlignment* profile,
                                               std::string_view baseline, bool includeOffsetBaselines) const {
    const bool isAlongMain = baseline.empty() || includeOffsetBaselines;
    // Bent sections, or corners on an offset alignment, break the rule of the straight line used
    // below, so a copy is placed point by point. The copy also keeps this result unchanged.
    if (isAlongMain ? sideTransforms_ != nullptr : !alignment.curve().corners().empty()) {
        RvcRoadwayStateData placed = *this;
        placed.transformBaselineSubassemblies(&alignment, profile, baseline, includeOffsetBaselines, false);
        return placed.getExtents(baseline);
    }
    // All points of a cross-section lie on one line across the alignment: its ends do for all of them.
    CxDbExtents section;
    for (const auto& [subassembly, data, shift] : sectionsInAssembly(*this, baseline, includeOffsetBaselines))
        for (const Point& point : data->points())
            section.addPoint(point.position() + shift + CxGeVector3d{0, 0, data->elevationOffset()});
    CxDbExtents extents;
    if (section.isEmpty()) return extents;
    const StationEvaluation frame(&alignment, profile);
    // Two opposite corners of the box do: offsets from -5 to 5 with elevations from -1 to 0 give
    // the ends (-5, -1) and (5, 0), which hold the extremes of both. An end that cannot be placed
    // is left out.
    for (const CxGePoint3d& end : {section.minPoint(), section.maxPoint()})
        if (const auto place = frame.locationAtStationOffset(end); place.placed) extents.addPoint(place.location);
    return extents;
}

std::optional<RvcRoadwayStateData::Shift>
RvcRoadwayStateData::getSubassemblyOffsetElevation(CxDbObjectId id, CxDbObjectId profile, double station) const {
    // No profile gives the elevation relative to the baseline; a profile that cannot be opened
    // gives none.
    if (profile.isNull()) return offsetElevationAbove({}, id);
    const auto openProfile = open<RvcDbVAlignment>(profile, Access::read);
    return openProfile ? offsetElevationAbove(openProfile->elevationAt(station), id) : std::nullopt;
}

std::optional<RvcRoadwayStateData::Shift>
RvcRoadwayStateData::offsetElevationAbove(std::optional<double> profileElevation, CxDbObjectId id,
                                          bool includeOffsetBaselines) const {
    const auto shift = subassemblyShift(id, includeOffsetBaselines);
    if (!shift) return {};
    Shift place{shift->y, shift->z};
    if (profileElevation) {
        const RvcSubassemblyData* section = getSubassemblyData(id);
        // The elevation offset counts just together with a profile: shift -0.2, profile 100 and
        // offset 0.1 give 99.9. A missing section counts as 0.
        place.elevation += *profileElevation + (section ? section->elevationOffset() : 0);
    }
    return place;
}
