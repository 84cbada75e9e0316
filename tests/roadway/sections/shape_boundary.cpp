/*
 * Tests how the links of a shape are joined to a closed boundary. Links may be stored in either
 * direction and may meet by point number or merely by place. Each case lists the expected chain,
 * as the first point of each link in it, and the defects reported with the number of the link
 * concerned.
 */
#include "roadway/sections/shape_boundary.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Defects = std::vector<BoundaryDefect>;

struct Case {
    const char* what;
    std::vector<std::vector<uint32_t>> links;
    std::vector<uint32_t> chain; // the first points of its links
    Defects defects;
};

/// Points 0 to 3 are the corners of a square, 4 to 7 lie at the same places.
RvcSubassemblyData square(const Case& test) {
    // Two rounds over the same corners: point n + 4 lies where point n lies but has another
    // number.
    RvcSubassemblyData section;
    for (int copy = 0; copy < 2; ++copy)
        for (const auto& [y, z] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}})
            section.addPoint(y, z);
    for (const auto& points : test.links) {
        const uint32_t link = section.addLink();
        for (const uint32_t point : points)
            section.addPointToLink(link, point);
    }
    return section;
}

} // namespace

TEST(ShapeBoundary, IsChainedFromItsLinks) {
    using D = BoundaryDefect;
    // Where links meet by place only, the later one takes over the point of the earlier. In that
    // case {5, 2} begins with 1, and {7, 6} is turned round and begins with 2, which gives 0, 1,
    // 2, 7. The same number twice in a row passes without a defect, while 1 and 5 side by side are
    // reported. A link reduced to one point is dropped and the rest still close; a gap or an open
    // end gives no chain.
    const Case cases[] = {
        {"in order", {{0, 1}, {1, 2}, {2, 3}, {3, 0}}, {0, 1, 2, 3}, {}},
        {"some stored the other way round", {{0, 1}, {2, 1}, {3, 2}, {3, 0}}, {0, 1, 2, 3}, {}},
        {"the first stored the other way round", {{1, 0}, {5, 2}, {2, 3}, {3, 0}}, {0, 1, 2, 3}, {}},
        {"meeting by place only", {{0, 1}, {5, 2}, {7, 6}, {3, 4}}, {0, 1, 2, 7}, {}},
        {"a point twice", {{0, 0, 1}, {1, 5, 2}, {2, 3, 0}}, {0, 1, 2}, {{D::repeatedPoint, 1}}},
        {"a link without length",
         {{0, 1}, {1, 5}, {1, 2, 3, 0}},
         {0, 1},
         {{D::repeatedPoint, 1}, {D::tooFewPoints, 1}}},
        {"the first without length",
         {{0, 4}, {0, 1}, {1, 2, 3, 0}},
         {0, 1},
         {{D::repeatedPoint, 0}, {D::tooFewPoints, 0}}},
        {"a gap", {{0, 1}, {2, 3}}, {}, {{D::gap, 1}}},
        {"open", {{0, 1}, {1, 2}}, {}, {{D::notClosed}}},
        {"nothing", {{0}}, {}, {{D::tooFewPoints, 0}, {D::noLinks}}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        std::vector<uint32_t> links, chain;
        for (uint32_t i = 0; i < test.links.size(); ++i)
            links.push_back(i);
        Defects defects;
        for (const BoundaryLink& link : chainShapeLinks(square(test), links, defects))
            chain.push_back(link.points.front());
        EXPECT_EQ(chain, test.chain);
        EXPECT_EQ(defects, test.defects);
    }

    Defects defects;
    // Link 9 does not exist. It is reported, and the other four are chained as if it had not been
    // named.
    EXPECT_EQ(chainShapeLinks(square(cases[0]), std::array{9u, 0u, 1u, 2u, 3u}, defects).size(), 4u);
    EXPECT_EQ(defects, (Defects{{D::linkMissing, 9}}));
}
