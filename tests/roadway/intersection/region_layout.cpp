#include "roadway/intersection/region_layout.h"

#include <gtest/gtest.h>

#include <ostream>

namespace {

using enum IntersectionType;

const CxDbObjectId mainRoad(1, CxDbHandle{1}), sideRoad(1, CxDbHandle{2});

struct Expected {
    bool isOnMainRoad;
    double start, end;
    uint32_t type;
    bool operator==(const Expected&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Expected& each) {
        return out << (each.isOnMainRoad ? "main " : "side ") << each.start << "-" << each.end << " type " << each.type;
    }
};

std::vector<Expected> shortOf(const RoadLayout& layout) {
    std::vector<Expected> all;
    for (const auto& [road, region] : layout.regions)
        all.push_back({road == 0, region.start, region.end, static_cast<uint32_t>(region.type)});
    std::ranges::stable_sort(all, {}, [](const Expected& each) { return !each.isOnMainRoad; });
    return all;
}

/// A crossing: the main road runs east and has the junction at 100, the side road runs north and has it at 200. Traffic
/// keeps to the right.
const RvcIntersectionInfo crossing{
    .roads = {{.middle = {mainRoad}, .station = 100}, {.middle = {sideRoad}, .station = 200}}};

RvcIntersectionCorridorRegionInfo corner(CxDbObjectId from, bool fromForward, double fromReturn, double fromTangent,
                                         CxDbObjectId into, bool intoForward, double intoTangent, double intoReturn) {
    return {.incomingReturn = fromReturn,
            .incomingTangent = fromTangent,
            .outgoingTangent = intoTangent,
            .outgoingReturn = intoReturn,
            .incomingLegId = from,
            .outgoingLegId = into,
            .isIncomingForward = fromForward,
            .isOutgoingForward = intoForward};
}

const auto northEast = corner(mainRoad, true, 122, 116, sideRoad, true, 216, 222),
           southEast = corner(sideRoad, false, 178, 184, mainRoad, true, 114, 120),
           southWest = corner(mainRoad, false, 78, 84, sideRoad, false, 184.5, 179),
           northWest = corner(sideRoad, true, 221, 215, mainRoad, false, 85, 80);

} // namespace

TEST(RegionLayout, OfACrossing) {
    const std::vector<Expected> whole{{true, 78, 84, 0},      {true, 84, 85, 8},    {true, 85, 114, 2},
                                      {true, 114, 116, 9},    {true, 116, 122, 0},  {false, 178, 184, 1},
                                      {false, 184, 184.5, 6}, {false, 215, 216, 6}, {false, 216, 222, 1}};
    const auto laid = layOutRoads(crossing, {northEast, southEast, southWest, northWest});
    EXPECT_EQ(shortOf(laid), whole);
    EXPECT_FALSE(laid.lacksThroughRoad);
    EXPECT_EQ(shortOf(layOutRoads(crossing, {southWest, northWest, southEast, northEast})), whole);
    RvcIntersectionInfo everyCrown = crossing;
    everyCrown.crownMode = CrownMode::everyRoad;
    auto halves = whole;
    halves[1].type = 4;
    halves[3].type = 5;
    halves.erase(halves.begin() + 2); // the curb returns reach to the middle of both roads
    EXPECT_EQ(shortOf(layOutRoads(everyCrown, {northEast, southEast, southWest, northWest})), halves);
}

TEST(RegionLayout, OfATee) {
    RvcIntersectionInfo tee = crossing;
    tee.layout = QuadrantLayout::tee;
    const auto laid = layOutRoads(tee, {southEast, southWest});
    EXPECT_EQ(
        shortOf(laid),
        (std::vector<Expected>{
            {true, 78, 84, 0}, {true, 84, 114, 8}, {true, 114, 120, 0}, {false, 178, 184, 1}, {false, 184, 184.5, 6}}));
    EXPECT_FALSE(laid.lacksThroughRoad);

    // The main road ends at the side road, which has its open side beyond.
    tee.roads[0].ends = true;
    tee.crownMode = CrownMode::everyRoad;
    const auto stem = layOutRoads(tee, {southWest, northWest});
    EXPECT_EQ(shortOf(stem), (std::vector<Expected>{{true, 78, 84, 0},
                                                    {true, 84, 85, 6},
                                                    {false, 179, 184.5, 1},
                                                    {false, 184.5, 215, 7},
                                                    {false, 215, 221, 1}}));
    EXPECT_FALSE(stem.lacksThroughRoad);
}

TEST(RegionLayout, PlainFilletsNeedNoRegionsBesideTheJunction) {
    const auto plain = [](RvcIntersectionCorridorRegionInfo info, double in, double out) {
        info.incomingReturn = info.incomingTangent = in;
        info.outgoingReturn = info.outgoingTangent = out;
        return info;
    };
    const auto laid = layOutRoads(crossing, {plain(northEast, 115, 215), plain(southEast, 185, 115),
                                             plain(southWest, 85, 185), plain(northWest, 215, 85)});
    EXPECT_EQ(shortOf(laid), (std::vector<Expected>{{true, 85, 115, 2}}));
    // In a wide corner a curve begins past the middle of the other road.
    const auto wide = layOutRoads(crossing, {plain(northEast, 98, 215), plain(southEast, 185, 115),
                                             plain(southWest, 85, 185), plain(northWest, 215, 85)});
    EXPECT_EQ(shortOf(wide), (std::vector<Expected>{{true, 85, 100, 2}, {true, 100, 115, 8}}));
}
