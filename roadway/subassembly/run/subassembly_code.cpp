// What a subassembly does with its code.
#include "platform/entities/land_entity.h"
#include "platform/settings/settings.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/run/run_setup.h"

// Compares the code file of a subassembly with the hash stored in it, and runs its code for a
// layout or a roadway state. A file without a current hash does not count as changed. The stored
// hash stays as it is until it is recorded anew, and the file state is judged from both.
bool RvcDbSubassembly::isCodeFileChanged() const {
    const std::string current = RvcSAFileInfoCache::Instance().getHashForFile(resolveCodeFile(*this));
    return !current.empty() && current != storedCodeFileHash();
}

void RvcDbSubassembly::recordCodeFileHash() {
    // Code that is put back or trusted later differs from what stands for none.
    const bool canRun = verifyCode(false, true);
    setValue(*this, attr::subassemblyCodeHash,
             canRun ? RvcSAFileInfoCache::Instance().getHashForFile(resolveCodeFile(*this)) : "missing");
}

RvcDbSubassembly::CodeFileState RvcDbSubassembly::getCodeFileState() const {
    // Missing code is settled before hashes are compared. With no hash stored the state is
    // `asStored`, although the comparison alone would report a change.
    if (!verifyCode(false, true) || hasStandIn(*this)) return CodeFileState::missing;
    return !storedCodeFileHash().empty() && isCodeFileChanged() ? CodeFileState::changed : CodeFileState::asStored;
}

RvcDbSubassembly::CodeUpgrade RvcDbSubassembly::upgradeStockCode() { return convertStockMacroToDotNet(*this); }

void RvcDbSubassembly::upgradeSubassemblyParams() { initParamsFromCode(*this); }

// The leading `::` picks the free function; without it the name would find this member.
bool RvcDbSubassembly::verifyCode(bool report, bool resolve) const { return ::verifyCode(*this, report, resolve); }

// ---- Running the code

Crvx::ErrorStatus RvcDbSubassembly::runInLayout() {
    assertWriteEnabled();
    changed(Change::geometry);
    return runLayoutScript(*this);
}

Crvx::ErrorStatus RvcDbSubassembly::refreshLayout() {
    // The cache is emptied before the run, so that file information gathered earlier does not hide
    // a file replaced by hand.
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
    return runInLayout();
}

Crvx::ErrorStatus RvcDbSubassembly::runForRoadwayState(const std::string& baselineName,
                                                       const ParamSets& paramSets) const {
    const Crvx::ErrorStatus status = runScript(*this, baselineName, paramSets);
    // Only a failed run of a subassembly without code goes on: its layout data then stands in the
    // state as its section, and the run counts as successful.
    if (status == Crvx::eOk || !hasNoCode()) return status;
    RvcDbRoadwayState* state = roadwayStateOf(*this);
    if (!state) return status;
    state->imp().data.setSubassemblyData(objectId(), imp().layoutData);
    return Crvx::eOk;
}
