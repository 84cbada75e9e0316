// Which attributes panels, name templates and labels find on an intersection.
#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/services/properties.h"
#include "platform/settings/name_templates.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection.h"

#include <algorithm>

namespace {

const RvcDynamicPropertiesManagerT<RvcDbIntersection, RvcAttrPropertySource> propertyLists("RvcRoadway130",
                                                                                           "RvcIntersection");

constexpr uint32_t aboutRoads[]{attr::ixMainAlignmentName, attr::ixMainStation, attr::ixMainProfileName,
                                attr::ixSideAlignmentName, attr::ixSideStation, attr::ixSideProfileName};
constexpr uint32_t ofEdges[]{attr::ixOffsetOrigin,        attr::ixOffsetAlignment, attr::ixOffsetDistance,
                             attr::ixOffsetProfileOrigin, attr::ixOffsetProfile,   attr::ixOffsetProfileSlope};
constexpr uint32_t gradeRules[]{attr::ixAppliesGradeRules, attr::ixMaximumGrade, attr::ixMaximumGradeChange,
                                attr::ixDistanceRuleType, attr::ixDistance};

constexpr ResourceText stylesHeading{3103};

struct TemplateFields {
    uint32_t nameTemplate;
    std::vector<uint32_t> fields;
};
const std::vector<TemplateFields>& templateFields() {
    static const std::vector<TemplateFields> all{
        {attr::ixNameTemplate,
         {attr::ixMainAlignmentName, attr::ixSideAlignmentName, attr::ixMainStation, attr::ixSideStation}},
        {attr::ixOffsetAlignmentNameTemplate, {attr::parentName, attr::parentOffset, attr::side}},
        {attr::ixCurbReturnNameTemplate,
         {attr::ixQuadrantName, attr::ixIncomingLegName, attr::ixOutgoingLegName, attr::ixName}},
        {attr::ixOffsetProfileNameTemplate, {attr::alignmentName, attr::parentName, attr::side, attr::profileSlope}},
        {attr::ixCurbReturnProfileNameTemplate, {attr::alignmentName, attr::ixName, attr::ixQuadrantName}},
        {attr::ixRegionNameTemplate, {attr::ixName, attr::ixRegionAssemblyName}},
        {attr::ixQuadrantNameTemplate,
         {attr::ixQuadrantLocation, attr::ixIncomingLegName, attr::ixOutgoingLegName, attr::ixName}},
    };
    return all;
}

} // namespace

void RvcDbIntersection::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcDbBridgeImpl::listAttributeIds(ids);
    ids.push_back(attr::ixStyle);
    ids.insert(ids.end(), std::begin(aboutRoads), std::end(aboutRoads));
    ids.insert(ids.end(), std::begin(gradeRules), std::end(gradeRules));
}

void RvcDbIntersection::listProperties(std::vector<ObjectProperty>& properties) const {
    RvcDbBridgeImpl::listProperties(properties);
    for (int64_t road = 1; road <= std::min<int64_t>(std::ssize(getRoads()), 2); ++road)
        for (const int64_t side : {1, 2})
            for (const uint32_t id : ofEdges)
                properties.push_back({id, {.first = road, .second = side}});
}

bool RvcDbIntersection::isReadOnly(uint32_t id, const RvcAttributeContext& context) const {
    return std::ranges::find(aboutRoads, id) != std::end(aboutRoads) || RvcDbBridgeImpl::isReadOnly(id, context);
}

void RvcDbIntersection::listTemplateFields(uint32_t nameTemplate, std::vector<uint32_t>& fields,
                                           const RvcAttributeContext& context) const {
    RvcDbBridgeImpl::listTemplateFields(nameTemplate, fields, context);
    const auto known = std::ranges::find(templateFields(), nameTemplate, &TemplateFields::nameTemplate);
    if (known != templateFields().end()) fields.insert(fields.end(), known->fields.begin(), known->fields.end());
    fields.push_back(attr::nextNumber);
}

void RvcDbIntersection::listLabelFields(uint32_t labelKind, std::vector<uint32_t>& fields) const {
    if (labelKind == attr::intersectionLabel)
        fields.insert(fields.end(), {attr::name, attr::description});
    else if (labelKind == attr::ixAlignments) // a line of the label for each road
        fields.insert(fields.end(),
                      {attr::ixAlignmentName, attr::ixAlignmentDescription, attr::station, attr::rawStation,
                       attr::stationText, attr::ixProfileName, attr::ixProfileDescription, attr::ixProfileElevation});
}

std::optional<AttributeDefinition> RvcDbIntersection::getAttributeDefinition(uint32_t id,
                                                                             const RvcAttributeContext& context) const {
    auto definition = RvcDbBridgeImpl::getAttributeDefinition(id, context);
    if (!definition) return definition;
    const auto origin = [&](uint32_t of) {
        return static_cast<OffsetLineOrigin>(valueOf(*this, of, int32_t{0}, context));
    };
    const auto road = static_cast<size_t>(context.first.value_or(0)) - 1;
    if (context.second && road < getRoads().size() && std::ranges::find(ofEdges, id) != std::end(ofEdges)) {
        const RvcAttribute side(attr::side, static_cast<int32_t>(*context.second));
        definition->descriptionText = nameOf(getRoads()[road].alignmentId) + ", " + textOf(side, database());
    }
    switch (id) {
    case attr::ixStyle: definition->heading = stylesHeading; break; // settings show it among the standard styles
    case attr::ixOffsetAlignment: definition->applies = origin(attr::ixOffsetOrigin) != OffsetLineOrigin::made; break;
    case attr::ixOffsetDistance:
        definition->applies = origin(attr::ixOffsetOrigin) != OffsetLineOrigin::assigned;
        break;
    case attr::ixOffsetProfile:
        definition->applies = origin(attr::ixOffsetProfileOrigin) != OffsetLineOrigin::made;
        definition->reference = valueOf(*this, attr::ixOffsetAlignment, CxDbObjectId(), context);
        break;
    case attr::ixOffsetProfileSlope:
        definition->applies = origin(attr::ixOffsetProfileOrigin) != OffsetLineOrigin::assigned;
        break;
    case attr::ixMaximumGrade:
    case attr::ixMaximumGradeChange:
    case attr::ixDistanceRuleType:
    case attr::ixDistance: definition->applies = attributeApplies(id, *this); break;
    default: break;
    }
    return definition;
}
