/*
 * Labels the points of a corridor's cross-section in a section view as one group. The list from
 * `anchors` is what holds it together: attributes of a single label are addressed by the index in
 * it, and the notes on interpolated points are drawn from it. Further functions create such a
 * group, from defaults that the caller's settings override, and fill the label style that goes
 * with it. The functions that are given a kind of label act on `attr::sectionPointLabel` and leave
 * other kinds alone.
 */
#include "roadway/sectioncorridor/point_labeling.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/land_entity.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/labels/label_style.h"
#include "platform/labels/text_note.h"
#include "platform/services/properties.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/units.h"
#include "roadway/common/texts.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioncorridor/section_points.h"
#include "roadway/subassembly/attribute_ids.h"

#include <numbers>

static const RvcDynamicPropertiesManagerT<RvcDbSectionCorridorPointLabeling, RvcAttrPropertySource>
    propertyLists("RvcRoadway130", "RvcCorridorSection");

// ---- The group

Crvx::ErrorStatus RvcImpSectionCorridorPointLabeling::anchors(std::vector<RvcFeatureAnchorDefinition>& all) const {
    const auto labelled = open<RvcDbSectionCorridor>(section.id(), Access::read);
    // A reference that is not empty but has no id any more is reported as lost; otherwise the
    // status of the failed opening tells the reason.
    if (!labelled) return section.id().isNull() && !section.isEmpty() ? Crvx::eLostReference : labelled.status();
    const auto points = collectPointReferences(*labelled, view, lowOffset, highOffset);
    for (const RvcFeatureAnchorDefinition& anchor : points) {
        // An edited anchor takes the place of the collected one that names the same point. Number
        // and order are thus those of the collected points: with five points and the third one
        // edited, index 2 gives the edited anchor. Edits of points that are no longer collected do
        // not appear.
        const auto known = std::ranges::find_if(
            edited, [&](const Edited& each) { return namesSamePoint(each.anchor, anchor, points); });
        all.push_back(known == edited.end() ? anchor : known->anchor);
    }
    return Crvx::eOk;
}

// Without a label in the context the question is about the style of the whole group, with one
// about the label at that index. An index beyond the last point gives a null style, not a failure.
bool RvcDbSectionCorridorPointLabeling::getAttribute(RvcAttribute& attribute,
                                                     const RvcAttributeContext& context) const {
    if (attribute.id() != attr::sectionPointLabel) return RvcDbBridgeImpl::getAttribute(attribute, context);
    if (!context.label) return attribute.set(labelStyle()) == Crvx::eOk;
    const auto all = anchors();
    // A negative index becomes a huge number here and so fails the comparison with the size below.
    const auto index = static_cast<size_t>(*context.label);
    return attribute.set(index < all.size() ? labelStyleOf(all[index]) : CxDbObjectId()) == Crvx::eOk;
}

// Mirrors `getAttribute`, except that an index beyond the last point is refused.
bool RvcDbSectionCorridorPointLabeling::setAttribute(const RvcAttribute& attribute,
                                                     const RvcAttributeContext& context) {
    if (attribute.id() != attr::sectionPointLabel) return RvcDbBridgeImpl::setAttribute(attribute, context);
    // An attribute that holds no object id counts as a null style. Null is accepted; any other id
    // has to open as a label style, and this is tested before anything is changed.
    const CxDbObjectId style = attribute.get<CxDbObjectId>().value_or(CxDbObjectId());
    if (!style.isNull() && !open<RvcDbLabelStyle>(style, Access::read)) return false;
    if (!context.label) {
        setLabelStyle(style);
        return true;
    }
    const auto all = anchors();
    const auto index = static_cast<size_t>(*context.label);
    if (index >= all.size()) return false;
    setLabelStyleOf(all[index], style);
    return true;
}

void RvcDbSectionCorridorPointLabeling::listAttributeIds(std::vector<uint32_t>& ids) const {
    ids.push_back(attr::sectionPointLabel);
    RvcDbBridgeImpl::listAttributeIds(ids);
}

