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

using namespace headings;
constexpr ResourceText materials{286};

const AttributeDetails inMaterialNames{.ofClass = styles::quantityCriteria.className,
                                       .counterGroup = CounterGroup::takeoffMaterials};

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::criteriaGroup, "QuantityTakeoffCriteria", {1214}, {}, none, materials),
        attributeRow(attr::materialName, "QuantityTakeoffCriteriaMaterialName", {1220}, {}, text, materials),
        attributeRow(attr::cutFactor, "QuantityTakeoffCriteriaMaterialCutFactor", {1217}, {}, number, materials),
        attributeRow(attr::fillFactor, "QuantityTakeoffCriteriaMaterialFillFactor", {1219}, {}, number, materials),
        attributeRow(attr::reUseFactor, "QuantityTakeoffCriteriaMaterialReUseFactor", {1223}, {}, number, materials,
                     {.range = Range{1e-8, 1}}),
        attributeRow(attr::materialSurfaceName, "QuantityTakeoffCriteriaMaterialSurfaceName", {1222}, {}, text,
                     materials),
        attributeRow(attr::materialCorridorSurfaceName, "QuantityTakeoffCriteriaMaterialCorridorSurfaceName", {1216},
                     {}, text, materials),
        attributeRow(attr::materialCorridorShapeName, "QuantityTakeoffCriteriaMaterialCorridorShapeName", {1215}, {},
                     text, materials),
        attributeRow(attr::materialNameTemplate, "QuantityTakeoffCriteriaMaterialNameTemplate", {1221}, {1339},
                     nameTemplate, nameTemplates, inMaterialNames),
        attributeRow(attr::defaultCriteria, "QuantityTakeoffCriteriaDefaultStyle", {1218}, {1340}, style, defaultStyles,
                     {.ofClass = styles::quantityCriteria.className}),
        attributeRow(attr::materialListNameTemplate, "QuantityTakeoffCriteriaMaterialListNameTemplate", {1206}, {1339},
                     nameTemplate, nameTemplates, inMaterialNames),
        attributeRow(attr::nextMaterialList, "QuantityTakeoffCriteriaNextMaterialListNameCounter", {1208}, {1224}, text,
                     nameTemplates, {.isField = true}),
    };
}
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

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
