#include "roadway/quantities/criteria.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/assembly/attribute_ids.h"
#include "roadway/quantities/attribute_ids.h"
#include "roadway/styles/style_classes.h"

namespace {

using Material = RvcDbQuantityTakeoffCriteriaData::MATERIAL_CRITERIA;

constexpr ResourceText criteriaHeading{286};

AttributeDefinition definition(uint32_t id, std::string_view name, int32_t displayName, ValueKind kind,
                               const ResourceText& heading = criteriaHeading) {
    return {.id = id, .name = name, .displayName = {displayName}, .kind = kind, .heading = heading};
}
AttributeDefinition nameTemplate(uint32_t id, std::string_view name, int32_t displayName, int32_t description) {
    AttributeDefinition row = definition(id, name, displayName, ValueKind::nameTemplate, headings::nameTemplates);
    row.description = {description};
    row.ofClass = styles::quantityCriteria.className;
    row.counterGroup = CounterGroup::takeoffMaterials;
    return row;
}
AttributeDefinition reUse() {
    AttributeDefinition row =
        definition(attr::reUseFactor, "QuantityTakeoffCriteriaMaterialReUseFactor", 1223, ValueKind::number);
    row.range = Range{1e-8, 1};
    return row;
}
AttributeDefinition defaultCriteria() {
    AttributeDefinition row = definition(attr::defaultCriteria, "QuantityTakeoffCriteriaDefaultStyle", 1218,
                                         ValueKind::style, headings::defaultStyles);
    row.description = {1340};
    row.ofClass = styles::quantityCriteria.className;
    return row;
}
AttributeDefinition counter() {
    AttributeDefinition row = definition(attr::nextMaterialList, "QuantityTakeoffCriteriaNextMaterialListNameCounter",
                                         1208, ValueKind::text, headings::nameTemplates);
    row.description = {1224};
    row.isField = true;
    return row;
}

const AttributeDefinition definitions[] = {
    definition(attr::criteriaGroup, "QuantityTakeoffCriteria", 1214, ValueKind::none),
    definition(attr::materialName, "QuantityTakeoffCriteriaMaterialName", 1220, ValueKind::text),
    definition(attr::cutFactor, "QuantityTakeoffCriteriaMaterialCutFactor", 1217, ValueKind::number),
    definition(attr::fillFactor, "QuantityTakeoffCriteriaMaterialFillFactor", 1219, ValueKind::number),
    reUse(),
    definition(attr::materialSurfaceName, "QuantityTakeoffCriteriaMaterialSurfaceName", 1222, ValueKind::text),
    definition(attr::materialCorridorSurfaceName, "QuantityTakeoffCriteriaMaterialCorridorSurfaceName", 1216,
               ValueKind::text),
    definition(attr::materialCorridorShapeName, "QuantityTakeoffCriteriaMaterialCorridorShapeName", 1215,
               ValueKind::text),
    nameTemplate(attr::materialNameTemplate, "QuantityTakeoffCriteriaMaterialNameTemplate", 1221, 1339),
    defaultCriteria(),
    nameTemplate(attr::materialListNameTemplate, "QuantityTakeoffCriteriaMaterialListNameTemplate", 1206, 1339),
    counter(),
};
const RvcAttributeInitializer initializer("RvcRoadway130", definitions);

/// The factor of a material that an attribute means; null when it is no factor.
double Material::*factor(uint32_t id) {
    switch (id) {
    case attr::cutFactor: return &Material::cutFactor;
    case attr::fillFactor: return &Material::fillFactor;
    case attr::reUseFactor: return &Material::reUseFactor;
    default: return nullptr;
    }
}

int32_t materialIn(const RvcAttributeContext& context) {
    return context.first ? static_cast<int32_t>(*context.first) : -1;
}

} // namespace

RvcDbQuantityTakeoffCriteriaData& RvcDbQuantityTakeoffCriteria::editData() {
    assertWriteEnabled();
    setChanged();
    return data_;
}

bool RvcDbQuantityTakeoffCriteria::hasSurfaceGroups(int32_t material) const {
    const Material* found = data_.getMaterialByIndex(material);
    return found && found->usesGroups;
}

std::optional<int32_t> RvcDbQuantityTakeoffCriteria::queryCriteriaData(int32_t material, int32_t group,
                                                                       int32_t entry) const {
    return data_.condition(material, group, entry);
}

