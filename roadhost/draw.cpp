#include "platform/files/files.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/svg.h"
#include "platform/sections/section_view.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"

#include <algorithm>

namespace {

/// The box around all entities of a class; around the whole drawing when there are none.
template <class Entity> CxDbExtents extentsOfAll(CxDbDatabase& drawing) {
    CxDbExtents box;
    for (const CxDbObjectId id : objectsOf<Entity>(&drawing))
        if (const auto extents = open<Entity>(id, Access::read)->getGeomExtents()) box.addExt(*extents);
    return box.isEmpty() ? drawing.extents() : box;
}

View plan(CxDbDatabase& drawing) { return View::of(extentsOfAll<RvcDbCorridor>(drawing)); }

View model(CxDbDatabase& drawing) {
    View view = View::of(extentsOfAll<RvcDbCorridor>(drawing), {-1, -1.5, 1.2});
    view.visualStyle = View::shaded;
    return view;
}

View assemblies(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : objectsOf<RvcDbSurfaceTin>(&drawing)) // their contours would run through it
        open<RvcDbSurfaceTin>(id, Access::write)->setVisible(false);
    CxDbExtents box = extentsOfAll<RvcDbAssembly>(drawing);
    box.expandBy({0, 2, 0}); // for their baselines
    return View::of(box);
}

/// Moves all section views together, which are as high as the road makes them.
void arrangeSheet(CxDbDatabase& drawing) {
    constexpr size_t viewsPerColumn = 11;
    std::optional<CxGePoint2d> place;
    for (const CxDbObjectId id : objectsOf<RvcDbSampleLineGroup>(&drawing)) {
        CxDbObjectIdArray views;
        for (const CxDbObjectId each : open<RvcDbSampleLineGroup>(id, Access::read)->sampleLines())
            if (const auto line = open<RvcDbSampleLine>(each, Access::read)) // in a damaged drawing it may be missing
                std::ranges::copy(line->sectionViews(), std::back_inserter(views));
        if (views.empty()) continue;
        if (!place) place = open<RvcDbSectionView>(views.front(), Access::read)->place();
        place = arrangeSectionViews(views, *place, viewsPerColumn);
    }
}

/// The view of a sheet at 1 : 100, which is what its texts are made for.
View sections(CxDbDatabase& drawing) {
    const double pixelsPerUnit = 10 * 96 / 25.4 * convertUnits(1, linearUnit(&drawing), unit::metre);
    arrangeSheet(drawing);
    CxDbExtents box = extentsOfAll<RvcDbSectionView>(drawing);
    box.expandBy({2, 3, 0}); // for titles, the texts of the axes and the legend
    const CxGeVector3d size = box.maxPoint() - box.minPoint();
    View view = View::of(box);
    view.lowerLeft = {-size.x / 2, -size.y / 2};
    view.upperRight = {size.x / 2, size.y / 2};
    view.windowSize = {size.x * pixelsPerUnit, size.y * pixelsPerUnit};
    return view;
}

constexpr struct {
    std::string_view name;
    View (*seen)(CxDbDatabase&);
    PictureGround ground = PictureGround::screen;
} subjects[] = {
    {"plan", plan}, {"model", model}, {"assemblies", assemblies}, {"sections", sections, PictureGround::paper}};

} // namespace

int draw(std::span<const std::string> arguments) {
    if (arguments.size() < 2 || arguments.size() > 3) return usage();
    const auto subject = arguments.size() == 2
                             ? subjects
                             : std::ranges::find(subjects, arguments[2], [](auto& each) { return each.name; });
    if (subject == std::end(subjects)) return usage();
    if (!RvcFilename(arguments[1]).hasExtension(".svg")) {
        std::fprintf(stderr, "%s is no name of a picture: it has to end in .svg.\n", arguments[1].c_str());
        return 2;
    }
    OpenedDrawing drawing(arguments[0]);
    if (!drawing) return 1;
    if (subject->seen == sections && objectsOf<RvcDbSectionView>(&*drawing).empty()) {
        std::fprintf(stderr, "The drawing has no section views.\n");
        return 1;
    }
    if (subject->seen != assemblies) warnOfOldCorridors(*drawing);
    const View view = subject->seen(*drawing);
    if (!RvcWin32Utils::replaceFile(RvcFilename(arguments[1]),
                                    toSvg(drawDrawing(*drawing, view), view, subject->ground)))
        return failed("The picture was not saved", Crvx::eCannotWrite);
    return 0;
}
