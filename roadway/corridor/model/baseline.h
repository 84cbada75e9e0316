// The line along which a corridor applies its assemblies.
#pragma once

#include "roadway/corridor/model/added_stations.h"
#include "roadway/corridor/model/region.h"

/// A region where it really lies. Stations compare with corridorTolerance.
struct RegionRange {
    double start = 0, end = 0;
    /// A boundary that two regions share belongs to the earlier one.
    bool includesStart = true;

    bool contains(double station) const;
};

struct RvcImpCorridor::BASELINE {
    explicit BASELINE(StationReferenceKind kind, CxDbObjectId source = {}, bool isFeatureLine = false)
        : sourceId(isFeatureLine ? source : CxDbObjectId()),
          alignmentId(isFeatureLine ? CxDbObjectId() : source),
          addedStations(kind) {}

    CxDbObjectId sourceId; // what the alignment is made from, or null
    CxDbObjectId alignmentId, profileId;
    std::vector<ASSEMBLY_INFO> regions;
    bool enabled = true;
    std::string name;
    Guid guid = Guid::create(); // stays the same through edits, saving and undo
    BuildState buildState = BuildState::outOfDate;
    bool featureLinesPending = true; // the feature lines are older than the results
    RvcHAStationRefCollection addedStations;

    /// In the order of the regions. Opens the alignment once.
    std::vector<RegionRange> regionRanges() const;
    /// The first one that contains the station.
    std::optional<uint32_t> regionIndexAt(double station) const;
    /// Of all regions.
    std::set<double> stations() const;
    /// Whether the stations are those of the last build; 0 without stations.
    uint64_t stationFingerprint() const;

    void collectLocationKeys(std::vector<Guid>& keys) const;
    Crvx::ErrorStatus relocateStationReferences(const RvcDbAlignment& alignment);

    void fields(FieldList& file, StationReferenceKind kind, uint32_t index, bool partial);
};
