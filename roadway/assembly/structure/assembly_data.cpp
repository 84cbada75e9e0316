#include "roadway/assembly/structure/assembly_data.h"

#include "platform/host/db/field_list.h"

#include <algorithm>

// ---- Baselines

const RvcAssemblyBaseline* RvcAssemblyData::offsetBaselineAt(uint32_t index) const {
    return index < offsetBaselineCount() ? &offsetBaselines()[index] : nullptr;
}

bool RvcAssemblyData::setOffsetBaselineAt(uint32_t index, const RvcAssemblyBaseline& baseline) {
    if (index >= offsetBaselineCount()) return false;
    structure_.write().offsets[index] = baseline;
    return true;
}

const RvcAssemblyBaseline* RvcAssemblyData::findOffsetBaseline(std::string_view name) const {
    const auto found = std::ranges::find(offsetBaselines(), name, &RvcAssemblyBaseline::name);
    return found == offsetBaselines().end() ? nullptr : &*found;
}

const RvcAssemblyBaseline* RvcAssemblyData::getOffsetBaselineByGuid(const Guid& guid) const {
    const auto found = std::ranges::find(offsetBaselines(), guid, &RvcAssemblyBaseline::guid);
    return found == offsetBaselines().end() ? nullptr : &*found;
}

const RvcAssemblyBaseline* RvcAssemblyData::findBaseline(std::string_view name) const {
    return name.empty() ? &getMainBaseline() : findOffsetBaseline(name);
}

RvcAssemblyBaseline* RvcAssemblyData::changeBaseline(std::string_view name) {
    if (!findBaseline(name)) return nullptr;
    structure_.write();
    return const_cast<RvcAssemblyBaseline*>(findBaseline(name));
}

std::vector<std::string> RvcAssemblyData::getOffsetBaselineNames() const {
    std::vector<std::string> names;
    for (const RvcAssemblyBaseline& baseline : offsetBaselines())
        names.push_back(baseline.name);
    return names;
}

std::string RvcAssemblyData::addOffsetBaseline(std::string_view name, double offset, double elevation) {
    std::string unique(name);
    for (int number = 2; findOffsetBaseline(unique); ++number) {
        unique = std::string(name) + "." + std::to_string(number);
    }
    RvcAssemblyBaseline baseline;
    baseline.name = unique;
    baseline.offset = offset;
    baseline.elevation = elevation;
    structure_.write().offsets.push_back(std::move(baseline));
    return unique;
}

bool RvcAssemblyData::renameOffsetBaseline(std::string_view oldName, std::string_view newName) {
    if (!findOffsetBaseline(oldName)) return false;
    const std::string name(newName);
    std::ranges::find(structure_.write().offsets, oldName, &RvcAssemblyBaseline::name)->name = name;
    return true;
}

bool RvcAssemblyData::removeOffsetBaseline(std::string_view name) {
    if (!findOffsetBaseline(name)) return false;
    auto& offsets = structure_.write().offsets;
    offsets.erase(std::ranges::find(offsets, name, &RvcAssemblyBaseline::name));
    return true;
}

// ---- Groups

uint32_t RvcAssemblyData::groupCount(std::string_view baseline) const {
    const RvcAssemblyBaseline* found = findBaseline(baseline);
    return found ? found->groups.size() : 0;
}

std::vector<std::string> RvcAssemblyData::getGroupNames(std::string_view baseline) const {
    const RvcAssemblyBaseline* found = findBaseline(baseline);
    return found ? found->getGroupNames() : std::vector<std::string>();
}

CxDbObjectIdArray RvcAssemblyData::getGroupSubassemblyIds(std::string_view groupName, std::string_view baseline) const {
    const RvcAssemblyBaseline* found = findBaseline(baseline);
    const RvcAssemblySAGroup* group = found ? found->findGroup(groupName) : nullptr;
    return group ? group->getSubassemblyIds() : CxDbObjectIdArray();
}

