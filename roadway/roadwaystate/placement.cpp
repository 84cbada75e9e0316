// Where subassemblies lie in their assembly.
#include "roadway/roadwaystate/roadway_state_data.h"

// Gets the place of a subassembly from the assembly, which asks the callback where each parent is
// attached to. The callback answers from the points that the parent has drawn at this station, so
// the result depends on the current state of those points. A parent without data or without the
// point gives a default vector. Empty when the assembly finds no shift.
std::optional<CxGeVector3d> RvcRoadwayStateData::subassemblyShift(CxDbObjectId id, bool includeOffsetBaselines) const {
    const auto shift =
        assembly_.shiftOf(id, includeOffsetBaselines, [this](CxDbObjectId parent, auto& entry) -> PlanVector {
            const RvcSubassemblyData* section = getSubassemblyData(parent);
            const Point* point = section ? section->attachmentPoint(entry.pointIndex, entry.point) : nullptr;
            return point ? PlanVector{point->y, point->z} : PlanVector();
        });
    // The plan vector holds offset and elevation, which are y and z in a cross-section; x stays 0.
    return shift ? std::optional(CxGeVector3d{0, shift->x, shift->y}) : std::nullopt;
}

std::optional<CxGeMatrix3d> RvcRoadwayStateData::calcSubassemblyTransform(CxDbObjectId id,
                                                                          bool includeOffsetBaselines) const {
    const auto shift = subassemblyShift(id, includeOffsetBaselines);
    return shift ? std::optional(CxGeMatrix3d::translation(*shift)) : std::nullopt;
}

bool RvcRoadwayStateData::transformAllSubassemblies() {
    // What hangs from a subassembly stands behind it and goes first: its place depends on points that have not moved
    // yet.
    const CxDbObjectIdArray ids = getSubassemblyIds();
    bool isPlaced = false;
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
        if (getSubassemblyData(*id)) isPlaced = transformSubassembly(*id);
    }
    return isPlaced;
}

// The parent's points must still be where its code drew them, because the shift is read from them.
// Without a record or a place nothing moves, and the result is false.
bool RvcRoadwayStateData::transformSubassembly(CxDbObjectId id) {
    RvcSubassemblyData* record = getSubassemblyData(id);
    const auto transform = record ? calcSubassemblyTransform(id) : std::nullopt;
    if (transform) record->transformBy(*transform, true);
    return transform.has_value();
}

std::optional<CxGePoint3d> RvcRoadwayStateData::findLinkIntersection(const CxGePoint3d& start, bool toTheRight,
                                                                     double slope, std::string_view code) const {
    // The search runs from the last record to the first and stops at the first hit, so a later
    // subassembly wins even if an earlier one has a nearer link.
    for (auto record = records_.rbegin(); record != records_.rend(); ++record) {
        const RvcSubassemblyData& section = record->second;
        CxGeVector3d shift;
        if (const auto place = subassemblyShift(record->first.id())) {
            shift = *place + CxGeVector3d{0, 0, section.elevationOffset()};
        }
        // Links are stored relative to their subassembly, so the start goes into its coordinates
        // and the hit comes back. With a shift of 2 in z, a start at z 5 is searched from z 3, and
        // a hit at 2.5 is returned as 4.5.
        if (const auto hit = section.intersectRayWithLinks(start - shift, toTheRight, slope, code)) return *hit + shift;
    }
    return {};
}