Crvx::ErrorStatus RvcDbQuantityTakeoffCriteria::removeSurfaceName(int32_t material, int32_t group, int32_t name) {
    return editData().removeSurface(material, group, name);
}
Crvx::ErrorStatus RvcDbQuantityTakeoffCriteria::removeCorridorSurfaceName(int32_t material, int32_t name) {
    return editData().removeCorridorSurface(material, name);
}
Crvx::ErrorStatus RvcDbQuantityTakeoffCriteria::removeCorridorShapeName(int32_t material, int32_t name) {
    return editData().removeShape(material, name);
}

bool RvcDbQuantityTakeoffCriteria::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    assertReadEnabled();
    const uint32_t id = attribute.id();
    if (id == attr::defaultCriteria) {
        const RvcAttribute held = settingAttribute(criteriaDatabase(), "RvcQuantityTakeoff", id);
        if (held.hasValue()) {
            attribute = held;
            return true;
        }
    }
    if (id == attr::nextNumber || id == attr::nextMaterialList) {
        const int next = nextCounter(criteriaDatabase(), CounterGroup::takeoffMaterials, context.text.value_or(""));
        return attribute.set(std::to_string(next)) == Crvx::eOk;
    }
    if (const auto field = factor(id))
        if (const Material* material = data_.getMaterialByIndex(materialIn(context)))
            return attribute.set(material->*field) == Crvx::eOk;
    return RvcRoadwayStyle::getAttribute(attribute, context);
}

bool RvcDbQuantityTakeoffCriteria::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    const auto field = factor(attribute.id());
    if (!field) return RvcRoadwayStyle::setAttribute(attribute, context);
    const auto value = attribute.asDouble();
    if (!data_.getMaterialByIndex(materialIn(context)) || !value || !isInRange(attribute)) return false;
    editData().getMaterialByIndex(materialIn(context))->*field = *value;
    return true;
}

void RvcDbQuantityTakeoffCriteria::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcRoadwayStyle::listAttributeIds(ids);
    ids.insert(ids.end(),
               {attr::defaultCriteria, attr::materialName, attr::cutFactor, attr::fillFactor, attr::reUseFactor,
                attr::materialSurfaceName, attr::materialCorridorSurfaceName, attr::materialCorridorShapeName});
}

uint32_t RvcDbQuantityTakeoffCriteria::getNameCounterAttribute(uint32_t nameTemplate) const {
    return nameTemplate == attr::materialListNameTemplate ? attr::nextMaterialList : attr::nextNumber;
}

CxDbDatabase* RvcDbQuantityTakeoffCriteria::criteriaDatabase() const {
    return database() ? database() : CxDbDatabase::working();
}

void RvcDbQuantityTakeoffCriteria::initStyleDefaults() {
    RvcRoadwayStyle::initStyleDefaults();
    data_.setDefaults();
    for (Material& material : data_.materials)
        material.style = defaultStyle(styles::shape, database(), true);
}

void RvcDbQuantityTakeoffCriteria::collectStyleReferences(ReferenceCollector& references) const {
    RvcRoadwayStyle::collectStyleReferences(references);
    for (const Material& material : data_.materials)
        references.add(material.style);
}

bool RvcDbQuantityTakeoffCriteria::isAssemblyStyle() const {
    return attributes().find(attr::markerComponent) != nullptr;
}

void RvcDbQuantityTakeoffCriteria::fields(FieldList& file) {
    RvcRoadwayStyle::fields(file);
    // Up to this version assembly styles could be filed under this class. They have no materials.
    if (!file.reading() || file.version() > 583 || !isAssemblyStyle()) file.value(data_);
}

void RvcDbQuantityTakeoffCriteria::convertAssemblyStyles(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : objectsOf<RvcDbQuantityTakeoffCriteria>(&drawing)) {
        auto style = std::make_unique<RvcDbAssemblyStyle>();
        {
            const auto criteria = open<RvcDbQuantityTakeoffCriteria>(id, Access::read);
            if (!criteria->isAssemblyStyle()) continue;
            criteria->copyCommonTo(*style);
        }
        drawing.replace(id, std::move(style));
    }
}

CxDbObjectId RvcDbQuantityTakeoffCriteria::getCriteriaCollection(CxDbDatabase* database, bool create) {
    return styleCollection(styles::quantityCriteria, database, create);
}
CxDbObjectId RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(CxDbDatabase* database, bool create) {
    return defaultStyle(styles::quantityCriteria, database, create);
}
CxDbObjectId RvcDbQuantityTakeoffCriteria::lookupInCriteriaCollection(std::string_view name, CxDbDatabase* database) {
    return findStyle(styles::quantityCriteria, name, database);
}
