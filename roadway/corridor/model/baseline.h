// The line along which a corridor applies its assemblies.
#pragma once

#include "roadway/corridor/model/feature_lines.h"
#include "roadway/corridor/model/region.h"

/// Where a region really lies. Stations compare with corridorTolerance.
struct RegionRange : StationSpan {
    /// A boundary that two regions share belongs to the earlier one.
    bool includesStart = true;

    bool contains(double station) const;
};

struct RvcImpCorridor::BASELINE {
    /// Built on an alignment, or on a feature line; that one gets its alignment later.
    explicit BASELINE(StationReferenceKind kind, CxDbObjectId source = {}, bool isFeatureLine = false)
        : sourceId(isFeatureLine ? source : CxDbObjectId()),
          alignmentId(isFeatureLine ? CxDbObjectId() : source),
          addedStations(kind) {}

    CxDbObjectId sourceId; // the feature line that the alignment is made from, or null
    CxDbObjectId alignmentId, profileId;
    std::vector<ASSEMBLY_INFO> regions;
    std::vector<BASELINE_FEATURE_LINES> featureLines; // of the last build
    bool enabled = true;
    std::string name;
    Guid guid = Guid::create(); // stays through edits, saving and undo
    BuildState buildState = BuildState::outOfDate;
    /// Rises with each build. Undo does not bring results back: what was up to date before another build is not so
    /// afterwards.
    uint64_t builds = 0;
    bool featureLinesPending = true; // they are older than the results
    RvcHAStationRefCollection addedStations;

    /// In the order of the regions. When the alignment does not open they are taken as stored, and of several none
    /// includes its start.
    std::vector<RegionRange> regionRanges() const;
    /// The first region that contains the station.
    std::optional<uint32_t> regionIndexAt(double station) const;
    /// Of all regions.
    std::set<double> stations() const;
    /// The region has results that count. Of one that was hidden they do until the next build: before that nobody knows
    /// what will be hidden.
    bool showsResultsOf(const ASSEMBLY_INFO& region) const;
    /// Tells whether these are the stations of the last build; 0 without stations.
    uint64_t stationFingerprint() const;
    /// The alignments may have changed along which the results lie.
    void forgetPlaces() const;

    /// By which the alignment knows the places of regions and added stations.
    std::vector<Guid> locationKeys() const;
    void convertStationReferences(StationReferenceKind kind);
    /// All stations stay, now on this one; the old one releases them.
    void setAlignment(CxDbObjectId alignment, StationReferenceKind kind);
    void relocateStationReferences(const RvcDbAlignment& alignment);

    /// The number, from 1, is for names that old drawings do not have. `partial`: see
    /// RvcImpCorridor::isAttributeOptionSet.
    void fields(FieldList& file, StationReferenceKind kind, bool partial, size_t number);
    /// All but the results and the build state, for undo.
    void fileSettings(FieldList& file, StationReferenceKind kind);

private:
    void fileRegions(FieldList& file, StationReferenceKind kind, bool partial);
    void fileAddedStations(FieldList& file, bool partial);
};
