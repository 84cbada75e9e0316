#include "roadway/corridor/rebuild/corridor_creation.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/reset.h"
#include "platform/host/db/database.h"
#include "platform/settings/layers.h"
#include "platform/settings/settings.h"
#include "platform/styles/style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_frequency.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/subassembly.h"

namespace {

/// The settings of the command that makes references, else of the one that makes corridors.
CxDbObjectId creationSettings(CxDbDatabase* drawing) {
    const CxDbObjectId settings = commandSettings(drawing, "RvcCorridor\\RvcCreateCorridorReference", false);
    return settings.isNull() ? commandSettings(drawing, createCorridorSettings) : settings;
}

/// An object that the settings name, or null.
CxDbObjectId objectIn(CxDbObjectId settingsId, uint32_t attributeId) {
    const auto settings = open<RvcDbSettings>(settingsId, Access::read);
    RvcAttribute attribute(attributeId);
    if (settings) settings->getAttribute(attribute);
    return attribute.get<CxDbObjectId>().value_or(CxDbObjectId());
}

} // namespace

ReferenceCreationContext& corridorCreationContext() {
    struct Corridors {
        ReferenceCreationContext context;
    };
    return globalState<Corridors>().context;
}

void RvcCorridorCreationRecord::setStyleId(CxDbObjectId style) {
    if (!style.isNull() && style.database() == database) styleId = style;
}

bool RvcCorridorCreationRecord::isValid() const {
    return context && context->isValid() && styleId.isValid() && !name.empty() && !layer.empty() && database;
}

std::unique_ptr<RvcDbCorridor> RvcCorridorCreationRecord::createCorridor() const {
    const WorkingDatabase working(database); // its layers and styles are meant
    auto corridor = std::make_unique<RvcDbCorridor>();
    RvcImpCorridor& model = corridor->imp();
    model.styleId = styleId;

    const CxDbObjectId settings = creationSettings(database);
    model.codeSetStyleId = objectIn(settings, attr::codeSetStyle);
    model.setAuxiliaryObjectId(objectIn(settings, attr::featureLineStyle));
    corridor->setDatabaseDefaults(database);
    corridor->setLayer(provideLayer(layer, database));
    corridor->setDescription(description);
    return corridor;
}

CxDbObjectId RvcCorridorCreationRecord::execute() const {
    if (!isValid()) return {};
    const auto corridor = database->add(createCorridor());
    if (!corridor) return {};
    corridor->setName(name);
    if (!standFor(*corridor, context->object)) {
        corridor->erase();
        return {};
    }
    corridor->imp().restoreSurfaces();
    return corridor->objectId();
}

// ---- What the platform asks

/// Takes over the source. How the corridor looks here and its surfaces in this drawing stay as they are.
static Crvx::ErrorStatus takeOver(CxDbObject& reference, const CxDbObject& source) {
    RvcImpCorridor& model = dynamic_cast<RvcDbCorridor&>(reference).imp();
    const CxDbObjectId codeSetStyle = model.codeSetStyleId;
    std::map<Guid, CxDbObjectId> shown;
    for (const CorridorSurface& surface : model.surfaceDefinitions)
        shown[surface.guid] = surface.surfaceEntityId;
    if (const auto status = reference.copyFrom(source)) return status;
    model.codeSetStyleId = codeSetStyle;
    for (CorridorSurface& surface : model.surfaceDefinitions)
        surface.surfaceEntityId = shown[surface.guid];
    return Crvx::eOk;
}

void RvcCorridorReferenceHandler::registerHandlers() {
    registerReferenceKind(ReferenceKind::corridor, {.type = desc<RvcDbCorridor>(),
                                                    .dependencies =
                                                        [](CxDbObjectId source) {
                                                            CxDbObjectIdArray ids;
                                                            collectDependencyIds(source, ids);
                                                            return ids;
                                                        },
                                                    .isPart =
                                                        [](const CxDbObject& held) {
                                                            return held.isA()->derivesFrom(desc<RvcDbAssembly>()) ||
                                                                   held.isA()->derivesFrom(desc<RvcDbSubassembly>());
                                                        },
                                                    .takeOver = takeOver,
                                                    .create = createReference,
                                                    .synchronize = synchronizeReference});
}

void RvcCorridorReferenceHandler::collectDependencyIds(CxDbObjectId id, CxDbObjectIdArray& ids) {
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return;
    ids.clear();
    const auto add = [&](std::optional<CxDbObjectId> each) {
        if (each && !each->isNull()) ids.push_back(*each);
    };
    for (uint32_t baseline = 0; baseline < corridor->baselineCount(); ++baseline) {
        add(corridor->baselineAlignmentId(baseline));
        add(corridor->baselineProfileId(baseline));
        for (uint32_t region = 0; region < *corridor->regionCount(baseline); ++region)
            for (const std::string& name :
                 corridor->getRegionOffsetBaselineNames(baseline, region).value_or(std::vector<std::string>())) {
                add(corridor->getOffsetBaselineAlignmentId(baseline, region, name));
                add(corridor->getOffsetBaselineProfileId(baseline, region, name));
            }
    }
}

bool RvcCorridorReferenceHandler::createReference() {
    const ReferenceCreationContext& context = corridorCreationContext();
    CxDbDatabase* drawing = CxDbDatabase::working();
    if (!context.isValid() || !drawing) return false;
    RvcCorridorCreationRecord record{.context = &context, .name = context.name, .database = drawing};
    record.layer = objectLayer(drawing, desc<RvcDbCorridor>(), record.name);
    const CxDbObjectId style = objectIn(creationSettings(drawing), attr::corridorStyle);
    record.setStyleId(style.isNull() ? defaultStyle(styles::corridor, drawing, true) : style);
    return !record.execute().isNull();
}

bool RvcCorridorReferenceHandler::synchronizeReference(CxDbObjectId id) {
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    if (!corridor) return false;
    std::vector<CorridorSurface> before = corridor->surfaces();
    if (!refreshFromSource(*corridor)) return false;
    for (const CorridorSurface& surface : before)
        if (!corridor->surfaceIndexFromGuid(surface.guid))
            if (const auto shown = open<CxDbObject>(surface.surfaceEntityId, Access::write)) shown->erase();
    corridor->imp().restoreSurfaces();
    corridor->recordGraphicsModified();
    return true;
}
