#include "platform/host/db/database.h"
#include "platform/host/gi/svg.h"
#include "platform/windows/files.h"
#include "roadhost/commands.h"
#include "tests/support/host_program.h"

#include <cstdio>

int draw(std::span<const std::string> arguments) {
    if (arguments.size() < 2) {
        std::puts("draw DRAWING PICTURE.svg [model]");
        return 2;
    }
    const LoadedModule module;
    if (!module) {
        std::printf("The corridor module does not load: %s\n", Crvx::errorStatusText(module.status()));
        return 1;
    }
    CxDbDatabase drawing;
    if (const auto status = drawing.read(arguments[0]); status != Crvx::eOk) {
        std::printf("%s does not open: %s\n", arguments[0].c_str(), Crvx::errorStatusText(status));
        return 1;
    }
    const WorkingDatabase working(&drawing);
    const bool isModel = arguments.size() > 2 && arguments[2] == "model";
    View view = View::of(drawing.extents(), isModel ? CxGeVector3d{-1, -1.5, 1.2} : CxGeVector3d{0, 0, 1});
    if (isModel) view.visualStyle = View::shaded;
    if (!RvcWin32Utils::replaceFile(RvcFilename(arguments[1]), toSvg(drawDrawing(drawing, view), view))) {
        std::printf("%s cannot be written.\n", arguments[1].c_str());
        return 1;
    }
    return 0;
}
