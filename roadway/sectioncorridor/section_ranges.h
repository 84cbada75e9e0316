// How far a corridor reaches at its stations, for those who show its cross-sections one after the other.
#pragma once

#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

#include <map>
#include <optional>
#include <string_view>
#include <vector>

class RvcDbCorridor;

/// How far a section reaches beside an alignment, in offsets and elevations. A side on which nothing lies reaches to 0.
struct RvcCorridorSectionRange {
    double left = 0, right = 0, top = 0, bottom = 0;
    double profileElevation = 0, profileGrade = 0; // of the baseline's profile; 0 without one
    bool operator==(const RvcCorridorSectionRange&) const = default;
};
using SectionRanges = std::map<double, RvcCorridorSectionRange>;

/// The stations at which a baseline has results, ascending; with `sampleGaps` also those that new regions would have
/// where there is none.
std::vector<double> getSectionStations(const RvcDbCorridor& corridor, uint32_t baseline, bool sampleGaps);

/// Measures all results, or only those at one station. With `compute` a result that is missing there is computed. The
/// name is that of an offset baseline; empty: the main baseline.
SectionRanges getSectionRanges(const RvcDbCorridor& corridor, uint32_t baseline, std::string_view offsetName = {},
                               std::optional<double> station = {}, bool compute = false);
/// Measures the results of the offset baseline that runs along the alignment, else of the main baseline.
SectionRanges getSectionRangesForAlignment(const RvcDbCorridor& corridor, uint32_t baseline, CxDbObjectId alignment,
                                           std::optional<double> station = {}, bool compute = false);

// ---- What only other modules call
/// The places in plan where the cross-section at a station begins and ends, left first. Without a result there: where
/// the line across the baseline meets the lines between the ends of its two neighbours. Empty: nowhere.
std::vector<CxGePoint3d> sectionPointsAtStation(CxDbObjectId corridor, uint32_t baseline, double station);
