#include "roadway/corridor/model/region_frequency.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/corridor/model/corridor_settings.h"

namespace {

using Frequency = RvcRegionFrequency;

constexpr RegionSetting allSettings[] = {
    {&Frequency::frequencyOptions, ChangeCode::regionFrequencyOptionA}, // commands have an attribute for each option
    {&Frequency::optionB, ChangeCode::regionFrequencyOptionB},
    {&Frequency::tangentFrequency, ChangeCode::regionTangentFrequency, attr::alongTangents},
    {&Frequency::curveFrequency, ChangeCode::regionCurveFrequency, attr::alongCurves},
    {&Frequency::curveMidOrdinate, ChangeCode::regionCurveMidOrdinate, attr::curveMidOrdinate},
    {&Frequency::spiralFrequency, ChangeCode::regionSpiralFrequency, attr::alongSpirals},
    {&Frequency::profileCurveFrequency, ChangeCode::regionProfileCurveFrequency, attr::alongProfileCurves},
    {&Frequency::targetCurveFrequency, ChangeCode::regionTargetCurveFrequency, attr::alongTargetCurves},
    {&Frequency::targetCurveMidOrdinate, ChangeCode::regionTargetCurveMidOrdinate, attr::targetCurveMidOrdinate},
};

constexpr size_t sizeOfSettings() {
    size_t size = 0;
    for (const RegionSetting& each : allSettings)
        size += std::holds_alternative<double Frequency::*>(each.member) ? sizeof(double) : sizeof(uint32_t);
    return size;
}
static_assert(sizeOfSettings() == sizeof(Frequency), "Every member has a row, or settings and digests do not know it.");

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

std::span<const RegionSetting> regionSettings() { return allSettings; }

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

void RvcRegionFrequency::readFromSettings(CxDbObjectId id) {
    const auto settings = open<RvcDbSettings>(id, Access::read);
    if (!settings) return;
    const auto read = [&]<class V>(uint32_t attribute, V otherwise) {
        RvcAttribute answer(attribute);
        return settings->getAttribute(answer) ? answer.get<V>().value_or(otherwise) : otherwise;
    };
    for (const RegionSetting& each : allSettings)
        if (each.attribute)
            std::visit([&](auto member) { this->*member = read(each.attribute, this->*member); }, each.member);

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
