// What alignments, profiles, feature lines and surfaces have in common.
#pragma once

#include "platform/entities/entity.h"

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

/// Stores a style and has the entity drawn anew. eInvalidInput and unchanged: its drawing has no such object.
inline Crvx::ErrorStatus storeStyle(TesDbEntity& entity, CxDbObjectId& stored, CxDbObjectId style) {
    if (style == stored) return Crvx::eOk;
    if (!style.isAlive() || (entity.database() && entity.database() != style.database())) return Crvx::eInvalidInput;
    storeField(entity, stored, style, Change::settings);
    entity.recordGraphicsModified();
    return Crvx::eOk;
}

/// Whether a change may concern geometry: it says so, or says nothing, as lines and other entities of the host do.
inline bool saysGeometry(const ChangeList& changes) { return changes.empty() || hasChange(changes, Change::geometry); }

class RvcImpLandEntity : public RvcImpEnt {
public:
    CxDbObjectId style, site;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};

/// What alignments, profiles, feature lines and surfaces derive from: an entity with a style, which may live in a
/// site.
class LandEntity : public RvcDbBridgeImpl<RvcDbEntity, RvcImpLandEntity> {
public:
    CxDbObjectId styleId() const override;
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    /// The site that the entity lives in, or null.
    CxDbObjectId containerId() const override;
    void setContainerId(CxDbObjectId site);

    /// Gives an entity without a style the drawing's default one.
    void setDatabaseDefaults(CxDbDatabase* drawing = nullptr) override;
    /// Prepares a change of the geometry, and comes before each; open for write.
    void editGeometry();

    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;

protected:
    virtual const StyleClass* styleClass() const { return nullptr; }
};
