/*
 * Runs the code of a subassembly, either at a station of a corridor or by itself for its layout.
 * Both ways pass through `draw`, which prepares the roadway state, calls the code within a
 * transaction and commits only when the section passes the checks of `callDraw`. A corridor run
 * leaves the section in the state. A layout run copies it into the subassembly, keeps the hash of
 * the code file up to date and then resets the state.
 */
#include "roadway/subassembly/run/run_code.h"

#include "platform/common/scope.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/call_code.h"
#include "roadway/subassembly/run/run_setup.h"

#include <algorithm>
#include <cmath>

namespace {

using Status = RvcSubassemblyRunStatus;

/// Whether a section can be drawn: coordinates are numbers, and links and shapes name what is there.
bool canBeDrawn(const RvcSubassemblyData& section) {
    const auto exist = [](const IndexList& indices, uint32_t count) {
        return std::ranges::all_of(indices, [&](uint32_t index) { return index < count; });
    };
    // One sum tests three coordinates: a NaN or an infinity in one of them keeps the sum from
    // being finite, and opposite infinities add up to NaN.
    return std::ranges::all_of(section.points(), [](const auto& p) { return std::isfinite(p.x + p.y + p.z); }) &&
           std::ranges::all_of(section.links(),
                               [&](const auto& link) { return exist(link.pointIndices, section.pointCount()); }) &&
           std::ranges::all_of(section.shapes(), [&](const auto& shape) {
               const auto linksExist = [&](const IndexList& links) { return exist(links, section.linkCount()); };
               return linksExist(shape.linkIndices) && std::ranges::all_of(shape.innerLinkLists, linksExist);
           });
}

CodeAnswer callDraw(const RvcDbSubassembly& subassembly, RvcDbRoadwayState& state) {
    RvcImpRoadwayState::Drawing& drawing = state.imp().drawing;
    // The call starts with a new `Drawing` value that is on and has its other members at their
    // defaults, so `isDisturbed` below tells about this call.
    const ValueScope others(drawing, {.isOn = true});
    constexpr ResourceText disturbsState{1888}, cannotBeDrawn{1889};
    const auto failure = [](const ResourceText& reason) {
        return CodeAnswer{Crvx::eCodeFailed, {Status::codeFailed, 2, "", resourceText(reason), true}};
    };
    const CodeAnswer answer = callCode(subassembly, state, "Draw");
    const CxDbObjectId id = subassembly.objectId();
    const RvcSubassemblyData* section = state.imp().data.getSubassemblyData(id);
    // A failure that the code reports goes first, so that its own event is not replaced by one of
    // the texts below.
    if (answer.status != Crvx::eOk) return answer;
    if (drawing.isDisturbed || !section || state.imp().context.subassemblyId != id) return failure(disturbsState);
    return canBeDrawn(*section) ? answer : failure(cannotBeDrawn);
}

/// Prepares the run and calls the code. What that did to the drawing, to its section and to its parameters goes when it
/// fails.
Crvx::ErrorStatus draw(const RvcDbSubassembly& subassembly, RunMode mode, const std::string& baselineName = "",
                       const RvcDbSubassembly::ParamSets& targets = {}) {
    const auto prepare = [&] { return setUpRunParameters(subassembly, mode, baselineName, targets); };
    RvcDbRoadwayState* state = prepare();
    if (!state) return Crvx::eNoState;
    if (subassembly.hasNoCode()) return Crvx::eInvalidInput;

    Transaction transaction(*state->database());
    const CodeAnswer answer = callDraw(subassembly, *state);
    if (answer.status == Crvx::eOk) {
        transaction.commit();
    } else {
        // Clears the record of what the failed code left in it. The event has to be logged after
        // this, because preparing also empties the run status.
        prepare();
        state->logEvent(answer.event);
    }
    return answer.status;
}

} // namespace

Crvx::ErrorStatus runScript(const RvcDbSubassembly& subassembly, const std::string& baselineName,
                            const RvcDbSubassembly::ParamSets& targets) {
    return draw(subassembly, RunMode::corridor, baselineName, targets);
}

Crvx::ErrorStatus runLayoutScript(RvcDbSubassembly& subassembly) {
    if (subassembly.hasNoCode()) return Crvx::eInvalidInput;
    RvcDbRoadwayState* state = roadwayStateOf(subassembly);
    if (state && state->imp().isTaken()) return Crvx::eCodeFailed;
    if (hasStandIn(subassembly)) {
        subassembly.recordCodeFileHash(); // what corridors are built with: their own code will differ from it
        return Crvx::eInvalidInput;
    }
    // `setUpRunParameters` hands the state the stored path of the code, so the path that was found
    // must be stored before the run.
    adoptCodeFile(subassembly);
    const bool isOtherCode = subassembly.isCodeFileChanged();
    // The parameters are brought in line before `draw`, which copies them into the record. When
    // the code does not answer, the hash is not recorded after a successful run either.
    const bool isFollowed = isOtherCode && readSubassemblyToolParams(subassembly) != ParamUpdate::unknown;

    const Crvx::ErrorStatus status = draw(subassembly, RunMode::layout);
    if (status == Crvx::eNoState) {
        subassembly.imp().layoutData.setRunStatus({Status::noRoadwayState, 3, "", "", true});
        return status;
    }
    // `draw` looks up the same state and has returned eNoState when there is none, so `state` is
    // not null from here on.
    const RvcSubassemblyData& section = *state->imp().data.getSubassemblyData(subassembly.objectId());
    if (status == Crvx::eOk) {
        const std::string& version = state->imp().context.codeVersionText;
        if (!version.empty()) setValue(subassembly, attr::subassemblyCodeVersion, version);
        subassembly.resetRunData(section, {.outputs = true, .status = true}, true);
        if (isFollowed) {
            // Has to be read before the new hash is stored. A first run has no hash yet and is not
            // counted as an upgrade.
            const bool hasRunBefore = !subassembly.storedCodeFileHash().empty();
            subassembly.recordCodeFileHash();
            if (hasRunBefore) RvcSAChangeTracker::Instance().addAutoUpgradedSA(subassembly.objectId());
        }
    } else {
        subassembly.imp().layoutData.setRunStatus(section.getRunStatus());
        if (!verifyCode(subassembly, false)) subassembly.recordCodeFileHash();
    }
    // Comes last, since `section` refers to a record within the state.
    state->reset();
    return status;
}
