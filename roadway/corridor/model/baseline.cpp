#include "roadway/corridor/model/baseline.h"

#include "platform/framework/texts.h"
#include "platform/land/alignment.h"
#include "roadway/common/texts.h"

#include <bit>

namespace {

/// What users added to a road was once kept by its regions.
std::vector<AddedStation> addedStationsOf(const std::vector<CorridorRegion>& regions) {
    std::vector<AddedStation> all;
    for (const CorridorRegion& region : regions)
        all.insert(all.end(), region.stations.namedStations.begin(), region.stations.namedStations.end());
    sortAddedStations(all);
    return all;
}

} // namespace

std::set<double> CorridorBaseline::stations() const {
    std::set<double> all;
    for (const CorridorRegion& region : regions)
        all.insert(region.stationSet.begin(), region.stationSet.end());
    return all;
}

bool CorridorBaseline::showsResultsOf(const CorridorRegion& region) const {
    return !region.stationData().empty() && (buildState != BuildState::upToDate || (enabled && region.shown));
}

uint64_t CorridorBaseline::stationFingerprint() const {
    uint64_t fingerprint = 0;
    for (const CorridorRegion& region : regions) {
        auto& known = region.findings().stationFingerprint;
        if (!known) {
            known = 0;
            for (const double station : region.stationSet)
                *known ^= std::bit_cast<uint64_t>(station);
        }
        fingerprint ^= *known;
    }
    return fingerprint;
}

void CorridorBaseline::forgetPlaces() const {
    for (const CorridorRegion& region : regions)
        region.findings().inPlan = {};
}

std::vector<Guid> CorridorBaseline::locationKeys() const {
    std::vector<Guid> keys;
    for (const CorridorRegion& region : regions)
        region.collectLocationKeys(keys);
    addedStations.collectLocationKeys(keys);
    return keys;
}

void CorridorBaseline::convertStationReferences(StationReferenceKind kind) {
    for (CorridorRegion& region : regions)
        region.convertStationReferences(kind, alignmentId);
    addedStations.convert(kind, alignmentId);
}

void CorridorBaseline::setAlignment(CxDbObjectId id, StationReferenceKind kind) {
    const std::vector<Guid> keys = locationKeys();
    const CxDbObjectId old = std::exchange(alignmentId, id);
    convertStationReferences(kind);
    releaseGeometryLocations(old, keys);
    if (const auto alignment = open<RvcDbAlignment>(id, Access::read)) relocateStationReferences(*alignment);
}

void CorridorBaseline::relocateStationReferences(const RvcDbAlignment& alignment) {
    for (CorridorRegion& region : regions)
        region.relocateStationReferences(alignment);
    addedStations.updateFromAlignment(alignment);
}

void CorridorBaseline::fields(FieldList& file, StationReferenceKind kind, bool partial, size_t number) {
    const uint16_t version = file.version();
    if (version >= 1101) file.hardPointer(sourceId);
    file.hardPointer(alignmentId);
    file.hardPointer(profileId);
    if (file.reading() && file.kind() == FilerKind::file && !sourceId.isNull()) markFollowingAlignment(alignmentId);

    fileRegions(file, kind, partial);
    file.list(featureLines);

    file.valueSince(303, enabled, true);
    if (version >= 1020)
        file.valueAs<uint32_t>(buildState);
    else {
        bool isOutOfDate = buildState != BuildState::upToDate;
        file.valueSince(536, isOutOfDate, true);
        if (file.reading()) buildState = isOutOfDate ? BuildState::outOfDate : BuildState::upToDate;
    }
    if (file.reading() && file.kind() == FilerKind::file && buildState != BuildState::outOfDate)
        for (CorridorRegion& region : regions)
            if (region.stations.regionState == BuildState::upToDate) region.updateFingerprints(*this);
    file.valueSince(544, featureLinesPending, true);
    file.valueSince(602, name, formatText(roadwayText(1298), number));
    file.valueSince(746, guid, Guid());
    fileAddedStations(file, partial);
    if (file.kind() == FilerKind::undo) file.value(builds);
}

void CorridorBaseline::fileRegions(FieldList& file, StationReferenceKind kind, bool partial) {
    const uint32_t count = file.count(regions.size());
    if (!file.reading()) {
        for (CorridorRegion& region : regions)
            region.fields(file, kind, partial);
        return;
    }
    const auto alignment =
        file.kind() == FilerKind::file ? open<RvcDbAlignment>(alignmentId, Access::read) : Opened<RvcDbAlignment>();
    regions.clear();
    for (uint32_t i = 0; i < count && file; ++i) {
        CorridorRegion& region = regions.emplace_back(kind, CxDbObjectId(), CxDbObjectId());
        region.fields(file, kind, partial);
        if (file.version() < 408) region.name = formatText(roadwayText(1307), i + 1);
        if (alignment) region.trimToAlignment(*alignment);
    }
}

void CorridorBaseline::fileAddedStations(FieldList& file, bool partial) {
    if (file.version() >= 1020) {
        addedStations.fields(file, partial);
    } else if (file.version() >= 801) {
        std::vector<AddedStation> stations = addedStations.getStations();
        file.list(stations);
        if (file.reading()) addedStations.setStations(stations, alignmentId);
    } else if (file.reading())
        addedStations.setStations(addedStationsOf(regions), alignmentId);
}
