/*
 * Works out how far each stored cross-section lies from its assembly baseline, in two phases. The
 * constructor reads the structure once, notes what each subassembly hangs from, and sorts these
 * hooks so that parents come first. place() then runs for each result: it pairs members with
 * stored sections by id and adds up the offsets along the hooks in a single pass.
 */
#include "roadway/corridor/model/section_layout.h"

#include <algorithm>

SectionLayout::SectionLayout(const RvcAssemblyData& assembly) : assembly_(assembly) {
    CxDbObjectIdArray ids;
    for (const CxDbObjectId id : assembly_.getSubassemblyIds())
        if (std::ranges::find(ids, id) == ids.end()) ids.push_back(id);

    std::vector<Hook> waiting;
    for (const CxDbObjectId id : ids) {
        const RvcAssemblyData::Place place = assembly_.findSubassembly(id);
        Hook hook{.member = static_cast<uint32_t>(members_.size()),
                  .entry = place.entry,
                  .offset = place.entry->offset,
                  .elevation = place.entry->elevation};
        // An index in `ids` is also one in `members_`, as each id adds one member; so the place of
        // the parent serves as its member number.
        const auto parent = std::ranges::find(ids, place.entry->parent.id());
        if (!place.entry->parent.isEmpty() && parent != ids.end())
            hook.parent = static_cast<uint32_t>(parent - ids.begin());
        else if (!place.isOnOffsetBaseline) {
            // Only a root on the main baseline takes in the offset of that baseline. On an offset
            // baseline, positions count from that one.
            hook.offset += place.baseline->offset;
            hook.elevation += place.baseline->elevation;
        }
        const auto* offsets = assembly_.offsetBaselines().data();
        // The second offset baseline has index 1 in the array and so becomes number 2; 0 is kept
        // for the main one.
        members_.push_back({id, place.isOnOffsetBaseline ? static_cast<uint32_t>(place.baseline - offsets) + 1 : 0,
                            &place.group->name});
        waiting.push_back(hook);
    }
    // Each round takes those whose parent has gone before; what is left then hangs from itself and has no place.
    std::vector<bool> isPlaced(members_.size());
    // Starts one above the size so that the first round runs; a round that places nothing ends the
    // loop.
    for (size_t before = waiting.size() + 1; waiting.size() < before;) {
        before = waiting.size();
        std::erase_if(waiting, [&](const Hook& hook) -> bool {
            if (hook.parent != noIndex && !isPlaced[hook.parent]) return false;
            hooks_.push_back(hook);
            return isPlaced[hook.member] = true;
        });
    }
    sections_.resize(members_.size());
    for (uint32_t i = 0; i < sections_.size(); ++i)
        sections_[i].member = i;
    for (uint32_t i = 0; i < members_.size(); ++i)
        byId_.push_back(i);
    std::ranges::sort(byId_, {}, [&](uint32_t member) { return members_[member].id; });
}

const std::vector<SectionLayout::Section>& SectionLayout::place(const RvcRoadwayStateData& result) {
    auto record = result.records().begin();
    const auto end = result.records().end();
    // Both sequences ascend by id, so one walk is enough. With members 3, 5, 7 and records 3, 7,
    // member 5 stops at record 7 and gets null, then 7 matches.
    for (const uint32_t member : byId_) {
        const CxDbObjectId id = members_[member].id;
        while (record != end && record->first.id() < id)
            ++record;
        sections_[member].data = record != end && record->first.id() == id ? &record->second : nullptr;
    }
    for (const Hook& hook : hooks_) {
        Section& section = sections_[hook.member];
        section.offset = hook.offset;
        section.elevation = hook.elevation;
        if (hook.parent == noIndex) continue;
        const Section& parent = sections_[hook.parent];
        const auto* point =
            parent.data ? parent.data->attachmentPoint(hook.entry->pointIndex, hook.entry->point) : nullptr;
        // A parent at 3.5 whose point lies at 2 puts a hook of 0.5 at 6. Without a point, the
        // child counts from the origin of its parent.
        section.offset += parent.offset + (point ? point->y : 0);
        section.elevation += parent.elevation + (point ? point->z : 0);
    }
    return sections_;
}
