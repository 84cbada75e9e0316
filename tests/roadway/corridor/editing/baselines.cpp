#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/made_from.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/roadway/corridor/model/following_line.h"
#include "tests/support/road_lines.h"

#include <functional>

namespace {

TEST_F(CorridorTest, BaselinesComeAfterThoseThatTheyFollow) {
    registerClass({"FollowingLine", "RvcDbFeatureLine"});
    const auto addFollowing = [&](CxDbObjectId followed, uint32_t baseline) {
        const auto line = drawing.add(std::make_unique<FollowingLine>(followed, baseline));
        corridor->addBaseline(line->objectId(), true);
    };
    addBaseline();
    addFollowing(id, 0);
    addFollowing(id, 3);
    addFollowing(id, 1);
    addFollowing(road.alignment, 0); // not this corridor
    EXPECT_EQ(corridor->getBaselineDependencyLevels(),
              (std::map<int, std::vector<uint32_t>>{{1, {1}}, {2, {3}}, {3, {2}}}));
}

TEST_F(CorridorTest, FeatureLinesCannotFollowWhatIsBuiltFromThem) {
    addBaseline({{0, 100}});
    const auto addLine = [&] {
        return drawing.add(std::make_unique<RvcDbFeatureLine>(CxGePoint3dArray{{0, 0, 0}, {99, 0, 0}}))->objectId();
    };
    const CxDbObjectId kerb = addLine(), path = addLine();
    EXPECT_TRUE(canFollow(kerb, *corridor, 0));
    corridor->setRegionTarget({0, 0, road.alignment, ParamKind::offsetTargets}, "Edge",
                              std::vector<TesObjectReference>{kerb});
    EXPECT_FALSE(canFollow(kerb, *corridor, 0)) << "a lane reaches there";
    const uint32_t beside = corridor->addBaseline(path, true);
    EXPECT_TRUE(canFollow(path, *corridor, 0));
    EXPECT_FALSE(canFollow(path, *corridor, beside)) << "which runs along it";
}

TEST_F(CorridorTest, EveryChangeOfTheStructureMarksWhatIsOutOfDate) {
    struct Case {
        const char* what;
        std::function<bool()> change;
        std::vector<BuildState> baselines; // afterwards
    };
    constexpr auto old = BuildState::outOfDate, partly = BuildState::partly, current = BuildState::upToDate;
    addBaseline({{0, 100}, {100, 200}});
    addBaseline({{0, 100}});
    const Case cases[] = {
        {"frequency", [&] { return corridor->setRegionTargetCurveFrequency(0, 1, 5); }, {partly, current}},
        {"region", [&] { return corridor->deleteRegion(0, 0); }, {partly, current}},
        {"shown", [&] { return corridor->setRegionVisible(1, 0, false); }, {current, partly}},
        {"start", [&] { return corridor->setRegionStartStation(1, 0, 5, false); }, {current, partly}},
        {"profile", [&] { return corridor->setBaselineProfile(1, {}); }, {current, old}},
        {"baseline", [&] { return corridor->addBaseline(road.alignment) == 2; }, {current, current, old}},
        {"baselines", [&] { return corridor->deleteBaseline(0); }, {current, current}},
    };
    for (const Case& each : cases) {
        settle();
        EXPECT_TRUE(each.change()) << each.what;
        EXPECT_EQ(model.buildState(), old) << each.what;
        std::vector<BuildState> states;
        for (const CorridorBaseline& baseline : model.baselines)
            states.push_back(baseline.buildState());
        EXPECT_EQ(states, each.baselines) << each.what;
    }

    settle();
    EXPECT_TRUE(corridor->setRegionTargetCurveFrequency(0, 0, 10)) << "as it is";
    EXPECT_FALSE(corridor->deleteRegion(0, 7));
    EXPECT_FALSE(corridor->setRegionCurveMidOrdinate(7, 0, 1));
    EXPECT_FALSE(corridor->isOutOfDate());
}

TEST_F(CorridorTest, BaselineThatIsOutOfDateAsAWholeStaysSo) {
    addBaseline();
    settle();
    model.setBaselineStateWithUndo(0, BuildState::partly);
    EXPECT_EQ(model.buildState(), BuildState::partly);
    model.markBaselineOutOfDate(0);
    model.setBaselineStateWithUndo(0, BuildState::partly);
    EXPECT_EQ(model.baselines[0].buildState(), BuildState::outOfDate);
    EXPECT_EQ(model.buildState(), BuildState::partly);
}

TEST_F(CorridorTest, BaselinesAreKnownByTheirGuids) {
    for (int i = 0; i < 3; ++i)
        addBaseline({{0, 100}});
    const Guid first = *corridor->getBaselineGuid(0), last = *corridor->getBaselineGuid(2);
    EXPECT_TRUE(corridor->deleteBaselines({first, Guid(), Guid::create()}));
    EXPECT_EQ(corridor->baselineIndexFromGuid(last), 1u);
    EXPECT_FALSE(corridor->deleteBaselines({first}));

    const Guid other = Guid::create();
    EXPECT_TRUE(corridor->setBaselineGuid(1, other));
    EXPECT_EQ(corridor->getBaselineGuid(1), other);
    EXPECT_FALSE(corridor->setBaselineGuid(2, other));
}

TEST_F(CorridorTest, StationsStayOnAnotherAlignment) {
    addBaseline({{20, 120}});
    const CxDbObjectId other = addStraight(drawing, {0, 50}, 500);
    EXPECT_TRUE(corridor->setBaselineSource(0, other, false));
    EXPECT_EQ(spanOf(0, 0), (StationSpan{20, 120}));

    auto alignment = open<RvcDbAlignment>(other, Access::write);
    alignment->setPath({{0, 50}, 0, 1000, {{500}}});
    model.relocateBaselineStationReferences(0, *alignment);
    EXPECT_NEAR(spanOf(0, 0).start, 1020, 1e-9) << "they follow the new one";
}

TEST_F(CorridorTest, PlainStationsStayAndOnlyEndsThatFollowTheAlignmentMove) {
    corridor->setStationReferenceKind(StationReferenceKind::plainStations);
    addBaseline({{20, 80}});
    corridor->insertRegion(0, {}, {});
    const auto alignment = open<RvcDbAlignment>(road.alignment, Access::write);
    alignment->setPath({{0, 0}, 0, 0, {{300}}});
    model.relocateBaselineStationReferences(0, *alignment);
    EXPECT_EQ(spanOf(0, 0), (StationSpan{20, 80}));
    EXPECT_EQ(spanOf(0, 1), (StationSpan{0, 300}));
}

} // namespace
