/*
 * Gives the cross-section data at one station, either from the region's own assembly or from
 * another one put in its place. The second way builds a temporary region record, fills its
 * subassembly parameters from the section editor's rows and runs it on the same baseline.
 */
#include "roadway/sectioneditor/watched_assembly.h"

#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/rebuild/cross_section.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/sectioneditor/editor_data.h"

std::optional<RvcRoadwayStateData> evaluateStateDataAtStation(const RvcDbCorridor& corridor, uint32_t baseline,
                                                              uint32_t region, double station, CxDbObjectId assembly) {
    const RvcImpCorridor& model = readable(corridor);
    const CorridorRegion* record = model.regionAt(baseline, region);
    // A null assembly means the region's own. With another assembly the region need not exist;
    // only the baseline must, which the next check makes sure of before it is indexed.
    if (record && (assembly.isNull() || assembly == record->assemblyId)) {
        auto section = crossSectionAt(model, model.baselines[baseline], *record, station);
        return section ? std::optional(std::move(section->data)) : std::nullopt;
    }
    if (assembly.isNull() || !model.baselineAt(baseline)) return {};
    CorridorRegion other(StationReferenceKind::plainStations, assembly, {}, StationSpan());
    // Rows with an unknown target kind, or a value whose type does not fit the kind, are passed
    // over. Without editor data the run goes ahead with no such parameters.
    if (const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(corridor.database()), Access::read))
        for (const RvcParameterData& row : editor->parameters())
            if (const auto kind = LogicalName::paramKind(row.targetKind); kind && row.value.type() == typeOf(*kind))
                *other.subassemblyParams.write()[row.subassemblyId].addParam(row.name, *kind) = row.value;
    return prepareRoadwayStateForRun(model, model.baselines[baseline], other, station);
}
