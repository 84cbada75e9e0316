// What all labels have in common. Modules derive their own from these.
#pragma once

#include "platform/base/display.h"
#include "platform/base/entity.h"

class RvcImpLabeling : public RvcImpEnt {
public:
    CxDbObjectId labelStyle;
    uint32_t labelKind = 0; // attribute id of the kind, like attr::sectionPointLabel

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};
class RvcDbLabeling : public RvcDbBridgeImpl<RvcDbEntity, RvcImpLabeling> {
public:
    CxDbObjectId labelStyle() const;
    void setLabelStyle(CxDbObjectId style);
    uint32_t labelKind() const;
    void setLabelKind(uint32_t kind);
    /// What it says or where it stands has changed.
    virtual void updateLabel() { recordGraphicsModified(); }
    /// Also when one changes that the label depends on.
    void onRelated(const RelatedChange& change) override;
};

class RvcImpLabel : public RvcImpLabeling {};
class RvcDbLabel : public RvcDbBridgeImpl<RvcDbLabeling, RvcImpLabel> {};

class RvcImpFeatureLabel : public RvcImpLabel {
public:
    CxDbObjectId feature;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};
/// The label of one object.
class RvcDbFeatureLabel : public RvcDbBridgeImpl<RvcDbLabel, RvcImpFeatureLabel> {
public:
    CxDbObjectId featureId() const;
    void setFeatureId(CxDbObjectId feature);
    /// False: the object has no name.
    virtual bool getFeatureName(std::string& name) const;
};

class RvcImpNoteLabel : public RvcImpLabel {
public:
    std::string text;
    CxGePoint3d position;

    /// Of what the note is a part, and what it stands at.
    virtual CxDbObjectId ownerId() const { return {}; }
    virtual CxDbObjectId anchorId() const { return {}; }
    void fields(FieldList& file) override;
};
class RvcDbNoteLabel : public RvcDbBridgeImpl<RvcDbLabel, RvcImpNoteLabel> {};

class RvcImpSectionLabeling : public RvcImpLabeling {
public:
    TesObjectReference section, view;
    std::optional<double> lowOffset, highOffset; // the limits in force
    double spacing = 100, placeDistance = 0;
    int32_t placeMode = 1;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};
/// All labels of one section in one section view.
class RvcDbSectionLabeling : public RvcDbBridgeImpl<RvcDbLabeling, RvcImpSectionLabeling> {};

/// Draws labels of one class.
class RvcDbViewLabeling : public RvcDbDispRep {};

/// Labels of this class that name the object, in handle order.
CxDbObjectIdArray labelsOf(CxDbObjectId labelled, const CxRxClass* labels = nullptr);
