/*
 * Tells the platform how labels on a subassembly's points, links and shapes are set up. The list
 * of anchors also decides which kinds of labels are supported: the other two functions stop when
 * it is empty, so a new kind needs its anchors first.
 */
#include "roadway/subassembly/label_styles.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/open.h"
#include "platform/labels/label_style.h"
#include "platform/settings/name_templates.h"
#include "roadway/subassembly/attribute_ids.h"

void fillSubassemblyLabelStyle(CxDbObjectId id, uint32_t labelKind) {
    if (subassemblyLabelAnchors(labelKind).empty()) return;
    const auto style = open<RvcDbLabelStyle>(id, Access::write);
    if (!style) return;
    style->assertWriteEnabled();
    setValue(*style, attr::labelledClass, "RvcDbSubassembly");

    // All measures are fractions of this size. At size 10 the text is 1 high for points and links
    // and 2 for shapes, with a distance and a gap of 0.1.
    const double size = style->componentSize();
    const bool isShape = labelKind == attr::shapeLabel, isLink = labelKind == attr::linkLabel;
    constexpr int32_t below = 7; // the middle of its lower edge lies at the anchor
    constexpr ResourceText ofLinks{1045}, ofPoints{1046};
    LabelComponent text(LabelComponent::text, resourceText(isLink ? ofLinks : ofPoints));
    text.set({attr::textHeight, size * (isShape ? 0.2 : 0.1)});
    // Points and links carry the text above their anchor, so that it does not cover them. A
    // shape's text keeps its default place.
    if (!isShape) {
        text.set({attr::textPlace, below});
        text.set({attr::textDistance, size * 0.01});
        text.set({attr::textGap, size * 0.01});
    }
    const std::string offsetAndElevation =
        fieldText(attr::pointOffset) + resourceText(comma) + fieldText(attr::pointElevation);
    // The contents are fields and not fixed words, so that each label shows the values of its own
    // element.
    text.set({attr::labelContents, isShape  ? fieldText(attr::shapeCode)
                                   : isLink ? fieldText(attr::linkGrade)
                                            : offsetAndElevation});
    // Links hang the text at their middle, the others at the general anchor; both must be among
    // the anchors listed for the kind.
    style->addComponent(std::move(text), isLink ? attr::linkMiddle : attr::labelAnchor);
}

TesULongList subassemblyLabelAnchors(uint32_t labelKind) {
    switch (labelKind) {
    case attr::linkLabel:
        return {attr::linkStart,        attr::linkMiddle,      attr::linkEnd,
                attr::linkStartTop,     attr::linkStartBottom, attr::linkMiddleTop,
                attr::linkMiddleBottom, attr::linkEndTop,      attr::linkEndBottom};
    case attr::pointLabel: // other modules find the anchor at both ends of the list
        return {attr::labelAnchor, attr::pointTop, attr::pointBottom, attr::labelAnchor};
    case attr::shapeLabel: return {attr::labelAnchor};
    }
    return {};
}

void appendSubassemblyLabelSettings(uint32_t labelKind, TesULongList& ids) {
    if (subassemblyLabelAnchors(labelKind).empty()) return;
    ids.insert(ids.end(), {attr::labelStyle, attr::labelFlipped, attr::labelVisible, attr::dragOffset});
}
