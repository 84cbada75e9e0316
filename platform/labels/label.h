// What all labels have in common. Modules derive their own from these.
//
// A label keeps what it names, the style that says how it looks, and what the user has changed on it. Where it stands
// and what it says it asks the labelled object each time it is drawn, so it always tells how things are.
#pragma once

#include "platform/entities/anchor.h"
#include "platform/entities/entity.h"
#include "platform/labels/label_properties.h"
#include "platform/styles/display.h"

#include <functional>

class RvcImpLabeling : public RvcImpEnt {
public:
    CxDbObjectId labelStyle;
    uint32_t labelKind = 0; // attribute id of the kind, like attr::sectionPointLabel

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
};
class RvcDbLabeling : public RvcDbBridgeImpl<RvcDbEntity, RvcImpLabeling> {
public:
    CxDbObjectId labelStyle() const;
    void setLabelStyle(CxDbObjectId style);
    uint32_t labelKind() const;
    void setLabelKind(uint32_t kind);
    /// Has the label drawn anew after a change of what it says or where it stands.
    virtual void updateLabel() { recordGraphicsModified(); }
    /// Updates the label when an object changes that it depends on.
    void onRelated(const RelatedChange& change) override;

    virtual void drawLabels(TesStreamCxGi&) const {}
    /// The box around what the label draws.
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
};

class RvcImpLabel : public RvcImpLabeling {};
/// A single label. Its settings (attr::dragOffset, labelFlipped, labelVisible) are attributes of the entity.
class RvcDbLabel : public RvcDbBridgeImpl<RvcDbLabeling, RvcImpLabel> {
public:
    /// Where the label belongs, before the user drags it. None: what it names is gone, and nothing is drawn.
    virtual std::optional<AnchorPlacement> placement() const { return {}; }

    /// Gives one grip at the label, to drag it by.
    Crvx::ErrorStatus subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const override;
    Crvx::ErrorStatus subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) override;
    /// Drags the label as far as it would have moved.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;

protected:
    void drag(const CxGeVector3d& offset);
    /// Where the label stands after the user has dragged it; none as for `placement`.
    std::optional<CxGePoint3d> draggedPlace() const;
};

class RvcImpFeatureLabel : public RvcImpLabel {
public:
    CxDbObjectId feature;
    RvcFeatureAnchorDefinition anchor;

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};
/// The label of one object.
class RvcDbFeatureLabel : public RvcDbBridgeImpl<RvcDbLabel, RvcImpFeatureLabel> {
public:
    CxDbObjectId featureId() const;
    void setFeatureId(CxDbObjectId feature);
    /// Chooses the place of the object at which the label stands.
    void setAnchor(RvcFeatureAnchorDefinition anchor);
    /// Gives the name of the labelled object. False: it has none.
    virtual bool getFeatureName(std::string& name) const;

    std::optional<AnchorPlacement> placement() const override;
    void drawLabels(TesStreamCxGi& out) const override;
    bool livesWith(CxDbObjectId id) const override { return id == imp().feature; }
    CxDbObjectIdArray placedBy() const override { return {featureId()}; }
    /// Moves the label. One that moves together with its object is not dragged away from it.
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    /// Answers attr::featureLabelStyle, and attr::labelledName to read.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
};

class RvcImpNoteLabel : public RvcImpLabel {
public:
    std::string text;
    CxGePoint3d position;

    /// The object of which the note is a part, and the one that it stands at.
    virtual CxDbObjectId ownerId() const { return {}; }
    virtual CxDbObjectId anchorId() const { return {}; }
    void fields(FieldList& file) override;
};
/// Text that somebody has written at a place.
class RvcDbNoteLabel : public RvcDbBridgeImpl<RvcDbLabel, RvcImpNoteLabel> {
public:
    void setNote(std::string text, const CxGePoint3d& position);

    std::optional<AnchorPlacement> placement() const override;
    void drawLabels(TesStreamCxGi& out) const override;
};

/// The settings of a single label that nobody has changed.
RvcLabel unchangedLabel(uint32_t labelKind);

