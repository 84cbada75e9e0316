#include "roadway/corridor/rebuild/corridor_creation.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/settings.h"
#include "platform/host/db/database.h"
#include "platform/host/reset.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_frequency.h"
#include "roadway/styles/attribute_ids.h"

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

    constexpr std::string_view referenceSettings = "RvcCorridor\\RvcCreateCorridorReference";
    CxDbObjectId settingsId = commandSettings(database, referenceSettings, false);
    if (settingsId.isNull()) settingsId = commandSettings(database, createCorridorSettings);
    if (const auto settings = open<RvcDbSettings>(settingsId, Access::read)) {
        const auto object = [&](uint32_t id) {
            RvcAttribute attribute(id);
            settings->getAttribute(attribute);
            return attribute.get<CxDbObjectId>().value_or(CxDbObjectId());
        };
        model.codeSetStyleId = object(attr::codeSetStyle);
        model.setAuxiliaryObjectId(object(attr::featureLineStyle));
    }
    corridor->setDatabaseDefaults(database);
    corridor->setLayer(layer);
    corridor->setDescription(description);
    return corridor;
}

CxDbObjectId RvcCorridorCreationRecord::execute() const {
    if (!isValid()) return {};
    const auto corridor = database->add(createCorridor());
    if (!corridor) return {};
    corridor->setName(name);
    return corridor->objectId();
}
