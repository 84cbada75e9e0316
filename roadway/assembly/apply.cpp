// Applying an assembly: its subassemblies run at one station.
#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/assembly_run.h"
#include "roadway/assembly/axis_of_rotation.h"
#include "roadway/common/events.h"
#include "roadway/common/texts.h"
#include "roadway/roadwaystate/roadway_state.h"

#include <algorithm>

namespace {

/// How often subassembly code may ask to be run again. What never stops asking must not hang the host.
constexpr int mostRepeats = 100;

// What warnings say. Each text is given the place, then what is in the way.
constexpr ResourceText unusedAxis{1480}, unsupportedAxis{1485}, unsuitedType{1494}, groupsWithoutAxis{1495},
    onlyOneGroup{1498}, noAxis{1499}, unusedCant{1505}, neverEnds{1820};

/// One application of one baseline at one station.
class Application {
public:
    // The context and the results are parts of the roadway state, not copies. What this class
    // writes there is what subassembly code finds when it runs. The state, the request and the
    // status are held by reference and have to outlive the application.
    Application(const RvcImpAssembly& assembly, RvcDbRoadwayState& state, const ApplyRequest& request,
                AssemblyRun::Members members, RvcSubassemblyRunStatus& status)
        : assembly_(assembly),
          state_(state),
          context_(state.imp().context),
          results_(state.imp().data),
          request_(request),
          members_(std::move(members)),
          status_(status),
          alignment_(open<RvcDbAlignment>(request.alignmentId, Access::read)) {
        // Without a profile the elevation stays empty, and describe passes it on like that.
        if (const auto profile = open<RvcDbVAlignment>(request.profileId, Access::read))
            profileElevation_ = profile->elevationAt(request.station);
    }

    // Works in up to two rounds. The first runs the subassemblies without lifts and collects their
    // sections for the axis of rotation. If that results in lifts for some groups, the second
    // round runs everything again at the new heights. It gets no axis, so the lifts are worked out
    // once and are not changed by their own effect.
    void run() {
        std::optional<AxisOfRotationPass> axis;
        if (alignment_) {
            axis.emplace(*alignment_, request_.station, assembly_.type, results_.getAssemblyData().groupCount(),
                         request_.suppressAxisOfRotation);
        }
        runAll(axis ? &*axis : nullptr);
        if (axis) lifts_ = axis->lifts(results_);
        if (!lifts_.empty()) runAll(nullptr);
        // Each pass starts with an empty request, so only what the last pass asked for gets to the
        // caller, added to what the status holds already.
        status_.add(asked_);
        if (axis) warn(axis->problems());
    }

private:
    /// Runs all subassemblies from the first to the last, and again as long as one of them asks for that.
    void runAll(AxisOfRotationPass* axis) {
        // Passes 0 to 99 may ask for another one and pass 100 may not, so a round ends after 101
        // passes at the latest.
        for (int repeat = 0;; ++repeat) {
            // What was left out may be drawn now that the road lies higher or lower, and the other way round.
            failed_.clear();
            skippedGroups_.clear();
            asked_ = {};
            repeatAll_ = false;
            for (const AssemblyRun::Member& member : *members_)
                runMember(member, axis, repeat < mostRepeats);
            if (!repeatAll_) return;
            // The next pass adds its sections again, so those of this pass must not count beside
            // them.
            if (axis) axis->restart();
        }
    }

    // Runs one subassembly, again and again while it asks for itself. Its surroundings are
    // described before each run, because the run before may have changed them. A member without a
    // subassembly is passed over and does not count as failed.
    void runMember(const AssemblyRun::Member& member, AxisOfRotationPass* axis, bool mayRepeatAll) {
        if (!member.subassembly) return;
        for (int repeat = 0;; ++repeat) {
            describe(member);
            const CxDbObjectId id = member.id();
            if (isSkipped(member)) {
                results_.getSubassemblyData(id)->clear(); // of the pass before
                results_.setSubassemblyElevationOffset(id, liftOf(member));
                return;
            }
            const auto outcome = member.subassembly->runForRoadwayState(request_.baselineName, request_.targets);
            if (outcome == Crvx::eOk) finish(member, axis);
            const RvcSubassemblyRunStatus status = state_.getRunStatus(id).value_or(RvcSubassemblyRunStatus());

            // Subassemblies that hang from this one find its id here and are left out. This relies
            // on members being listed after the one they hang from.
            if (outcome != Crvx::eOk || status.stopsDependents()) failed_.push_back(id);
            // Affects the members of the group that are still to come; those that ran before keep
            // their sections.
            if (status.stops(RvcSubassemblyRunStatus::stopGroup)) skippedGroups_.push_back(member.groupName);
            const bool asksForItself = status.code == RvcSubassemblyRunStatus::repeatSubassembly;
            const bool asksForAll = status.code == RvcSubassemblyRunStatus::repeatAssembly;
            // A subassembly that asks for itself is stopped at its 101st run. One that asks for
            // the whole assembly is stopped in the last pass that runAll allows.
            const bool isEndless = asksForItself ? repeat >= mostRepeats : asksForAll && !mayRepeatAll;
            if (asksForItself && !isEndless) continue;
            // Reached only by the final run of a subassembly, since a granted repeat of its own
            // has left through continue.
            asked_.add(status);
            if (isEndless) {
                warn(neverEnds, member.name);
                failed_.push_back(id);
            } else if (asksForAll) {
                // Only noted here. The other members still finish this pass before runAll starts
                // the next one.
                repeatAll_ = true;
            }
            return;
        }
    }

