// The assembly as it lies in the drawing: where its subassemblies are, and how they look there.
#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/assembly_changes.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/drawing_inputs.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// The point of a layout at which other subassemblies hang. When projecting, a subassembly without points has them hang
/// from its default loop; where only their point is gone they begin with the subassembly, as they do along the road.
PlanVector attachmentPoint(CxDbObjectId parentId, const RvcAssemblyReferencePair& entry, bool projecting) {
    const auto parent = open<RvcDbSubassembly>(parentId, Access::read);
    // A parent that does not open adds no shift of its own, so what hangs on it is placed as if at
    // the parent's beginning.
    if (!parent) return {};
    const RvcSubassemblyData& layout = parent->subassemblyData();
    if (const auto* point = layout.attachmentPoint(entry.pointIndex, entry.point)) return {point->y, point->z};
    const bool isEmpty = layout.pointCount() == 0;
    return {isEmpty && projecting ? parent->getDefaultLoop().offset : 0, 0};
}

/// Shows a subassembly those that were laid out before it, and where it hangs among them.
void describeLayout(RvcImpRoadwayState& state, const RvcRoadwayStateData& layout, CxDbObjectId id) {
    state.data = layout;
    RvcCurrentRoadwayState& context = state.context;
    const auto place = layout.offsetElevationAbove({}, id).value_or(RvcRoadwayStateData::Shift());
    const RvcAssemblyBaseline& main = layout.getAssemblyData().getMainBaseline();
    // The entry is used without a test, so the id must belong to the assembly data inside the
    // layout. updateLayoutsFrom takes both from the same assembly.
    const RvcAssemblyReferencePair& entry = *layout.getAssemblyData().findSubassemblyEntry(id);
    context.station = 0;
    context.offset = place.offset;
    context.elevation = place.elevation;
    context.baselineFirstOffset = main.offset;
    context.baselineSecondOffset = main.elevation;
    context.entryOffset = entry.offset;
    context.entryElevation = entry.elevation;
}

} // namespace

// shiftOf asks the callback for the attachment point on a parent; the resulting shift counts from
// the assembly's location. The result is empty when shiftOf finds no shift for this id.
std::optional<CxGeMatrix3d> RvcDbAssembly::getSubassemblyPlacement(CxDbObjectId subassembly, bool projecting) const {
    const auto shift = getAssemblyData().shiftOf(subassembly, true, [projecting](CxDbObjectId parent, auto& entry) {
        return attachmentPoint(parent, entry, projecting);
    });
    if (!shift) return {};
    return sectionPlacement(location() + CxGeVector3d{shift->x, shift->y, 0}, projecting);
}

std::optional<RvcDbAssembly::Attachment> RvcDbAssembly::getAttachment(CxDbObjectId subassembly) const {
    const RvcAssemblyReferencePair* entry = getSubassemblyEntry(subassembly).entry;
    if (!entry) return {};
    Attachment attachment{entry->parent.id()};
    if (const auto parent = open<RvcDbSubassembly>(attachment.parent, Access::read)) {
        const RvcSubassemblyData& layout = parent->subassemblyData();
        const auto* point = layout.attachmentPoint(entry->pointIndex, entry->point);
        // The index kept in the entry may be out of date, so the position is taken from the point
        // that was found: its distance from the start of the points array. It stays unset if the
        // parent does not open or no longer has the point.
        if (point) attachment.pointIndex = static_cast<uint32_t>(point - layout.points().data());
    }
    return attachment;
}

// Lists the nearest parent first: if C hangs on B and B on A, C gives B, A. A null parent ends the
// chain, and so does an id already in it, which keeps a ring from looping forever. If A and B hang
// on each other, A gives B, A and then stops.
CxDbObjectIdArray RvcDbAssembly::getParentChain(CxDbObjectId subassembly) const {
    CxDbObjectIdArray chain;
    while (const RvcAssemblyReferencePair* entry = getSubassemblyEntry(subassembly).entry) {
        subassembly = entry->parent.id();
        if (subassembly.isNull() || std::ranges::find(chain, subassembly) != chain.end()) break;
        chain.push_back(subassembly);
    }
    return chain;
}

CxDbObjectIdArray RvcDbAssembly::getAttachedSubassemblies(CxDbObjectId subassembly) const {
    CxDbObjectIdArray attached = getSubassemblyIdsByGroup();
    // Those that remain keep their order by group. A null id as argument selects the ones whose
    // entry names no parent.
    std::erase_if(attached, [&](CxDbObjectId id) { return getSubassemblyEntry(id).entry->parent.id() != subassembly; });
    return attached;
}

