#include "roadway/intersection/assembly_set.h"

#include "platform/base/name_templates.h"
#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"

#include <cmath>

namespace {

constexpr std::string_view nullAssembly = "Null Assembly";

constexpr std::string_view regionTypeNames[]{"MainRoadTypicalSection",
                                             "SideRoadTypicalSection",
                                             "ThroughRoad",
                                             "CurbReturnSection",
                                             "MainRoadHalfSectionDayLightLeft",
                                             "MainRoadHalfSectionDayLightRight",
                                             "SideRoadHalfSectionDayLightLeft",
                                             "SideRoadHalfSectionDayLightRight",
                                             "MainRoadFullSectionDayLightLeft",
                                             "MainRoadFullSectionDayLightRight"};

CxDbObjectId createNullAssembly(CxDbDatabase& drawing) {
    const CxGePoint3d corner = drawing.extents().maxPoint();
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    if (!assembly) return {};
    assembly->setName(nullAssembly);
    assembly->setLocation({std::floor(corner.x), std::floor(corner.y), 0});
    return assembly->objectId();
}

} // namespace

RvcIntersectionAssemblySet::SetType RvcIntersectionAssemblySet::setTypeFor(QuadrantLayout layout, CrownMode crown) {
    if (layout == QuadrantLayout::tee) return crown == CrownMode::mainRoad ? teeMainCrown : teeEveryCrown;
    return crown == CrownMode::mainRoad ? crossingMainCrown : crossingEveryCrown;
}

bool RvcIntersectionAssemblySet::isAssemblySetRegionTypeAllowed(int32_t setType, int32_t regionType) {
    constexpr std::string_view allowed[]{"1111001111", "1101111100", "1101001111", "1101111100"};
    return setType >= 0 && setType < 4 && regionType >= 0 && regionType < 10 && allowed[setType][regionType] == '1';
}

const RvcIntersectionAssemblySet::ENTRY* RvcIntersectionAssemblySet::entryAt(int32_t setType,
                                                                             int32_t regionType) const {
    const auto set = entries_.find(setType);
    if (set == entries_.end()) return nullptr;
    const auto entry = set->second.find(regionType);
    return entry == set->second.end() ? nullptr : &entry->second;
}

void RvcIntersectionAssemblySet::resetToDefaults() {
    entries_.clear();
    for (int32_t set = 0; set < 4; ++set)
        for (int32_t region = 0; region < 10; ++region)
            if (isAssemblySetRegionTypeAllowed(set, region))
                entries_[set][region].displayName = regionTypeNames[region];
}

void RvcIntersectionAssemblySet::setAssemblyName(int32_t setType, int32_t regionType, std::string name) {
    ENTRY& entry = entries_[setType][regionType];
    entry.assemblyName = std::move(name);
    entry.hasAssembly = true;
    entry.isFromFile = false;
}

RvcIntersectionAssemblySet::Found RvcIntersectionAssemblySet::getAssemblyId(int32_t setType, int32_t regionType,
                                                                            CxDbDatabase& drawing) {
    const ENTRY* entry = entryAt(setType, regionType);
    if (!entry) return {};
    const std::string_view name = entry->hasAssembly ? std::string_view(entry->assemblyName) : nullAssembly;
    const CxDbObjectId known = findByName(name, desc<RvcDbAssembly>(), &drawing);
    if (!known.isNull() || entry->hasAssembly) return {known};
    return {createNullAssembly(drawing), true};
}
