// The stretch of a baseline that a region, or an offset baseline in it, covers.
#pragma once

#include "platform/land/station_reference.h"

#include <memory>
#include <vector>

/// Stations of a corridor that lie nearer to each other are the same one.
constexpr double corridorTolerance = 0.0001;

/// How a corridor keeps the stations that it is given.
enum class StationReferenceKind : uint32_t {
    geometryLocations = 1, // they move with the geometry of the baseline's alignment
    plainStations = 2,
};

std::unique_ptr<RvcHAStationReference> makeStationReference(StationReferenceKind kind, double station,
                                                            CxDbObjectId alignment);

/// Both ends, and whether each follows what the range lies in: a region its baseline's alignment, an offset baseline
/// its region.
class StationRange {
public:
    StationRange(StationReferenceKind kind, CxDbObjectId alignment, double start = 0, double end = 0);

    double start() const { return start_->station(); }
    double end() const { return end_->station(); }
    void setStart(double station) { start_->setStation(station); }
    void setEnd(double station) { end_->setStation(station); }
    bool followStart = true, followEnd = true;

    /// Appends the keys by which the alignment knows the two places.
    void collectLocationKeys(std::vector<Guid>& keys) const;
    /// Makes both anew where they are now. Release the old keys first.
    void convert(StationReferenceKind kind, CxDbObjectId alignment);
    /// The alignment was edited, or is another one now. Ends that changed places are put in order again.
    void follow(const RvcDbAlignment& alignment);

    /// The kind and the alignment are those of the corridor and the baseline that are being read.
    void fields(FieldList& file, StationReferenceKind kind, CxDbObjectId alignment);

private:
    std::unique_ptr<RvcHAStationReference> start_, end_;
};
