/*
 * Drives the section editor of a corridor through commands and undo, then checks what the editor
 * reports. The fixture builds a road with two regions, rebuilds it and opens the editor as the
 * only undoable step, so a test begins with an open editor at station 0. Tests change the road or
 * the editor's position through command scopes and read the results back by object id, which keeps
 * the ids usable across erase, undo and redo. The later tests cover what lives around the editor
 * data: change notifications, the slider's graphics, region outlines, and the fate of these
 * objects in saved or inserted drawings.
 */
#include "roadway/sectioneditor/session.h"

#include "platform/common/scope.h"
#include "platform/host/db/clone.h"
#include "platform/host/gi/picture.h"
#include "platform/profiles/profile_view.h"
#include "platform/services/event_log.h"
#include "platform/settings/settings.h"
#include "roadway/common/edited_corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/sectioneditor/corridor_queries.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/grid/grid.h"
#include "roadway/sectioneditor/station_slider.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/note.h"
#include "tests/support/reopened.h"

namespace {

using Stations = std::vector<double>;

/// A designer walks along two regions that meet at station 20.
struct SectionEditing : RebuildTest {
    // Initialised before the constructor body runs, so the road exists by the time the body names
    // and rebuilds its baseline. Two assemblies give two regions, 0 to 20 and 20 to 40.
    const uint32_t baseline = addRoad({addAssembly(), addAssembly()});
    CxDbObjectId editor;

    SectionEditing() {
        corridor->setBaselineName(baseline, "Main");
        corridor->rebuildAll(true);
        // Lets go of the fixture's own open corridor, because the helpers below open the same
        // object again by its id, for writing too.
        corridor = {};
        // Building the road must not be undoable: opening the editor is then the first step in the
        // history, and a test can undo just past it.
        drawing.undo().clear();
        command("RVCVIEWEDITCORRIDORSECTION", [&](RvcDbCorridor&) { editor = openSectionEditor(id); });
    }
    // The scope is declared first and the opened corridor is a temporary of the last statement, so
    // the corridor closes before the command ends.
    template <class Work> void command(const char* name, Work work) {
        const CommandScope scope(drawing, name);
        work(*open<RvcDbCorridor>(id, Access::write));
    }
    // Gives an empty state when the editor data cannot be opened, so a check then fails on its
    // values and not on a null pointer.
    RvcCSVEditorState state() const {
        const auto data = open<RvcCSVEditorData>(editor, Access::read);
        return data ? data->state() : RvcCSVEditorState();
    }
    // Moving is a command of its own and so a separate undo step: undoing a later edit does not
    // take back the move before it.
    void moveTo(double station) {
        command("MOVE", [&](RvcDbCorridor&) { open<RvcCSVEditorData>(editor, Access::write)->moveToStation(station); });
    }
    // Leaves out the sections beyond the given station. The alignment runs on past the regions and
    // has stations there that the tests do not want to list.
    Stations sectionsUpTo(double last) const {
        Stations sections = state().sectionStations;
        std::erase_if(sections, [&](double each) { return each > last; });
        return sections;
    }
    // Looks for the station among the x values of the feature line and returns the y beside it,
    // the elevation. The comparison is exact, so it finds only stations where the corridor has a
    // section and gives noValue elsewhere.
    double edgeAt(double station) const {
        const auto road = open<RvcDbCorridor>(id, Access::read);
        const auto line = road->getFeatureLineStationElevations({.baseline = baseline, .code = "Edge"});
        const auto found = std::ranges::find(line, station, &CxGePoint2d::x);
        return found == line.end() ? noValue : found->y;
    }
};

// The regions meet at 20, yet that station is listed once.
TEST_F(SectionEditing, ChangesOneSectionAndTheRoadFollows) {
    EXPECT_EQ(editedCorridor(&drawing), id);
    EXPECT_EQ(sectionsUpTo(40), (Stations{0, 10, 20, 30, 40}));
    EXPECT_EQ(state().baselineChoices.size(), 1u);
    const double before = edgeAt(10);

    moveTo(10);
    command("EDIT", [&](RvcDbCorridor& road) {
        const CxDbObjectId lane = region(baseline, 0).assemblyData.getSubassemblyIds().front();
        // Checked before the next line dereferences the same result. A failed assertion leaves
        // only the lambda, and the test goes on after the command.
        ASSERT_TRUE(road.overrideSubassemblyParamAtStation({baseline, 10, lane}, "Width", ParamKind::real));
        road.overrideSubassemblyParamAtStation({baseline, 10, lane}, "Width", ParamKind::real)->set(9.0);
        EXPECT_EQ(road.rebuildStation(baseline, 10), Crvx::eOk);
    });
    // The lane falls by 2 percent and grows from 4 to 9, so its edge lies 0.02 * 5 = 0.1 lower.
    EXPECT_NEAR(edgeAt(10), before - 0.02 * 5, 1e-9);
    EXPECT_EQ(state().flaggedStations, Stations{10});
    EXPECT_EQ(state().currentStation, 10);

    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeAt(10), before, 1e-9) << "the old section is back";
    EXPECT_TRUE(state().flaggedStations.empty());
    // The move to 10 was an earlier command, so undoing the edit leaves the editor where it
    // stands.
    EXPECT_EQ(state().currentStation, 10);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(state().flaggedStations, Stations{10});
}