// ---- Running the code in the layout

void RvcDbAssembly::updateSubassemblyLayouts() { updateLayoutsFrom(0); }

// Builds the layout up in group order, because a subassembly that runs is shown what was laid out
// before it. With first = 2 and four subassemblies, 0 and 1 are opened for reading and add the
// data they already have, while 2 and 3 run their code again.
void RvcDbAssembly::updateLayoutsFrom(size_t first) {
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(database());
    // While the roadway state is taken, nothing runs. outdatedFrom_ keeps its value here, so the
    // layout is not marked as up to date.
    if (state && state->imp().isTaken()) return;
    imp().endRun();
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges(); // the user may have put other files in place
    changed(Change::drawnAnew);                                     // who is built from it has heard of the reason
    RvcRoadwayStateData layout;
    layout.setAssemblyData(getAssemblyData());
    const CxDbObjectIdArray ids = getSubassemblyIdsByGroup();
    for (size_t i = 0; i < ids.size(); ++i) {
        const auto subassembly = open<RvcDbSubassembly>(ids[i], i < first ? Access::read : Access::write);
        if (!subassembly) continue;
        if (i >= first) {
            if (state) describeLayout(state->imp(), layout, ids[i]);
            subassembly->runInLayout();
            subassembly->changed(Change::drawnAnew); // the assembly hears of it, maybe much later
            noteDrawingInputs(subassembly->imp());
        }
        // This has to follow runInLayout, so that the next subassemblies see the new points and
        // not those of the last run.
        layout.setSubassemblyData(ids[i], subassembly->subassemblyData());
    }
    if (state) state->reset();
    outdatedFrom_.reset();
    notePoints();
}

// Brings the entries up to date with the parents' points as they are now. If an entry knows its
// point by index 3 and the point is found at position 5, the entry gets index 5 and the identity
// of the point there. Entries with a negative index are left as they are.
void RvcDbAssembly::notePoints() {
    RvcAssemblyData structure = getAssemblyData();
    for (const CxDbObjectId id : structure.getSubassemblyIds()) {
        const RvcAssemblyReferencePair& known = *structure.findSubassemblyEntry(id);
        const auto parent = open<RvcDbSubassembly>(known.parent.id(), Access::read);
        if (!parent || known.pointIndex < 0) continue;
        const RvcSubassemblyData& layout = parent->subassemblyData();
        const auto* point = layout.findPoint(known.pointIndex, known.point);
        if (!point) continue; // it may come back
        const auto index = static_cast<int32_t>(point - layout.points().data());
        PointIdentity identity = layout.identityOfPoint(index);
        if (known.pointIndex == index && known.point == identity) continue;
        RvcAssemblyReferencePair entry = known;
        entry.pointIndex = index;
        entry.point = std::move(identity);
        structure.setSubassemblyEntry(id, entry);
    }
    // The work was done on a copy, so write access is not demanded when no entry has changed.
    if (structure == getAssemblyData()) return;
    assertWriteEnabled();
    imp().structure = structure;
}

bool RvcDbAssembly::refreshSubassemblies() {
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
    bool isOtherCode = false;
    for (const CxDbObjectId id : getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly) continue;
        noteDrawingInputs(subassembly->imp()); // what is built now is built with these
        if (subassembly->getCodeFileState() == RvcDbSubassembly::CodeFileState::missing)
            RvcSAChangeTracker::Instance().addMissingSA(id);
        isOtherCode |= hasOtherCode(*subassembly);
    }
    if (!isLayoutOutOfDate() && !isOtherCode) return false;
    if (const WriteAccess access(*this); access) {
        assertWriteEnabled();
        // This must be told before the layouts are updated, since updateLayoutsFrom itself reports
        // no more than drawing anew.
        if (isOtherCode) changed(Change::geometry, AssemblyChange::drawsOtherwise);
        updateSubassemblyLayouts();
    }
    return true;
}

bool RvcDbAssembly::refreshSubassemblyLayouts(bool report) const {
    bool allRun = true;
    for (const CxDbObjectId id : getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        // The loop goes on after a failure, so that the remaining subassemblies are verified and,
        // if asked for, reported too. One that does not open does not count as a failure.
        if (subassembly && !subassembly->verifyCode(report, true)) allRun = false;
    }
    return allRun;
}