    // Tells whether a member is left out, because its group was stopped or its parent failed.
    bool isSkipped(const AssemblyRun::Member& member) {
        if (std::ranges::any_of(skippedGroups_, [&](auto& name) { return sameText(name, member.groupName); }))
            return true;
        // A member left out for its parent is entered as failed too, which carries the skip down
        // the chain: if A fails, B that hangs from A is skipped, and then C that hangs from B.
        if (std::ranges::find(failed_, member.entry.parent.id()) == failed_.end()) return false;
        failed_.push_back(member.id());
        return true;
    }

    /// Describes what the code of the subassembly finds when it looks around.
    void describe(const AssemblyRun::Member& member) {
        const CxDbObjectId id = member.id();
        state_.setSubassemblyId(id);
        results_.setSubassemblyElevationOffset(id, liftOf(member));
        context_.baselineName = request_.baselineName;
        context_.groupName = member.groupName;
        context_.subassemblyName = member.name;
        // Needs the lift set just above and the results of the parents. If no place is found, the
        // code sees offset and elevation 0.
        const auto place = results_.offsetElevationAbove(profileElevation_, id, !context_.isOnOffsetBaseline);
        context_.offset = place ? place->offset : 0;
        context_.elevation = place ? place->elevation : 0;
        context_.entryOffset = member.entry.offset;
        context_.entryElevation = member.entry.elevation;
        // Cleared before each run, so that an axis set by the subassembly before is not credited
        // to this one in finish.
        context_.axisOfRotation = {};
    }

    // Completes the section after a successful run. The lift is set again although describe has
    // set it, so it holds whatever the run did to the section. The axis takes the section last,
    // after repeated parts are shared.
    void finish(const AssemblyRun::Member& member, AxisOfRotationPass* axis) {
        const CxDbObjectId id = member.id();
        results_.setSubassemblyAlong(id, request_.station);
        results_.setSubassemblyElevationOffset(id, liftOf(member));
        RvcSubassemblyData& section = *results_.getSubassemblyData(id);
        section.shareRepeated();
        state_.saveSubassemblyParams();
        if (axis) axis->add(id, member.groupName, section, context_.axisOfRotation);
    }

    // Lifts belong to groups, not to single subassemblies. In the first round the map is still
    // empty, so the answer is 0 for every member.
    double liftOf(const AssemblyRun::Member& member) const {
        const auto lift = lifts_.find(member.groupName);
        return lift == lifts_.end() ? 0 : lift->second;
    }

    // ---- Warnings

    void warn(const AxisOfRotationPass::Problems& problems) const {
        // The alignment is certain to be open here, since run calls this only with an axis, and
        // there is an axis only with an alignment. On rails the one possible warning is about
        // cant; the problems of the axis are passed over.
        if (alignment_->kind() == RvcDbAlignment::rail) {
            if (assembly_.type != AssemblyType::railway) warn(unusedCant);
            return;
        }
        if (!problems.groupsWithoutPivot.empty()) warn(groupsWithoutAxis, join(problems.groupsWithoutPivot));
        if (problems.unsuitedType) warn(unsuitedType);
        if (problems.suppressed) warn(unusedAxis);
        for (const CxDbObjectId id : problems.unsupported)
            warn(unsupportedAxis, nameOf(id));
        if (problems.oneGroup) warn(onlyOneGroup);
        if (problems.noPivot) warn(noAxis);
    }

    /// Warns the user. The text says where, and what is given.
    void warn(const ResourceText& text, const std::string& what = {}) const {
        constexpr ResourceText placeInCorridor{1481};
        // The text is put together inside the lambda, so stations and names are looked up only if
        // report calls it. The key in front consists of the text number and what is given.
        state_.report({{}, static_cast<uint32_t>(text.number), what}, [&] {
            const std::string station = alignment_ ? alignment_->stationText(request_.station, 0.01) : "";
            const std::string corridor =
                context_.corridorId.isNull() ? context_.corridorName : nameOf(context_.corridorId);
            const std::string place = resourceText(placeInCorridor, station, nameOf(request_.alignmentId), corridor);
            return rebuildEvent(RvcEvent::warning, resourceText(text, place, what));
        });
    }

    const RvcImpAssembly& assembly_;
    RvcDbRoadwayState& state_;
    RvcCurrentRoadwayState& context_;
    RvcRoadwayStateData& results_;
    const ApplyRequest& request_;
    const AssemblyRun::Members members_;
    RvcSubassemblyRunStatus& status_;
    const Opened<RvcDbAlignment> alignment_;
    std::optional<double> profileElevation_;

    // Empty during the first round and filled between the two. Keyed by group name.
    AxisOfRotationPass::Lifts lifts_;
    CxDbObjectIdArray failed_; // nothing that hangs from these runs
    // Names of stopped groups, valid for one pass only.
    std::vector<std::string> skippedGroups_;
    RvcSubassemblyRunStatus asked_; // of the rebuild
    bool repeatAll_ = false;
};

} // namespace

// Without a roadway state there is nothing to run for, and the status stays as it was. The return
// value is eOk in any case, so callers learn of trouble from the status alone.
Crvx::ErrorStatus RvcImpAssembly::applyAtStation(const ApplyRequest& request, RvcSubassemblyRunStatus& status) const {
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(database());
    if (!state) return Crvx::eOk;
    // Kept from one station to the next until endRun, so consecutive stations share one run.
    if (!run_) run_ = std::make_unique<AssemblyRun>();
    Application(*this, *state, request, run_->members(state->imp().data.getAssemblyData(), request.baselineName),
                status)
        .run();
    return Crvx::eOk;
}

// The next applyAtStation starts a new run.
void RvcImpAssembly::endRun() const { run_.reset(); }

Crvx::ErrorStatus RvcDbAssembly::applyAtStation(const ApplyRequest& request, RvcSubassemblyRunStatus& status) const {
    assertReadEnabled();
    return imp().applyAtStation(request, status);
}
