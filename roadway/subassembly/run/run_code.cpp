#include "roadway/subassembly/run/run_code.h"

#include "platform/dotnet/loader.h"
#include "platform/host/db/database.h"
#include "roadway/packages/change_tracker.h"
#include "roadway/packages/file_info_cache.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/call_code.h"
#include "roadway/subassembly/run/run_setup.h"

#include <algorithm>
#include <cmath>

namespace {

using Status = RvcSubassemblyRunStatus;

/// Coordinates are numbers, and links and shapes name what is there.
bool canBeDrawn(const RvcSubassemblyData& section) {
    const auto exist = [](const IndexList& indices, uint32_t count) {
        return std::ranges::all_of(indices, [&](uint32_t index) { return index < count; });
    };
    return std::ranges::all_of(section.points(), [](const auto& p) { return std::isfinite(p.x + p.y + p.z); }) &&
           std::ranges::all_of(section.links(),
                               [&](const auto& link) { return exist(link.pointIndices, section.pointCount()); }) &&
           std::ranges::all_of(section.shapes(), [&](const auto& shape) {
               const auto linksExist = [&](const IndexList& links) { return exist(links, section.linkCount()); };
               return linksExist(shape.linkIndices) && std::ranges::all_of(shape.innerLinkLists, linksExist);
           });
}

/// Calls the code. What it did to the drawing and to its section goes when it fails.
Crvx::ErrorStatus draw(const RvcDbSubassembly& subassembly, RvcDbRoadwayState& state) {
    Transaction transaction(*state.database());
    CodeAnswer answer = callCode(subassembly, state, "Draw");
    RvcSubassemblyData& section = *state.imp().data.getSubassemblyData(subassembly.objectId());
    if (answer.status == Crvx::eOk && !canBeDrawn(section))
        answer = {Crvx::eCodeFailed, {Status::codeFailed, 2, "", "It reports what cannot be drawn.", true}};
    if (answer.status == Crvx::eOk) {
        transaction.commit();
    } else {
        section.clear();
        state.logEvent(answer.event);
    }
    return answer.status;
}

} // namespace

Crvx::ErrorStatus runScript(const RvcDbSubassembly& subassembly, const std::string& baselineName,
                            const RvcDbSubassembly::ParamSets& targets) {
    RvcDbRoadwayState* state = setUpRunParameters(subassembly, RunMode::corridor, baselineName, targets);
    if (!state) return Crvx::eNoState;
    return subassembly.hasNoCode() ? Crvx::eInvalidInput : draw(subassembly, *state);
}

Crvx::ErrorStatus runLayoutScript(RvcDbSubassembly& subassembly) {
    if (subassembly.hasNoCode()) return Crvx::eInvalidInput;
    adoptCodeFile(subassembly);
    const bool isOtherCode = subassembly.isCodeFileChanged();
    if (isOtherCode) readSubassemblyToolParams(subassembly);

    RvcDbRoadwayState* state = setUpRunParameters(subassembly, RunMode::layout, "", {});
    if (!state) {
        subassembly.imp().layoutData.setRunStatus({Status::noRoadwayState, 3, "", "", true});
        return Crvx::eNoState;
    }
    const Crvx::ErrorStatus status = draw(subassembly, *state);
    const RvcSubassemblyData& section = *state->imp().data.getSubassemblyData(subassembly.objectId());
    if (status == Crvx::eOk) {
        const std::string& version = state->imp().context.codeVersionText;
        if (!version.empty()) setValue(subassembly, attr::subassemblyCodeVersion, version);
        subassembly.resetRunData(section, {.outputs = true, .status = true}, true);
        if (isOtherCode) {
            subassembly.recordCodeFileHash();
            RvcSAChangeTracker::Instance().addAutoUpgradedSA(subassembly.objectId());
        }
    } else {
        subassembly.imp().layoutData.setRunStatus(section.getRunStatus());
    }
    state->reset();
    return status;
}
