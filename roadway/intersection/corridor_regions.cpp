#include "roadway/intersection/corridor_regions.h"

#include "platform/host/db/field_list.h"

#include <algorithm>

void RvcIxRegionInfo::turnAround(bool passesTee) {
    using enum RegionType;
    const bool liesAcross = type == throughRoad || (passesTee && type >= mainRoadHalfSectionDaylightLeft);
    if (!liesAcross) endsBeforeJunction = !endsBeforeJunction;
    // From there on types come in pairs, left and right
    if (type >= mainRoadHalfSectionDaylightLeft) type = static_cast<RegionType>(static_cast<uint32_t>(type) ^ 1);
}

void RvcIxRegionInfo::fields(FieldList& file) {
    file.valueAs<int32_t>(endsBeforeJunction);
    file.valueAs<int32_t>(type);
    file.value(guid);
    file.valueSince(751, addedStations, {});
}

bool RvcIxBaselineInfo::hasRegion(const Guid& region) const {
    return !region.isNull() && std::ranges::find(regions, region, &RvcIxRegionInfo::guid) != regions.end();
}

void RvcIxBaselineInfo::sortRegions() { std::ranges::stable_sort(regions, {}, &RvcIxRegionInfo::start); }

void RvcIxBaselineInfo::fields(FieldList& file) {
    file.valueAs<int32_t>(isCurbReturn);
    file.softPointer(alignmentId);
    file.value(guid);
    file.value(regions);
}

void RvcIxCorridorRegionData::addRoadRegion(CxDbObjectId alignment, RvcIxRegionInfo region) {
    auto baseline = std::ranges::find(baselines, alignment, &RvcIxBaselineInfo::alignmentId);
    if (baseline == baselines.end()) {
        baseline = baselines.emplace(baselines.end());
        baseline->alignmentId = alignment;
    }
    baseline->regions.push_back(std::move(region));
}

bool RvcIxCorridorRegionData::manages(const Guid& baseline, const Guid& region) const {
    return std::ranges::any_of(
        baselines, [&](const RvcIxBaselineInfo& each) { return each.guid == baseline && each.hasRegion(region); });
}

void RvcIxCorridorRegionData::fields(FieldList& file) {
    file.value(baselines);
    if (file.reading()) curbReturns.clear();
}
