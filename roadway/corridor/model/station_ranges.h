// Which stretches of a baseline have a region, and which have none. For other modules: a corridor is named by its id,
// and what does not open has no ranges.
#pragma once

#include "platform/geometry/point.h"
#include "roadway/common/station_range.h"

#include <optional>
#include <vector>

struct RvcStationRangeRecord {
    enum class Kind : uint32_t { gap = 0, region = 1 };

    Kind kind = Kind::gap;
    CxDbObjectId corridorId;
    uint32_t baselineIndex = 0;
    uint32_t index = 0; // of the region; gaps count by themselves
    StationSpan span;

    bool operator==(const RvcStationRangeRecord&) const = default;
};

/// The ranges of a baseline, sorted by their start. Regions may overlap. Gaps reach to the ends of the alignment.
std::vector<RvcStationRangeRecord> collectBaselineRegionStationRanges(CxDbObjectId corridor, uint32_t baseline,
                                                                      bool withGaps);
/// The ranges that contain a station: two where ranges meet.
std::vector<RvcStationRangeRecord> rangesAtStation(CxDbObjectId corridor, uint32_t baseline, double station);
std::vector<RvcStationRangeRecord> rangesAtPoint(CxDbObjectId corridor, uint32_t baseline, const CxGePoint2d& point);

/// The gaps where the baseline has no region; and unless that makes no difference, no other baseline along the same
/// alignment has one either.
std::vector<RvcStationRangeRecord> collectUncoveredBaselineRanges(CxDbObjectId corridor, uint32_t baseline,
                                                                  bool othersCount);

/// The ground that a region covers between the two of its sections that lie around a station: a closed polygon of four
/// corners. Empty: it has no section behind the station.
std::vector<CxGePoint2d> regionStripAtStation(const RvcStationRangeRecord& region, double station);

/// The ground that a region covers in plan: a polygon for each baseline of its assembly. Where sections are bent or
/// cross each other there are more, which may overlap.
std::vector<std::vector<CxGePoint2d>> regionOutlines(const RvcStationRangeRecord& region);

/// Where a new region would have sections, with the frequencies of the command that makes corridors: along the
/// alignment and along the profile; those of both come twice. None: one of the two does not open.
std::optional<std::vector<double>> sampleRangeStations(CxDbObjectId corridor, uint32_t baseline,
                                                       const std::vector<RvcStationRangeRecord>& ranges);
