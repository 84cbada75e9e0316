// All that follows a road shows it as it is, in whatever order it was edited, rebuilt and undone.
#include "platform/host/db/text.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/settings/settings.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/session.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"

#include <array>

namespace {

/// A road with a surface, a section, a path along its edge in a corridor of its own, a profile on the path's surface,
/// and an open editor.
struct Followers : SectionTest {
    const CxDbObjectId section = addLine(10);
    CxDbObjectId surface, pathSurface, path, profile;

    explicit Followers(bool isAutomatic) {
        surface = addSurface(id);
        const auto edge = drawing.add(std::make_unique<RvcDbAutoCorridorFeatureLine>(
            std::vector<CxGePoint3d>(), id, FollowedStretch{.line = {.code = "Edge"}, .pick = FollowedStretch::all}));
        edge->updateFromCorridor();
        const auto along = createFromFeatureLine(edge->objectId(), {}, "Path", "0");
        const auto second = drawing.add(std::make_unique<RvcDbCorridor>());
        path = second->objectId();
        second->addBaseline(edge->objectId(), true);
        second->setBaselineAlignment(0, along.alignment);
        second->setBaselineProfile(0, along.profile);
        second->insertRegion(0, addAssembly(), RvcRegionFrequency::ofDrawing(&drawing));
        second->rebuildAll(true);
        pathSurface = addSurface(path);
        const auto across = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{10, 0}, -1.57, 0, {{20}}}));
        const auto level = drawing.add(std::make_unique<RvcDbVAlignment>(across->objectId()));
        profile = level->objectId();
        level->sampleSurface(pathSurface);
        for (const CxDbObjectId corridor : {id, path})
            open<RvcDbCorridor>(corridor, Access::write)->setRebuildAutomatic(isAutomatic);
        setValue(*open<RvcDbSettings>(commandSettings(&drawing, sectionViewSettings), Access::write),
                 attr::rebuildsOnEdit, false);
        openSectionEditor(id);
    }
    void TestBody() override {}

    CxDbObjectId addSurface(CxDbObjectId of) {
        const auto corridor = open<RvcDbCorridor>(of, Access::write);
        corridor->addSurfaceCode(corridor->addSurface("Top of " + of.handle().getIntoAsciiBuffer()) - 1,
                                 RvcDbCorridor::SurfaceCodes::ofLinks, "Top", true);
        corridor->rebuildAll(false);
        return corridor->surfaces()[0].surfaceEntityId;
    }
    void play(char step) {
        if (step == 'u') return void(drawing.undo().undo());
        if (step == 'r') return void(drawing.undo().redo());
        const CommandScope command(drawing, "STEP");
        if (step == 'w') widen(0, edgeOf(section).x + 1);
        if (step == 'b') rebuildCorridorsInDependencyOrder(drawing, false);
        if (step == 't') drawing.add(std::make_unique<CxDbMText>());
        if (step == 'f' || step == 'm') open<RvcDbCorridor>(path, Access::write)->setCorridorStatic(step == 'f');
    }
    /// What the followers show, each by one number.
    std::array<double, 6> shown() {
        const auto edge = [](CxDbObjectId id) {
            return open<RvcDbSurfaceTin>(id, Access::read)->getGeomExtents()->minPoint().y;
        };
        const auto level = open<RvcDbVAlignment>(profile, Access::read);
        const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(&drawing), Access::read);
        return {edgeOf(section).x,
                edge(surface),
                edge(pathSurface),
                level->points().empty() ? 0 : level->points().back().station,
                open<RvcDbCorridor>(path, Access::read)->baselineExtents(0, false).minPoint().y,
                double(editor->state().sectionStations.size())};
    }
};

} // namespace

