// What subassembly code works on: it reads its place and its parameters here, and draws its cross-section into it.
#pragma once

#include "platform/entities/entity.h"
#include "roadway/roadwaystate/current_state.h"
#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/roadwaystate/run_reports.h"
#include "roadway/sections/runtime_params.h"

#include <optional>

/// What subassembly code runs for.
enum class RunMode : uint32_t { layout = 1, corridor = 2 };

class RvcImpRoadwayState : public RvcImpRuntimeState, public IRvcRoadwayRuntimeParams {
public:
    RunMode runMode = RunMode::layout; // filed; nothing else is
    RvcRoadwayStateData data;          // of the assembly that is being applied
    RvcCurrentRoadwayState context;
    RvcVantrelRoadwayParams ownParams; // parameters that belong to no subassembly
    RunReports* reports = nullptr;     // null: events are posted one by one

    /// Guards the record of the subassembly that draws: meanwhile it has to stay where it is.
    struct Drawing {
        bool isOn = false;
        bool isDisturbed = false; // somebody tried to take the record away: the run fails
    } drawing;
    /// How many stations are being built, each because the code of the one before has asked for it.
    uint32_t nestedRuns = 0;
    /// Whether a subassembly draws: others must leave the state alone then, and asking makes its run fail.
    bool isTaken() { return drawing.isDisturbed = drawing.isOn; }

    /// The record of the subassembly that runs; null before one was made the current one.
    RvcSubassemblyData* currentRecord() { return data.getSubassemblyData(context.subassemblyId); }
    const RvcSubassemblyData* currentRecord() const { return data.getSubassemblyData(context.subassemblyId); }

    // Parameters of the subassembly that runs; with `own` those in `ownParams`.
    const RvcVantrelParamValue* findParam(std::string_view name, ParamKind kind, bool own = false) const override;
    RvcVantrelParamValue* changeParam(std::string_view name, ParamKind kind, bool own = false) override;
    RvcVantrelParamValue* addParam(std::string_view name, ParamKind kind, bool own = false) override;
    bool getParams(RvcVantrelScriptParamMap& target, ParamKind kind, bool own = false) const override;

    void fields(FieldList& file) override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
};

/// A place across an alignment; left offsets are negative.
struct SectionPlace {
    double station = 0, offset = 0, elevation = 0;
    bool operator==(const SectionPlace&) const = default;
};
/// The place that subassembly code asked for, or why there is none. With eTooFar there is a place too.
template <class Place> struct FoundPlace {
    Crvx::ErrorStatus status = Crvx::eOk;
    std::optional<Place> place = {};
};

/// The roadway state of a drawing. Runs must not overlap; a run leaves its results and its context until the next one.
class RvcDbRoadwayState : public RvcDbBridgeImpl<RvcDbRuntimeState, RvcImpRoadwayState> {
public:
    RvcDbRoadwayState() = default;
    explicit RvcDbRoadwayState(CxDbDatabase& drawing) : RvcDbBridgeImpl(drawing) {}
    /// Gives the roadway state of a drawing; null without a drawing.
    static RvcDbRoadwayState* getRoadwayState(CxDbDatabase* drawing);

    /// Makes a subassembly the current one, with a record when it has none.
    void setSubassemblyId(CxDbObjectId subassembly);
    /// Tells how the last run of a subassembly went; nothing without a record.
    std::optional<RvcSubassemblyRunStatus> getRunStatus(CxDbObjectId subassembly) const;
    /// Empties the state, except for the run mode and the own parameters. Does nothing while a subassembly draws.
    void reset();

    // ---- The subassembly that runs. Its record takes points, links and shapes
    RvcSubassemblyData* currentRecord() { return imp().currentRecord(); }
    const RvcSubassemblyData* currentRecord() const { return imp().currentRecord(); }
    template <class Value>
    std::optional<Value> getParam(std::string_view name, ParamKind kind, bool own = false) const {
        const RvcVantrelParamValue* held = imp().findParam(name, kind, own);
        return held ? held->get<Value>() : std::nullopt;
    }
    /// Finds a point by name. With `searchAll`, one that the subassembly lacks is taken from any other of the result.
    std::optional<CxGePoint3d> getPointParam(std::string_view name, bool searchAll) const;
    /// Gives the own parameters of the subassembly that runs, with those of the run merged over them.
    std::optional<RvcVantrelRoadwayParams> getSubassemblyParams() const;
    /// Saves the subassembly's parameters for those that run after it. Without a record: false, and an empty set.
    bool saveSubassemblyParams();

    // ---- Places, for subassembly code
    /// Finds where a slope, as rise per offset, leads from a place to a surface; eNoIntersection when it does not. With
    /// a profile the slope goes on at the level of the corner where the section turns into that of one, see
    /// SectionLine.
    static FoundPlace<SectionPlace> slopeToSurface(CxDbObjectId surface, CxDbObjectId alignment,
                                                   const SectionPlace& start, bool toRight, double slope,
                                                   double maxDistance = 0, const RoadStretch& road = {},
                                                   CxDbObjectId profile = {});

    /// Notes how the current subassembly has run. What is to be reported goes to the event log too,
    /// with the place at which it happened; some codes lead the user to the code of the subassembly.
    void logEvent(const RvcSubassemblyRunStatus& status);
    /// Reports an event about the present station, see RunReports.
    void report(const RunReports::Subject& subject, const std::function<RvcEvent()>& event);

    Crvx::ErrorStatus subGetClassID(Guid& id) const override;
    /// Answers the run mode, and saved parameters by subassembly and name.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;

    // ---- What only other modules call
    /// The subassemblies of a baseline in the order in which they run; an empty name means the main baseline.
    CxDbObjectIdArray getBaselineSubassemblyIds(std::string_view baseline) const;
    std::optional<std::string> getPointCode(uint32_t point, uint32_t code) const;
    static FoundPlace<SectionPlace> stationOffsetFromPoint(CxDbObjectId alignment, const CxGePoint3d& point);
    static FoundPlace<CxGePoint3d> pointFromStationOffset(CxDbObjectId alignment, const SectionPlace& place);
    /// Finds the point of the target that lies straight across from a station of the source. A
    /// distance of 0 has no limit. eOk without a place: the target does not lie there.
    static FoundPlace<CxGePoint3d> projectToAlignment(CxDbObjectId target, CxDbObjectId source, double station,
                                                      bool toRight, double maxDistance = 0);
    /// Changes the value of a parameter and never adds one: false when there is none of that name and type.
    template <class Value> bool setParam(std::string_view name, ParamKind kind, Value value, bool own = false) {
        RvcVantrelParamValue* held = imp().changeParam(name, kind, own);
        return held && held->set(std::move(value));
    }
};
