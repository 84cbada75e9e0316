#include "roadway/corridor/model/memory.h"

#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/surface_definitions.h"

namespace {

/// Estimates the memory of a record by a copy that is being made: what it holds takes about as much there.
template <class File> RvcMemoryStatisticData estimate(uint64_t ownSize, File file) {
    std::string bytes;
    FieldList copy(bytes, FilerKind::copy);
    file(copy);
    return {ownSize + bytes.size(), ownSize + bytes.size(), ownSize, ownSize};
}

void fileBaseline(FieldList& copy, const RvcImpCorridor& corridor, uint32_t baseline) {
    auto& record = const_cast<CorridorBaseline&>(corridor.baselines[baseline]); // a list that writes changes nothing
    record.fields(copy, corridor.stationReferenceKind, false, baseline + 1);
}

} // namespace

RvcMemoryStatisticData estimateCorridorMemory(const RvcImpCorridor& corridor) {
    return estimate(sizeof corridor, [&](FieldList& copy) { const_cast<RvcImpCorridor&>(corridor).fields(copy); });
}

RvcMemoryStatisticData estimateBaselinesMemory(const RvcImpCorridor& corridor) {
    return estimate(corridor.baselines.size() * sizeof(CorridorBaseline), [&](FieldList& copy) {
        for (uint32_t baseline = 0; baseline < corridor.baselines.size(); ++baseline)
            fileBaseline(copy, corridor, baseline);
    });
}

RvcMemoryStatisticData estimateBaselineMemory(const RvcImpCorridor& corridor, uint32_t baseline) {
    if (baseline >= corridor.baselines.size()) return {};
    return estimate(sizeof(CorridorBaseline), [&](FieldList& copy) { fileBaseline(copy, corridor, baseline); });
}

RvcMemoryStatisticData estimateSurfaceDefinitionsMemory(const RvcImpCorridor& corridor) {
    auto& surfaces = const_cast<RvcImpCorridor&>(corridor).surfaceDefinitions;
    return estimate(surfaces.size() * sizeof(CorridorSurface), [&](FieldList& copy) { copy.list(surfaces); });
}
