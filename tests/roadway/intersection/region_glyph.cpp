#include "roadway/intersection/region_glyph.h"

#include "platform/host/gi/picture.h"
#include "tests/roadway/intersection/creation_fixture.h"

TEST_F(IntersectionCreation, ShowsTheChosenCorner) {
    const CxDbObjectId side = addStraight("Side", 90);
    auto wanted = request(addStraight("Main", 0), side);
    ASSERT_EQ(create(wanted), Crvx::eOk);
    RvcIntersectionRegionGlyph glyph;
    glyph.intersectionId = intersectionId();
    glyph.quadrantNumber = 1; // north-east
    const auto boxOf = [&] {
        CxDbExtents box;
        for (const Primitive& each : drawOne(glyph, View::of(CxDbExtents({-50, -50, 0}, {50, 50, 0}), {0, 0, 1})))
            for (const CxGePoint3d& point : each.points)
                box.addPoint(point);
        return box;
    };
    EXPECT_TRUE(boxOf().isEmpty()) << "not shown at first";
    glyph.drawMode = RvcIntersectionRegionGlyph::quadrant;
    const CxDbExtents corner = boxOf();
    EXPECT_GT(corner.maxPoint().x, -2 * corner.minPoint().x) << "it points into the corner";
    EXPECT_GT(corner.maxPoint().y, -2 * corner.minPoint().y);
    glyph.drawMode = RvcIntersectionRegionGlyph::quadrantWithLeg;
    glyph.highlightAlignmentId = side;
    EXPECT_NEAR(boxOf().maxPoint().y, 300, 1) << "the street up to its end";
    glyph.quadrantNumber = 7;
    EXPECT_TRUE(boxOf().isEmpty());
}