TEST_F(SectionEditing, FollowsWhatOthersDoToTheRoad) {
    moveTo(30);
    command("CUT", [&](RvcDbCorridor& road) {
        // The second region shrinks from 20-40 to 35-40, which leaves the editor's station 30
        // between the regions.
        road.setRegionStartStation(baseline, 1, 35, false);
        road.setName("Bypass");
    });
    EXPECT_EQ(state().regionRanges, (std::vector<StationSpan>{{0, 20}, {35, 40}}));
    EXPECT_EQ(state().currentStation, 0) << "nothing is left at 30";
    EXPECT_EQ(state().corridorName, "Bypass");
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(state().regionRanges, (std::vector<StationSpan>{{0, 20}, {20, 40}}));
    // The jump to 0 happened within the undone command, so the position comes back together with
    // the region.
    EXPECT_EQ(state().currentStation, 30);
    EXPECT_EQ(sectionsUpTo(40), (Stations{0, 10, 20, 30, 40}));

    // The opened corridor is a temporary that closes at the end of this statement. By then the
    // sections must have followed and the corridor must be rebuilt, although no command ends here.
    open<RvcDbCorridor>(id, Access::write)->setRegionEndStation(baseline, 1, 30, false); // by no command
    EXPECT_EQ(sectionsUpTo(30), (Stations{0, 10, 20, 30}));
    EXPECT_FALSE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());

    // 14 lies between the sections at 10 and 20, so it is kept as a visited station. The earlier
    // move to 30 left no such entry, as 30 has a section.
    moveTo(14);
    EXPECT_EQ(state().visitedStations, Stations{14});
    const CxDbObjectId other = addShortRoad(drawing).alignment;
    command("REPLACE", [&](RvcDbCorridor& road) { road.setBaselineAlignment(baseline, other); });
    EXPECT_EQ(state().baselineAlignmentId, other);
    EXPECT_TRUE(state().visitedStations.empty()) << "14 was a station of the old road";

    std::vector<ProfilePoint> points = open<RvcDbVAlignment>(road.profile, Access::read)->points();
    const double level = *open<RvcDbVAlignment>(road.profile, Access::read)->elevationAt(50);
    // Both points go in after the first one. The point at 50 takes the elevation that the profile
    // already has there, and the one at 73 adds a new break. The regions end at 30 by now, so a
    // section at 73 can only come from the profile.
    points.insert(points.begin() + 1, {{50, level}, {73, 14}});
    open<RvcDbVAlignment>(road.profile, Access::write)->setPoints(points);
    EXPECT_TRUE(holdsStation(state().sectionStations, 73)) << "its stations come from the lines, no region is there";
}

