#include "roadway/corridor/rebuild/cross_section.h"

#include "roadway/roadwaystate/roadway_state.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

/// A lane that gets wider from 4 to 6, slowly at both ends. There are results at 0, 10 and 20.
struct CrossSections : RebuildTest {
    const uint32_t baseline = addRoad({addAssembly()});
    const CxDbObjectId lane = region(0, 0).assemblyData.getSubassemblyIds().front();

    CrossSections() {
        corridor.close(); // so that it hears of changes
        widenAlongRoad(baseline, lane);
        open<RvcDbCorridor>(id, Access::write)->rebuildAll(true);
    }
    double widthAt(double station) {
        const auto opened = open<RvcDbCorridor>(id, Access::read);
        const auto section = crossSectionAt(model, model.baselines[0], region(0, 0), station);
        return section ? section->data.getSubassemblyData(lane)->point(1)->y : noValue;
    }
};

constexpr double asComputed = 4.25, asBuilt = 4.5; // at station 5

} // namespace

TEST_F(CrossSections, AreComputedInAnyDrawing) {
    EXPECT_NEAR(widthAt(5), asComputed, 1e-9);
    CxDbDatabase other;
    const WorkingDatabase present(&other);
    EXPECT_NEAR(widthAt(5), asComputed, 1e-9);
    EXPECT_EQ(widthAt(21), noValue) << "there is no road";
}

TEST_F(CrossSections, LieBetweenResultsWhereTheRoadWouldComeOutOtherwise) {
    drawing.undo().clear();
    const std::pair<const char*, std::function<void()>> cases[]{
        {"frozen", [&] { open<RvcDbCorridor>(id, Access::write)->setCorridorStatic(true); }},
        {"edited assembly",
         [&] {
             const auto edited = open<RvcDbSubassembly>(lane, Access::write);
             edited->setDoubleParam("Width", 9);
             edited->runInLayout();
         }},
        {"edited result",
         [&] {
             open<RvcDbCorridor>(id, Access::write)->movePointsAtStation({0, 10, lane}, 1, 0, 0.1);
         }},
    };
    for (const auto& [what, change] : cases) {
        {
            const CommandScope command(drawing, "EDIT");
            change();
        }
        EXPECT_NEAR(widthAt(5), asBuilt, 1e-9) << what;
        EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
        EXPECT_NEAR(widthAt(5), asComputed, 1e-9) << what;
    }
    Lane::onRun = [] { throw std::runtime_error("A file is missing."); };
    EXPECT_NEAR(widthAt(5), asBuilt, 1e-9) << "failing code";
    Lane::onRun = nullptr;
    {
        const auto hidden = open<RvcDbCorridor>(id, Access::write);
        hidden->setRegionVisible(0, 0, false);
        hidden->rebuildAll(false);
    }
    EXPECT_EQ(widthAt(5), noValue) << "hidden";
}

TEST_F(CrossSections, AreComputedAlsoWhereAPartOfTheAssemblyHasNeverDrawnAnything) {
    const CxDbObjectId failing = addLane();
    open<RvcDbAssembly>(region(0, 0).assemblyId, Access::write)->addSubassembly(failing, "Right");
    Lane::onRun = [&] {
        const RvcDbRoadwayState& state = *RvcDbRoadwayState::getRoadwayState(&drawing);
        if (state.imp().context.subassemblyId == failing) throw std::runtime_error("It has no target.");
    };
    open<RvcDbCorridor>(id, Access::write)->rebuildAll(false);
    EXPECT_NEAR(widthAt(5), asComputed, 1e-9);
}
