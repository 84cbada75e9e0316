// Where subassemblies lie in their assembly.
#include "roadway/roadwaystate/roadway_state_data.h"

#include <algorithm>

std::optional<CxGeVector3d> RvcRoadwayStateData::subassemblyShift(CxDbObjectId id, bool includeOffsetBaselines) const {
    RvcAssemblyData::Place place = assembly_.findSubassembly(id);
    if (!place) return {};
    CxGeVector3d shift;
    CxDbObjectIdArray passed;
    while (place) {
        const RvcAssemblyReferencePair& entry = *place.entry;
        if (std::ranges::find(passed, id) != passed.end()) return {};
        passed.push_back(id);
        shift = shift + CxGeVector3d{0, entry.offset, entry.elevation};

        if (entry.parent.isEmpty()) {
            const RvcAssemblyBaseline& main = assembly_.getMainBaseline();
            if (!place.isOnOffsetBaseline || includeOffsetBaselines) {
                shift = shift + CxGeVector3d{0, main.offset, main.elevation};
            }
            if (place.isOnOffsetBaseline && includeOffsetBaselines) {
                shift = shift + CxGeVector3d{0, place.baseline->offset, place.baseline->elevation};
            }
            break;
        }
        id = entry.parent.id();
        const RvcSubassemblyData* parent = getSubassemblyData(id);
        if (const Point* point = parent ? parent->attachmentPoint(entry.pointIndex) : nullptr) {
            shift = shift + CxGeVector3d{0, point->y, point->z};
        }
        place = assembly_.findSubassembly(id);
    }
    return shift;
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

bool RvcRoadwayStateData::transformSubassembly(CxDbObjectId id) {
    RvcSubassemblyData* record = getSubassemblyData(id);
    const auto transform = record ? calcSubassemblyTransform(id) : std::nullopt;
    if (transform) record->transformBy(*transform, true);
    return transform.has_value();
}

std::optional<CxGePoint3d> RvcRoadwayStateData::findLinkIntersection(const CxGePoint3d& start, bool toTheRight,
                                                                     double slope, std::string_view code) const {
    for (auto record = records_.rbegin(); record != records_.rend(); ++record) {
        const RvcSubassemblyData& section = record->second;
        CxGeVector3d shift;
        if (const auto place = subassemblyShift(record->first.id())) {
            shift = *place + CxGeVector3d{0, 0, section.elevationOffset()};
        }
        if (const auto hit = section.intersectRayWithLinks(start - shift, toTheRight, slope, code)) return *hit + shift;
    }
    return {};
}
