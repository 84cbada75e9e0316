// What copies of a corridor don't share with it.

#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/numbered_name.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"

Opened<CxDbObject> RvcDbCorridor::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    Opened<CxDbObject> made = RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
    auto* clone = dynamic_cast<RvcDbCorridor*>(made.get());
    if (!clone) return made;
    clone->setName(nameOfCopy(clone->name(), TakenNames(desc<RvcDbCorridor>(), clone->database(), clone->objectId())));
    // In another drawing nobody knows any more which parts of its assemblies have replaced others: what was entered for
    // those goes on here.
    if (ids.from != ids.to)
        for (CorridorBaseline& baseline : clone->imp().baselines)
            for (CorridorRegion& region : baseline.regions) {
                region.rebuildOffsetBaselines(clone->imp().stationReferenceKind, baseline.alignmentId);
                region.handEntriesOn();
            }
    for (CorridorSurface& surface : clone->imp().surfaceDefinitions)
        if (surface.surfaceEntityId.isAlive())
            ids.include(surface.surfaceEntityId);
        else
            surface.surfaceEntityId = {}; // it comes back with the original
    return made;
}
