#include "platform/attributes/attribute_ids.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/editing/definition_copy.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/roadwaystate/state_data_reader.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"
#include "tests/support/road_lines.h"

namespace {

/// A road with a path beside it, which runs along an alignment and a profile of its own. The path is 1 higher than the
/// road, 10 to its right, and its stations are greater by 1000.
struct OffsetBaselines : RebuildTest {
    const CxDbObjectId assembly = addAssembly();
    const CxDbObjectId pathLane = addPathLane(assembly, 12);
    const CxDbObjectId pathAlignment = addStraight(drawing, {0, -10}, 100, 0, 1000);
    const CxDbObjectId pathProfile = addProfile(1000, 1100);

    OffsetBaselines() {
        addRoad({assembly});
        corridor->setOffsetBaselineAlignment(0, 0, "Path", {pathAlignment});
        corridor->setOffsetBaselineProfile(0, 0, "Path", {pathProfile});
        corridor->rebuildAll(false);
        eventLog(&drawing).clear();
    }

    CxDbObjectId addProfile(double start, double end, double elevation = 50) {
        const std::vector<ProfilePoint> points{{start, elevation}, {end, elevation}};
        return ::addProfile(drawing, pathAlignment, points);
    }
    /// The inner edge of the path at a station of the road, as it is placed for drawing cross-sections.
    CxGePoint3d pathAt(double station) const {
        return corridor->makeStateDataReader(0, 0, station)->pointPositionAt(pathLane, 0).value_or(CxGePoint3d());
    }
    /// The places of the path's feature line.
    CxGePoint3dArray pathLine() const {
        for (const auto& lines : model.baselines[0].featureLines)
            if (!lines.owner.isMain && lines.linesByCode.contains("Crown"))
                return RvcCorridorFeatureLine::placesOf(lines.linesByCode.at("Crown")[0].points);
        return {};
    }
};

TEST_F(OffsetBaselines, FailWithTheirRegionWhenTheirProfileIsGone) {
    open<RvcDbVAlignment>(pathProfile, Access::write)->erase();
    EXPECT_EQ(corridor->rebuildAll(true), Crvx::eErased);
    EXPECT_EQ(region(0, 0).build.state(), BuildState::outOfDate);
    ASSERT_EQ(eventLog(&drawing).size(), 1u);
    EXPECT_EQ(eventLog(&drawing)[0].kind, RvcEvent::error);
    EXPECT_EQ(region(0, 0).dataAtStation(10)->getSubassemblyData(pathLane)->pointCount(), 2u) << "the old result stays";
    EXPECT_EQ(corridor->rebuildStation(0, 10), Crvx::eErased);
    EXPECT_FALSE(corridor->getAppliedAssemblyAtStation(0, 13, true));
}

TEST_F(OffsetBaselines, MayGoTogetherWithTheirLines) {
    open<RvcDbAssembly>(assembly, Access::write)->removeOffsetBaseline("Path", true);
    open<RvcDbVAlignment>(pathProfile, Access::write)->erase();
    EXPECT_EQ(corridor->rebuildAll(true), Crvx::eOk);
}

TEST_F(OffsetBaselines, LieBesideTheRoadWhenTheirLinesAreGone) {
    open<RvcDbVAlignment>(pathProfile, Access::write)->erase();
    open<RvcDbAlignment>(pathAlignment, Access::write)->erase();
    EXPECT_EQ(corridor->rebuildAll(true), Crvx::eOk);
    EXPECT_EQ(pathAt(10).y, -12);
}

// Somebody has lowered the kerb of a path, and then leads the path another way.
TEST_F(OffsetBaselines, TakeSectionsWithThemThatWereEditedByHand) {
    corridor->movePointsAtStation({0, 10, pathLane}, 1, 0, -0.1);
    open<RvcDbAlignment>(pathAlignment, Access::write)->setPath({{-7, -10}, 0, 1000, {{100}}});
    corridor->rebuildAll(true);
    EXPECT_NEAR(pathAt(10).x, 10, 1e-9);
}

TEST_F(OffsetBaselines, SayWhereTheyHaveNoElevation) {
    const auto said = [&](CxDbObjectId profile) {
        eventLog(&drawing).clear();
        corridor->setOffsetBaselineProfile(0, 0, "Path", {profile});
        EXPECT_EQ(corridor->rebuildAll(true), Crvx::eOk);
        return eventLog(&drawing).size() == 1u ? eventLog(&drawing)[0].message : "";
    };
    EXPECT_EQ(said(pathProfile), "");
    EXPECT_NE(said(addProfile(1000, 1015)).find("1+015"), std::string::npos) << eventLog(&drawing)[0].message;
    EXPECT_EQ(pathLine().back().x, 15) << "no path is built beyond its profile";
    EXPECT_NE(said({}).find("1+020"), std::string::npos) << eventLog(&drawing)[0].message;
}

TEST_F(OffsetBaselines, FollowTheProfileThatEachRegionHasOnTheirAlignment) {
    corridor->insertRegionWithRange(0, assembly, {.tangentFrequency = 10}, {20, 40});
    corridor->setOffsetBaselineAlignment(0, 1, "Path", {pathAlignment});
    corridor->setOffsetBaselineProfile(0, 1, "Path", {addProfile(1000, 1100, 52)});
    corridor->rebuildAll(false);
    std::vector<double> elevations;
    for (const CxGePoint3d& place : pathLine())
        elevations.push_back(place.z);
    EXPECT_EQ(elevations, (std::vector<double>{50, 50, 50, 52, 52}));
}

TEST_F(OffsetBaselines, LieBesideTheRoadWhenTheirAlignmentIsGone) {
    EXPECT_EQ(pathAt(10), CxGePoint3d(10, -10, 50));
    corridor->setCorridorStatic(true); // nobody will build it again
    open<RvcDbAlignment>(pathAlignment, Access::write)->erase();
    EXPECT_EQ(pathAt(10).inPlan(), CxGePoint2d(10, -12));
    EXPECT_LT(model.extents().maxPoint().x, 21);
}

TEST_F(OffsetBaselines, TakeTheirOutlineAlongInAFrozenCorridor) {
    const auto outlineStart = [&] { return model.getOffsetBaselineOutlines().at(0).at(0); };
    const CxGePoint2d before = outlineStart();
    corridor->setCorridorStatic(true);
    corridor->setOffsetBaselineAlignment(0, 0, "Path", {addStraight(drawing, {0, -30}, 100, 0, 1000)});
    EXPECT_TRUE(outlineStart().isEqualTo({before.x, before.y - 20}, 1e-9));
}

TEST_F(OffsetBaselines, AreBuiltBesideTheRoadFromThenOn) {
    const CxGePoint3dArray line = pathLine();
    corridor.close();
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "ERASE");
        open<RvcDbAlignment>(pathAlignment, Access::write)->erase();
    }
    const auto rebuilt = [&] {
        const auto opened = open<RvcDbCorridor>(id, Access::write);
        EXPECT_EQ(opened->rebuildAll(false), Crvx::eOk);
        EXPECT_FALSE(opened->isOutOfDate());
        return pathLine();
    };
    EXPECT_EQ(rebuilt().at(1).inPlan(), CxGePoint2d(10, -12));
    drawing.undo().undo();
    EXPECT_EQ(rebuilt(), line);
}

