#include "roadway/intersection/creation.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/event_log.h"
#include "platform/base/settings.h"
#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "platform/land/profile.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/attribute_ids.h"
#include "sample/host_program.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

namespace {

constexpr double degree = std::numbers::pi / 180;

struct IntersectionCreation : testing::Test {
    const LoadedModule module;
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};

    CxDbObjectId addRoad(std::string_view name, const AlignmentPath& path, double from, double to) {
        const auto road = drawing.add(std::make_unique<RvcDbAlignment>(path));
        road->setName(name);
        const double start = road->startStation(), end = road->endStation();
        drawing.add(std::make_unique<RvcDbVAlignment>(
            road->objectId(), std::vector<ProfilePoint>{{start, from}, {(start + end) / 2, 52, 40}, {end, to}}));
        return road->objectId();
    }
    /// Through the origin, 300 to each side.
    CxDbObjectId addStraight(std::string_view name, double degrees) {
        const CxGePoint2d start{-300 * std::cos(degrees * degree), -300 * std::sin(degrees * degree)};
        return addRoad(name, {start, degrees * degree, 0, {{600}}}, 50, 49);
    }
    RvcIntersectionCreationData request(CxDbObjectId main, CxDbObjectId side) {
        auto request = RvcIntersectionCreationData::ofDrawing({main, side}, {});
        request.roads[0].left.offset = 4;
        request.roads[0].right.offset = 3.5;
        request.offsetProfiles[1].left.slope = -0.03;
        return request;
    }
    CxDbObjectId settingsId() { return commandSettings(&drawing, createIntersectionSettings); }
    Crvx::ErrorStatus create(RvcIntersectionCreationData& request) {
        return RvcIntersectionCreator::createIntersection(request, *open<RvcDbSettings>(settingsId(), Access::read),
                                                          &drawing);
    }
    CxDbObjectId intersectionId() { return RvcDbIntersection::getIntersectionIds(&drawing).at(0); }

    /// How far the curb returns miss the edges that they join, in plan and in elevation.
    struct Miss {
        double inPlan = 0, inElevation = 0;
    };
    Miss missOf(CxDbObjectId id) {
        const auto intersection = open<RvcDbIntersection>(id, Access::read);
        Miss worst;
        for (const auto& quadrant : intersection->getQuadrants()) {
            const auto line = open<RvcDbAlignment>(quadrant.curbReturnAlignmentId(), Access::read);
            const auto profile = open<RvcDbVAlignment>(quadrant.curbReturnProfileId(), Access::read);
            const auto [incoming, outgoing] = intersection->edgesOf(quadrant);
            EXPECT_TRUE(line && profile && incoming && outgoing);
            if (!line || !profile) continue;
            for (const auto& [station, ids] :
                 {std::pair(line->startStation(), incoming), {line->endStation(), outgoing}}) {
                const auto edge = open<RvcDbAlignment>(ids->alignmentId, Access::read);
                const auto edgeProfile = open<RvcDbVAlignment>(ids->profileId, Access::read);
                const CxGePoint3d point = *line->pointAt(station);
                const auto onEdge = edge->stationOf(point, 0.01);
                EXPECT_TRUE(onEdge) << "the edge does not reach the curb return " << quadrant.name;
                if (!onEdge) continue;
                worst.inPlan = std::max(worst.inPlan, edge->pointAt(*onEdge)->planDistanceTo(point));
                worst.inElevation =
                    std::max(worst.inElevation, std::abs(profile->elevationAt(station).value_or(-999) -
                                                         edgeProfile->elevationAt(*onEdge).value_or(999)));
            }
        }
        return worst;
    }
    std::string stretchesOf(CxDbObjectId corridorId) {
        const auto corridor = open<RvcDbCorridor>(corridorId, Access::read);
        std::string all;
        for (uint32_t b = 0; b < corridor->baselineCount(); ++b) {
            const auto line = open<RvcDbAlignment>(*corridor->baselineAlignmentId(b), Access::read);
            for (uint32_t r = 0; r < *corridor->regionCount(b); ++r)
                all += line->name() + " " + std::to_string(std::lround(corridor->regionStartStation(b, r)->station)) +
                       "-" + std::to_string(std::lround(corridor->regionEndStation(b, r)->station)) + "\n";
        }
        return all;
    }
};

} // namespace

