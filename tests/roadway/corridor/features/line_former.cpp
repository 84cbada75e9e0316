#include "roadway/corridor/features/line_former.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

struct At {
    double offset = 0;
    uint32_t group = 0;
    uint64_t subassembly = 1, assembly = 1;
    bool isLeft = offset < 0;
};

struct Case {
    std::string_view name;
    std::vector<std::vector<At>> sections; // at stations 0, 1, 2 ...
    std::string lines;                     // as station:offset; a slash ends a piece
    LineRules rules = {};
    size_t border = 0; // this section begins a region at the station of the one before
};

std::string formed(const Case& c) {
    LineFormer former;
    double station = 0;
    for (size_t number = 0; number < c.sections.size(); ++number) {
        std::vector<CodedPoint> points;
        for (const At& at : c.sections[number])
            points.push_back({.location = {station, -at.offset, 0},
                              .offset = at.offset,
                              .isLeft = at.isLeft,
                              .isCentred = at.offset == 0,
                              .group = at.group,
                              .subassembly = CxDbObjectId(at.subassembly),
                              .assembly = CxDbObjectId(at.assembly)});
        if (c.border != 0 && number == c.border)
            former.addBehindBorder(station - 1, points, c.rules);
        else
            former.addSection(station++, points, c.rules);
    }
    std::ostringstream text;
    for (const auto& line : former.takeLines()) {
        if (text.tellp() > 0) text << ", ";
        for (const auto& point : line.points) {
            if (&point != &line.points[0]) text << ' ';
            text << point.station << ':' << point.offset << (point.endsPiece ? "/" : "");
        }
    }
    return text.str();
}

TEST(LineFormer, JoinsTheSectionsOfACode) {
    const LineRules converging{.convergeAndDiverge = true}, outside{.fromOutside = true},
        crossing{.crossBaseline = true};
    const Case cases[] = {
        {"a code at one station has no line", {{}, {{3}}, {}}, ""},
        {"both sides, from the inside out", {{{5}, {-3}, {3}}, {{3}, {5}, {-4}}}, "0:3 1:3, 0:5 1:5, 0:-3 1:-4"},
        {"after a gap the line goes on", {{{3}}, {{3}}, {}, {{4}}, {{4}}}, "0:3 1:3/ 3:4 4:4"},
        {"the outermost point has no partner",
         {{{1}, {2}, {3}}, {{1}, {2}, {3}}, {{2}, {3}}, {{2}, {3}}},
         "0:1 1:1 2:2 3:2, 0:2 1:2 2:3 3:3, 0:3 1:3"},
        {"or the innermost one",
         {{{1}, {2}, {3}}, {{1}, {2}, {3}}, {{2}, {3}}},
         "0:3 1:3 2:3, 0:2 1:2 2:2, 0:1 1:1",
         outside},
        {"or it runs to the last one", {{{1}, {2}}, {{1}}, {{1}}}, "0:1 1:1 2:1, 0:2 1:1", converging},
        {"lines that ran together part again",
         {{{1}, {2}}, {{1}}, {{1}}, {{1}, {2}}, {{1}, {2}}},
         "0:1 1:1 2:1 3:1 4:1, 0:2 1:1/ 2:1 3:2 4:2",
         converging},
        {"new lines begin at the last point", {{{1}}, {{1}, {2}, {3}}}, "0:1 1:1, 0:1 1:2, 0:1 1:3", converging},
        {"a line may come back for a point of its side",
         {{{1}, {2}}, {{1}, {2}}, {{1}}, {{1}, {2}}, {{1}, {2}}},
         "0:1 1:1 2:1 3:1 4:1, 0:2 1:2/ 3:2 4:2"},
        {"a centre line stays one", {{{0}}, {{0, 0, 1, 1, true}}, {{0}}}, "0:0 1:0 2:0"},
        {"groups keep apart", {{{1, 1}, {2, 0}}, {{1, 1}, {2, 0}}}, "0:2 1:2, 0:1 1:1"},
        {"a group that ends leaves the others alone",
         {{{1, 0}, {2, 1}}, {{1, 0}, {2, 1}}, {{1, 0}}, {{1, 0}}},
         "0:1 1:1 2:1 3:1, 0:2 1:2"},
        {"another assembly goes on whatever its groups are",
         {{{1, 0}, {2, 1}}, {{1, 2, 1, 2}, {2, 2, 1, 2}}},
         "0:1 1:1, 0:2 1:2"},
        {"lines end on the baseline", {{{1}}, {{1}}, {{-1}}, {{-1}}}, "0:1 1:1, 2:-1 3:-1"},
        {"or cross it with their subassembly",
         {{{1, 0, 7}, {3, 0, 8}}, {{-1, 0, 7}, {1, 0, 8}}},
         "0:1 1:-1, 0:3 1:1",
         crossing},
        {"or stay as it has them, behind another assembly too",
         {{{3, 0, 7}, {1, 0, 7}}, {{3, 0, 7, 2}, {1, 0, 7, 2}}, {{3, 0, 7, 2}, {1, 0, 7, 2}}},
         "0:1 1:1 2:1, 0:3 1:3 2:3",
         crossing},
        {"at a border the point of the earlier region counts",
         {{{3}, {-3}}, {{3}, {-3}}, {{4}, {-4}}, {{4}, {-4}}},
         "0:3 1:3 2:4, 0:-3 1:-3 2:-4",
         {},
         2},
        {"further lines begin there",
         {{{8}}, {{8}}, {{3}, {7}, {-3}}, {{3}, {7}, {-3}}},
         "0:8 1:8 2:3, 1:7 2:7, 1:-3 2:-3",
         {},
         2},
        {"or those within",
         {{{8}}, {{8}}, {{3}, {7}, {9}}, {{3}, {7}, {9}}},
         "0:8 1:8 2:9, 1:7 2:7, 1:3 2:3",
         outside,
         2},
        {"a code that the earlier region has no longer", {{{3}}, {}, {{4}}, {{4}}}, "1:4 2:4", {}, 2},
        {"a centre line runs through",
         {{{0}}, {{0}}, {{0, 0, 1, 2, true}}, {{0, 0, 1, 2, true}}},
         "0:0 1:0 2:0",
         {},
         2},
    };
    for (const Case& c : cases)
        EXPECT_EQ(formed(c), c.lines) << c.name;
}

