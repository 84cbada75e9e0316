// What copies of a corridor don't share with it.

#include "platform/framework/texts.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/frame/numbered_name.h"

#include <algorithm>

Opened<CxDbObject> RvcDbCorridor::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    Opened<CxDbObject> made = RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
    auto* clone = dynamic_cast<RvcDbCorridor*>(made.get());
    if (!clone) return made;
    const CxDbObjectIdArray all = getAllCorridorIds(clone->database());
    clone->setName(numberedName(clone->name(), [&](const std::string& name) {
        return std::ranges::any_of(all, [&](CxDbObjectId id) {
            const auto other = open<RvcDbCorridor>(id, Access::read);
            return other && id != clone->objectId() && sameText(other->name(), name);
        });
    }));
    for (RvcImpCorridor::SURFACE_DEFINITION& surface : clone->imp().surfaceDefinitions)
        if (!ids.covers(surface.surfaceEntityId)) surface.surfaceEntityId = {}; // it shows the original
    clone->wantsSurfaces_ = CommandScope::defer(clone->objectId());
    return made;
}