TEST_F(IntersectionCreation, JoinsTheEdgesWhateverTheRoadsDo) {
    const AlignmentPath bend{{-300, 0}, 0.2, 1000, {{180}, {60, 0, -0.003}, {360, -0.003, -0.003}}};
    for (const bool isCurved : {false, true})
        for (const int32_t traffic : {0, 1})
            for (const int angle : {30, 60, 90, 150})
                for (const bool backwards : {false, true}) {
                    SCOPED_TRACE(testing::Message()
                                 << angle << " degrees, traffic " << traffic << (backwards ? ", backwards" : "")
                                 << (isCurved ? ", curved" : ""));
                    const CxDbObjectId main = isCurved ? addRoad("Main", bend, 50, 55) : addStraight("Main", 10);
                    const auto road = open<RvcDbAlignment>(main, Access::write);
                    const auto middle = *road->frameAt((road->startStation() + road->endStation()) / 2);
                    const double direction = std::atan2(middle.direction.y, middle.direction.x) + angle * degree;
                    const CxGePoint3d start =
                        middle.point + CxGeVector3d{std::cos(direction), std::sin(direction), 0} * -250;
                    const CxDbObjectId side = addRoad("Side", {start.inPlan(), direction, 0, {{500}}}, 51, 54);
                    if (backwards) open<RvcDbAlignment>(side, Access::write)->reverse();
                    setValue(*open<RvcDbSettings>(settingsId(), Access::write), attr::trafficSide, traffic);
                    auto wanted = request(main, side);
                    wanted.pickPoint = middle.point;
                    ASSERT_EQ(create(wanted), Crvx::eOk) << eventLog().back().message;
                    const CxDbObjectId id = intersectionId();
                    EXPECT_EQ(open<RvcDbIntersection>(id, Access::read)->getQuadrants().size(), 4u);
                    const Miss miss = missOf(id);
                    EXPECT_LT(miss.inPlan, 1e-4);
                    EXPECT_LT(miss.inElevation, 1e-3);
                    open<RvcDbIntersection>(id, Access::write)->erase();
                }
}

TEST_F(IntersectionCreation, MakesTheRegionsOfACorridor) {
    const CxDbObjectId main = addStraight("Main", 0), side = addStraight("Side", 90);
    auto wanted = request(main, side);
    for (auto& curbReturn : wanted.curbReturns)
        curbReturn.form.radius = 10;
    ASSERT_EQ(create(wanted), Crvx::eOk);
    const auto intersection = open<RvcDbIntersection>(intersectionId(), Access::read);
    EXPECT_EQ(intersection->name(), "Intersection - (1)");
    EXPECT_EQ(intersection->corridorId(), wanted.corridorId);
    const std::string regions = stretchesOf(wanted.corridorId);
    EXPECT_NE(regions.find("Main 287-313"), std::string::npos) << regions;
    EXPECT_NE(regions.find("Intersection - (1) - NE - Quadrant 0-16"), std::string::npos) << regions;
    EXPECT_EQ(std::ranges::count(regions, '\n'), 5);
    EXPECT_EQ(open<RvcDbCorridor>(wanted.corridorId, Access::read)->name(), "Corridor - (1)");
    // The side road goes over the main road.
    const auto profile = open<RvcDbVAlignment>(wanted.roads[1].profileId, Access::read);
    EXPECT_NEAR(*profile->elevationAt(300),
                *open<RvcDbVAlignment>(wanted.roads[0].profileId, Access::read)->elevationAt(300), 1e-9);
    EXPECT_NEAR(*profile->elevationAt(304), *profile->elevationAt(300) - 0.08, 1e-9);
}

TEST_F(IntersectionCreation, LeavesNothingBehindWhereThereIsNoJunction) {
    const CxDbObjectId main = addStraight("Main", 0), side = addStraight("Side", 90),
                       away = addRoad("Away", {{0, 50}, 0, 0, {{100}}}, 50, 50),
                       along = addRoad("Along", {{-50, 0}, 0, 0, {{100}, {100, 0.01, 0.01}}}, 50, 50),
                       loop = addRoad("Loop",
                                      {{-6, -100}, std::numbers::pi / 2, 0, {{125}, {25.1, -1.0 / 8, -1.0 / 8}, {125}}},
                                      50, 50),
                       stub = addRoad("Stub", {{0, -8}, std::numbers::pi / 2, 0, {{16}}}, 50, 50);
    const struct {
        const char* message;
        CxDbObjectId other;
        std::function<void(RvcIntersectionCreationData&)> change;
    } cases[]{
        {"do not cross", away, {}},
        {"run along each other", along, {}},
        {"no room for a curb return", stub, {}},
        {"no room for a curb return", side, [](auto& wanted) { wanted.curbReturns[1].form.radius = 400; }},
        {"make no curve", side, [](auto& wanted) { wanted.curbReturns[2].form.radius = 0; }},
        {"needs two roads", side, [](auto& wanted) { wanted.roads[1].profileId = {}; }},
        {"cross twice", loop,
         [](auto& wanted) {
             for (auto& each : wanted.curbReturns)
                 each.form.radius = 15;
         }},
    };
    for (const auto& [message, other, change] : cases) {
        auto wanted = request(main, other);
        if (change) change(wanted);
        const size_t objects = objectsOf<CxDbEntity>(&drawing).size();
        eventLog().clear();
        EXPECT_EQ(create(wanted), Crvx::eInvalidInput) << message;
        ASSERT_FALSE(eventLog().empty()) << message;
        EXPECT_NE(eventLog().back().message.find(message), std::string::npos) << eventLog().back().message;
        EXPECT_EQ(objectsOf<CxDbEntity>(&drawing).size(), objects) << message;
    }
}

