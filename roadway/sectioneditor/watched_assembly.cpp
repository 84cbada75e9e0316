#include "roadway/sectioneditor/watched_assembly.h"

#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/sectioneditor/editor_data.h"

std::optional<RvcRoadwayStateData> evaluateStateDataAtStation(const RvcDbCorridor& corridor, uint32_t baseline,
                                                              uint32_t region, double station, CxDbObjectId assembly) {
    const RvcImpCorridor& model = readable(corridor);
    if (assembly.isNull()) {
        const CorridorRegion* record = model.regionAt(baseline, region);
        const RvcRoadwayStateData* stored = record ? record->dataAtStation(station) : nullptr;
        return stored ? std::optional(*stored) : std::nullopt;
    }
    if (!model.baselineAt(baseline)) return {};
    CorridorRegion other(StationReferenceKind::plainStations, assembly, {}, StationSpan());
    if (const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(corridor.database()), Access::read))
        for (const RvcParameterData& row : editor->parameters())
            if (const auto kind = LogicalName::paramKind(row.targetKind); kind && row.value.type() == typeOf(*kind))
                *other.subassemblyParams.write()[row.subassemblyId].addParam(row.name, *kind) = row.value;
    RvcSubassemblyRunStatus status;
    return prepareRoadwayStateForRun(model, model.baselines[baseline], other, station, status);
}
