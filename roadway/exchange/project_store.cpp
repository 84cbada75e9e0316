/*
 * Finds the shared profiles that a corridor needs, by taking the ids it depends on and looking
 * each profile up among the project's entries. Requests for other classes add nothing.
 */
#include "roadway/exchange/project_store.h"

#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/rebuild/corridor_creation.h"

void RvcPseCorridor::collectDependentShortcuts(CxDbDatabase* drawing, const Request& request,
                                               std::vector<Shortcut>& shortcuts) const {
    const RvcPseShareObjectBase* profiles = projectStore().find("RvcDbVAlignment");
    if (!drawing || !profiles || !sameText(request.className, sharedClassName())) return;
    constexpr ResourceText shortcut{60300, "RvcvBase130"};
    CxDbObjectIdArray needed;
    RvcCorridorReferenceHandler::collectDependencyIds(drawing->getCxDbObjectId(request.handle), needed);
    for (const CxDbObjectId id : needed) {
        if (!open<RvcDbVAlignment>(id, Access::read)) continue; // an alignment: the profile brings it
        // An entry must match in both drawing and handle. The number counts all profiles of the
        // project, so a match in the third entry gets 3 even when it is the only one.
        for (size_t k = 0; k < profiles->entries.size(); ++k) {
            const Entry& entry = profiles->entries[k];
            if (entry.drawingKey == request.drawingKey && entry.handle == id.handle())
                shortcuts.push_back({entry.path, resourceText(shortcut, k + 1)});
        }
    }
}
