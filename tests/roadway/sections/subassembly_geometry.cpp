#include "roadway/sections/subassembly_data.h"

#include <gtest/gtest.h>

namespace {

/// A section with these points, given as (offset, elevation).
RvcSubassemblyData withPoints(std::initializer_list<CxGePoint2d> points) {
    RvcSubassemblyData data;
    for (const CxGePoint2d& point : points)
        data.addPoint(point.x, point.y);
    return data;
}

using Points = CxGePoint3dArray;

} // namespace

TEST(LinkChain, WalksLinksAsTheyFollow) {
    const auto chain = [](std::initializer_list<std::pair<uint32_t, uint32_t>> links, bool keepRepeats = false) {
        // point 4 lies where point 1 lies
        RvcSubassemblyData data = withPoints({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {1, 0}});
        std::vector<uint32_t> indices;
        for (const auto& [from, to] : links)
            indices.push_back(data.addLink(from, to));
        std::vector<double> offsets;
        for (const CxGePoint3d& point : data.linkChainToPoints(indices, keepRepeats))
            offsets.push_back(point.y);
        return offsets;
    };
    using Offsets = std::vector<double>;
    EXPECT_EQ(chain({}), Offsets());
    EXPECT_EQ(chain({{0, 1}, {2, 1}}), (Offsets{0, 1, 2}));
    EXPECT_EQ(chain({{0, 1}, {4, 2}}), (Offsets{0, 1, 1, 2}));
    EXPECT_EQ(chain({{0, 1}, {1, 2}}, true), (Offsets{0, 1, 1, 2}));
    EXPECT_EQ(chain({{1, 0}, {1, 2}, {2, 3}}), (Offsets{0, 1, 2, 3})); // the first one is stored the other way round
    EXPECT_EQ(chain({{1, 0}, {0, 1}}), (Offsets{1, 0, 1}));            // both ends of the second fit
}

TEST(LinkChain, GoesAroundARingInWhateverOrderItIsGiven) {
    // The links of a square from corner to corner; the third is stored the other way round, the fifth closes nothing.
    RvcSubassemblyData data = withPoints({{0, 0}, {1, 0}, {1, 1}, {0, 1}, {5, 5}, {0, 0}});
    for (const auto& [from, to] : {std::pair{0, 1}, {1, 2}, {3, 2}, {3, 5}, {3, 4}})
        data.addLink(uint32_t(from), uint32_t(to));
    const auto around = [&](const IndexList& links) {
        const IndexList ring = data.linksAround(links);
        return std::vector<uint32_t>(ring.begin(), ring.end());
    };
    using Links = std::vector<uint32_t>;
    EXPECT_EQ(around({2, 1, 0, 3}), (Links{2, 1, 0, 3})) << "in order already";
    EXPECT_EQ(around({0, 2, 1, 3}), (Links{0, 1, 2, 3}));
    EXPECT_EQ(around({3, 1, 2, 0}), (Links{3, 0, 1, 2}));
    EXPECT_EQ(around({0, 2, 1, 4}), (Links{0, 2, 1, 4})) << "no ring";
}

TEST(ShapeArea, LeavesOutHolesThatStayClearOfTheBoundary) {
    const auto area = [](double holeFrom) {
        RvcSubassemblyData data = withPoints({{0, 0}, {10, 0}, {10, 5}, {0, 5}});
        data.addShape();
        for (uint32_t i = 0; i < 4; ++i)
            data.addLinkToShape(0, data.addLink(i, (i + 1) % 4));
        for (const CxGePoint2d& point : {CxGePoint2d{holeFrom, 1}, {4, 1}, {4, 3}})
            data.addPoint(point.x, point.y);
        for (uint32_t i = 0; i < 3; ++i)
            data.shape(0)->addLinkToInnerList(0, data.addLink(4 + i, 4 + (i + 1) % 3));
        const double drawn = data.shapeArea(0);
        data.transformBy(CxGeMatrix3d::rotation(0.7, {0, 0, 1}, {400, 300, 0}), false);
        EXPECT_NEAR(data.shapeArea(0), drawn, 1e-9);
        return drawn;
    };
    EXPECT_NEAR(area(2), 48, 1e-9);
    EXPECT_NEAR(area(0), 50, 1e-9);  // touches
    EXPECT_NEAR(area(-1), 50, 1e-9); // crosses
}