std::optional<AttributeDefinition>
RvcDbSectionCorridorPointLabeling::getAttributeDefinition(uint32_t id, const RvcAttributeContext& context) const {
    if (id != attr::sectionPointLabel) return RvcDbBridgeImpl::getAttributeDefinition(id, context);
    // The attribute is the same for one label and for the group, so just its title tells the user
    // which of them is meant.
    constexpr ResourceText ofOneLabel{3305}, ofAll{3792};
    return attributeRow(id, "CorridorPointLabelStyle", context.label ? ofOneLabel : ofAll);
}

Crvx::ErrorStatus RvcDbSectionCorridorPointLabeling::subGetClassID(Guid& id) const {
    return automationClassId({1675}, id);
}

// Lets the base class draw the labels, then adds a note at each point whose anchor carries
// `attr::storedLabelFlag`. The cast is not checked, so `label` has to be a group of this class.
void RvcDbViewSectionCorridorPointLabeling::drawPrepared(TesDispRepTData& data, RvcDbLabeling& label) {
    RvcDbViewLabeling::drawPrepared(data, label);
    const auto& group = static_cast<RvcDbSectionCorridorPointLabeling&>(label);
    const auto section = open<RvcDbSection>(group.imp().section.id(), Access::read);
    if (!section) return;
    constexpr ResourceText isInterpolated{1760}, reason{1761};
    for (const RvcFeatureAnchorDefinition& anchor : group.anchors())
        if (valueOf(anchor, attr::storedLabelFlag, false))
            if (const auto place = section->getAnchorPlacement(anchor))
                TesTextItem{resourceText(isInterpolated) + "\n" + resourceText(reason), place->point}.draw(
                    *data.stream);
}

// ---- New groups

std::shared_ptr<const RvcAttributeBucket> defaultPointLabelSettings(CxDbObjectId& style, CxDbDatabase* drawing) {
    // `style` goes in and out: a null one is replaced by the default style of the drawing, which
    // the caller then sees. If there is none either, no settings are returned, so callers that may
    // pass a null style must test the result.
    if (style.isNull()) style = defaultStyle(styles::label(attr::sectionPointLabel), drawing, true);
    if (style.isNull()) return nullptr;
    auto settings = std::make_shared<RvcAttributeBucket>();
    settings->set({attr::groupLabelStyle, style});
    settings->set({attr::labelSpacing, 100.0});
    settings->set({attr::placeMode, int32_t{RvcImpSectionLabeling::above}});
    settings->set({attr::placeDistance, plotSize(drawing, 38, 1.5)});
    return settings;
}

CxDbObjectId createSectionCorridorPointLabeling(const IRvcAttributeBin* settings, CxDbObjectId style,
                                                CxDbObjectId section, CxDbObjectId view) {
    // Nothing is added to the drawing unless all three ids are given. The section also decides
    // which drawing the group goes into.
    if (style.isNull() || section.isNull() || view.isNull()) return {};
    CxDbDatabase* drawing = section.database();
    const auto group = drawing->add(std::make_unique<RvcDbSectionCorridorPointLabeling>());
    if (!group) return {};
    group->setLabelStyle(style);
    group->setLabelKind(attr::sectionPointLabel);
    group->setSection(section, view);
    RvcAttributeBin defaults;
    // Cannot be null here, because the style was tested at the start; so the loop needs no test of
    // its own.
    const auto defaultSettings = defaultPointLabelSettings(style, drawing);
    for (const RvcAttribute& value : defaultSettings->values())
        defaults.attributes().set(value);
    // The caller's value wins over the default, and the default over what the new group has. For
    // the spacing, settings that say 50 give 50, while settings that do not mention it, or none at
    // all, give the default of 100.
    const auto chosen = [&]<class V>(uint32_t id, V& setting) {
        setting = valueOf(defaults, id, setting);
        if (settings) setting = valueOf(*settings, id, setting);
    };
    RvcImpSectionCorridorPointLabeling& imp = group->imp();
    chosen(attr::labelSpacing, imp.spacing);
    chosen(attr::placeMode, imp.placeMode);
    chosen(attr::placeDistance, imp.placeDistance);
    group->setLayer(provideObjectLayer(drawing, desc<RvcDbSectionCorridorPointLabeling>()));
    return group->objectId();
}