std::string RvcAssemblyData::makeUniqueGroupName(std::string_view baseName, std::string_view baseline) const {
    const RvcAssemblyBaseline* found = findBaseline(baseline);
    return found ? found->makeUniqueGroupName(baseName) : std::string();
}

std::string RvcAssemblyData::addGroup(std::string_view baseName, std::string_view baseline) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    return changed ? changed->addGroup(baseName) : std::string();
}

bool RvcAssemblyData::renameGroup(std::string_view oldName, std::string_view newName, std::string_view baseline) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    return changed && changed->renameGroup(oldName, newName);
}

bool RvcAssemblyData::removeGroup(std::string_view groupName, std::string_view baseline) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    return changed && changed->removeGroup(groupName);
}

uint32_t RvcAssemblyData::moveGroupDown(std::string_view groupName, std::string_view baseline) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    return changed ? changed->moveGroupDown(groupName) : RvcAssemblyBaseline::notMoved;
}

uint32_t RvcAssemblyData::moveGroupUp(std::string_view groupName, std::string_view baseline) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    return changed ? changed->moveGroupUp(groupName) : RvcAssemblyBaseline::notMoved;
}

// ---- Subassemblies

RvcAssemblyData::Place RvcAssemblyData::findSubassembly(CxDbObjectId id) const {
    const auto findIn = [&](const RvcAssemblyBaseline& baseline) -> Place {
        for (const RvcAssemblySAGroup& group : baseline.groups) {
            if (const auto* entry = group.findSubassemblyEntry(id)) return {entry, &group, &baseline};
        }
        return {};
    };
    Place place = findIn(getMainBaseline());
    for (auto baseline = offsetBaselines().begin(); !place && baseline != offsetBaselines().end(); ++baseline) {
        place = findIn(*baseline);
        place.isOnOffsetBaseline = true;
    }
    return place;
}

std::optional<PlanVector> RvcAssemblyData::shiftOf(CxDbObjectId id, bool includeOffsetBaselines,
                                                   const AttachmentPoint& attachmentPoint) const {
    constexpr int longest = 1000; // a chain with more subassemblies runs in a circle
    Place place = findSubassembly(id);
    if (!place) return {};
    PlanVector shift;
    for (int length = 1; place; place = findSubassembly(id)) {
        const RvcAssemblyReferencePair& entry = *place.entry;
        shift = shift + PlanVector{entry.offset, entry.elevation};
        if (entry.parent.isEmpty()) {
            const RvcAssemblyBaseline &main = getMainBaseline(), &own = *place.baseline;
            if (!place.isOnOffsetBaseline || includeOffsetBaselines)
                shift = shift + PlanVector{main.offset, main.elevation};
            if (place.isOnOffsetBaseline && includeOffsetBaselines)
                shift = shift + PlanVector{own.offset, own.elevation};
            break;
        }
        if (++length > longest) return {};
        id = entry.parent.id();
        shift = shift + attachmentPoint(id, entry);
    }
    return shift;
}

RvcAssemblyBaseline& RvcAssemblyData::changeBaseline(const Place& place) {
    const ptrdiff_t further = place.isOnOffsetBaseline ? place.baseline - offsetBaselines().data() : -1;
    Structure& structure = structure_.write();
    return further < 0 ? structure.main : structure.offsets[further];
}

RvcAssemblySAGroup& RvcAssemblyData::changeGroup(const Place& place) {
    const ptrdiff_t group = place.group - place.baseline->groups.data();
    return changeBaseline(place).groups[group];
}

bool RvcAssemblyData::setSubassemblyEntry(CxDbObjectId id, const RvcAssemblyReferencePair& entry) {
    const Place place = findSubassembly(id);
    return place && changeGroup(place).setSubassemblyEntry(id, entry);
}

bool RvcAssemblyData::addSubassembly(CxDbObjectId id, std::string_view groupName, std::string_view baseline,
                                     bool allowNull) {
    RvcAssemblyBaseline* changed = changeBaseline(baseline);
    RvcAssemblySAGroup* group = changed ? changed->findGroup(groupName) : nullptr;
    return group && group->addSubassembly(id, allowNull);
}

