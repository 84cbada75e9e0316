#include "roadway/transitions/transition.h"

#include "roadway/transitions/evaluation.h"
#include "roadway/transitions/transition_json.h"

#include <gtest/gtest.h>

using namespace RvcCorridorTransitionUtils;

namespace {

RvcCorridorTransition between(double start, double end, RvcCorridorTransitionValue startValue = 0.0,
                              RvcCorridorTransitionValue endValue = 1.0, const std::string& param = "Width") {
    RvcCorridorTransition transition;
    transition.param = param;
    transition.startStation = start;
    transition.endStation = end;
    transition.startValue = startValue;
    transition.endValue = endValue;
    return transition;
}

} // namespace

// The value goes from 2 at station 100 to 10 at station 180: worked out by hand at ends, middle and a quarter.
TEST(TransitionCurve, LeadsFromOneValueToTheOther) {
    const struct {
        RvcTransitionType type;
        double quarter, middle, threeQuarters;
    } cases[] = {
        {RvcTransitionType::linear, 4, 6, 8},           {RvcTransitionType::bayTaper, 3.125, 6, 8.875},
        {RvcTransitionType::cubicIn, 6.625, 9, 9.875},  {RvcTransitionType::cubicOut, 2.125, 3, 5.375},
        {RvcTransitionType::parabolicIn, 5.5, 8, 9.5},  {RvcTransitionType::parabolicOut, 2.5, 4, 6.5},
        {RvcTransitionType::reverseParabolic, 3, 6, 9},
    };
    for (const auto& [type, quarter, middle, threeQuarters] : cases) {
        const auto at = [&](double station) { return *evaluateCurve({100, 180}, station, 2, 10, type); };
        EXPECT_DOUBLE_EQ(at(100), 2) << static_cast<int>(type);
        EXPECT_DOUBLE_EQ(at(120), quarter) << static_cast<int>(type);
        EXPECT_DOUBLE_EQ(at(140), middle) << static_cast<int>(type);
        EXPECT_DOUBLE_EQ(at(160), threeQuarters) << static_cast<int>(type);
        EXPECT_DOUBLE_EQ(at(180), 10) << static_cast<int>(type);
        // A curve has no step where its pieces meet
        for (const double joint : {100 + 80 / 3.0, 140.0, 100 + 160 / 3.0})
            EXPECT_NEAR(at(joint - 1e-6), at(joint + 1e-6), 1e-5) << static_cast<int>(type);
    }
    EXPECT_FALSE(evaluateCurve({0, 1}, 0, 0, 1, static_cast<RvcTransitionType>(7)));
    EXPECT_FALSE(evaluateCurve({0, 1}, 0, 0, 1, static_cast<RvcTransitionType>(-1)));
}

TEST(Transition, WholeNumbersAreCutOffButNotForRoundingErrors) {
    const auto at = [](double station, int32_t start, int32_t end) {
        const auto value = valueAtStation(between(0, 100, start, end), station);
        return value ? value->asDouble() : -99;
    };
    EXPECT_EQ(at(50, 1, 4), 2);
    EXPECT_EQ(at(50, 0, -3), -1);
    EXPECT_EQ(at(29, 0, 100), 29);
    EXPECT_EQ(at(57, 0, 100), 57);
    EXPECT_EQ(at(99.99995, 0, 3), 3);
    EXPECT_EQ(at(100.00005, 0, 3), 3);
    EXPECT_EQ(at(100.0002, 0, 3), -99);
}

TEST(Transition, IsCompleteOnlyWithEverythingInOrder) {
    EXPECT_FALSE(RvcCorridorTransition().isComplete());
    EXPECT_FALSE(between(100, 100.00005).isComplete());
    EXPECT_FALSE(between(100, 100.00005).hasMissingFields());
    EXPECT_TRUE(between(100, 100.001).isComplete());
    EXPECT_FALSE(between(0, 1, 1, 1.0).isComplete());
    EXPECT_FALSE(between(0, 1, 0.0, 1.0, "").isComplete());
}

TEST(Transition, KnowsWhatOthersCover) {
    const auto whole = between(0, 100);
    EXPECT_FALSE(between(0, 50).overlapWith(between(50, 80)));
    EXPECT_EQ(between(0, 50).overlapWith(between(49, 80)), (StationSpan{49, 50}));
    const std::vector others{between(60, 70), between(10, 20), between(15, 40)};
    EXPECT_EQ(whole.overlapsWithTransitions(others), (std::vector<StationSpan>{{10, 40}, {60, 70}}));
    const std::vector<StationSpan> covered{{10, 20}, {15, 30}, {90, 120}};
    EXPECT_EQ(whole.uncoveredRanges(covered), (std::vector<StationSpan>{{0, 10}, {30, 90}}));
}

