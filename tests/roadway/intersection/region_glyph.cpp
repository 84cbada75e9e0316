#include "roadway/intersection/region_glyph.h"

#include "platform/host/gi/picture.h"
#include "tests/roadway/intersection/creation_fixture.h"

TEST_F(IntersectionCreation, ShowsTheChosenCorner) {
    const CxDbObjectId main = addStraight("Main", 0), side = addStraight("Side", 90);
    auto wanted = request(main, side);
    ASSERT_EQ(create(wanted), Crvx::eOk);
    RvcIntersectionRegionGlyph glyph;
    glyph.intersectionId = intersectionId();
    glyph.quadrantNumber = 1; // north-east
    const auto pictureOf = [&](double reach) {
        return drawOne(glyph, View::of(CxDbExtents({-reach, -reach, 0}, {reach, reach, 0}), {0, 0, 1}));
    };
    const auto boxOf = [&] { return extentsOf(pictureOf(50)); };
    EXPECT_TRUE(boxOf().isEmpty()) << "not shown at first";
    glyph.drawMode = RvcIntersectionRegionGlyph::quadrant;
    const CxDbExtents corner = boxOf();
    EXPECT_GT(corner.maxPoint().x, -2 * corner.minPoint().x) << "it points into the corner";
    EXPECT_GT(corner.maxPoint().y, -2 * corner.minPoint().y);
    std::vector<CxGeVector3d> arrows;
    double bend = 0;
    for (const Primitive& each : pictureOf(3000))
        if (each.traits.fillType == 1)
            arrows.push_back(each.points[2] - (each.points[0] + (each.points[1] - each.points[0]) * 0.5));
        else if (each.kind == Primitive::Kind::arc)
            bend = each.points[2].planDistanceTo({}) / each.points[1].planDistanceTo({});
    ASSERT_EQ(arrows.size(), 3u);
    EXPECT_LT(arrows[0].x, 0) << "traffic comes from the east";
    EXPECT_GT(arrows[1].y, 0) << "and leaves to the north";
    EXPECT_NEAR(arrows[2].x, arrows[2].y, 1e-6);
    EXPECT_NEAR(bend, 0.6, 1e-6);
    glyph.drawMode = RvcIntersectionRegionGlyph::quadrantWithLeg;
    glyph.highlightAlignmentId = side;
    EXPECT_NEAR(boxOf().maxPoint().y, 300, 1) << "the street up to its end";
    glyph.quadrantNumber = 7;
    EXPECT_TRUE(boxOf().isEmpty());

    const RvcDbIntersection planned(IntersectionType::trafficOnTheRight, {main, side}, {});
    glyph.quadrantNumber = 1;
    glyph.intersectionId = {};
    glyph.intersection = &planned;
    EXPECT_FALSE(boxOf().isEmpty()) << "a user can choose before it is made";
}
