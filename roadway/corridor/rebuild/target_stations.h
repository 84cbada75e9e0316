// The stations of a region at which something happens to its targets.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/framework/object_reference.h"
#include "roadway/common/station_range.h"
#include "roadway/corridor/model/region_frequency.h"

#include <optional>
#include <set>
#include <vector>

class LineBeside;
class RvcDbAlignment;

/// Adds stations to a region for each target that is handed in, as the options of the region say: where its own
/// geometry changes, along its curves, and beside its ends. They always lie inside the region, never on its ends, and
/// on the leg of the road beside which the target runs.
class RvcTargetStationCollector {
public:
    /// Adds to these stations. They, the baseline and the frequency must outlive the collector.
    RvcTargetStationCollector(const RvcDbAlignment& baseline, const StationSpan& region,
                              const RvcRegionFrequency& frequency, std::set<double>& stations);
    const StationSpan& region() const { return region_; }

    /// Adds an alignment's stations that lie in `within`. The course is how the alignment runs beside the baseline, or
    /// that of `offset`: then its places lead straight across to that first. True when any station was added.
    bool addAlignmentStations(const RvcDbAlignment& target, const StationSpan& within, const LineBeside& course,
                              const RvcDbAlignment* offset = nullptr);
    /// Adds the stations of a list of targets. Those of the whole baseline are found once for all regions that share
    /// it.
    void addTargetStations(const CopyOnWrite<std::vector<TesObjectReference>>& targets);

private:
    bool add(double station, const StationSpan& within);
    bool addBesideEnds(const std::set<double>& ends, const StationSpan& within);

    const RvcDbAlignment& baseline_;
    const StationSpan region_;
    const RvcRegionFrequency& frequency_;
    std::set<double>& stations_;
    uint32_t kinds_;
    double margin_;
};
