// A stretch of a baseline along which one assembly is applied.
#pragma once

#include "roadway/assembly/assembly_data.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/model/station_map.h"
#include "roadway/subassembly/run/roadway_params.h"

/// Where a region lies, and at how many stations it applies its assembly.
struct RvcImpCorridor::ASSEMBLY_STATIONS {
    ASSEMBLY_STATIONS(StationReferenceKind kind, CxDbObjectId baselineAlignment, double start, double end)
        : range(kind, baselineAlignment, start, end) {}

    StationRange range;
    // Distances between stations
    double tangentFrequency = 20, curveFrequency = 10, spiralFrequency = 10, profileCurveFrequency = 10;
    double curveMidOrdinate = 0.2, targetCurveMidOrdinate = 0.2, targetCurveFrequency = 10;
    /// Without one of the ways to sample curves it is given the last one.
    void setFrequencyOptions(uint32_t options);
    uint32_t frequencyOptions() const { return frequencyOptions_; }
    uint32_t optionB = 0;
    Guid guid = Guid::create(); // of the region
    BuildState regionState = BuildState::upToDate;
    std::vector<std::pair<double, std::string>> namedStations;

    void fields(FieldList& file, StationReferenceKind kind, CxDbObjectId baselineAlignment);

private:
    uint32_t frequencyOptions_ = 0x1061;
};

struct RvcImpCorridor::ASSEMBLY_INFO : ROADWAY_STATE_DATA_AT_STATIONS {
    /// Copies what the assembly is now; an assembly that does not open leaves that empty.
    ASSEMBLY_INFO(CxDbObjectId assembly, CxDbObjectId baselineAlignment, StationReferenceKind kind, double start = 0,
                  double end = 0);

    CxDbObjectId assemblyId;
    RvcAssemblyData assemblyData; // as last read
    std::string assemblyName, assemblyDescription;
    std::string name;
    /// Of the stretches of the alignment and the profile that it was built from.
    uint64_t alignmentFingerprint = 0, profileFingerprint = 0;
    ASSEMBLY_STATIONS stations;
    std::vector<OFFSET_BASELINE_INFO> offsetBaselines;
    /// What the region overrules.
    std::map<CxDbObjectId, RvcVantrelRoadwayParams> subassemblyParams;
    std::set<double> stationSet; // where the assembly was applied
    bool shown = true;
    uint32_t editFlags = 0; // 1: every station counts as edited
    std::unique_ptr<RvcCorridorRegionSearch::Node> searchTree;

    /// False: the assembly does not open, and nothing changes.
    bool readAssembly();
    /// Reads the assembly again and brings the offset baselines in line with it: those of assembly offsets that are
    /// gone go, new ones come last. An assembly offset with a new name keeps its own.
    void rebuildOffsetBaselines(CxDbObjectId baselineAlignment, StationReferenceKind kind);
    std::vector<std::string> offsetBaselineNames() const;
    const OFFSET_BASELINE_INFO* findOffsetBaseline(std::string_view name) const;
    OFFSET_BASELINE_INFO* findOffsetBaseline(std::string_view name);

    /// The region's own ends, then those of its offset baselines.
    void collectLocationKeys(std::vector<Guid>& keys) const;
    void convertStationReferences(StationReferenceKind kind, CxDbObjectId baselineAlignment);
    void relocateStationReferences(const RvcDbAlignment& alignment);
    /// Cuts range, stations and results at the ends of the alignment.
    void trimToAlignment(const RvcDbAlignment& alignment);

    /// Stores the result and notes the station.
    void putStationData(double station, RvcRoadwayStateData data);
    /// By hand, at that station or in the whole region.
    bool isEditedAtStation(double station) const;

    void fields(FieldList& file, StationReferenceKind kind, CxDbObjectId baselineAlignment, bool partial);
};