// ---- Their label styles

void fillSectionPointLabelStyle(CxDbObjectId id, uint32_t labelKind) {
    // Styles of other kinds of labels are left untouched.
    if (labelKind != attr::sectionPointLabel) return;
    const auto style = open<RvcDbLabelStyle>(id, Access::write);
    if (!style) return;
    style->assertWriteEnabled();
    setValue(*style, attr::labelledClass, "RvcDbSection");

    // Points lie close to each other: so the texts run up along the line
    constexpr double upright = std::numbers::pi / 2;
    // Distances follow the size of the style's components: a size of 50 gives a gap of 1, and the
    // second text gets a distance of -2.
    const double gap = style->componentSize() * 0.02;
    constexpr ResourceText leader{5698, "RvcLand130"}, pointCode{1262}, offsetAndElevation{1680}, shortOffset{1266},
        shortElevation{1265}, narrowComma{6319, "RvcLand130"};
    LabelComponent line(LabelComponent::line, resourceText(leader));
    line.set({attr::lineLength, 2 * plotSize(style->database(), 38, 1.5)});
    line.set({attr::lineAngle, upright});
    line.set({attr::lineAnchor, int32_t(attr::groupAnchor)});
    // Copied before the line is moved into the style, because the texts are attached to the line
    // by this name afterwards.
    const std::string lineName = line.name;
    style->addComponent(std::move(line), attr::groupAnchor);

    // Adds a text that runs in the direction of the line. It is first added at the anchor of the
    // label and then attached to the given point of the line, which therefore must be in the style
    // already. A text that could not be added is not attached.
    const auto addText = [&](const ResourceText& name, int32_t place, double distance, std::string contents,
                             uint32_t pointOfLine) {
        LabelComponent text(LabelComponent::text, resourceText(name));
        text.set({attr::lineAngle, upright});
        text.set({attr::textPlace, place});
        text.set({attr::textPlace2, int32_t{5}});
        text.set({attr::textDistance, distance});
        text.set({attr::labelContents, std::move(contents)});
        // Needed after the move below, like the name of the line.
        const std::string textName = text.name;
        if (style->addComponent(std::move(text), attr::labelAnchor)) style->attach(textName, pointOfLine, lineName);
    };
    constexpr int32_t lowerRight = 8, upperLeft = 0; // of the text: it ends, or begins, at its point of the line
    // The two texts share the line: the code goes to `attr::linkEnd`, offset and elevation to
    // `attr::lineFoot`.
    addText(pointCode, lowerRight, gap, fieldText(attr::pointCode), attr::linkEnd);
    addText(offsetAndElevation, upperLeft, -2 * gap,
            resourceText(shortOffset) + " " + fieldText(attr::pointOffset) + resourceText(narrowComma) + " " +
                resourceText(shortElevation) + " " + fieldText(attr::pointElevation),
            attr::lineFoot);
}

// Other kinds of labels get an empty list.
TesULongList sectionPointLabelAnchors(uint32_t labelKind) {
    return labelKind == attr::sectionPointLabel ? TesULongList{attr::groupAnchor, attr::groupPlace} : TesULongList();
}

// Appends to what the caller has already gathered in `ids`; for other kinds of labels the list
// stays as it is.
void appendSectionPointLabelSettings(uint32_t labelKind, TesULongList& ids) {
    if (labelKind == attr::sectionPointLabel)
        ids.insert(ids.end(), {attr::labelStyle, attr::labelPinned, attr::labelFlipped, attr::labelVisible,
                               attr::placeMode, attr::placeDistance});
}
