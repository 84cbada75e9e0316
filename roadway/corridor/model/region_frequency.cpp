#include "roadway/corridor/model/region_frequency.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/corridor/model/corridor_settings.h"

namespace {

struct Distance {
    uint32_t attribute;
    double RvcRegionFrequency::*value;
};
constexpr Distance allDistances[] = {
    {attr::alongTangents, &RvcRegionFrequency::tangentFrequency},
    {attr::alongCurves, &RvcRegionFrequency::curveFrequency},
    {attr::curveMidOrdinate, &RvcRegionFrequency::curveMidOrdinate},
    {attr::alongSpirals, &RvcRegionFrequency::spiralFrequency},
    {attr::alongProfileCurves, &RvcRegionFrequency::profileCurveFrequency},
    {attr::alongTargetCurves, &RvcRegionFrequency::targetCurveFrequency},
    {attr::targetCurveMidOrdinate, &RvcRegionFrequency::targetCurveMidOrdinate},
};

static_assert(std::size(allDistances) * sizeof(double) + 2 * sizeof(uint32_t) == sizeof(RvcRegionFrequency),
              "Every distance has a row, or settings and digests do not know it.");

struct Switch {
    uint32_t attribute;
    uint32_t RvcRegionFrequency::*word;
    uint32_t option;
};
constexpr Switch switches[] = {
    {attr::atGeometryPoints, &RvcRegionFrequency::frequencyOptions, StationKind::geometry},
    {attr::atSuperelevation, &RvcRegionFrequency::frequencyOptions, StationKind::superelevation},
    {attr::atProfileGeometry, &RvcRegionFrequency::frequencyOptions, StationKind::profileGeometry},
    {attr::atProfileExtremes, &RvcRegionFrequency::frequencyOptions, StationKind::profileExtremes},
    {attr::atTargetGeometry, &RvcRegionFrequency::optionB, TargetStations::geometry},
    {attr::atTargetEnds, &RvcRegionFrequency::optionB, TargetStations::besideEnds},
};

} // namespace

RvcRegionFrequency::Samples RvcRegionFrequency::sample(const RvcDbAlignment& alignment, const RvcDbVAlignment* profile,
                                                       const StationSpan& span, uint32_t ends) const {
    const uint32_t kinds = frequencyOptions | StationKind::increments | ends;
    const StationFrequencies distances{tangentFrequency, curveFrequency, spiralFrequency, curveMidOrdinate};
    Samples samples{alignment.sampleStations(kinds, distances, span.start, span.end), {}};
    if (profile)
        samples.vertical = profile->sampleStations((kinds & ~StationKind::horizontal) | StationKind::profileCurves,
                                                   profileCurveFrequency, span.start, span.end);
    return samples;
}

double RvcRegionFrequency::marginAtTargetEnds(const CxDbDatabase* database) const {
    return optionB & TargetStations::besideEnds ? drawingLength(database, 0.003, 0.01) : 0;
}

std::vector<double> RvcRegionFrequency::distances() const {
    std::vector<double> values;
    for (const Distance& each : allDistances)
        values.push_back(this->*each.value);
    return values;
}

void RvcRegionFrequency::readFromSettings(CxDbObjectId id) {
    const auto settings = open<RvcDbSettings>(id, Access::read);
    if (!settings) return;
    const auto read = [&]<class V>(uint32_t attribute, V otherwise) {
        RvcAttribute answer(attribute);
        return settings->getAttribute(answer) ? answer.get<V>().value_or(otherwise) : otherwise;
    };
    for (const auto& [attribute, value] : allDistances)
        this->*value = read(attribute, this->*value);

    const int32_t curves = read(attr::curveOption, 0), targetCurves = read(attr::targetCurveOption, 0);
    frequencyOptions = optionB = 0;
    if (curves != 0) frequencyOptions |= StationKind::midOrdinate;
    if (curves != 1) frequencyOptions |= StationKind::arcIncrements;
    if (targetCurves == 1) optionB |= TargetStations::increments;
    if (targetCurves == 2) optionB |= TargetStations::midOrdinate;
    for (const auto& [attribute, word, option] : switches)
        if (read(attribute, false)) this->*word |= option;
}

RvcRegionFrequency RvcRegionFrequency::ofDrawing(CxDbDatabase* database) {
    RvcRegionFrequency frequency;
    frequency.readFromSettings(commandSettings(database, createCorridorSettings));
    return frequency;
}
