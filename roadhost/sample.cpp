/*
 * Writes a new drawing with a made-up road, its junctions and its sections to the path that the
 * caller names. The command checks its argument and the target, then hands over to saveSample,
 * which fills a database in memory and saves it once at the end. The exit code is 0 only after
 * that save succeeded.
 */
#include "platform/files/filename.h"
#include "platform/host/db/database.h"
#include "roadhost/commands.h"
#include "roadway/module/host_program.h"
#include "sample/cross_sections.h"
#include "sample/junctions.h"

#include <array>
#include <cstdio>
#include <filesystem>

int sample(std::span<const std::string> arguments) {
    if (arguments.size() != 1) return usage();
    if (arguments[0].ends_with('/')) {
        std::fprintf(stderr, "%s is a folder. Name the drawing too.\n", arguments[0].c_str());
        return 2;
    }
    // This overload reports trouble in the error code instead of throwing. A path that cannot be
    // examined counts as free, and saving is what then succeeds or fails.
    if (std::error_code error; std::filesystem::exists(RvcFilename(arguments[0]).local(), error)) {
        std::fprintf(stderr, "%s is there already, and stays as it is.\n", arguments[0].c_str());
        return 1;
    }
    return saveSample(arguments[0]);
}

int saveSample(const std::string& file) {
    const LoadedModule module;
    if (!module) return failed("The corridor module does not load", module.status());

    CxDbDatabase drawing;
    // Declared after the drawing, so it is destroyed before the database it points to.
    const WorkingDatabase working(&drawing);
    const SampleCorridor road = addSampleCorridor(drawing);
    const SampleJunctions junctions = addSampleJunctions(drawing, road);
    // Comes last because it needs the corridors that the two calls before it return.
    addSampleSections(drawing, road.road,
                      std::array{road.corridor, junctions.junctionCorridor, junctions.sideRoadCorridor});
    if (const auto status = drawing.save(file); status != Crvx::eOk) return failed("The drawing was not saved", status);
    std::printf("Saved the sample road in %s. Its corridors are not built yet.\n", file.c_str());
    return 0;
}
