// The cross-section of a region at any station.
#pragma once

#include "roadway/corridor/model/baseline.h"
#include "roadway/roadwaystate/between_results.h"

struct CrossSection {
    enum Source {
        built,    // the result that the region has at the station
        computed, // what its assembly gives there
        between,  // what lies between the results on both sides
    };
    Source source;
    RvcRoadwayStateData data;
};

/// Gives the cross-section of a region at a station: all who show one ask here. Nothing is stored, and nothing is said
/// that the rebuild has told.
///
/// The assembly is applied only where the region would come out now as it was built: not when it is out of date or
/// frozen or stands for one of another drawing, when its code is away or has changed, or between results of which a
/// user has edited one. None: the region is hidden, it has no results on both sides, or the lines are gone along which
/// they lie.
std::optional<CrossSection> crossSectionAt(const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                                           const CorridorRegion& region, double station);

/// Gives what lies at a station between the results on both sides. Solids of a stretch begin and end there: what was
/// measured stays the same until the region is built again, whatever happens to its assembly and its code.
/// None: the station does not lie between two results, or the lines are gone along which they lie.
std::optional<RvcRoadwayStateData> sectionBetweenResults(const CorridorBaseline& baseline, const CorridorRegion& region,
                                                         double station, LooseParts loose);
