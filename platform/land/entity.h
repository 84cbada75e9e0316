// What alignments, profiles, feature lines and surfaces have in common.
#pragma once

#include "platform/base/entity.h"

struct StyleClass;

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
