// Changes that users make to the result at one station.

#include "roadway/corridor/model/baseline.h"

#include <algorithm>

using Elements = RvcRoadwayStateData::ElementsBySubassembly;

namespace {

// The common base type lets the code edits treat all three kinds alike. A kind outside the
// enumeration gives null, which callers report as nothing there.
RvcSubassemblyElementData* elementOf(RvcSubassemblyData& result, ElementKind kind, uint32_t index) {
    switch (kind) {
    case ElementKind::point: return result.point(index);
    case ElementKind::link: return result.link(index);
    case ElementKind::shape: return result.shape(index);
    }
    return nullptr;
}

Elements uncodedOf(const RvcRoadwayStateData& result, ElementKind kind) {
    switch (kind) {
    case ElementKind::point: return result.collectUncodedPoints();
    case ElementKind::link: return result.collectUncodedLinks();
    case ElementKind::shape: return result.collectUncodedShapes();
    }
    return {};
}

} // namespace

// A region named in the element takes precedence; otherwise the station decides. Any step that
// fails leads to null, so callers have a single pointer to check. The region hands out its data
// for writing, and edits go straight into that.
RvcSubassemblyData* RvcImpCorridor::resultAt(const StationElement& element) {
    const auto index = element.region ? element.region : regionIndexAtStation(element.baseline, element.station);
    ASSEMBLY_INFO* region = index ? regionAt(element.baseline, *index) : nullptr;
    RvcRoadwayStateData* result = region ? region->dataAtStationForWrite(element.station) : nullptr;
    return result ? result->getSubassemblyData(element.subassembly) : nullptr;
}

// The result is marked only if addCode reports a change; the call succeeds either way.
Crvx::ErrorStatus RvcImpCorridor::addCodeAtStation(ElementKind kind, const StationElement& place,
                                                   std::string_view code) {
    RvcSubassemblyData* result = resultAt(place);
    RvcSubassemblyElementData* element = result ? elementOf(*result, kind, place.index) : nullptr;
    if (!element) return Crvx::eNothingThere;
    if (element->addCode(code)) result->setMarked(true);
    return Crvx::eOk;
}

// Marks the result even if the element had no codes.
Crvx::ErrorStatus RvcImpCorridor::clearCodesAtStation(ElementKind kind, const StationElement& place) {
    RvcSubassemblyData* result = resultAt(place);
    RvcSubassemblyElementData* element = result ? elementOf(*result, kind, place.index) : nullptr;
    if (!element) return Crvx::eNothingThere;
    element->codes.clear();
    result->setMarked(true);
    return Crvx::eOk;
}

// Here the index is that of a link. A missing result and a failed removal give the same status,
// and neither leaves a mark.
Crvx::ErrorStatus RvcImpCorridor::removeLinkAtStation(const StationElement& link) {
    RvcSubassemblyData* result = resultAt(link);
    if (!result || !result->removeLink(link.index, true)) return Crvx::eNothingThere;
    result->setMarked(true);
    return Crvx::eOk;
}

// Works like removeLinkAtStation, but the index is that of a point.
Crvx::ErrorStatus RvcImpCorridor::removePointAtStation(const StationElement& point) {
    RvcSubassemblyData* result = resultAt(point);
    if (!result || !result->removePoint(point.index, true)) return Crvx::eNothingThere;
    result->setMarked(true);
    return Crvx::eOk;
}

// The index in place names a link, while only is the index of a point in the whole result, not its
// position in the link. Offset and elevation are added to what is there: y 3 with an offset of
// 0.25 becomes 3.25. Other links that use the same point follow, since links refer to points by
// index.
Crvx::ErrorStatus RvcImpCorridor::movePointsAtStation(const StationElement& place, std::optional<uint32_t> only,
                                                      double offset, double elevation) {
    RvcSubassemblyData* result = resultAt(place);
    RvcSubassemblyLinkData* link = result ? result->link(place.index) : nullptr;
    if (!link) return Crvx::eOk;
    // Without the set, a link that lists a point twice would move it by double the distance.
    const std::set<uint32_t> points(link->pointIndices.begin(), link->pointIndices.end()); // each moves once
    for (const uint32_t index : points) {
        RvcSubassemblyPointData* point = result->point(index);
        if (!point || (only && index != *only)) continue;
        // Marked inside the loop, so that the link stays unmarked when none of its points moves.
        link->setMarked(true);
        point->setMarked(true);
        point->y += offset;
        point->z += elevation;
    }
    return Crvx::eOk;
}

// Covers each stored result of the region, without asking whether its results are shown.
Elements RvcImpCorridor::ASSEMBLY_INFO::collectUncoded(ElementKind kind) const {
    Elements all;
    for (const auto& [station, result] : stationData())
        all.merge(uncodedOf(result, kind));
    return all;
}

// Goes through the regions of all baselines; a corridor without any gives an empty collection.
Elements RvcImpCorridor::collectUncoded(ElementKind kind) const {
    Elements all;
    for (const BASELINE& baseline : baselines)
        for (const ASSEMBLY_INFO& region : baseline.regions)
            all.merge(region.collectUncoded(kind));
    return all;
}
