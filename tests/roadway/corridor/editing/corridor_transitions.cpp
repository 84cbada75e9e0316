#include "platform/host/db/clone.h"
#include "platform/host/db/curve.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/support/reopened.h"

namespace {

struct CorridorTransitions : CorridorTest {
    const CxDbObjectId lane = drawing.add(std::make_unique<CxDbPoint>())->objectId();
    const uint32_t line = addBaseline({{0, 100}, {100, 200}});
    const Guid guid = model.baselines[line].guid;

    RvcCorridorTransitionGroup group(double start, double end) const {
        RvcCorridorTransitionGroup group;
        group.baseline = guid;
        group.saByRegion.emplace(model.baselines[line].regions[0].stations.guid, lane);
        RvcCorridorTransition& transition = group.transitions.emplace_back();
        transition.param = "Width";
        transition.startStation = start;
        transition.endStation = end;
        transition.startValue = transition.endValue = 1.0;
        return group;
    }
};

TEST_F(CorridorTransitions, BelongToTheirBaseline) {
    RvcCorridorTransitionGroup foreign = group(1, 2);
    foreign.baseline = Guid::create();
    EXPECT_TRUE(corridor->setTransitionGroups(guid, {group(50, 150), foreign}));
    EXPECT_EQ(corridor->getTransitionGroups(guid).size(), 1u);
    EXPECT_FALSE(corridor->setTransitionGroups(foreign.baseline, {foreign}));
    EXPECT_TRUE(corridor->getTransitionGroups(foreign.baseline).empty());
}

TEST_F(CorridorTransitions, AddStationsInsideRegions) {
    corridor->setTransitionGroups(guid, {group(50, 150), group(150, 200)});
    EXPECT_EQ(model.regionTransitionStations(line, 0), (std::set<double>{50}));
    EXPECT_EQ(model.regionTransitionStations(line, 1), (std::set<double>{150}));
    EXPECT_TRUE(model.regionTransitionStations(line, 2).empty());
}

TEST_F(CorridorTransitions, ConcernBothRegionsWhereTheseMeetAtTheirEnd) {
    RvcCorridorTransitionGroup widening = group(50, 100);
    widening.saByRegion.emplace(model.baselines[line].regions[1].stations.guid, lane);
    corridor->setTransitionGroups(guid, {widening});
    settle();
    widening.transitions[0].endValue = 2.0;
    corridor->setTransitionGroups(guid, {widening});
    EXPECT_EQ(model.baselines[line].markedRegions(), (std::vector<uint32_t>{0, 1}));
}

TEST_F(CorridorTransitions, StayWhenTheirBaselineOrRegionGetsAnotherGuid) {
    corridor->setTransitionGroups(guid, {group(50, 150)});
    drawing.undo().clear();
    const Guid renamed = Guid::create(), region = Guid::create();
    const auto rename = [&](auto& c) { return c.setBaselineGuid(line, renamed) && c.setRegionGuid(line, 0, region); };
    isUndone(rename);
    EXPECT_EQ(corridor->getTransitionGroups(guid).size(), 1u);
    rename(*corridor);
    ASSERT_EQ(corridor->getTransitionGroups(renamed).size(), 1u);
    EXPECT_EQ(corridor->getTransitionGroups(renamed)[0].baseline, renamed);
    EXPECT_TRUE(corridor->getTransitionGroups(renamed)[0].saByRegion.contains(region));
}

TEST_F(CorridorTransitions, ComeBackWithTheDrawingAndWithUndo) {
    {
        const CommandScope command(drawing, "EDIT");
        corridor->setTransitionGroups(guid, {group(50, 150)});
    }
    const auto stored = corridor->getTransitionGroups(guid);
    settle();
    {
        const CommandScope command(drawing, "EDIT");
        corridor->setTransitionGroups(guid, stored);
        EXPECT_FALSE(corridor->isOutOfDate());
        corridor->setTransitionGroups(guid, {});
        EXPECT_TRUE(corridor->isOutOfDate());
    }
    corridor.close();
    drawing.undo().undo();
    EXPECT_EQ(open<RvcDbCorridor>(id, Access::read)->getTransitionGroups(guid), stored);
    EXPECT_FALSE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());

    const auto read = reopened(drawing);
    const auto again = open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::read);
    ASSERT_EQ(again->getTransitionGroups(guid).size(), 1u);
    EXPECT_EQ(again->getTransitionGroups(guid)[0].saByRegion.begin()->second, read->getCxDbObjectId(lane.handle()));

    open<RvcDbCorridor>(id, Access::write)->setTransitionGroups(guid, {});
    const auto without = reopened(drawing);
    EXPECT_TRUE(
        open<RvcDbCorridor>(without->getCxDbObjectId(id.handle()), Access::read)->getTransitionGroups(guid).empty());
}

TEST_F(CorridorTransitions, AreCopiedWithTheirCorridorWhateverTheyDrive) {
    RvcCorridorTransitionGroup mixed = group(50, 150);
    mixed.transitions.push_back(mixed.transitions[0]);
    mixed.transitions[1].param = "Depth";
    corridor->setTransitionGroups(guid, {mixed});
    corridor.close();
    const auto copy = open<RvcDbCorridor>(cloneObjects({id}).find(id), Access::read);
    ASSERT_TRUE(copy);
    ASSERT_EQ(copy->getTransitionGroups(guid).size(), 2u) << "one for each parameter";
    for (const RvcCorridorTransitionGroup& each : copy->getTransitionGroups(guid))
        EXPECT_EQ(each.saByRegion, mixed.saByRegion);
}

TEST_F(CorridorTransitions, DriveTheCopiedSubassemblyInAnotherDrawing) {
    corridor->setTransitionGroups(guid, {group(50, 150)});
    corridor.close();
    CxDbDatabase other;
    for (int i = 0; i < 5; ++i)
        other.add(std::make_unique<CxDbPoint>()); // so that handles differ
    const IdMap ids = cloneObjects({lane, id}, other.modelSpace());
    ASSERT_FALSE(ids.find(lane).isNull());
    const auto read = reopened(other);
    const auto copy = open<RvcDbCorridor>(read->getCxDbObjectId(ids.find(id).handle()), Access::read);
    ASSERT_TRUE(copy);
    ASSERT_EQ(copy->getTransitionGroups(guid).size(), 1u);
    EXPECT_EQ(copy->getTransitionGroups(guid)[0].saByRegion.begin()->second,
              read->getCxDbObjectId(ids.find(lane).handle()));
}

} // namespace
