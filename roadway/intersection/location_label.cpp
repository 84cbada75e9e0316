#include "roadway/intersection/location_label.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/labels/label_style.h"
#include "platform/services/application_parts.h"
#include "platform/services/properties.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/texts.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection.h"

static RvcProtocolExtensionManagerT<RvcBaseProtocols, RvcBaseProtocolsRvcDbIntersectionLocationLabeling,
                                    RvcDbIntersectionLocationLabel>
    protocolManager("RvcRoadway130");
static const RvcDynamicPropertiesManagerT<RvcDbIntersectionLocationLabel, RvcAttrPropertySource>
    propertyLists("RvcRoadway130", "RvcIntersection");

void RvcImpIntersectionLocationLabel::collectReferences(ReferenceCollector& references) const {
    RvcImpFeatureLabel::collectReferences(references);
    const auto intersection = open<RvcDbIntersection>(feature, Access::read);
    if (!intersection) return;
    for (const auto& road : intersection->getRoads()) {
        references.add(road.alignmentId);
        references.add(road.profileId);
    }
}

bool RvcDbIntersectionLocationLabel::getFeatureName(std::string& name) const {
    name.clear();
    const auto intersection = open<RvcDbIntersection>(featureId(), Access::read);
    if (intersection) name = intersection->name();
    return static_cast<bool>(intersection);
}

bool RvcDbIntersectionLocationLabel::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (attribute.id() == attr::intersectionLabel) return attribute.set(featureId()) == Crvx::eOk;
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

bool RvcDbIntersectionLocationLabel::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    if (attribute.id() == attr::intersectionLabel)
        setFeatureId(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()));
    else if (attribute.id() == attr::labelledName)
        setFeatureId(findByName(attribute.get<std::string>().value_or(""), desc<RvcDbIntersection>(), database()));
    else
        return RvcDbBridgeImpl::setAttribute(attribute, context);
    return true;
}

void RvcDbIntersectionLocationLabel::listAttributeIds(std::vector<uint32_t>& ids) const {
    ids.insert(ids.end(), {attr::featureLabelStyle, attr::intersectionLabel, attr::labelVisible});
}

std::optional<AttributeDefinition>
RvcDbIntersectionLocationLabel::getAttributeDefinition(uint32_t id, const RvcAttributeContext& context) const {
    switch (id) {
    case attr::featureLabelStyle: return attributeRow(id, "LocationLabelStyle", {1353}, {}, ValueKind::labelStyle);
    case attr::intersectionLabel:
        return attributeRow(id, "LabelledIntersection", {1390}, {}, ValueKind::object, {},
                            {.ofClass = "RvcDbIntersection"});
    default: return RvcDbBridgeImpl::getAttributeDefinition(id, context);
    }
}

Crvx::ErrorStatus RvcDbIntersectionLocationLabel::subGetClassID(Guid& id) const {
    return automationClassId({1011}, id);
}

bool RvcDbIntersectionLocationLabel::FindLabels(std::set<CxDbObjectId>& labels, CxDbObjectId object, bool append) {
    if (!append) labels.clear();
    if (object.isNull()) return false;
    for (const CxDbObjectId id : labelsOf(object, desc<RvcDbIntersectionLocationLabel>()))
        labels.insert(id);
    return !labels.empty();
}

bool RvcDbIntersectionLocationLabel::FindLabelsOfFeature(std::set<CxDbObjectId>& labels, CxDbObjectId feature,
                                                         CxDbObjectId object, bool append) {
    if (!append) labels.clear();
    if (object.isNull()) return false;
    for (const CxDbObjectId id : labelsOf(object, desc<RvcDbIntersectionLocationLabel>()))
        if (open<RvcDbIntersectionLocationLabel>(id, Access::read)->featureId() == feature) labels.insert(id);
    return !labels.empty();
}

CxDbObjectId createIntersectionLocationLabel(CxDbObjectId style, CxDbObjectId intersection) {
    if (!style.isValid() || !open<RvcDbIntersection>(intersection, Access::read)) return {};
    const auto label = intersection.database()->add(std::make_unique<RvcDbIntersectionLocationLabel>());
    if (!label) return {};
    label->setLabelStyle(style);
    label->setLabelKind(attr::intersectionLabel);
    label->setFeatureId(intersection);
    label->setAnchor(RvcFeatureAnchorDefinition(RvcFeatureAnchorDefinition::intersection, intersection));
    CxDbDatabase* drawing = intersection.database();
    label->setLayer(provideObjectLayer(drawing, desc<RvcDbIntersection>(), nameOf(intersection)));
    return label->objectId();
}

void fillIntersectionLabelStyle(CxDbObjectId id, uint32_t labelKind) {
    if (labelKind != attr::intersectionLabel) return;
    const auto style = open<RvcDbLabelStyle>(id, Access::write);
    if (!style) return;
    style->assertWriteEnabled();
    setValue(*style, attr::labelledClass, "RvcDbIntersection");
    constexpr int32_t orientation = 1; // others read it
    setValue(*style, attr::labelOrientation, orientation);
    // The name stands above the junction, its roads below
    constexpr int32_t lowerEdge = 7, upperEdge = 1;
    constexpr ResourceText nameOfIntersection{1408}, crossingAlignment{1463}, intersectionWith{1397}, atStation{1398};
    LabelComponent name(LabelComponent::text, resourceText(nameOfIntersection));
    name.set({attr::textPlace, lowerEdge});
    name.set({attr::labelContents, fieldText(attr::name)});
    LabelComponent roads(LabelComponent::text, resourceText(crossingAlignment));
    roads.repeatedFor = attr::ixAlignments;
    roads.set({attr::textPlace, upperEdge});
    roads.set({attr::labelContents, resourceText(intersectionWith) + fieldText(attr::ixAlignmentName) +
                                        resourceText(atStation) + fieldText(attr::station)});
    style->addComponent(std::move(name), attr::labelAnchor);
    style->addComponent(std::move(roads), attr::labelAnchor);
}

TesULongList intersectionLabelAnchors(uint32_t labelKind) {
    return labelKind == attr::intersectionLabel ? TesULongList{attr::labelAnchor} : TesULongList();
}
