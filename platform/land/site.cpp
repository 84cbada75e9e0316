#include "platform/land/site.h"

#include "platform/host/db/database.h"
#include "platform/land/feature_line.h"

CxDbObjectIdArray siteIds(CxDbDatabase& drawing) { return objectsOf<RvcDbSite>(&drawing); }

CxDbObjectIdArray featureLinesOf(CxDbDatabase& drawing, CxDbObjectId site) {
    CxDbObjectIdArray lines = objectsOf<RvcDbFeatureLine>(&drawing);
    std::erase_if(lines, [&](CxDbObjectId id) {
        const auto line = open<RvcDbFeatureLine>(id, Access::read);
        return !line || line->containerId() != site;
    });
    return lines;
}