class RvcImpSectionLabeling : public RvcImpLabeling {
public:
    /// Where a label stands: above the labelled point, or at it; `asGroup`: as all labels of the group do.
    enum PlaceMode : int32_t { above = 1, atPoint = 2, asGroup = 3 };

    TesObjectReference section, view;
    std::optional<double> lowOffset, highOffset; // the limits in force
    double spacing = 100, placeDistance = 0;
    int32_t placeMode = above;

    /// What a user has changed on a single label. It is found again by its anchor.
    struct Edited {
        RvcFeatureAnchorDefinition anchor = RvcFeatureAnchorDefinition();
        CxDbObjectId style = {}; // null: that of the group
        RvcLabel settings = RvcLabel();
        void fields(FieldList& file);
    };
    std::vector<Edited> edited;

    /// How far above its point a label with these settings stands, on paper.
    double distanceAbove(const RvcLabel& settings) const;

    /// Appends the places of the section that get a label.
    virtual Crvx::ErrorStatus anchors(std::vector<RvcFeatureAnchorDefinition>&) const { return Crvx::eNotApplicable; }

    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
};
/// All labels of one section in one section view. Labels are numbered in the order of their anchors, and picked by
/// their number + 1.
class RvcDbSectionLabeling : public RvcDbBridgeImpl<RvcDbLabeling, RvcImpSectionLabeling>,
                             public RvcIDbLabelProperties {
public:
    void setSection(const TesObjectReference& section, const TesObjectReference& view);
    std::vector<RvcFeatureAnchorDefinition> anchors() const;
    CxDbObjectId labelStyleOf(const RvcFeatureAnchorDefinition& anchor) const;
    /// Gives a single label a style of its own; null: it has that of the group again.
    void setLabelStyleOf(const RvcFeatureAnchorDefinition& anchor, CxDbObjectId style);

    // ---- Picked labels, see RvcIDbLabelProperties
    bool isLabelMarker(int64_t marker) const override { return anchorAt(marker).has_value(); }
    bool hasLabelOverride(int64_t marker) const override;
    /// The settings of a label. eNotFound: there is none.
    Crvx::ErrorStatus getLabelData(int64_t marker, RvcLabel& label) const override;
    Crvx::ErrorStatus setLabelData(int64_t marker, const RvcLabel& label) override;
    bool resetLabel(int64_t marker) override;
    /// The grips of picked labels.
    Crvx::ErrorStatus subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const override;
    Crvx::ErrorStatus subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) override;

    bool livesWith(CxDbObjectId id) const override { return id == imp().view.id(); }
    void drawLabels(TesStreamCxGi& out) const override;

protected:
    CxDbObjectId labelledId() const override { return objectId(); }
    std::optional<CxGePoint3d> labelPlaceAt(int64_t marker) const override;

private:
    std::optional<RvcFeatureAnchorDefinition> anchorAt(int64_t marker) const;
    const RvcImpSectionLabeling::Edited* editedAt(const RvcFeatureAnchorDefinition& anchor) const;
    RvcImpSectionLabeling::Edited& editAt(const RvcFeatureAnchorDefinition& anchor);
};

/// Draws labels of all classes that have no representation of their own.
class RvcDbViewLabeling : public RvcDbDispRepOf<RvcDbLabeling> {
protected:
    virtual bool isVisible(const RvcDbLabeling&) const { return true; }
    int prepare(TesDispRepTData& data, RvcDbLabeling& label) override;
    void drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) override;
};

/// Labels of this class that name the object, in handle order.
CxDbObjectIdArray labelsOf(CxDbObjectId labelled, const CxRxClass* labels = nullptr);

/// Registers a class of labels that comes with an application; these go together.
void registerLabelType(std::string_view application, const CxRxClass* labels);
void withdrawLabelTypes(std::string_view application);
// ---- What only other modules call
/// The classes of labels that an application has registered, in their order.
std::vector<const CxRxClass*> labelTypesOf(std::string_view application);

/// A user interface that shows one object at a time sets it: marks and notes then know whether they are meant.
struct DisplayFilter {
    bool active = false;
    CxDbObjectId object;
};
/// What a user interface shows of a drawing. Unset or empty: everything is shown.
std::function<std::optional<DisplayFilter>(CxDbDatabase&)>& displayFilter();