TEST_F(IntersectionCreation, FollowsItsRoadsAndKeepsWhatAUserChanged) {
    const CxDbObjectId main = addStraight("Main", 0), side = addStraight("Side", 90);
    auto wanted = request(main, side);
    ASSERT_EQ(create(wanted), Crvx::eOk);
    const CxDbObjectId id = intersectionId();
    const auto throughRegion = [&](const RvcDbCorridor& corridor) {
        for (uint32_t b = 0; b < corridor.baselineCount(); ++b)
            if (corridor.baselineAlignmentId(b) == main) return b;
        return 99u;
    };
    {
        const auto corridor = open<RvcDbCorridor>(wanted.corridorId, Access::write);
        corridor->setRegionName(throughRegion(*corridor), 0, "Mine");
        corridor->setRegionTangentFrequency(throughRegion(*corridor), 0, 1.25);
    }
    const std::string before = stretchesOf(wanted.corridorId);
    const Guid region = *open<RvcDbCorridor>(wanted.corridorId, Access::read)->getRegionGuid(4, 0);

    const struct {
        const char* what;
        std::function<void()> change;
        const char* through;
    } changes[]{
        {"moved",
         [&] {
             open<RvcDbAlignment>(side, Access::write)->setPath({{40, -300}, std::numbers::pi / 2, 0, {{600}}});
         },
         "Main 327-353"},
        {"turned around", [&] { open<RvcDbAlignment>(main, Access::write)->reverse(); }, "Main 247-273"},
        {"lengthened",
         [&] {
             open<RvcDbAlignment>(main, Access::write)->setPath({{400, 0}, std::numbers::pi, 0, {{800}}});
         },
         "Main 347-373"},
    };
    for (const auto& [what, change, through] : changes) {
        const size_t steps = drawing.undo().undoCount();
        {
            const CommandScope command(drawing, "EDIT");
            change();
        }
        EXPECT_EQ(drawing.undo().undoCount(), steps + 1) << what;
        const Miss miss = missOf(id);
        EXPECT_LT(miss.inPlan, 1e-4) << what;
        EXPECT_LT(miss.inElevation, 1e-3) << what;
        const std::string regions = stretchesOf(wanted.corridorId);
        EXPECT_NE(regions.find(through), std::string::npos) << what << "\n" << regions;
        const auto corridor = open<RvcDbCorridor>(wanted.corridorId, Access::read);
        EXPECT_EQ(corridor->getRegionGuid(throughRegion(*corridor), 0), region) << what;
        EXPECT_EQ(corridor->regionName(throughRegion(*corridor), 0), "Mine");
    }
    for (size_t i = 0; i < std::size(changes); ++i)
        drawing.undo().undo();
    EXPECT_EQ(stretchesOf(wanted.corridorId), before);
    EXPECT_LT(missOf(id).inPlan, 1e-4);

    open<RvcDbAlignment>(side, Access::write)->erase();
    EXPECT_TRUE(id.isErased()) << "a junction without its road is none";
}

TEST_F(IntersectionCreation, MakesTees) {
    const CxDbObjectId main = addStraight("Main", 0);
    for (const int angle : {30, 90, 150}) {
        const double direction = angle * degree;
        const CxDbObjectId side =
            addRoad("Side", {{-200 * std::cos(direction), -200 * std::sin(direction)}, direction, 0, {{200}}}, 51, 50);
        auto wanted = request(main, side);
        ASSERT_EQ(create(wanted), Crvx::eOk) << eventLog().back().message;
        const CxDbObjectId id = intersectionId();
        EXPECT_EQ(open<RvcDbIntersection>(id, Access::read)->getQuadrantLayoutCode(), QuadrantLayout::tee);
        const Miss miss = missOf(id);
        EXPECT_LT(miss.inPlan, 1e-4) << angle;
        EXPECT_LT(miss.inElevation, 1e-3) << angle;
        open<RvcDbIntersection>(id, Access::write)->erase();
    }
}
