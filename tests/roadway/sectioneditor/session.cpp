#include "roadway/sectioneditor/session.h"

#include "platform/base/viewport_editor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/sectioneditor/editor_data.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

using Stations = std::vector<double>;

/// A designer walks along two regions that meet at station 20.
struct SectionEditing : RebuildTest {
    const uint32_t baseline = addRoad({addAssembly(), addAssembly()});
    CxDbObjectId editor;

    SectionEditing() {
        corridor->setBaselineName(baseline, "Main");
        corridor->rebuildAll(true);
        corridor = {};
        drawing.undo().clear();
        command("RVCVIEWEDITCORRIDORSECTION", [&](RvcDbCorridor&) { editor = openSectionEditor(id); });
    }
    template <class Work> void command(const char* name, Work work) {
        const CommandScope scope(drawing, name);
        work(*open<RvcDbCorridor>(id, Access::write));
    }
    RvcCSVEditorState state() const {
        const auto data = open<RvcCSVEditorData>(editor, Access::read);
        return data ? data->state() : RvcCSVEditorState();
    }
    void moveTo(double station) {
        command("MOVE", [&](RvcDbCorridor&) { open<RvcCSVEditorData>(editor, Access::write)->moveToStation(station); });
    }
    Stations sectionsUpTo(double last) const {
        Stations sections = state().sectionStations;
        std::erase_if(sections, [&](double each) { return each > last; });
        return sections;
    }
    double edgeAt(double station) const {
        const auto road = open<RvcDbCorridor>(id, Access::read);
        const auto line = road->getFeatureLineStationElevations({.baseline = baseline, .code = "Edge"});
        const auto found = std::ranges::find(line, station, &CxGePoint2d::x);
        return found == line.end() ? noValue : found->y;
    }
};

TEST_F(SectionEditing, ChangesOneSectionAndTheRoadFollows) {
    EXPECT_EQ(editedCorridor(&drawing), id);
    EXPECT_EQ(sectionsUpTo(40), (Stations{0, 10, 20, 30, 40}));
    EXPECT_EQ(state().baselineChoices.size(), 1u);
    const double before = edgeAt(10);

    moveTo(10);
    command("EDIT", [&](RvcDbCorridor& road) {
        const CxDbObjectId lane = region(baseline, 0).assemblyData.getSubassemblyIds().front();
        ASSERT_TRUE(road.overrideSubassemblyParamAtStation({baseline, 10, lane}, "Width", ParamKind::real));
        road.overrideSubassemblyParamAtStation({baseline, 10, lane}, "Width", ParamKind::real)->set(9.0);
        EXPECT_EQ(road.rebuildStation(baseline, 10), Crvx::eOk);
    });
    EXPECT_NEAR(edgeAt(10), before - 0.02 * 5, 1e-9);
    EXPECT_EQ(state().flaggedStations, Stations{10});
    EXPECT_EQ(state().currentStation, 10);

    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_NEAR(edgeAt(10), before, 1e-9) << "the old section is back";
    EXPECT_TRUE(state().flaggedStations.empty());
    EXPECT_EQ(state().currentStation, 10);
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(state().flaggedStations, Stations{10});
}

TEST_F(SectionEditing, FollowsWhatOthersDoToTheRoad) {
    moveTo(30);
    command("CUT", [&](RvcDbCorridor& road) {
        road.setRegionStartStation(baseline, 1, 35, false);
        road.setName("Bypass");
    });
    EXPECT_EQ(state().regionRanges, (std::vector<StationSpan>{{0, 20}, {35, 40}}));
    EXPECT_EQ(state().currentStation, 0) << "nothing is left at 30";
    EXPECT_EQ(state().corridorName, "Bypass");
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(state().regionRanges, (std::vector<StationSpan>{{0, 20}, {20, 40}}));
    EXPECT_EQ(state().currentStation, 30);
    EXPECT_EQ(sectionsUpTo(40), (Stations{0, 10, 20, 30, 40}));

    moveTo(14);
    EXPECT_EQ(state().visitedStations, Stations{14});
    const CxDbObjectId other = addShortRoad(drawing).alignment;
    command("REPLACE", [&](RvcDbCorridor& road) { road.setBaselineAlignment(baseline, other); });
    EXPECT_EQ(state().baselineAlignmentId, other);
    EXPECT_TRUE(state().visitedStations.empty()) << "14 was a station of the old road";
}

TEST_F(SectionEditing, LeavesNothingInTheDrawing) {
    const size_t objects = objectsOf<CxDbObject>(&drawing).size();
    command("ERASE", [&](RvcDbCorridor& road) { EXPECT_EQ(road.erase(), Crvx::eOk); });
    EXPECT_TRUE(editedCorridor(&drawing).isNull());
    EXPECT_TRUE(editor.isErased());
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(editedCorridor(&drawing), id) << "the editor is open again";
    EXPECT_EQ(objectsOf<CxDbObject>(&drawing).size(), objects);

    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(editedCorridor(&drawing).isNull()) << "it was never opened";
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_EQ(editedCorridor(&drawing), id);

    command("CLOSE", [&](RvcDbCorridor&) { closeSectionEditor(drawing); });
    EXPECT_TRUE(RvcCSVEditorData::find(&drawing).isNull());
    EXPECT_TRUE(openSectionEditor(road.alignment).isNull());
}

} // namespace