TEST_F(SectionEditing, ShowsEditsOfARoadThatIsRebuiltAutomatically) {
    open<RvcDbCorridor>(id, Access::write)->setRebuildAutomatic(true);
    moveTo(10);
    // Halving the distance in the first region adds sections at 5 and 15 up to station 20, without
    // a call to rebuild.
    command("EDIT", [&](RvcDbCorridor& road) { road.setRegionTangentFrequency(baseline, 0, 5); });
    EXPECT_EQ(sectionsUpTo(20), (Stations{0, 5, 10, 15, 20}));
    // Stands on a section that exists only at the closer spacing. When the spacing returns to 10
    // the section goes, and the editor falls back to 0; undo restores both the section and the
    // position.
    moveTo(5);
    command("EDIT", [&](RvcDbCorridor& road) { road.setRegionTangentFrequency(baseline, 0, 10); });
    EXPECT_EQ(state().currentStation, 0);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(sectionsUpTo(20), (Stations{0, 5, 10, 15, 20}));
    EXPECT_EQ(state().currentStation, 5);
}

TEST_F(SectionEditing, AsksOnceForARebuildThatFails) {
    const CxDbObjectId good = addAssembly(), bad = addAssembly();
    const CxDbObjectId lane = open<RvcDbAssembly>(bad, Access::read)->getAssemblyData().getSubassemblyIds().front();
    // Names a library that does not exist, so the lane's code cannot be loaded and a rebuild with
    // this assembly must fail.
    open<RvcDbSubassembly>(lane, Access::write)->setAssemblyAndClassName({"Missing.dll", "Lane"});
    // Empties the log after the setup, so that the count below holds only what the edit reports.
    eventLog(&drawing).clear();
    command("EDIT", [&](RvcDbCorridor& road) { road.setRegionAssembly(baseline, 0, bad); });
    EXPECT_TRUE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());
    const size_t messages = eventLog(&drawing).size();
    // Opens the corridor for writing but changes nothing. The corridor is still out of date, and
    // the unchanged message count shows that the failed rebuild is not tried a second time.
    command("LOOK", [](const RvcDbCorridor&) {});
    EXPECT_EQ(messages, 2u) << "the region has failed, and code is missing";
    EXPECT_EQ(eventLog(&drawing).size(), messages);
    // A real change lifts that restraint: with a working assembly the rebuild runs again and the
    // corridor is up to date.
    command("EDIT", [&](RvcDbCorridor& road) { road.setRegionAssembly(baseline, 0, good); });
    EXPECT_FALSE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());
}

TEST_F(SectionEditing, OutlivesWhatTheRoadIsMadeOf) {
    moveTo(30);
    const CxDbObjectId assembly = *open<RvcDbCorridor>(id, Access::read)->regionAssembly(baseline, 1);
    // Erases the assembly of the region in which the editor stands. Undo has to bring back the
    // assembly, the region and the position at 30 together.
    command("ERASE", [&](RvcDbCorridor&) { open<RvcDbAssembly>(assembly, Access::write)->erase(); });
    EXPECT_EQ(state().regionRanges.size(), 1u) << "its region goes too";
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(state().currentStation, 30);

    // The corridor loses its only baseline but stays, and so does the editor: its state is empty
    // until undo fills it again.
    command("DELETE", [&](RvcDbCorridor& road) { EXPECT_TRUE(road.deleteBaseline(baseline)); });
    EXPECT_TRUE(state().sectionStations.empty() && state().baselineChoices.empty());
    EXPECT_TRUE(state().baselineAlignmentId.isNull());
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(state().currentStation, 30);
    EXPECT_EQ(sectionsUpTo(40), (Stations{0, 10, 20, 30, 40}));
}

TEST_F(SectionEditing, StaysOnItsBaselineWhenOneBeforeItGoes) {
    const CxDbObjectId second = addShortRoad(drawing).alignment, third = addShortRoad(drawing).alignment;
    command("ADD", [&](RvcDbCorridor& road) {
        road.addBaseline(second);
        road.addBaseline(third);
    });
    // Index 1 is the baseline on the second alignment, since the fixture's own has index 0.
    command("CHOOSE", [&](RvcDbCorridor&) { open<RvcCSVEditorData>(editor, Access::write)->setBaseline(1, ""); });
    // Deleting index 0 moves the chosen baseline from index 1 to 0. An editor that kept the bare
    // number would now show the third alignment.
    command("DELETE", [&](RvcDbCorridor& road) { road.deleteBaseline(0); });
    EXPECT_EQ(state().baselineAlignmentId, second);
    EXPECT_EQ(state().baselineIndex, 0u);
}

