// Regions that users have laid along the roads up to a junction, in whatever corridor.
#pragma once

#include "roadway/common/station_range.h"
#include "roadway/intersection/imp_intersection.h"

/// Remembers which regions adjoin those of an intersection, so that they still do once these have been laid out anew.
class AdjoiningRegions {
public:
    explicit AdjoiningRegions(const RvcImpIntersection& intersection);

    /// Moves the ends of the regions to where the junction begins and ends now. An end stays where nothing would be
    /// left of its region.
    void follow(const RvcImpIntersection& intersection) const;

private:
    struct Touch {
        CxDbObjectId roadId, corridorId;
        Guid baseline, region;
        RangeEnd end; // of the region
    };
    std::vector<Touch> touches_;
};
