// Sets of stations while they are collected.
#pragma once

#include "roadway/common/station_range.h"

#include <set>
#include <string_view>

class RvcDbAlignment;
class RvcDbVAlignment;

// Descriptions of added stations that are there only for what users have changed, and go with it
constexpr std::string_view editedStationText = "Edited Station"; // a user has built the section between others
constexpr std::string_view movedStationText = "Moved Station";   // the section has come there with its alignment

/// Keeps only the lowest of stations that lie within corridorTolerance.
void keepApart(std::set<double>& stations);

/// Warns the user when the profile has no elevation in a part of these stations of its alignment: what is built there
/// lies at elevation 0.
void warnOfMissingElevations(const RvcDbAlignment& alignment, const RvcDbVAlignment& profile, const StationSpan& span);
/// Warns the user of an assembly offset that lies at elevation 0 along these stations, because it has no profile.
void warnOfMissingProfile(const RvcDbAlignment& alignment, const StationSpan& span);
