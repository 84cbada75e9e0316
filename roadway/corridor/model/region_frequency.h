// At how many stations a region applies its assembly.
#pragma once

#include "platform/host/db/object_id.h"
#include "roadway/common/station_range.h"
#include "roadway/corridor/model/changes.h"

#include <cstdint>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

class CxDbDatabase;
class RvcDbAlignment;
class RvcDbVAlignment;

/// The path of the settings from which new regions take their frequencies.
inline constexpr std::string_view createCorridorSettings = "RvcCorridor\\RvcCreateCorridor";

/// Which stations of targets a region takes over, in `RvcRegionFrequency::optionB`.
namespace TargetStations {
enum : uint32_t {
    geometry = 0x1,
    besideEnds = 0x4, // just before the first end and just after the second
    increments = 0x8,
    midOrdinate = 0x10,
};
}

/// The settings that new regions are made with, and that one region hands to another as a whole: when it is split, when
/// another one is to match it, and when the corridor is copied.
///
/// A new setting is a member here, a row in `regionSettings` and a field in RegionStations::fields.
struct RvcRegionFrequency {
    // Distances between stations
    double tangentFrequency = 25, curveFrequency = 25, spiralFrequency = 25, profileCurveFrequency = 10;
    double curveMidOrdinate = 0.2, targetCurveMidOrdinate = 0.2, targetCurveFrequency = 25;
    uint32_t frequencyOptions = 0; // of StationKind
    uint32_t optionB = 0;          // of TargetStations

    /// The stations at which these settings sample a stretch of a road: those along the alignment, then those along the
    /// profile if there is one. `ends`: which ends of the stretch are among them, of StationKind.
    struct Samples {
        std::vector<double> horizontal, vertical;
    };
    Samples sample(const RvcDbAlignment& alignment, const RvcDbVAlignment* profile, const StationSpan& span,
                   uint32_t ends) const;

    /// How far beside the ends of targets there are stations, in the unit of the drawing; 0: there are none.
    double marginAtTargetEnds(const CxDbDatabase* database) const;

    /// Takes over the settings; unchanged when there are none.
    void readFromSettings(CxDbObjectId settings);
    /// The distances of the command that makes corridors, by default in the working drawing.
    static RvcRegionFrequency ofDrawing(CxDbDatabase* database = nullptr);

    bool operator==(const RvcRegionFrequency&) const = default;
};

/// What there is to know of a setting beside its value.
struct RegionSetting {
    using Member = std::variant<double RvcRegionFrequency::*, uint32_t RvcRegionFrequency::*>;
    Member member;
    ChangeCode code;        // for undo, which then brings back the region as a whole: settings can share a code
    uint32_t attribute = 0; // under which commands keep the value for new regions
};

/// All members of RvcRegionFrequency. Setters, commands and digests find them here.
std::span<const RegionSetting> regionSettings();
