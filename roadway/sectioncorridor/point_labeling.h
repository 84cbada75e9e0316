// Label groups that users put into section views: they label the points of one corridor's cross-section there.
#pragma once

#include "platform/common/text.h"
#include "platform/labels/label.h"

class RvcImpSectionCorridorPointLabeling : public RvcImpSectionLabeling {
public:
    /// Lists the points with codes between the limits in force. eNullId: there is no section. eLostReference: it was
    /// lost. eWrongClass: it is none of a corridor.
    Crvx::ErrorStatus anchors(std::vector<RvcFeatureAnchorDefinition>& all) const override;
};

class RvcDbSectionCorridorPointLabeling
    : public RvcDbBridgeImpl<RvcDbSectionLabeling, RvcImpSectionCorridorPointLabeling> {
public:
    /// Gives as attr::sectionPointLabel the label style: of the group, or of the label that the context names by index.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context = {}) const override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;
};

class RvcDbViewSectionCorridorPointLabeling : public RvcDbViewLabeling {
public:
    CxRxClass* drawnClass() const override { return desc<RvcDbSectionCorridorPointLabeling>(); }

protected:
    /// Draws the labels, and a note at each point that is interpolated, see SectionPointAddress.
    void drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) override;
};

/// Makes the settings of a new group: attr::labelSpacing, placeMode and placeDistance, and the style under
/// attr::groupLabelStyle. A null style becomes the drawing's default one. Null: there is none.
std::shared_ptr<const RvcAttributeBucket> defaultPointLabelSettings(CxDbObjectId& style, CxDbDatabase* drawing);
/// Makes a label group; null when one of the three objects is missing. Settings may be null: the defaults hold.
CxDbObjectId createSectionCorridorPointLabeling(const IRvcAttributeBin* settings, CxDbObjectId style,
                                                CxDbObjectId section, CxDbObjectId view);

/// Fills a new label style for such groups: a line on the point, to its left the code of the point, to its right offset
/// and elevation. Nothing for other kinds.
void fillSectionPointLabelStyle(CxDbObjectId style, uint32_t labelKind);
TesULongList sectionPointLabelAnchors(uint32_t labelKind);
void appendSectionPointLabelSettings(uint32_t labelKind, TesULongList& ids);
