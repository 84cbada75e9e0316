/*
 * Records a folder as one whose subassembly code may run, and reports a missing folder and unsaved
 * settings with the same message, as trustAlways returns only success or failure.
 */
#include "platform/subassemblycode/loader.h"
#include "roadhost/commands.h"

#include <cstdio>

int trust(std::span<const std::string> arguments) {
    if (arguments.size() != 1) return usage();
    const std::string& folder = arguments[0];
    if (!RvcDotNetUtils::trustAlways(folder)) {
        std::fprintf(stderr, "%s is no folder, or your settings cannot be saved.\n", folder.c_str());
        return 1;
    }
    std::printf("Subassembly code in %s may run from now on.\n", folder.c_str());
    return 0;
}