TEST_F(OffsetBaselines, AreThereAgainWhenWhatTheyNeedCameBackWhileTheCorridorWasAway) {
    corridor.close();
    const auto setErased = [&](CxDbObjectId id, bool erased) {
        const CommandScope command(drawing, erased ? "ERASE" : "OOPS");
        open<CxDbObject>(id, Access::write, {.acceptErased = true})->erase(erased);
    };
    for (const CxDbObjectId input : {pathAlignment, road.alignment, assembly}) {
        setErased(input, true);
        setErased(id, true);
        setErased(input, false);
        setErased(id, false);
        ASSERT_EQ(model.baselineCount(), 1u);
        ASSERT_EQ(model.baselines[0].regions.size(), 1u);
        EXPECT_EQ(region(0, 0).offsetBaselines.at(0).offsetAlignmentId, pathAlignment);
    }
}

TEST_F(OffsetBaselines, StayWithACopyOfTheCorridorInAFile) {
    CxDbObjectId copyId;
    {
        auto copy = drawing.add(std::make_unique<RvcDbCorridor>());
        copyId = copy->objectId();
        copy->imp().setAttributeValue({attr::withoutResults, true});
        ASSERT_TRUE(copyCorridorDefinition(*corridor, *copy, [](CxDbObjectId id) { return id; }));
        EXPECT_EQ(copy->imp().extents().minPoint().y, model.extents().minPoint().y);
    }
    const auto saved = reopened(drawing);
    const auto copy = open<RvcDbCorridor>(saved->getCxDbObjectId(copyId.handle()), Access::read);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getRegionOffsetBaselineNames(0, 0), std::vector<std::string>{"Path"});
    EXPECT_EQ(copy->getOffsetBaselineStationMap(0, 0, "Path"), (StationPairs{{0, 1000}, {10, 1010}, {20, 1020}}));
    EXPECT_EQ(copy->regionBoundaryPoints(0, 0, "Path", false)->at(10).right, CxGePoint2d(10, -14));
}