TEST(Links, UprightSegmentsLeanTowardsSmallerOffsets) {
    const auto tilted = [](CxGePoint2d from, CxGePoint2d to) {
        RvcSubassemblyData data = withPoints({from, to});
        data.addLink(0, 1);
        data.avoidVerticalSegments();
        return std::pair(data.point(0)->y, data.point(1)->y);
    };
    EXPECT_EQ(tilted({5, 0}, {5, 2}), std::pair(5.02, 5.0));
    EXPECT_EQ(tilted({5, 2}, {5, 0}), std::pair(5.0, 4.98));
    EXPECT_EQ(tilted({5, 1}, {5, 1}), std::pair(5.0, 5.0));
}

TEST(Links, ARayKeepsItsSlopeFromWhereverItStarts) {
    RvcSubassemblyData data = withPoints({{3, 0}, {3, 10}, {-3, 0}, {-3, 10}});
    data.addLinkWithCodes(0, 1, "Wall");
    data.addLink(2, 3);
    EXPECT_EQ(data.intersectRayWithLinks({7, 1, 4}, true, 0.5, ""), (CxGePoint3d{7, 3, 5}));
    EXPECT_EQ(data.intersectRayWithLinks({7, 1, 4}, false, 0.5, ""), (CxGePoint3d{7, -3, 6}));
    EXPECT_EQ(data.intersectRayWithLinks({7, 1, 4}, false, 0.5, "Wall"), std::nullopt);
    EXPECT_EQ(data.intersectRayWithLinks({7, 3, 4}, true, 0.5, ""), std::nullopt); // its own start
}

TEST(Links, SplittingKeepsLineAndBoundaries) {
    RvcSubassemblyData data = withPoints({{0, 0}, {4, 0}, {4, 2}, {0, 2}});
    data.addLinkWithCodes(0, 1, "Top");
    data.addPointToLink(0, 2);
    data.addLink(2, 3);
    data.addLink(3, 0);
    for (const IndexList& boundary : {IndexList{0, 1, 2}, IndexList{2, 1, 0}}) {
        data.addShape();
        data.shape(data.shapeCount() - 1)->linkIndices = boundary;
    }
    EXPECT_EQ(data.splitLink(0, "Middle"), 4u);
    EXPECT_EQ(data.point(4)->position(), (CxGePoint3d{0, 2, 0}));
    EXPECT_EQ(data.link(0)->pointIndices, (IndexList{0, 4}));
    EXPECT_EQ(data.link(3)->pointIndices, (IndexList{4, 1, 2}));
    EXPECT_EQ(data.link(3)->codes, (CodeList{"Top"}));
    EXPECT_TRUE(data.link(0)->isMarked() && data.link(3)->isMarked());
    for (uint32_t shape = 0; shape < 2; ++shape)
        EXPECT_DOUBLE_EQ(data.shapeArea(shape), 8);
    EXPECT_EQ(data.splitLink(7, ""), noIndex);
}

TEST(Links, TransformsAddTheElevationOffsetEachTime) {
    RvcSubassemblyData data = withPoints({{1, 2}});
    data.setElevationOffset(0.25);
    const CxGeMatrix3d move = CxGeMatrix3d::translation({0, 1, 1});
    data.transformBy(move, true);
    data.transformBy(move, true);
    EXPECT_EQ(data.point(0)->position(), (CxGePoint3d{0, 3, 4.5}));
}
