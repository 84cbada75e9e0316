// The place of an assembly offset in a region.
#pragma once

#include "roadway/corridor/model/imp_corridor.h"
#include "roadway/roadwaystate/region_search.h"

#include <memory>
#include <utility>

/// The assembly offset with that GUID runs along an alignment and a profile of its own, over a part of the region.
struct RvcImpCorridor::OFFSET_BASELINE_INFO {
    /// Lies at station 0 of the baseline's alignment and follows its region.
    OFFSET_BASELINE_INFO(StationReferenceKind kind, CxDbObjectId baselineAlignment, const Guid& key = {})
        : key(key),
          range(kind, baselineAlignment) {}

    Guid key;
    CxDbObjectId offsetAlignmentId, offsetProfileId;
    /// From what the two were derived, or null.
    CxDbObjectId creationAlignmentId, secondProfileId;
    StationRange range;
    /// Stations of the baseline with those of the offset alignment.
    std::set<std::pair<double, double>> stationValues;
    std::unique_ptr<RvcCorridorRegionSearch::Node> searchTree;

    /// Where it really lies: inside its region.
    double startStation(const StationRange& region) const;
    double endStation(const StationRange& region) const;

    void fields(FieldList& file, StationReferenceKind kind, CxDbObjectId baselineAlignment, bool partial);
};