bool RvcAssemblyData::attachSubassembly(CxDbObjectId newId, CxDbObjectId existingId, AttachTo at, int32_t pointIndex) {
    const Place place = findSubassembly(existingId);
    if (!place || !newId.isValid()) return false;
    using Pair = RvcAssemblyReferencePair;
    if (at != AttachTo::givenPoint) pointIndex = at == AttachTo::lastPoint ? Pair::lastPoint : Pair::firstPoint;
    changeGroup(place).entries.push_back(
        {.subassembly = RvcObjectReference(newId), .parent = RvcObjectReference(existingId), .pointIndex = pointIndex});
    return true;
}

bool RvcAssemblyData::insertSubassemblyAfter(CxDbObjectId newId, CxDbObjectId existingId) {
    const Place place = findSubassembly(existingId);
    return place && changeGroup(place).insertSubassemblyAfter(newId, existingId);
}

std::vector<RvcAssemblyData::Replacement> RvcAssemblyData::getReplacements() const {
    std::vector<Replacement> replacements;
    const auto add = [&](const RvcAssemblyBaseline& baseline) {
        for (const RvcAssemblySAGroup& group : baseline.groups)
            for (const RvcAssemblyReferencePair& entry : group.entries)
                for (const CxDbObjectId old : entry.replaced)
                    if (!old.isNull() && !old.isAlive()) replacements.push_back({old, entry.subassembly.id()});
    };
    add(getMainBaseline());
    std::ranges::for_each(offsetBaselines(), add);
    return replacements;
}

bool RvcAssemblyData::removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout) {
    const Place place = findSubassembly(id);
    return place && changeBaseline(place).removeSubassembly(id, layout);
}

void RvcAssemblyData::addMissing(const RvcAssemblyData& other) {
    if (*this == other) return; // nearly always; they may go on sharing the structure
    const auto add = [this](RvcAssemblyBaseline& baseline, const RvcAssemblyBaseline& from) {
        for (const RvcAssemblySAGroup& group : from.groups)
            for (const RvcAssemblyReferencePair& entry : group.entries) {
                if (findSubassembly(entry.subassembly.id())) continue;
                if (!baseline.findGroup(group.name)) baseline.addGroup(group.name);
                baseline.findGroup(group.name)->entries.push_back(entry);
            }
    };
    Structure& structure = structure_.write();
    add(structure.main, other.getMainBaseline());
    for (const RvcAssemblyBaseline& there : other.offsetBaselines()) {
        if (!getOffsetBaselineByGuid(there.guid))
            structure.offsets.push_back({there.offset, there.elevation, there.guid, there.name, {}});
        add(*std::ranges::find(structure.offsets, there.guid, &RvcAssemblyBaseline::guid), there);
    }
}

CxDbObjectIdArray RvcAssemblyData::getSubassemblyIds() const {
    CxDbObjectIdArray ids = getMainBaseline().getSubassemblyIds();
    for (const RvcAssemblyBaseline& baseline : offsetBaselines()) {
        for (const CxDbObjectId id : baseline.getSubassemblyIds())
            ids.push_back(id);
    }
    return ids;
}

CxDbObjectIdArray RvcAssemblyData::getBaselineSubassemblyIds(std::string_view baseline) const {
    const RvcAssemblyBaseline* found = findBaseline(baseline);
    return found ? found->getSubassemblyIds() : CxDbObjectIdArray();
}

std::map<std::string, CxDbObjectIdArray> RvcAssemblyData::getSubassemblyIdsByBaseline() const {
    std::map<std::string, CxDbObjectIdArray> ids{{"", getMainBaseline().getSubassemblyIds()}};
    for (const RvcAssemblyBaseline& baseline : offsetBaselines())
        ids.emplace(baseline.name, baseline.getSubassemblyIds());
    return ids;
}

void RvcAssemblyData::Structure::fields(FieldList& file) {
    main.fields(file);
    file.list(offsets);
}

void RvcAssemblyData::fields(FieldList& file) { file.value(structure_); }
