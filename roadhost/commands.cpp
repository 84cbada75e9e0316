#include "roadhost/commands.h"

#include <cstdio>

int usage() {
    std::puts("roadhost COMMAND ...");
    for (const Command& command : commands)
        std::printf("  %s %s  %s\n", command.name.data(), command.arguments.data(), command.what.data());
    return 2;
}

int failed(const char* what, Crvx::ErrorStatus status) {
    std::printf("%s: %s\n", what, Crvx::errorStatusText(status));
    return 1;
}
