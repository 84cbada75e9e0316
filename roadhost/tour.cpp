#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "roadhost/commands.h"
#include "tests/support/host_program.h"
#include "tests/support/sample_road.h"
#include "tests/support/scratch_folder.h"

#include <cstdio>

namespace {

int failed(const char* what, Crvx::ErrorStatus status) {
    std::printf("%s: %s\n", what, Crvx::errorStatusText(status));
    return 1;
}

Crvx::ErrorStatus makeDrawing(const std::string& file) {
    CxDbDatabase drawing;
    addSampleRoad(drawing);
    return drawing.save(file);
}

/// Says where each road of the drawing ends. False: it has none.
bool describeRoads(CxDbDatabase& drawing) {
    bool found = false;
    for (const CxDbObjectId id : objectsOf<RvcDbVAlignment>(&drawing)) {
        const auto profile = open<RvcDbVAlignment>(id, Access::read);
        const auto alignment = open<RvcDbAlignment>(profile->alignmentId(), Access::read);
        if (!alignment) continue;
        found = true;
        const double end = alignment->endStation();
        const auto place = alignment->pointAt(end).value_or(CxGePoint3d());
        std::printf("Opened it again: the road is %g long and ends at (%.3f, %.3f), elevation %.3f.\n",
                    end - alignment->startStation(), place.x, place.y, profile->elevationAt(end).value_or(0));
    }
    return found;
}

int makeAndReopen(const std::string& file) {
    if (const auto status = makeDrawing(file); status != Crvx::eOk) return failed("The drawing was not saved", status);
    std::printf("Made a drawing with a road and saved it (%ju bytes).\n",
                static_cast<uintmax_t>(std::filesystem::file_size(file)));

    CxDbDatabase drawing;
    if (const auto status = drawing.read(file); status != Crvx::eOk)
        return failed("The drawing does not open again", status);
    return describeRoads(drawing) ? 0 : failed("The drawing has lost its road", Crvx::eNotFound);
}

} // namespace

int tour(std::span<const std::string>) {
    const ScratchFolder folder;
    {
        const LoadedModule module;
        if (!module) return failed("The corridor module does not load", module.status());
        std::puts("Loaded the corridor module and started its services.");
        if (const int code = makeAndReopen((folder.path() / "first.road").string())) return code;
    }
    std::puts("Unloaded the module.");
    return 0;
}
