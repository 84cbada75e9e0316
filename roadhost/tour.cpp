#include "roadhost/commands.h"
#include "sample/scratch_folder.h"

#include <cstdio>

int tour(std::span<const std::string>) {
    const ScratchFolder folder;
    const std::string drawing = (folder.path() / "sample.road").string();
    if (const int code = sample({&drawing, 1})) return code;
    if (const int code = rebuild({&drawing, 1})) return code;
    std::puts("Opened it again. Its cross-section at station 100:");
    const std::string place[] = {drawing, "100"};
    return section(place);
}
