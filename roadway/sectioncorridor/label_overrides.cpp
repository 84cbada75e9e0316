/*
 * Keeps the settings of single labels in a plain list of groups, which is searched from the front
 * because one identity may occur more than once. `fields` both reads and writes the list. What
 * older drawings lack is added afterwards: `takeSubassemblies` fills in subassemblies by position,
 * so the groups must still be in the order in which they were read, and `noteBaselines` fills in
 * the GUIDs of baselines.
 */
#include "roadway/sectioncorridor/label_overrides.h"

#include "platform/framework/relations.h"
#include "platform/host/db/field_list.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

// A match is replaced by a later one as long as it is empty. Groups of one identity with 0, 2 and
// 5 labels give the second, those with 0 and 0 labels the last.
auto LabelOverrides::groupOf(const LabelGroupIdentity& identity) -> std::vector<Group>::iterator {
    auto found = groups_.end();
    for (auto each = groups_.begin(); each != groups_.end(); ++each)
        if (each->identity == identity && (found == groups_.end() || found->labels.empty())) found = each;
    return found;
}

const RvcLabel* LabelOverrides::find(const LabelGroupIdentity& identity, const ElementLabelKey& key) const {
    const auto group = const_cast<LabelOverrides*>(this)->groupOf(identity);
    if (group == groups_.end()) return nullptr;
    const auto found = group->labels.find(key);
    return found == group->labels.end() ? nullptr : &found->second;
}

void LabelOverrides::set(const LabelGroupIdentity& identity, const ElementLabelKey& key, RvcLabel label,
                         const RvcLabel& shared) {
    auto group = groupOf(identity);
    // `group` is the end here, so the new group is appended. If the call below leaves it without
    // labels, it is erased again.
    if (group == groups_.end()) group = groups_.insert(group, Group{identity, {}});
    setLabelSettings(group->labels, key, std::move(label), shared);
    if (group->labels.empty()) groups_.erase(group);
}

void LabelOverrides::collectReferences(ReferenceCollector& references) const {
    for (const Group& group : groups_) {
        references.add(group.identity.sectionView);
        collectLabelStyles(group.labels, references);
    }
}

// Identities compare the GUID too, so a group read without one is not found under its baseline
// until this has run. An index that the corridor does not know leaves the GUID null, and a later
// call tries again.
void LabelOverrides::noteBaselines(const RvcDbCorridor& corridor) {
    for (auto& [identity, labels] : groups_)
        if (identity.baseline.isNull())
            identity.baseline = corridor.getBaselineGuid(identity.baselineIndex).value_or(Guid());
}

void LabelOverrides::fields(FieldList& file, ElementKind kind) {
    const auto fileLabel = [&](ElementLabelKey& key, RvcLabel& label) {
        file.value(key.index);
        // The segment is stored for links alone, so reading needs the same `kind` as writing, or
        // all values after it shift.
        if (kind == ElementKind::link) file.value(key.segment);
        file.value(key.code);
        file.value(label);
    };
    std::vector<Group> seen;
    const bool isSaved = file.writing() && file.kind() == FilerKind::file; // an erased view may come back until then
    const auto isSeen = [](const Group& group) { return !group.identity.sectionView.isErased(); };
    // The choice is made on a copy: groups of erased views are left out of the saved drawing but
    // stay in memory.
    if (isSaved) std::ranges::copy_if(groups_, std::back_inserter(seen), isSeen);
    file.list(isSaved ? seen : groups_, [&](Group& group) {
        file.value(group.identity.baselineIndex);
        file.softPointer(group.identity.sectionView);
        if (file.version() >= 1001) {
            file.value(group.identity.subassembly);
        } else {
            // Older drawings hold a plain id, which goes through a local variable and is put into
            // the reference just when reading.
            CxDbObjectId id = group.identity.subassembly.id();
            file.softPointer(id);
            if (file.reading()) group.identity.subassembly = id;
        }
        file.map(group.labels, fileLabel);
        file.valueSince(1219, group.identity.baseline, Guid());
    });
}

void LabelOverrides::takeSubassemblies(std::vector<TesObjectReference>& list) {
    // With three groups and a list of five, the first three entries are used and two remain for
    // the next caller. With a shorter list, the last groups keep what they have.
    const size_t count = std::min(list.size(), groups_.size());
    for (size_t i = 0; i < count; ++i)
        groups_[i].identity.subassembly = list[i];
    list.erase(list.begin(), list.begin() + count);
}