TEST(Followers, ShowTheRoadWhateverWasUndone) {
    for (const bool isAutomatic : {false, true})
        for (const char* pattern : {"wbu", "wbutu", "wbtuu", "wbuutr", "wwbuur", "wbwuubu", "wbuttuub"}) {
            SCOPED_TRACE(std::string(pattern) + (isAutomatic ? ", automatic" : ""));
            Followers all(isAutomatic);
            all.drawing.undo().clear();
            for (const char* step = pattern; *step; ++step)
                all.play(*step);
            const bool isUpToDate = !open<RvcDbCorridor>(all.id, Access::read)->isOutOfDate() &&
                                    !open<RvcDbCorridor>(all.path, Access::read)->isOutOfDate();
            EXPECT_TRUE(isUpToDate || !isAutomatic);
            const auto before = all.shown();
            rebuildCorridorsInDependencyOrder(all.drawing, true);
            if (isUpToDate) {
                EXPECT_EQ(before, all.shown());
            }
        }
}

TEST(Followers, StayWithUndoAndRedoAsTheirRoadWasFrozen) {
    Followers all(false);
    all.drawing.undo().clear();
    const auto isFrozen = [&] { return open<RvcDbCorridor>(all.path, Access::read)->isCorridorStatic(); };
    const auto path = [&] { return std::array{all.shown()[2], all.shown()[3], all.shown()[4]}; };
    const auto before = path();
    all.play('w');
    all.play('f');
    all.play('b');
    EXPECT_EQ(path(), before) << "the line has moved along which it runs";
    while (isFrozen())
        all.play('u');
    while (!isFrozen())
        all.play('r');
    EXPECT_EQ(path(), before);

    all.play('m');
    all.play('b');
    EXPECT_NE(path(), before);
    while (!isFrozen())
        all.play('u');
    EXPECT_EQ(path(), before);
}

TEST(Followers, KeepTheProfileThatTheyHadWhenItsSurfaceWentAway) {
    Followers all(false);
    const auto level = [&] { return open<RvcDbVAlignment>(all.profile, Access::read)->points(); };
    const auto erase = [&](bool erasing) {
        const CommandScope command(all.drawing, "ERASE");
        open<RvcDbSurfaceTin>(all.surface, Access::write, {.acceptErased = true})->erase(erasing);
    };
    open<RvcDbVAlignment>(all.profile, Access::write)->sampleSurface(all.surface);
    all.drawing.undo().clear();
    const auto before = level();
    all.play('w');
    erase(true);
    all.play('b');
    while (all.surface.isErased())
        all.play('u');
    EXPECT_NE(level(), before) << "it follows the road that was built last";
    while (!all.surface.isErased())
        all.play('r');
    EXPECT_EQ(level(), before);

    erase(false);
    EXPECT_NE(level(), before);
    all.play('u');
    EXPECT_EQ(level(), before);
}

TEST(Followers, LayNoProfileOnTheRoadThatIsBuiltAlongIt) {
    Followers all(false);
    const auto levelOf = [&](CxDbObjectId corridor) {
        return open<RvcDbVAlignment>(*open<RvcDbCorridor>(corridor, Access::read)->baselineProfileId(0), Access::write);
    };
    EXPECT_FALSE(levelOf(all.id)->sampleSurface(all.surface));
    EXPECT_FALSE(levelOf(all.id)->sampleSurface(all.pathSurface)) << "a path beside the road";
    EXPECT_TRUE(open<RvcDbVAlignment>(all.profile, Access::write)->sampleSurface(all.surface)) << "a road across";
}

TEST(Followers, LieOnTheGroundWhereTheyRunNow) {
    Followers all(false);
    const CxDbObjectId ground = RvcDbSurfaceTin::create(all.drawing, "Hillside");
    open<RvcDbSurfaceTin>(ground, Access::write)
        ->editSurface()
        .addPointArray(CxGePoint3dArray{{-100, -100, 0}, {100, -100, 0}, {100, 100, 40}, {-100, 100, 40}});
    const CxDbObjectId level = *open<RvcDbCorridor>(all.path, Access::read)->baselineProfileId(0);
    ASSERT_TRUE(open<RvcDbVAlignment>(level, Access::write)->sampleSurface(ground));
    all.drawing.undo().clear();
    for (const char step : std::string("wbu")) {
        all.play(step);
        const auto profile = open<RvcDbVAlignment>(level, Access::read);
        const auto alignment = open<RvcDbAlignment>(profile->alignmentId(), Access::read);
        EXPECT_NEAR(profile->points().front().elevation, 20 + 0.2 * alignment->path().start.y, 1e-6) << step;
    }
}
