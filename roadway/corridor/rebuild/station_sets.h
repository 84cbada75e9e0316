// Sets of stations while they are collected.
#pragma once

#include "roadway/common/station_range.h"

#include <set>
#include <string_view>

class RvcDbAlignment;
class RvcDbVAlignment;

/// The description of stations at which users have built a section between others. They stay while something is changed
/// there.
constexpr std::string_view editedStationText = "Edited Station";

/// Keeps only the lowest of stations that lie within corridorTolerance.
void keepApart(std::set<double>& stations);

/// The part of a span in which a road can lie: as far as its alignment goes, and its profile if it has one.
StationSpan buildablePart(const StationSpan& span, const RvcDbAlignment& alignment, const RvcDbVAlignment* profile);

/// Warns the user when the profile has no elevation in a part of these stations of its alignment.
void warnOfMissingElevations(const RvcDbAlignment& alignment, const RvcDbVAlignment& profile, const StationSpan& span);
/// Warns the user of an offset baseline that lies at elevation 0 along these stations, because it has no profile.
void warnOfMissingProfile(const RvcDbAlignment& alignment, const StationSpan& span);
