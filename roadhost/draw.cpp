#include "platform/host/db/database.h"
#include "platform/host/gi/svg.h"
#include "platform/windows/files.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/corridor.h"
#include "sample/host_program.h"

/// Of the whole drawing when it has none.
template <class Entity> static CxDbExtents extentsOfAll(CxDbDatabase& drawing) {
    CxDbExtents box;
    for (const CxDbObjectId id : objectsOf<Entity>(&drawing))
        if (const auto extents = open<Entity>(id, Access::read)->getGeomExtents()) box.addExt(*extents);
    return box.isEmpty() ? drawing.extents() : box;
}

int draw(std::span<const std::string> arguments) {
    const std::string what = arguments.size() == 3 ? arguments[2] : "plan";
    const bool isModel = what == "model", isAssemblies = what == "assemblies";
    if (arguments.size() < 2 || arguments.size() > 3 || (what != "plan" && !isModel && !isAssemblies)) return usage();
    if (!RvcFilename(arguments[1]).hasExtension(".svg")) {
        std::fprintf(stderr, "%s is no name of a picture: it has to end in .svg.\n", arguments[1].c_str());
        return 2;
    }
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    CxDbExtents box = isAssemblies ? extentsOfAll<RvcDbAssembly>(*drawing) : extentsOfAll<RvcDbCorridor>(*drawing);
    if (isAssemblies) box.expandBy({0, 2, 0}); // for their baselines
    View view = View::of(box, isModel ? CxGeVector3d{-1, -1.5, 1.2} : CxGeVector3d{0, 0, 1});
    if (isModel) view.visualStyle = View::shaded;
    if (!RvcWin32Utils::replaceFile(RvcFilename(arguments[1]), toSvg(drawDrawing(*drawing, view), view)))
        return failed("The picture was not saved", Crvx::eCannotWrite);
    return 0;
}
