// What subassembly code works on: it reads its place and its parameters here, and draws its cross-section into it.
#pragma once

#include "platform/base/entity.h"
#include "roadway/roadwaystate/current_state.h"
#include "roadway/roadwaystate/roadway_state_data.h"

/// What the code runs for.
enum class RunMode : uint32_t { layout = 1, corridor = 2 };

class RvcImpRoadwayState : public RvcImpRuntimeState {
public:
    RunMode runMode = RunMode::layout;
    RvcRoadwayStateData data; // of the assembly that is being applied
    RvcCurrentRoadwayState context;
};

/// Every drawing has one. Runs must not overlap; a run leaves its results and its context until the next one.
class RvcDbRoadwayState : public RvcDbBridgeImpl<RvcDbRuntimeState, RvcImpRoadwayState> {
public:
    explicit RvcDbRoadwayState(CxDbDatabase& drawing) : RvcDbBridgeImpl(drawing) {}
    /// Null without a drawing.
    static RvcDbRoadwayState* getRoadwayState(CxDbDatabase* drawing);

    /// The subassembly gets a record when it has none.
    void setSubassemblyId(CxDbObjectId subassembly);
    /// For those that run after it: all parameters of the current subassembly go to the parameter sets.
    void saveSubassemblyParams();

    /// Of the last run of a subassembly; nothing without a record.
    std::optional<RvcSubassemblyRunStatus> getRunStatus(CxDbObjectId subassembly) const;
    /// In the order in which they run; an empty name is the main baseline.
    CxDbObjectIdArray getBaselineSubassemblyIds(std::string_view baseline) const;
    /// Of the current subassembly; values that overrule come first.
    std::optional<int32_t> getSubassemblyIntParam(std::string_view name) const;

    void reset();

    /// How the current subassembly has run. What is to be reported goes to the event log too, with the place at which
    /// it happened; some codes lead the user to the code of the subassembly.
    void logEvent(const RvcSubassemblyRunStatus& status);
};