TEST(CorridorFeatureLine, IsMeasuredWithoutItsGapsBetweenStationsAndInsideABoundary) {
    const RvcCorridorFeatureLine line{
        {{0, {0, 0, 0}}, {10, {10, 0, 0}, true}, {20, {20, 0, 0}}, {30, {30, 0, 0}}, {30, {30, 0, 5}}}};
    EXPECT_DOUBLE_EQ(line.length(true), 20);
    EXPECT_DOUBLE_EQ(line.length(false), 25);
    EXPECT_DOUBLE_EQ(line.length(false, {4, 22}), 8);
    const CxGePoint2dArray boundary{{8, -1}, {25, -1}, {25, 1}, {8, 1}};
    EXPECT_DOUBLE_EQ(line.length(true, everywhere, boundary), 7);
    const RvcCorridorFeatureLine falling{{{30, {0, 0, 0}}, {20, {10, 0, 0}}, {0, {30, 0, 0}}}};
    EXPECT_DOUBLE_EQ(falling.length(true), 30) << "along an alignment that runs against its baseline";
    EXPECT_DOUBLE_EQ(falling.length(true, {4, 22}), 18);
    EXPECT_EQ(RvcCorridorFeatureLine{{line.points[0]}}.length(false), 0);
}

TEST(CorridorFeatureLine, BetweenModulesIsKnownByItsSource) {
    RvcCorridorFeatureLineEx line;
    line.sourcePoints = {{0, 0, 0}, {10, 0, 0}};
    RvcCorridorFeatureLineEx other = line;
    other.points = {{.station = 5}};
    other.sourcePoints[1].x += CxGeContext::gTol.equalPoint / 2;
    EXPECT_TRUE(line == other);
    other.sourcePoints.pop_back();
    EXPECT_FALSE(line == other);
}

} // namespace
