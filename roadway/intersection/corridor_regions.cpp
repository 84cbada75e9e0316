#include "roadway/intersection/corridor_regions.h"

#include "platform/host/db/field_list.h"

#include <algorithm>

RegionType mirrored(RegionType type) {
    // From there on types come in pairs, left and right
    const bool isOneSided = type >= RegionType::mainRoadHalfSectionDaylightLeft;
    return isOneSided ? static_cast<RegionType>(static_cast<uint32_t>(type) ^ 1) : type;
}

void RvcIxRegionInfo::turnAround(bool passesTee) {
    using enum RegionType;
    const bool liesAcross = type == throughRoad || (passesTee && type >= mainRoadHalfSectionDaylightLeft);
    if (!liesAcross) endsBeforeJunction = !endsBeforeJunction;
    type = mirrored(type);
}

void RvcIxRegionInfo::fields(FieldList& file) {
    file.valueAs<int32_t>(endsBeforeJunction);
    file.valueAs<int32_t>(type);
    file.value(guid);
    file.valueSince(751, addedStations, {});
    file.valueSince(1220, parts, {});
}

void RvcIxBaselineInfo::makeAnew() {
    guid = {};
    for (RvcIxRegionInfo& region : regions)
        region.makeAnew();
}

bool RvcIxBaselineInfo::hasRegion(const Guid& region) const {
    return !region.isNull() && std::ranges::any_of(regions, [&](const RvcIxRegionInfo& each) {
        return std::ranges::count(each.inCorridor(), region) > 0;
    });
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

bool RvcIxCorridorRegionData::hasRegion(const Guid& baseline, const Guid& region) const {
    return std::ranges::any_of(
        baselines, [&](const RvcIxBaselineInfo& each) { return each.guid == baseline && each.hasRegion(region); });
}

bool RvcIxCorridorRegionData::manages(const Guid& baseline, const Guid& region) const {
    return !region.isNull() && std::ranges::any_of(baselines, [&](const RvcIxBaselineInfo& each) {
        return each.guid == baseline && std::ranges::count(each.regions, region, &RvcIxRegionInfo::guid) > 0;
    });
}

void RvcIxCorridorRegionData::fields(FieldList& file) {
    file.value(baselines);
    file.valueSince(1220, areLeft, false);
    if (file.reading()) curbReturns.clear();
}
