#include "tests/days/screen.h"

#include "platform/host/db/database.h"
#include "platform/host/db/entity.h"
#include "platform/host/db/tables.h"
#include "platform/settings/name_templates.h"

#include <utility>

void Screen::objectModified(CxDbObject& object) {
    modified_.insert(object.objectId());
    if (dynamic_cast<const LayerRecord*>(&object)) clear(); // what lies on it comes and goes with it
}

std::string Screen::refresh(CxDbDatabase& drawing) {
    std::string wrong;
    const auto before = std::exchange(seen_, {});
    for (const CxDbObjectId id : objectsOf<CxDbEntity>(&drawing)) {
        const auto entity = open<CxDbEntity>(id, Access::read);
        SeenThing& now = seen_[id] = pictureOf(*entity);
        const auto old = before.find(id);
        const bool isDrawnAnew = entity->isGraphicsModified() || modified_.contains(id);
        entity->recordGraphicsModified(false);
        if (isDrawnAnew || old == before.end()) continue;
        const std::string name = std::string(entity->isA()->name()) + " " + nameOf(id);
        wrong += differences({{name, old->second}}, {{name, now}});
    }
    modified_.clear();
    return wrong;
}
