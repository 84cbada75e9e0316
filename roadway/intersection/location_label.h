// The label that says where an intersection lies: its name, and the stations of its roads.
#pragma once

#include "platform/common/text.h"
#include "platform/labels/label.h"
#include "platform/services/protocols.h"

#include <set>

class RvcImpIntersectionLocationLabel : public RvcImpFeatureLabel {
public:
    /// Collects the roads too: their names and stations stand in the label.
    void collectReferences(ReferenceCollector& references) const override;
};

class RvcDbIntersectionLocationLabel : public RvcDbBridgeImpl<RvcDbFeatureLabel, RvcImpIntersectionLocationLabel> {
public:
    /// Gives the name of the intersection. False: the label belongs to none.
    bool getFeatureName(std::string& name) const override;
    /// Answers which intersection the label belongs to; that may be told by name.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context = {}) const override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;

    // ---- What only other modules call
    /// Finds the labels that depend on an object, or with `feature` only those of one intersection. They replace what
    /// the set holds unless `append` is set. False: there are none, or no object was given.
    static bool FindLabels(std::set<CxDbObjectId>& labels, CxDbObjectId object, bool append = false);
    static bool FindLabelsOfFeature(std::set<CxDbObjectId>& labels, CxDbObjectId feature, CxDbObjectId object,
                                    bool append = false);
};

class RvcDbViewIntersectionLocationLabel : public RvcDbViewLabeling {
public:
    CxRxClass* drawnClass() const override { return desc<RvcDbIntersectionLocationLabel>(); }
};

class RvcBaseProtocolsRvcDbIntersectionLocationLabeling : public RvcBaseProtocolsRvcDbLabeling {};

/// Makes a label for an intersection; null when there is no such intersection or style.
CxDbObjectId createIntersectionLocationLabel(CxDbObjectId style, CxDbObjectId intersection);
/// What a new label style of this kind shows; nothing for other kinds.
void fillIntersectionLabelStyle(CxDbObjectId style, uint32_t labelKind);
/// The places at which components of such styles can stand.
TesULongList intersectionLabelAnchors(uint32_t labelKind);
