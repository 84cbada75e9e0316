#include "roadway/sectioncorridor/label_overrides.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/host/db/field_list.h"

void ElementLabelKey::fields(FieldList& file) {
    file.value(index);
    file.value(code);
}

void LinkLabelKey::fields(FieldList& file) {
    file.value(index);
    file.value(piece);
    file.value(code);
}

template <class Key> void LabelOverrides<Key>::Group::fields(FieldList& file) {
    file.value(identity.baselineIndex);
    file.softPointer(identity.sectionView);
    if (file.version() >= 1001) {
        file.value(identity.subassembly);
    } else {
        CxDbObjectId id = identity.subassembly.id();
        file.softPointer(id);
        if (file.reading()) identity.subassembly = id;
    }
    file.map(labels);
}

template <class Key> void LabelOverrides<Key>::fields(FieldList& file) { file.list(groups_); }

template <class Key> void LabelOverrides<Key>::collectReferences(ReferenceCollector& references) const {
    for (const Group& group : groups_) {
        references.add(group.identity.sectionView);
        for (const auto& [key, label] : group.labels)
            if (const RvcAttribute* style = label.find(attr::labelStyle))
                references.add(style->get<CxDbObjectId>().value_or(CxDbObjectId()));
    }
}

template <class Key> void LabelOverrides<Key>::takeSubassemblies(std::vector<TesObjectReference>& list) {
    const size_t count = std::min(list.size(), groups_.size());
    for (size_t i = 0; i < count; ++i)
        groups_[i].identity.subassembly = list[i];
    list.erase(list.begin(), list.begin() + count);
}

template class LabelOverrides<ElementLabelKey>;
template class LabelOverrides<LinkLabelKey>;
