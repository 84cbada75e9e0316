#include "roadhost/commands.h"

#include <cstdio>

namespace {

const char* inWords(Crvx::ErrorStatus status) {
    switch (status) {
    case Crvx::eCannotRead: return "there is no such file, or it may not be read.";
    case Crvx::eDamaged: return "the file is damaged, or is no drawing.";
    case Crvx::eUnreadableVersion: return "a later version has saved it.";
    case Crvx::eCannotWrite:
        return "its folder is missing, the file or the folder is write-protected, the disk is full, or another program "
               "is just saving it.";
    case Crvx::eChangedByOthers:
        return "another program has saved it meanwhile, and its work would be lost. Open the drawing again.";
    case Crvx::eUnsavable:
        return "the drawing is damaged, and nobody could open its file again. The old file is whole.";
    default: return Crvx::errorStatusText(status);
    }
}

} // namespace

static void printCommands(std::FILE* to) {
    std::fputs("roadhost COMMAND ...\n", to);
    for (const Command& command : commands)
        std::fprintf(to, "  %s %s\n      %s\n", command.name.data(), command.arguments.data(), command.what.data());
}

int help(std::span<const std::string>) {
    printCommands(stdout);
    return 0;
}

int version(std::span<const std::string>) {
    std::puts("RvcRoadway " PRODUCT_VERSION);
    return 0;
}

int usage() {
    printCommands(stderr);
    return 2;
}

int failed(const char* what, Crvx::ErrorStatus status) {
    std::fprintf(stderr, "%s: %s\n", what, inWords(status));
    return 1;
}
