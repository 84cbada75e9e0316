// What alignments, profiles, feature lines and surfaces have in common.
#pragma once

#include "platform/base/entity.h"

#include <optional>
#include <type_traits>

struct StyleClass;

/// Stores a value in an entity that is open for write: when it differs, the entity is recorded whole for undo, and who
/// depends on it hears of the change, with these flags if any.
template <class V>
void storeField(TesDbEntity& entity, V& field, std::type_identity_t<V> value, std::optional<uint32_t> flags = {}) {
    if (value == field) return;
    entity.assertWriteEnabled();
    if (flags) entity.changed(*flags);
    field = std::move(value);
}

class RvcImpLandEntity : public RvcImpEnt {
public:
    CxDbObjectId style, site;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};

/// An entity with a style that may live in a site.
///
/// Edited geometry says nothing about itself: those who are built from it hear of a change with an empty list, and
/// compare fingerprints.
class LandEntity : public RvcDbBridgeImpl<RvcDbEntity, RvcImpLandEntity> {
public:
    CxDbObjectId styleId() const override;
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    /// Its site, or null.
    CxDbObjectId containerId() const override;
    void setContainerId(CxDbObjectId site);

    /// A missing style becomes the drawing's default one.
    void setDatabaseDefaults(CxDbDatabase* drawing = nullptr) override;
    /// Drawn anew when its style changes.
    void onRelated(const RelatedChange& change) override;

protected:
    virtual const StyleClass* styleClass() const { return nullptr; }
};
