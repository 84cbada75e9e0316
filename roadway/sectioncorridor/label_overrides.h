// What users have changed of single labels of a corridor's cross-section.
#pragma once

#include "platform/framework/object_reference.h"
#include "platform/labels/label_properties.h"

#include <algorithm>
#include <map>
#include <vector>

class ReferenceCollector;

/// Names a label of a point or shape within its subassembly. Each code of the element has a label.
struct ElementLabelKey {
    uint32_t index = 0;
    std::string code;
    auto operator<=>(const ElementLabelKey&) const = default;
    void fields(FieldList& file);
};
/// Names a label of a link within its subassembly: links have one for each piece that is seen.
struct LinkLabelKey {
    uint32_t index = 0, piece = 0;
    std::string code;
    auto operator<=>(const LinkLabelKey&) const = default;
    void fields(FieldList& file);
};

/// Names a group of labels: those of one subassembly in one section view.
struct LabelGroupIdentity {
    uint32_t baselineIndex = 0;
    CxDbObjectId sectionView;
    TesObjectReference subassembly;
    bool operator==(const LabelGroupIdentity&) const = default;
};

/// The settings of labels, by subassembly and section view. Drawings may hold several groups of one identity, and empty
/// ones.
template <class Key> class LabelOverrides {
public:
    struct Group {
        LabelGroupIdentity identity;
        std::map<Key, RvcLabel> labels;
        void fields(FieldList& file);
    };

    bool empty() const { return groups_.empty(); }
    size_t groupCount() const { return groups_.size(); }
    /// The changed label in the first group of the identity that has any labels; null when there is none.
    const RvcLabel* find(const LabelGroupIdentity& identity, const Key& key) const {
        const Group* group = const_cast<LabelOverrides*>(this)->groupOf(identity);
        const auto found = group ? group->labels.find(key) : decltype(group->labels.find(key)){};
        return group && found != group->labels.end() ? &found->second : nullptr;
    }
    void set(const LabelGroupIdentity& identity, const Key& key, const RvcLabel& label) {
        Group* group = groupOf(identity);
        if (!group) group = &groups_.emplace_back(Group{identity, {}});
        group->labels.insert_or_assign(key, label);
    }
    /// Removes a label; a group that loses its last one goes. False: there was none.
    bool remove(const LabelGroupIdentity& identity, const Key& key) {
        const auto group = std::ranges::find_if(
            groups_, [&](const Group& each) { return each.identity == identity && each.labels.contains(key); });
        if (group == groups_.end()) return false;
        group->labels.erase(key);
        if (group->labels.empty()) groups_.erase(group);
        return true;
    }
    void removeGroupsOfView(CxDbObjectId sectionView) {
        std::erase_if(groups_, [&](const Group& each) { return each.identity.sectionView == sectionView; });
    }
    void clear() { groups_.clear(); }
    /// Collects the section views and label styles that the groups name.
    void collectReferences(ReferenceCollector& references) const;

    void fields(FieldList& file);
    /// Takes the subassembly of each group from the front of a list: drawings before version 1032 keep those of all
    /// groups together.
    void takeSubassemblies(std::vector<TesObjectReference>& list);

private:
    /// The first group of an identity that has labels, else the last one.
    Group* groupOf(const LabelGroupIdentity& identity) {
        Group* found = nullptr;
        for (Group& each : groups_)
            if (each.identity == identity && (!found || found->labels.empty())) found = &each;
        return found;
    }

    std::vector<Group> groups_;
};
extern template class LabelOverrides<ElementLabelKey>;
extern template class LabelOverrides<LinkLabelKey>;
