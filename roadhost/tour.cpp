#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "roadhost/commands.h"
#include "tests/support/host_program.h"
#include "tests/support/scratch_folder.h"

#include <cstdio>

namespace {

int failed(const char* what, Crvx::ErrorStatus status) {
    std::printf("%s: %s\n", what, Crvx::errorStatusText(status));
    return 1;
}

Crvx::ErrorStatus makeDrawing(const std::string& file) {
    CxDbDatabase drawing;
    auto layers = open<ObjectDictionary>(drawing.layers(), Access::write);
    if (!layers) return layers.status();
    layers->set("Road", std::make_unique<LayerRecord>());
    layers.close();
    return drawing.save(file);
}

int makeAndReopen(const std::string& file) {
    if (const auto status = makeDrawing(file); status != Crvx::eOk) return failed("The drawing was not saved", status);
    std::printf("Made a drawing and saved it (%ju bytes).\n", static_cast<uintmax_t>(std::filesystem::file_size(file)));

    CxDbDatabase drawing;
    if (const auto status = drawing.read(file); status != Crvx::eOk)
        return failed("The drawing does not open again", status);
    std::puts("Opened it again. Its layers:");
    for (const auto& [name, id] : open<ObjectDictionary>(drawing.layers(), Access::read)->entries())
        std::printf("    %s\n", name.c_str());
    return 0;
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