TEST(TransitionGroup, TheLastTransitionInTheListHolds) {
    const Guid here = Guid::create(), elsewhere = Guid::create();
    const CxDbObjectId lane(7);
    RvcCorridorTransitionGroup first, second;
    first.saByRegion.emplace(here, lane);
    first.transitions = {between(0, 50, 1.0, 2.0), between(50, 100, 5.0, 6.0)};
    second = first;
    second.transitions = {between(90, 100, 9.0, 9.0)};

    EXPECT_EQ(RegionTransitions(here, {first, second}).valuesAt(50).at(lane).at("Width").asDouble(), 5);
    EXPECT_EQ(RegionTransitions(here, {first, second}).valuesAt(95).at(lane).at("Width").asDouble(), 9);
    EXPECT_TRUE(RegionTransitions(elsewhere, {first, second}).valuesAt(50).empty());

    const auto inRegion = evaluateGroupsInRegion({20, 95, 120}, here, {first, second});
    EXPECT_EQ(inRegion.size(), 2u);
    EXPECT_EQ(inRegion.at(95).at(lane).at("Width").asDouble(), 9);

    const auto along = evaluateGroups({20}, true, [&](double) { return std::vector{here}; }, {first}).at(here);
    std::vector<double> stations;
    for (const auto& [station, values] : along)
        stations.push_back(station);
    EXPECT_EQ(stations, (std::vector<double>{0, 20, 50, 100}));
}

TEST(TransitionGroup, IsSplitByParameter) {
    RvcCorridorTransitionGroup group;
    group.name = "Widening";
    group.stationLock = true;
    group.nameType = RvcCorridorTransitionGroup::NameType::code;
    group.saByRegion.emplace(Guid::create(), CxDbObjectId(3));
    for (const char* param : {"Width", "Slope", "Width", "Depth", "Slope"})
        group.transitions.push_back(between(0, 1, 0.0, 1.0, param));
    RvcCorridorTransitionGroupVector groups{group};
    normalizeTransitionGroups(groups);

    std::string found;
    for (const auto& each : groups) {
        found += each.name + ":";
        for (const auto& transition : each.transitions)
            found += " " + transition.param;
        found += "; ";
        EXPECT_EQ(each.nameType, group.nameType);
        EXPECT_EQ(each.saByRegion, group.saByRegion);
    }
    EXPECT_EQ(found, "Widening: Width Width; Widening(1): Slope Slope; Widening(2): Depth; ");
    EXPECT_EQ(groups[0].id, group.id);
    EXPECT_NE(groups[1].id, groups[2].id);
}

TEST(TransitionGroup, MovesAsAWholeUnderTheStationLock) {
    RvcCorridorTransitionGroup group;
    group.transitions = {between(10, 20, 0.0, 1.0), between(30, 40, 1.0, 0.0)};
    group.setTransitionEnd(0, 25);
    EXPECT_EQ(group.transitions[1].startStation, 30);
    group.stationLock = true;
    group.setTransitionStart(1, 35);
    EXPECT_EQ(group.transitions[0].startStation, 15);
    EXPECT_EQ(group.transitions[0].endStation, 30);
    EXPECT_EQ(group.transitions[1].endStation, 45);
    group.setTransitionEnd(1, {});
    group.setTransitionEnd(1, 50); // there was nothing to move from
    EXPECT_EQ(group.transitions[0].startStation, 15);
}

TEST(TransitionJson, ComesBackAsItWas) {
    RvcCorridorTransitionDataCodecJson codec(nullptr);
    RvcCorridorTransitionGroup group;
    group.name = "Bus bay \"North\"";
    group.baseline = Guid::create();
    group.transitions = {between(10.125, 20, 2, 4), between(0.1, 0.2, 2.0, 3.5)};
    group.transitions[1].endStation.reset();
    codec.groups = {group};
    const std::string text = codec.encode(true);
    EXPECT_NE(text.find("\r\n\t"), std::string::npos);

    RvcCorridorTransitionDataCodecJson reader(nullptr);
    reader.decode(text);
    EXPECT_EQ(reader.groups, codec.groups);
}

TEST(TransitionJson, RefusesOtherVersionsAndForgivesMissingMembers) {
    const auto groupsIn = [](const std::string& text) {
        RvcCorridorTransitionDataCodecJson codec(nullptr);
        codec.groups = RvcCorridorTransitionGroupVector(5);
        codec.decode(text);
        return codec.groups;
    };
    const std::string groups = R"("transition-groups": [{"transitions": [{"start-value": {"type": 7}}]}, 5]})";
    EXPECT_EQ(groupsIn(R"({"version": "1.10", )" + groups).size(), 2u);
    EXPECT_EQ(groupsIn(R"({"version": "1.0"})").size(), 0u);
    for (const char* version : {"2.0", "0.9", "1", "1.0.0", "1.x", "a1.0", ""})
        EXPECT_EQ(groupsIn(R"({"version": ")" + std::string(version) + "\", " + groups).size(), 5u) << version;
    EXPECT_EQ(groupsIn("[]").size(), 5u);

    const auto transition = groupsIn(R"({"version": "1.5", )" + groups)[0].transitions[0];
    EXPECT_EQ(transition.saSide, RvcTransitionSide::right);
    EXPECT_FALSE(transition.startStation);
    EXPECT_EQ(transition.startValue->asDouble(), 0);
    EXPECT_TRUE(transition.id.isNull());
}
