#include "platform/base/settings.h"
#include "platform/host/db/database.h"
#include "roadhost/commands.h"
#include "roadway/frame/corridor_settings.h"
#include "tests/support/host_program.h"
#include "tests/support/scratch_folder.h"

#include <cstdio>

namespace {

constexpr const char* createCorridor = "RvcCorridor\\RvcCreateCorridor";

int failed(const char* what, Crvx::ErrorStatus status) {
    std::printf("%s: %s\n", what, Crvx::errorStatusText(status));
    return 1;
}

Crvx::ErrorStatus makeDrawing(const std::string& file) {
    CxDbDatabase drawing;
    auto settings = open<RvcDbSettings>(commandSettings(&drawing, createCorridor), Access::write);
    if (!settings) return settings.status();
    setValue(*settings, attr::alongTangents, 10.0);
    settings.close();
    return drawing.save(file);
}

int makeAndReopen(const std::string& file) {
    if (const auto status = makeDrawing(file); status != Crvx::eOk) return failed("The drawing was not saved", status);
    std::printf("Made a drawing whose corridors get a cross-section every 10 units, and saved it (%ju bytes).\n",
                static_cast<uintmax_t>(std::filesystem::file_size(file)));

    CxDbDatabase drawing;
    if (const auto status = drawing.read(file); status != Crvx::eOk)
        return failed("The drawing does not open again", status);
    std::printf("Opened it again: a cross-section every %g units.\n",
                setting(&drawing, createCorridor, attr::alongTangents, 0.0));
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
