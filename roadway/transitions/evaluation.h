// Which values transitions give to the parameters of subassemblies.
//
// A rebuild asks at each station for the values of one region. Where several transitions drive the same parameter at a
// station, the last one in the list holds.
#pragma once

#include "platform/geometry/plan_box.h"
#include "roadway/transitions/transition.h"

#include <functional>
#include <set>

namespace RvcCorridorTransitionUtils {

using ValuesByParameter = std::map<std::string, RvcCorridorTransitionValue>;
using ValuesBySubassembly = std::map<CxDbObjectId, ValuesByParameter>;
using RvcCorridorTransitionStationValues = std::map<double, ValuesBySubassembly>;

/// The value on the way from one station to another. Stations a little outside are answered by the same formula. None
/// for a type that does not exist.
std::optional<double> evaluateCurve(const StationSpan& span, double station, double startValue, double endValue,
                                    RvcTransitionType type);

/// The value of a complete transition, up to 0.0001 beyond its ends. Whole numbers are cut off towards zero.
std::optional<RvcCorridorTransitionValue> valueAtStation(const RvcCorridorTransition& transition, double station);

/// The transitions that have a say in a region, ready to be asked at many stations. The groups must stay as they are.
class RegionTransitions {
public:
    RegionTransitions(const Guid& region, const RvcCorridorTransitionGroupVector& groups);
    /// The values at a station; empty when no transition has a say there. Asks only those around it.
    ValuesBySubassembly valuesAt(double station) const;

private:
    struct Entry {
        const RvcCorridorTransitionGroup& group;
        const RvcCorridorTransition& transition;
    };
    Guid region_;
    std::vector<Entry> entries_;
    PlanBoxTree spans_; // of the entries, along x
};

/// Values by the GUID of the region. A station that regions share has the values of each.
using ValuesByRegion = std::map<Guid, RvcCorridorTransitionStationValues>;

/// Finds values at many stations, each in the regions that `regionsAt` tells. With `addEnds` also at transition ends.
ValuesByRegion evaluateGroups(const std::set<double>& stations, bool addEnds,
                              const std::function<std::vector<Guid>(double)>& regionsAt,
                              const RvcCorridorTransitionGroupVector& groups);

/// Finds the values at many stations of one region.
inline RvcCorridorTransitionStationValues evaluateGroupsInRegion(const std::set<double>& stations, const Guid& region,
                                                                 const RvcCorridorTransitionGroupVector& groups) {
    return evaluateGroups(
        stations, false, [&](double) { return std::vector{region}; }, groups)[region];
}

/// How two evaluations differ.
struct RvcCorridorTransitionChange {
    ValuesByRegion added, removed;
    ValuesByRegion changed; // the old values of those that differ

    std::set<Guid> regions() const;
};
RvcCorridorTransitionChange compareEvaluations(const ValuesByRegion& old, const ValuesByRegion& now);

} // namespace RvcCorridorTransitionUtils
