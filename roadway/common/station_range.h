// The stretch of a baseline that a region, or an offset baseline in it, covers.
#pragma once

#include "platform/alignments/station_places.h"
#include "platform/alignments/station_reference.h"
#include "platform/geometry/fuzzy.h"

#include <array>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <vector>

class RvcDbAlignment;

/// Stations of a corridor that lie nearer to each other are the same one.
constexpr double corridorTolerance = 0.0001;

/// The first entry of a map or a set that lies within the tolerance of a station, or its end.
template <class Stations> auto findStation(Stations& stations, double station, double tolerance = corridorTolerance) {
    const auto stationOf = [](auto& entry) {
        if constexpr (requires { entry.first; })
            return entry.first;
        else
            return entry;
    };
    auto entry = stations.lower_bound(station - 2 * tolerance);
    while (entry != stations.end() && station - stationOf(*entry) > tolerance)
        ++entry;
    return entry != stations.end() && stationOf(*entry) - station <= tolerance ? entry : stations.end();
}

/// The entries of a map or a set around a station, for undo: reading puts them back as they were.
template <class Stations> void fileNear(FieldList& file, Stations& stations, double station) {
    constexpr double around = 2 * corridorTolerance; // whatever counts as the same station
    const auto first = stations.lower_bound(station - around), last = stations.upper_bound(station + around);
    Stations near(first, last);
    file.value(near);
    if (!file.reading()) return;
    stations.erase(first, last);
    stations.merge(near);
}

/// The stations of an offset alignment, by the station of the baseline beside them: as a rule one for each.
using StationPairs = std::multimap<double, double>;

/// How a corridor keeps the stations that it is given.
enum class StationReferenceKind : uint32_t {
    geometryLocations = 1, // they move with the geometry of the baseline's alignment
    plainStations = 2,
};

std::unique_ptr<RvcHAStationReference> makeStationReference(StationReferenceKind kind, double station,
                                                            CxDbObjectId alignment);

enum class RangeEnd { start, end };
inline constexpr std::array bothEnds{RangeEnd::start, RangeEnd::end};
constexpr RangeEnd otherEnd(RangeEnd end) { return end == RangeEnd::start ? RangeEnd::end : RangeEnd::start; }

struct StationSpan {
    double start = 0, end = 0;
    double at(RangeEnd which) const { return which == RangeEnd::start ? start : end; }
    double length() const { return end - start; }
    /// Whether a station lies in the span, or no farther outside than the tolerance.
    bool covers(double station, double tolerance = corridorTolerance) const {
        return RvcGeUtils::fuzzyBetween(station, start, end, tolerance);
    }
    bool covers(const StationSpan& part, double tolerance = corridorTolerance) const {
        return covers(part.start, tolerance) && covers(part.end, tolerance);
    }
    /// Whether the spans do more than touch, within the tolerance of a corridor.
    bool overlaps(const StationSpan& other) const {
        return start < other.end - corridorTolerance && end > other.start + corridorTolerance;
    }
    bool operator==(const StationSpan&) const = default;
    void fields(FieldList& file);
};
constexpr StationSpan everywhere{std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max()};
/// The stretch that both spans cover; none when they only touch, within the point tolerance.
std::optional<StationSpan> intersectRanges(const StationSpan& a, const StationSpan& b);
/// Sorts the spans and merges those that overlap or touch.
void mergeStationRanges(std::vector<StationSpan>& spans);

/// Both ends of a stretch, and whether each follows what the stretch lies in: a region its baseline's alignment, an
/// offset baseline its region.
///
/// An end that follows has its station stored as well; whoever changes the outer range has to set it anew.
class StationRange {
public:
    explicit StationRange(StationReferenceKind kind, CxDbObjectId alignment = {}, StationSpan span = {});

    double start() const { return start_->station(); }
    double end() const { return end_->station(); }
    StationSpan span() const { return {start(), end()}; }
    void setStart(double station) { start_->setStation(station); }
    void setEnd(double station) { end_->setStation(station); }
    void set(RangeEnd which, double station, bool follows);
    bool followsStart = true, followsEnd = true;

    /// The stretch of its alignment that a region really covers; without an alignment the span as it is stored.
    StationSpan on(const RvcDbAlignment* alignment) const;
    /// The stretch that an offset baseline really covers, which never reaches out of its region.
    StationSpan in(const StationSpan& region) const;

    /// Converts both ends to another kind of station.
    void convert(StationReferenceKind kind, CxDbObjectId alignment);
    /// Moves both ends along with their alignment.
    void move(const StationMove& move);

    void fields(FieldList& file, StationReferenceKind kind);

private:
    std::unique_ptr<RvcHAStationReference> start_, end_;
};
