// What users have changed of single labels of a corridor's cross-section.
#pragma once

#include "platform/framework/object_reference.h"
#include "roadway/styles/element_label.h"

#include <vector>

class RvcDbCorridor;

/// Names a group of labels: those of one subassembly in one section view.
struct LabelGroupIdentity {
    uint32_t baselineIndex = 0; // for files
    CxDbObjectId sectionView;
    TesObjectReference subassembly;
    Guid baseline; // null after reading an old drawing, until `LabelOverrides::noteBaselines`

    bool operator==(const LabelGroupIdentity& other) const {
        return sectionView == other.sectionView && subassembly == other.subassembly && baseline == other.baseline;
    }
};

/// The settings that single labels of one kind of elements have of their own, by subassembly and section view. Drawings
/// may hold several groups of one identity, and empty ones.
class LabelOverrides {
public:
    bool empty() const { return groups_.empty(); }
    /// The changed label in the first group of the identity that has any labels; null when there is none.
    const RvcLabel* find(const LabelGroupIdentity& identity, const ElementLabelKey& key) const;
    /// Gives a label its own settings, see setLabelSettings. A group that loses its last label goes.
    void set(const LabelGroupIdentity& identity, const ElementLabelKey& key, RvcLabel label, const RvcLabel& shared);
    void removeGroupsOfView(CxDbObjectId sectionView) {
        std::erase_if(groups_, [&](const Group& each) { return each.identity.sectionView == sectionView; });
    }
    void clear() { groups_.clear(); }
    /// Collects the section views and label styles that the groups name.
    void collectReferences(ReferenceCollector& references) const;

    /// Notes by their GUIDs which baselines the groups mean. Those that are known already stay.
    void noteBaselines(const RvcDbCorridor& corridor);
    void fields(FieldList& file, ElementKind kind);
    /// Takes the subassembly of each group from the front of a list: drawings before version 1032 keep those of all
    /// groups together.
    void takeSubassemblies(std::vector<TesObjectReference>& list);

private:
    struct Group {
        LabelGroupIdentity identity;
        OwnLabelSettings labels;
    };
    /// The first group of an identity that has labels, else the last one; the end when there is none.
    std::vector<Group>::iterator groupOf(const LabelGroupIdentity& identity);

    std::vector<Group> groups_;
};
