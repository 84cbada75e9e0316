#include "roadhost/opened_drawing.h"

#include "roadhost/commands.h"
#include "roadway/corridor/model/corridor.h"

#include <cstdio>

OpenedDrawing::OpenedDrawing(const std::string& file) {
    if (!module_) {
        failed("The corridor module does not load", module_.status());
        return;
    }
    const auto status = drawing_.read(file);
    isOpen_ = status == Crvx::eOk;
    if (!isOpen_) failed("The drawing does not open", status);
}

bool areCorridorsBuilt(CxDbDatabase& drawing) {
    bool areBuilt = true;
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&drawing)) {
        const auto corridor = open<RvcDbCorridor>(id, Access::read);
        if (!corridor->isOutOfDate()) continue;
        std::fprintf(stderr, "%s is out of date. Rebuild the drawing first.\n", corridor->name().c_str());
        areBuilt = false;
    }
    return areBuilt;
}
