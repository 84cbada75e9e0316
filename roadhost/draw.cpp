#include "platform/host/db/database.h"
#include "platform/host/gi/svg.h"
#include "platform/windows/files.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/corridor/model/corridor.h"
#include "tests/support/host_program.h"

int draw(std::span<const std::string> arguments) {
    const bool isModel = arguments.size() == 3 && arguments[2] == "model";
    if (arguments.size() != 2 && !isModel) return usage();
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    CxDbExtents road;
    for (const CxDbObjectId id : objectsOf<RvcDbCorridor>(&*drawing))
        if (const auto extents = open<RvcDbCorridor>(id, Access::read)->getGeomExtents()) road.addExt(*extents);
    View view = View::of(road.isEmpty() ? drawing->extents() : road,
                         isModel ? CxGeVector3d{-1, -1.5, 1.2} : CxGeVector3d{0, 0, 1});
    if (isModel) view.visualStyle = View::shaded;
    if (!RvcWin32Utils::replaceFile(RvcFilename(arguments[1]), toSvg(drawDrawing(*drawing, view), view)))
        return failed("The picture was not saved", Crvx::eCannotWrite);
    return 0;
}
