// Applying the assembly of a region, station by station.
#pragma once

#include "platform/common/scope.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/transitions/evaluation.h"

/// The point tolerance while assemblies are applied.
constexpr double rebuildTolerance = 1e-6;

/// Applies the assembly in the roadway state of the corridor's drawing, and leaves that as it was.
/// Runs may be nested: subassembly code may ask for other stations.
///
/// What all stations share is described once, so keep it for the length of a region. Corridor, baseline and region must
/// stay where they are, and the assembly open.
class StationRun {
public:
    StationRun(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, const CorridorRegion& region,
               const RvcDbAssembly& assembly);

    /// Runs the main baseline of the assembly, then the further ones; nothing is stored in the corridor.
    ///
    /// `stored` is what the region has at the station, or null. Parameters that were overruled there overrule again.
    /// What subassembly code asks of the rebuild is added to `status`.
    RvcRoadwayStateData apply(double station, const RvcRoadwayStateData* stored, RvcSubassemblyRunStatus& status);

    /// Passes over a station that keeps its result: only tells where the offset baselines are.
    void pass(double station);
    /// Gives the sections of a result that is kept the targets that the region has for them now: where the road ends at
    /// corners depends on these.
    void followTargets(RvcRoadwayStateData& kept) const;

    /// The station beside that of the last call on the alignment of each offset baseline of the region; none where
    /// it does not reach.
    const std::vector<std::optional<double>>& offsetStations() const { return offsetStations_; }

private:
    using ParamSets = std::map<CxDbObjectId, RvcVantrelRoadwayParams>;
    void describeStation(double station, ParamSets overruled);
    /// Lets values that change along the baseline overrule those of the subassemblies, and those entered at the
    /// station. Tells the user of the latter, unless they were overruled in the stored result already.
    void addTransitions(double station, const RvcRoadwayStateData* stored);

    const RvcImpCorridor& corridor_;
    const CorridorBaseline& baseline_;
    const CorridorRegion& region_;
    const RvcDbAssembly& assembly_;
    const RvcCorridorTransitionUtils::RegionTransitions transitions_;
    RoadStretch road_; // along the alignment of the baseline
    RvcImpRoadwayState& state_;
    const ValueScope<RvcRoadwayStateData> oldData_;
    const ValueScope<RvcCurrentRoadwayState> oldContext_;
    const ValueScope<uint32_t> depth_;
    std::vector<std::shared_ptr<const LineBeside>> ownLines_; // of the offset baselines of the region
    std::vector<std::optional<double>> offsetStations_;
};

/// Whether the code of all subassemblies of an assembly can be run.
bool hasAllCode(const RvcDbAssembly& assembly);
/// Whether that is the own code of each, and not that of the stock library in its place. A single cross-section that
/// other code has drawn would stay in the road when the own one is back.
bool hasOwnCode(const RvcDbAssembly& assembly);
/// Tries whether the profiles of all offset baselines open that run along alignments of their own: one that has lost
/// its profile would drop to elevation 0.
Crvx::ErrorStatus openOffsetProfiles(const CorridorRegion& region);

/// Builds the result of a region at a station. What was changed by hand stays, unless the structure was.
void buildStation(CorridorRegion& region, double station, StationRun& run, RvcSubassemblyRunStatus& status);

/// What the assembly of a region gives at a station, whether that lies in the region or not, and whatever the region
/// was built with; see `crossSectionAt`. It stands straight across the road, also at a corner. None: there is no such
/// assembly, or subassembly code asks for one station after the other without end.
std::optional<RvcRoadwayStateData> prepareRoadwayStateForRun(const RvcImpCorridor& corridor,
                                                             const CorridorBaseline& baseline,
                                                             const CorridorRegion& region, double station);
