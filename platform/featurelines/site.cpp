#include "platform/featurelines/site.h"

#include "platform/featurelines/feature_line.h"
#include "platform/host/db/database.h"

CxDbObjectIdArray siteIds(CxDbDatabase& drawing) { return objectsOf<RvcDbSite>(&drawing); }

CxDbObjectIdArray featureLinesOf(CxDbDatabase& drawing, CxDbObjectId site) {
    CxDbObjectIdArray lines = objectsOf<RvcDbFeatureLine>(&drawing);
    std::erase_if(lines, [&](CxDbObjectId id) {
        const auto line = open<RvcDbFeatureLine>(id, Access::read);
        return !line || line->containerId() != site;
    });
    return lines;
}
