#include "roadway/assembly/structure/baseline.h"

#include "platform/host/db/field_list.h"
#include "roadway/common/numbered_name.h"
#include "roadway/sections/subassembly_data.h"

#include <algorithm>
#include <utility>

void RvcAssemblyReferencePair::fields(FieldList& file) {
    for (RvcObjectReference* reference : {&subassembly, &parent}) {
        if (file.version() >= 538) {
            reference->fields(file);
        } else {
            CxDbObjectId id = reference->id();
            file.hardPointer(id);
            *reference = id;
        }
    }
    file.value(pointIndex);
    file.value(offset);
    file.value(elevation);
    if (file.version() < 1220) return;
    file.value(point);
    file.softPointers(replaced);
}

// ---- Groups

bool RvcAssemblySAGroup::addSubassembly(CxDbObjectId id, bool allowNull) {
    if (!id.isValid() && !allowNull) return false;
    entries.push_back({.subassembly = RvcObjectReference(id)});
    return true;
}

bool RvcAssemblySAGroup::insertSubassemblyAfter(CxDbObjectId newId, CxDbObjectId existingId) {
    const auto existing = std::ranges::find(entries, existingId, [](auto& entry) { return entry.subassembly.id(); });
    if (existing == entries.end() || findSubassemblyEntry(newId)) return false;
    RvcAssemblyReferencePair inserted{.subassembly = RvcObjectReference(newId),
                                      .parent = existing->subassembly,
                                      .pointIndex = RvcAssemblyReferencePair::lastPoint};
    const auto next = std::ranges::find(entries, existingId, [](auto& entry) { return entry.parent.id(); });
    if (next != entries.end()) {
        inserted.pointIndex = next->pointIndex;
        inserted.point = std::exchange(next->point, {});
        next->parent = inserted.subassembly;
    }
    entries.insert(existing + 1, std::move(inserted));
    return true;
}

bool RvcAssemblySAGroup::removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout) {
    const auto found = std::ranges::find(entries, id, [](auto& entry) { return entry.subassembly.id(); });
    if (found == entries.end()) return false;
    const RvcAssemblyReferencePair removed = std::move(*found);
    entries.erase(found);
    if (id.isNull()) return true; // nothing hangs from it: what has no parent hangs from the baseline
    for (RvcAssemblyReferencePair& child : entries) {
        if (child.parent.id() != id) continue;
        const RvcSubassemblyPointData* point =
            layout ? layout->attachmentPoint(child.pointIndex, child.point) : nullptr;
        child.offset += removed.offset + (point ? point->y : 0);
        child.elevation += removed.elevation + (point ? point->z : 0);
        child.parent = removed.parent;
        child.pointIndex = removed.pointIndex;
        child.point = removed.point;
    }
    return true;
}

const RvcAssemblyReferencePair* RvcAssemblySAGroup::findSubassemblyEntry(CxDbObjectId id) const {
    const auto found = std::ranges::find(entries, id, [](auto& entry) { return entry.subassembly.id(); });
    return found == entries.end() ? nullptr : &*found;
}

RvcAssemblyReferencePair* RvcAssemblySAGroup::findSubassemblyEntry(CxDbObjectId id) {
    return const_cast<RvcAssemblyReferencePair*>(std::as_const(*this).findSubassemblyEntry(id));
}

bool RvcAssemblySAGroup::setSubassemblyEntry(CxDbObjectId id, const RvcAssemblyReferencePair& entry) {
    RvcAssemblyReferencePair* found = findSubassemblyEntry(id);
    if (found) *found = entry;
    return found;
}

CxDbObjectIdArray RvcAssemblySAGroup::getSubassemblyIds() const {
    CxDbObjectIdArray ids;
    ids.reserve(entries.size());
    for (const RvcAssemblyReferencePair& entry : entries)
        ids.push_back(entry.subassembly.id());
    return ids;
}

void RvcAssemblySAGroup::fields(FieldList& file) {
    file.value(name);
    file.value(secondText);
    file.list(entries);
}

// ---- Baselines

const RvcAssemblySAGroup* RvcAssemblyBaseline::findGroup(std::string_view groupName) const {
    const auto found = std::ranges::find(groups, groupName, &RvcAssemblySAGroup::name);
    return found == groups.end() ? nullptr : &*found;
}

RvcAssemblySAGroup* RvcAssemblyBaseline::findGroup(std::string_view groupName) {
    return const_cast<RvcAssemblySAGroup*>(std::as_const(*this).findGroup(groupName));
}

std::vector<std::string> RvcAssemblyBaseline::getGroupNames() const {
    std::vector<std::string> names;
    for (const RvcAssemblySAGroup& group : groups)
        names.push_back(group.name);
    return names;
}

std::string RvcAssemblyBaseline::makeUniqueGroupName(std::string_view baseName) const {
    return numberedName(baseName, [this](const std::string& name) { return findGroup(name); });
}

std::string RvcAssemblyBaseline::addGroup(std::string_view baseName) {
    groups.push_back({.name = makeUniqueGroupName(baseName)});
    return groups.back().name;
}

bool RvcAssemblyBaseline::renameGroup(std::string_view oldName, std::string_view newName) {
    RvcAssemblySAGroup* group = findGroup(oldName);
    if (!group || findGroup(newName)) return false;
    group->name = newName;
    return true;
}

bool RvcAssemblyBaseline::removeGroup(std::string_view groupName) {
    const RvcAssemblySAGroup* group = findGroup(groupName);
    if (group) groups.erase(groups.begin() + (group - groups.data()));
    return group;
}

uint32_t RvcAssemblyBaseline::moveGroup(std::string_view groupName, int by) {
    RvcAssemblySAGroup* group = findGroup(groupName);
    if (!group) return notMoved;
    const auto target = group - groups.data() + by;
    if (target < 0 || target >= std::ssize(groups)) return notMoved;
    std::swap(*group, groups[target]);
    return target;
}

uint32_t RvcAssemblyBaseline::moveGroupDown(std::string_view groupName) { return moveGroup(groupName, 1); }

uint32_t RvcAssemblyBaseline::moveGroupUp(std::string_view groupName) { return moveGroup(groupName, -1); }

bool RvcAssemblyBaseline::removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout) {
    const auto group = std::ranges::find_if(groups, [&](auto& group) { return group.removeSubassembly(id, layout); });
    if (group == groups.end()) return false;
    if (group->entries.empty()) groups.erase(group);
    return true;
}

CxDbObjectIdArray RvcAssemblyBaseline::getSubassemblyIds() const {
    CxDbObjectIdArray ids;
    for (const RvcAssemblySAGroup& group : groups)
        std::ranges::copy(group.getSubassemblyIds(), std::back_inserter(ids));
    return ids;
}

void RvcAssemblyBaseline::fields(FieldList& file) {
    file.value(guid);
    file.value(name);
    file.value(offset);
    file.value(elevation);
    file.list(groups);
}