TEST_F(SectionEditing, LeavesNothingInTheDrawing) {
    // Counted while the editor is open, to show that erase and undo bring back the same number of
    // objects and add none.
    const size_t objects = objectsOf<CxDbObject>(&drawing).size();
    command("ERASE", [&](RvcDbCorridor& road) { EXPECT_EQ(road.erase(), Crvx::eOk); });
    EXPECT_TRUE(editedCorridor(&drawing).isNull());
    EXPECT_TRUE(editor.isErased());
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(editedCorridor(&drawing), id) << "the editor is open again";
    EXPECT_EQ(objectsOf<CxDbObject>(&drawing).size(), objects);

    // This second undo takes back the opening done in the constructor, the first step after the
    // history was cleared.
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(editedCorridor(&drawing).isNull()) << "it was never opened";
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(editedCorridor(&drawing), id);

    command("CLOSE", [&](RvcDbCorridor&) { closeSectionEditor(drawing); });
    EXPECT_TRUE(RvcCSVEditorData::find(&drawing).isNull());
    // The id is valid but belongs to an alignment, not a corridor, so no editor opens.
    EXPECT_TRUE(openSectionEditor(road.alignment).isNull());
}

TEST_F(SectionEditing, SaysWhatHasChanged) {
    Note::registerClass();
    const auto watcher = drawing.add(std::make_unique<Note>())->objectId();
    // The note is an object in the drawing that follows the editor data and so receives its change
    // notifications.
    open<Note>(watcher, Access::write)->follow(editor);
    std::set<uint32_t> heard;
    // Installs the reaction for the rest of this test. It refers to the set above, which is
    // declared first and so outlives it.
    const ValueScope listening(Note::reaction(), {[&](Note&, const RelatedChange& change) {
                                   for (const CxDbChangeInformation& each : change.what)
                                       heard.insert(each.kind);
                               }});
    const auto heardAt = [&](double station) {
        // Cleared before the move, so the result holds the kinds that this one move sends out.
        heard.clear();
        moveTo(station);
        return heard;
    };
    using namespace EditorChange;
    EXPECT_EQ(heardAt(10), std::set{stationInRegion});
    EXPECT_EQ(heardAt(40), std::set{stationInOtherRegion});
    // 33 is in the same region as 40 but has no section, so the list of stations changes as well.
    EXPECT_EQ(heardAt(33), (std::set{stationInRegion, stations}));
}

TEST_F(SectionEditing, KnowsTheGroundOfARegion) {
    const auto road = open<RvcDbCorridor>(id, Access::read);
    const CxGePoint3dArray outline = regionOutlinePolygon(*road, baseline, 1);
    // Sections at 20, 30 and 40 give three points on either side, and the first point is repeated
    // at the end: 3 + 3 + 1 = 7.
    ASSERT_EQ(outline.size(), 7u) << "three sections, and closed";
    // Points 0 to 2 run forward along the baseline. Point 3 starts the way back at the far end, 4
    // to the right, which is the width of the lane.
    EXPECT_TRUE(outline[0].isEqualTo({20, 0, 20}, 1e-9) && outline[3].isEqualTo({40, -4, 40}, 1e-9));
    EXPECT_EQ(outline[0], outline[6]);
    // The baseline has regions 0 and 1 only; an index past them gives an empty outline.
    EXPECT_TRUE(regionOutlinePolygon(*road, baseline, 2).empty());
}

