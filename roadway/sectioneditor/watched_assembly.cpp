// An assembly that the section editor shows in place of those of the regions.
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/sectioneditor/editor_data.h"

std::optional<RvcRoadwayStateData> RvcImpCorridor::evaluateStateDataAtStation(uint32_t baseline, uint32_t region,
                                                                              double station,
                                                                              CxDbObjectId assembly) const {
    if (assembly.isNull()) {
        const CorridorRegion* record = regionAt(baseline, region);
        const RvcRoadwayStateData* stored = record ? record->dataAtStation(station) : nullptr;
        return stored ? std::optional(*stored) : std::nullopt;
    }
    if (!baselineAt(baseline)) return {};
    CorridorRegion other(StationReferenceKind::plainStations, assembly, {}, StationSpan());
    if (const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(database()), Access::read))
        for (const RvcParameterData& row : editor->parameters())
            if (const auto kind = LogicalName::paramKind(row.targetKind); kind && row.value.type() == typeOf(*kind))
                *other.subassemblyParams[row.subassemblyId].addParam(row.name, *kind) = row.value;
    RvcSubassemblyRunStatus status;
    return prepareRoadwayStateForRun(*this, baselines[baseline], other, station, status);
}

std::optional<RvcRoadwayStateData> RvcDbCorridor::evaluateStateDataAtStation(uint32_t baseline, uint32_t region,
                                                                             double station,
                                                                             CxDbObjectId assembly) const {
    return readable(*this).evaluateStateDataAtStation(baseline, region, station, assembly);
}
