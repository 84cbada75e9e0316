#include "platform/files/files.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/svg.h"
#include "platform/labels/label.h"
#include "platform/sections/section.h"
#include "platform/sections/section_view.h"
#include "platform/settings/units.h"
#include "platform/solid/solid_entity.h"
#include "platform/surfaces/surface_entity.h"
#include "roadhost/commands.h"
#include "roadhost/opened_drawing.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// The box around all entities of a class; around the whole drawing when there are none.
template <class Entity> CxDbExtents extentsOfAll(CxDbDatabase& drawing) {
    CxDbExtents box;
    for (const CxDbObjectId id : objectsOf<Entity>(&drawing))
        if (const auto extents = open<Entity>(id, Access::read)->getGeomExtents()) box.addExt(*extents);
    return box.isEmpty() ? drawing.extents() : box;
}

/// Hides all entities but those of these classes. The drawing is not saved.
template <class... Shown> void showOnly(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : objectsOf<CxDbEntity>(&drawing))
        if (!(id.runtimeClass()->derivesFrom(desc<Shown>()) || ...))
            if (const auto entity = open<CxDbEntity>(id, Access::write)) entity->setVisible(false);
}

/// Fits the window of a view to what corridors show in its picture.
void fitToRoads(View& view, const Picture& picture) {
    const CxGeMatrix3d toEye = view.eyeToWorld.inverse().value_or(CxGeMatrix3d());
    CxDbExtents seen;
    for (const Primitive& piece : picture)
        if (piece.entity.runtimeClass() == desc<RvcDbCorridor>())
            for (const CxGePoint3d& point : piece.points)
                seen.addPoint(toEye * point);
    if (seen.isEmpty()) return;
    const CxGeVector3d size = seen.maxPoint() - seen.minPoint();
    const double longest = std::max(size.x, size.y),
                 shortest = longest / 4; // of a straight road there is some ground too
    const double width = 1.05 * std::max(size.x, shortest), height = 1.05 * std::max(size.y, shortest);
    if (longest == 0) return;
    const CxGePoint2d middle = seen.centre().inPlan();
    view.lowerLeft = {middle.x - width / 2, middle.y - height / 2};
    view.upperRight = {middle.x + width / 2, middle.y + height / 2};
    const double pixels = view.windowSize.x / std::max(width, height);
    view.windowSize = {pixels * width, pixels * height};
}

View plan(CxDbDatabase& drawing) { return View::of(extentsOfAll<RvcDbCorridor>(drawing)); }

View model(CxDbDatabase& drawing) {
    showOnly<RvcDbCorridor, RvcDbSurfaceTin, BodyEntity>(drawing); // plans lie far below
    View view = View::of(extentsOfAll<RvcDbCorridor>(drawing), {-1, -1.5, 1.2});
    view.visualStyle = View::shaded;
    return view;
}

/// The view of a box on paper, at the scale 1 : `scale`.
View onPaper(const CxDbExtents& box, double scale, const CxDbDatabase& drawing) {
    const double pixelsPerUnit = 1000 / scale * 96 / 25.4 * convertUnits(1, linearUnit(&drawing), unit::metre);
    const CxGeVector3d size = box.maxPoint() - box.minPoint();
    View view = View::of(box);
    view.lowerLeft = {-size.x / 2, -size.y / 2};
    view.upperRight = {size.x / 2, size.y / 2};
    view.windowSize = {size.x * pixelsPerUnit, size.y * pixelsPerUnit};
    return view;
}

/// The box around an assembly with all its labels.
CxDbExtents extentsWithLabels(RvcDbAssembly& assembly) {
    CxDbExtents box = extentsOf(drawOne(assembly));
    for (const CxDbObjectId id : assembly.getSubassemblyIdsByGroup())
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read))
            box.addExt(extentsOf(drawOne(*subassembly)));
    return box;
}

/// Puts the assemblies on a page, one below the other, each with its name below it.
View assemblies(CxDbDatabase& drawing) {
    showOnly<RvcDbAssembly, RvcDbSubassembly>(drawing);
    const double gap = plotSize(&drawing, 10, 0.4);
    CxDbExtents page;
    for (const CxDbObjectId id : objectsOf<RvcDbAssembly>(&drawing)) {
        const auto assembly = open<RvcDbAssembly>(id, Access::write);
        const double top = page.isEmpty() ? 0 : page.minPoint().y - gap;
        assembly->setLocation({});
        assembly->setLocation({0, top - extentsWithLabels(*assembly).maxPoint().y, 0});
        const CxDbExtents box = extentsWithLabels(*assembly);
        const auto name = drawing.add(std::make_unique<CxDbMText>());
        name->contents = assembly->name();
        name->textHeight = gap / 2;
        name->attachment = 2; // the middle of its upper edge
        name->location = {0, box.minPoint().y - gap / 2, 0};
        page.addExt(box);
        page.addExt(*name->getGeomExtents());
    }
    page.expandBy({gap, gap, 0});
    return onPaper(page, 50, drawing);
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

/// The sheet of cross-sections, at the scale that its texts are made for.
View sections(CxDbDatabase& drawing) {
    showOnly<RvcDbSectionView, RvcDbSection, RvcDbLabeling, CxDbMText, CxDbPolyline>(drawing);
    arrangeSheet(drawing);
    CxDbExtents box = extentsOfAll<RvcDbSectionView>(drawing);
    box.expandBy({2, 3, 0}); // for titles, the texts of the axes and the legend
    return onPaper(box, 100, drawing);
}

constexpr struct {
    std::string_view name;
    View (*seen)(CxDbDatabase&);
    void (*fit)(View&, const Picture&) = nullptr; // null: the window is right from the beginning
    PictureGround ground = PictureGround::paper;
} subjects[] = {{"plan", plan, fitToRoads, PictureGround::screen},
                {"model", model, fitToRoads, PictureGround::screen},
                {"assemblies", assemblies},
                {"sections", sections}};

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
    if (subject->seen != assemblies) areCorridorsBuilt(*drawing);
    View view = subject->seen(*drawing);
    const Picture picture = drawDrawing(*drawing, view);
    if (subject->fit) subject->fit(view, picture);
    if (!RvcWin32Utils::replaceFile(RvcFilename(arguments[1]), toSvg(picture, view, subject->ground)))
        return failed("The picture was not saved", Crvx::eCannotWrite);
    return 0;
}