TEST_F(SectionEditing, ShowsWhereItStands) {
    const CxDbObjectId view =
        drawing.add(std::make_unique<RvcDbProfileView>(road.alignment, CxGePoint2d{0, 500}))->objectId();
    const CxDbObjectId slider = RvcDbCSVStationSlider::findOrCreate(drawing);
    const auto lines = [&] {
        Picture picture = drawOne(*open<RvcDbCSVStationSlider>(slider, Access::read));
        EXPECT_EQ(picture.size(), 2u) << "in plan and in the profile view";
        // Keeps the indexing below valid when the count is wrong: the test then reports a failure
        // and does not read past the end.
        picture.resize(2);
        return std::pair(picture[0].points, picture[1].points);
    };
    moveTo(10);
    auto [plan, profile] = lines();
    ASSERT_EQ(plan.size(), 2u);
    // The lane lies on one side and is 4 wide, so the line runs from the baseline to 1.5 * 4 = 6
    // on that side.
    EXPECT_TRUE(plan[0].isEqualTo({10, 0, 0}, 1e-9) && plan[1].isEqualTo({10, -6, 0}, 1e-9)) << "1.5 times the lane";
    EXPECT_EQ(profile[0].x, open<RvcDbProfileView>(view, Access::read)->toDrawing(10, 0)->point.x);

    // The regions end at 40. Without a section to measure, the line reaches a fixed 15 to both
    // sides.
    moveTo(90);
    std::tie(plan, profile) = lines();
    EXPECT_TRUE(plan[0].isEqualTo({90, 15, 0}, 1e-9) && plan[1].isEqualTo({90, -15, 0}, 1e-9)) << "there is no region";

    // Resets the mark left by earlier changes, so that the next check can only see the effect of
    // the new colour.
    open<RvcDbCSVStationSlider>(slider, Access::read)->recordGraphicsModified(false);
    setValue(*open<RvcDbSettings>(commandSettings(&drawing, sectionViewSettings), Access::write), attr::sliderColour,
             CxCmColor::index(1));
    EXPECT_TRUE(open<RvcDbCSVStationSlider>(slider, Access::read)->isGraphicsModified()) << "it has another colour";

    // The slider belongs to the open editor: erasing it directly is refused, while closing the
    // editor removes it.
    EXPECT_EQ(open<RvcDbCSVStationSlider>(slider, Access::write)->erase(), Crvx::eEraseRefused);
    closeSectionEditor(drawing);
    EXPECT_TRUE(slider.isErased());
}

TEST_F(SectionEditing, ShowsWhereItStandsInANewProfileView) {
    const CxDbObjectId slider = RvcDbCSVStationSlider::findOrCreate(drawing);
    open<RvcDbCSVStationSlider>(slider, Access::read)->recordGraphicsModified(false);
    // The view is added after the slider exists. Nothing touches the slider here, yet it has to be
    // drawn again to show its line in the new view.
    drawing.add(std::make_unique<RvcDbProfileView>(road.alignment, CxGePoint2d{0, 500}));
    EXPECT_TRUE(open<RvcDbCSVStationSlider>(slider, Access::read)->isGraphicsModified());
}

TEST_F(SectionEditing, IsNotOpenInSavedAndCopiedDrawings) {
    command("OPEN", [&](RvcDbCorridor&) { editor = openSectionEditor(id, 3); });
    // The grid must exist in this drawing first, or its absence from the two copies would show
    // nothing.
    EXPECT_FALSE(RvcDbCSVGrid::find(&drawing, false).isNull());
    const auto again = reopened(drawing);
    EXPECT_TRUE(editedCorridor(again.get()).isNull());
    EXPECT_TRUE(RvcDbCSVGrid::find(again.get(), false).isNull());
    // Despite its name, the call creates nothing in a drawing where no editor is open.
    EXPECT_TRUE(RvcDbCSVStationSlider::findOrCreate(*again).isNull());

    // Inserting copies the objects into another database, a different way from saving and reading,
    // and the editor must not come along on it either.
    CxDbDatabase other;
    insertDrawing(other, drawing);
    EXPECT_TRUE(editedCorridor(&other).isNull());
    EXPECT_TRUE(RvcDbCSVGrid::find(&other, false).isNull());
    EXPECT_TRUE(RvcDbCSVStationSlider::findOrCreate(other).isNull());
}

} // namespace
