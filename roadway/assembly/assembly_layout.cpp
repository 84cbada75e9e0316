// The assembly as it lies in the drawing: where its subassemblies are, and how they look there.
#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// From where a subassembly hangs to where the next one hangs from it.
CxGeVector3d toAttachmentPoint(const RvcDbSubassembly& parent, int32_t pointIndex, bool projecting) {
    const RvcSubassemblyData& layout = parent.subassemblyData();
    if (const auto* point = layout.attachmentPoint(pointIndex)) return {point->y, point->z, 0};
    const bool isEmpty = layout.pointCount() == 0;
    return {isEmpty && projecting ? parent.getDefaultLoop().offset : 0, 0, 0};
}

/// Where a subassembly hangs among those that were laid out before it.
void describeLayout(RvcCurrentRoadwayState& context, const RvcRoadwayStateData& layout, CxDbObjectId id) {
    const auto place = layout.offsetElevationAbove({}, id).value_or(RvcRoadwayStateData::Shift());
    const RvcAssemblyBaseline& main = layout.getAssemblyData().getMainBaseline();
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

std::optional<CxGeMatrix3d> RvcDbAssembly::getSubassemblyPlacement(CxDbObjectId subassembly, bool projecting) const {
    const RvcAssemblyData& structure = getAssemblyData();
    RvcAssemblyData::Place place = structure.findSubassembly(subassembly);
    if (!place) return {};

    CxGeVector3d shift;
    CxDbObjectIdArray passed;
    while (place) {
        const RvcAssemblyReferencePair& entry = *place.entry;
        if (std::ranges::find(passed, entry.subassembly.id()) != passed.end()) return {};
        passed.push_back(entry.subassembly.id());
        shift = shift + CxGeVector3d{entry.offset, entry.elevation, 0};

        if (entry.parent.isEmpty()) {
            const RvcAssemblyBaseline& main = structure.getMainBaseline();
            shift = shift + (location() - CxGePoint3d()) + CxGeVector3d{main.offset, main.elevation, 0};
            if (place.isOnOffsetBaseline) {
                shift = shift + CxGeVector3d{place.baseline->offset, place.baseline->elevation, 0};
            }
            break;
        }
        if (const auto parent = open<RvcDbSubassembly>(entry.parent.id(), Access::read)) {
            shift = shift + toAttachmentPoint(*parent, entry.pointIndex, projecting);
        }
        place = structure.findSubassembly(entry.parent.id());
    }

    CxGeMatrix3d placement = CxGeMatrix3d::translation(shift);
    if (projecting) {
        for (int i = 0; i < 3; ++i)
            placement(i, i) = 0;
        placement(0, 1) = placement(1, 2) = 1;
    }
    return placement;
}

std::optional<RvcDbAssembly::Attachment> RvcDbAssembly::getAttachment(CxDbObjectId subassembly) const {
    const RvcAssemblyReferencePair* entry = getSubassemblyEntry(subassembly).entry;
    if (!entry) return {};
    Attachment attachment{entry->parent.id()};
    if (const auto parent = open<RvcDbSubassembly>(attachment.parent, Access::read)) {
        const RvcSubassemblyData& layout = parent->subassemblyData();
        const auto* point = layout.attachmentPoint(entry->pointIndex);
        if (point) attachment.pointIndex = static_cast<uint32_t>(point - layout.points().data());
    }
    return attachment;
}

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
    std::erase_if(attached, [&](CxDbObjectId id) { return getSubassemblyEntry(id).entry->parent.id() != subassembly; });
    return attached;
}

// ---- Running the code in the layout

void RvcDbAssembly::updateSubassemblyLayouts() {
    imp().endRun();
    // Each run changes its subassembly, and the assembly hears of that.
    layoutState_ = LayoutState::refreshing;
    RvcRoadwayStateData layout;
    layout.setAssemblyData(getAssemblyData());
    for (const CxDbObjectId id : getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::write);
        if (!subassembly) continue;
        if (auto* state = RvcDbRoadwayState::getRoadwayState(database()))
            describeLayout(state->imp().context, layout, id);
        subassembly->runInLayout();
        layout.setSubassemblyData(id, subassembly->subassemblyData());
    }
    layoutState_ = LayoutState::upToDate;
}

bool RvcDbAssembly::refreshSubassemblyLayouts(bool report) const {
    bool allRun = true;
    for (const CxDbObjectId id : getSubassemblyIdsByGroup()) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (subassembly && !subassembly->verifyCode(report, true)) allRun = false;
    }
    return allRun;
}