TEST_F(OffsetBaselines, WaitWhileTheirRegionHasAnAssemblyWithoutThem) {
    const CxGePoint3dArray line = pathLine();
    corridor->setRegionAssembly(0, 0, addAssembly());
    corridor->rebuildAll(false);
    EXPECT_TRUE(pathLine().empty());
    corridor.close();
    const auto saved = reopened(drawing);
    const WorkingDatabase working(saved.get());
    const auto again = open<RvcDbCorridor>(saved->getCxDbObjectId(id.handle()), Access::write);
    again->setRegionAssembly(0, 0, saved->getCxDbObjectId(assembly.handle()));
    again->rebuildAll(false);
    const auto& lines = again->imp().baselines[0].featureLines;
    const auto path = std::ranges::find(lines, false, [](const auto& each) { return each.owner.isMain; });
    ASSERT_NE(path, lines.end());
    EXPECT_EQ(RvcCorridorFeatureLine::placesOf(path->linesByCode.at("Crown")[0].points), line);
}

// One station has a lane more, the points of another were moved: both keep the structure that they were edited in.
TEST_F(OffsetBaselines, KeepTheirPlaceUnderANewNameAtStationsThatUsersHaveEdited) {
    corridor->insertSubassemblyAtStation(0, 10, addLane(), pathLane);
    corridor->movePointsAtStation({0, 20, pathLane, 0}, 1, 0, 0.5);
    corridor->rebuildAll(false);
    const CxGePoint3dArray line = pathLine();
    ASSERT_EQ(line.size(), 3u);
    corridor.close();
    open<RvcDbAssembly>(assembly, Access::write)->renameOffsetBaseline("Path", "Footpath");
    corridor = open<RvcDbCorridor>(id, Access::write);
    EXPECT_TRUE(corridor->isOutOfDate());
    corridor->rebuildAll(false);
    EXPECT_EQ(pathLine(), line);
    for (const double station : {0, 10, 20}) {
        EXPECT_EQ(pathAt(station), CxGePoint3d(station, -10, 50));
        EXPECT_EQ(region(0, 0).dataAtStation(station)->getBaselineSubassemblyIds("Footpath").size(),
                  station == 10 ? 2u : 1u);
    }
}

TEST_F(OffsetBaselines, ReachFromTheirStartToTheirEnd) {
    corridor->setOffsetBaselineStartStation(0, 0, "Path", 3);
    corridor->setOffsetBaselineStartFollows(0, 0, "Path", false);
    corridor->setOffsetBaselineEndStation(0, 0, "Path", 9);
    corridor->setOffsetBaselineEndFollows(0, 0, "Path", false);
    corridor->rebuildAll(false);
    EXPECT_EQ(corridor->getOffsetBaselineStationMap(0, 0, "Path"), (StationPairs{{3, 1003}, {9, 1009}}));
    corridor->setOffsetBaselineEndFollows(0, 0, "Path", true);
    const CxDbObjectId line = addStraight(drawing, {5, -10}, 12); // it ends beside 17
    corridor->setOffsetBaselineAlignment(0, 0, "Path", {line});
    for (const double end : {12.0, 7.0}) {
        corridor->setOffsetBaselineProfile(0, 0, "Path", {::addProfile(drawing, line, {{0, 50}, {end, 50}})});
        corridor->rebuildAll(false);
        EXPECT_EQ(corridor->getOffsetBaselineStationMap(0, 0, "Path"), (StationPairs{{5, 0}, {10, 5}, {end + 5, end}}));
    }
}

TEST_F(OffsetBaselines, CountForTheDigestOfTheDefinition) {
    const uint64_t before = corridor->definitionDigest();
    open<RvcDbVAlignment>(pathProfile, Access::write)->setPoints({{1000, 51}, {1100, 51}});
    EXPECT_NE(corridor->definitionDigest(), before);
    open<RvcDbVAlignment>(pathProfile, Access::write)->setPoints({{1000, 50}, {1100, 50}});
    EXPECT_EQ(corridor->definitionDigest(), before);
}

} // namespace
