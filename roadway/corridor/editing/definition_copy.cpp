#include "roadway/corridor/editing/definition_copy.h"

#include "roadway/corridor/model/accessors.h"
#include "roadway/subassembly/merged_sections.h"

namespace {

using Result = RvcRoadwayStateData;

/// The assembly baseline with a single subassembly.
RvcAssemblyBaseline simplified(RvcAssemblyBaseline baseline, CxDbObjectId subassembly) {
    baseline.groups = {RvcAssemblySAGroup{.entries = {{.subassembly = RvcObjectReference(subassembly)}}}};
    return baseline;
}

/// The assembly with a single subassembly on each baseline. None: the drawing has no room for these.
std::optional<RvcAssemblyData> simplified(RvcAssemblyData assembly, CxDbDatabase& drawing) {
    const CxDbObjectIdArray placeholders = getPlaceholderSubassemblies(drawing, assembly.offsetBaselineCount());
    if (placeholders.size() != assembly.offsetBaselineCount()) return {};
    assembly.setMainBaseline(simplified(assembly.getMainBaseline(), {}));
    for (uint32_t i = 0; i < placeholders.size(); ++i)
        assembly.setOffsetBaselineAt(i, simplified(*assembly.offsetBaselineAt(i), placeholders[i]));
    return assembly;
}

Result simplified(Result source, const RvcAssemblyData& assembly) {
    source.transformAllSubassemblies();
    Result result;
    result.setAssemblyData(assembly);
    result.setSectionPlacement(source.sectionPlacement());
    for (const auto& [baseline, subassemblies] : source.getSubassemblyIdsByBaseline()) {
        std::vector<const RvcSubassemblyData*> sections;
        for (const CxDbObjectId id : subassemblies)
            if (const RvcSubassemblyData* section = source.getSubassemblyData(id)) sections.push_back(section);
        const CxDbObjectIdArray single = assembly.getBaselineSubassemblyIds(baseline);
        if (sections.empty() || single.size() != 1) continue;
        result.setSubassemblyData(single[0], mergeCrossSections(sections)).setSubassemblyId(single[0]);
    }
    return result;
}

class DefinitionCopy {
public:
    DefinitionCopy(const RvcDbCorridor& source, RvcDbCorridor& target, const ObjectMapper& counterpart)
        : source_(source),
          target_(target),
          counterpart_(counterpart) {}

    bool copyBaseline(uint32_t from) {
        const CorridorBaseline& baseline = source_.imp().baselines[from];
        const CxDbObjectId alignment = counterpart_(baseline.alignmentId), profile = counterpart_(baseline.profileId);
        if (alignment.isNull() || profile.isNull() || profile.database() != alignment.database()) return false;
        if (target_.database() && target_.database() != alignment.database()) return false;
        const uint32_t to = target_.addBaseline(alignment);
        if (to == RvcDbCorridor::noIndex) return false;
        target_.setBaselineProfile(to, profile);
        target_.setBaselineName(to, baseline.name);
        target_.setBaselineAddedStations(to, baseline.addedStations.stations());
        for (uint32_t region = 0; region < baseline.regions.size(); ++region)
            if (!copyRegion(from, to, region, *alignment.database())) return false;

        target_.imp().copyFeatureLinesFrom(baseline, to, counterpart_);
        return true;
    }

private:
    bool copyRegion(uint32_t from, uint32_t to, uint32_t index, CxDbDatabase& drawing) {
        const CorridorRegion& region = source_.imp().baselines[from].regions[index];
        const auto assembly = simplified(region.assemblyData, drawing);
        if (!assembly || target_.insertRegionFromAssemblyData(to, region.stations, *assembly) != index) return false;
        target_.setRegionName(to, index, region.name);
        const StationRange& range = region.stations.range;
        target_.setRegionStartStation(to, index, range.start(), range.followsStart);
        target_.setRegionEndStation(to, index, range.end(), range.followsEnd);
        for (const OffsetBaseline& offset : region.offsetBaselines)
            if (!copyOffsetBaseline(offset, region, to, index)) return false;
        for (const auto& [station, result] : region.stationData())
            if (!target_.storeStateDataAtStation(to, station, simplified(result, *assembly), index)) return false;
        return true;
    }

    bool copyOffsetBaseline(const OffsetBaseline& offset, const CorridorRegion& region, uint32_t to, uint32_t index) {
        const RvcAssemblyBaseline* baseline = region.assemblyData.getOffsetBaselineByGuid(offset.key);
        if (!baseline) return true;
        RvcDbCorridor::OffsetLine alignment, profile;
        for (const auto& [copy, original] :
             {std::pair(&alignment, offset.offsetAlignmentId), std::pair(&profile, offset.offsetProfileId)}) {
            if (original.isNull()) continue;
            copy->id = counterpart_(original);
            if (copy->id.isNull()) return false;
        }
        target_.setOffsetBaselineAlignment(to, index, baseline->name, alignment);
        target_.setOffsetBaselineProfile(to, index, baseline->name, profile);
        target_.setOffsetBaselineStationMap(to, index, baseline->name, offset.stationValues);
        return true;
    }

    const RvcDbCorridor& source_;
    RvcDbCorridor& target_;
    const ObjectMapper& counterpart_;
};

} // namespace

bool copyCorridorDefinition(const RvcDbCorridor& source, RvcDbCorridor& target, const ObjectMapper& counterpart) {
    const RvcImpCorridor& definition = readable(source);
    target.setCorridorStatic(true);
    target.setRebuildAutomatic(false);
    target.setStationReferenceKind(definition.stationReferenceKind);
    target.setOptionWord(definition.optionWord, false);
    target.setOptionFlagA(definition.optionFlagA, false);
    DefinitionCopy copy(source, target, counterpart);
    for (uint32_t baseline = 0; baseline < definition.baselines.size(); ++baseline)
        if (!copy.copyBaseline(baseline)) return false;
    return true;
}
