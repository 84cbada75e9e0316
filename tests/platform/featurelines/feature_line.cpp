/*
 * Checks feature lines: plan curves with elevations at their vertices and at points between them.
 * Most tests use one bent line of two straights joined by a half circle, whose lengths and
 * elevations are easy to work out by hand. Lines are changed through a scoped edit object, and the
 * tests look at the result after that object is gone. Places are named by a parameter whose whole
 * part counts the stretches and whose fraction is the share along one. The later tests cover undo,
 * sites, conversion to an alignment with profile, display and LandXML.
 */
#include "platform/featurelines/feature_line.h"

#include "platform/alignments/alignment.h"
#include "platform/featurelines/site.h"
#include "platform/framework/display.h"
#include "platform/host/db/curve_points.h"
#include "platform/host/db/database.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/profiles/profile.h"
#include "platform/styles/style.h"
#include "platform/xml/document.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr double pi = std::numbers::pi;

/// East, a half circle to the left that rises by 2, then west; 11 in the middle of the first stretch.
void makeBent(RvcDbFeatureLine& line) {
    FeatureLineEdit edit(line);
    // The 1 after the second vertex is a bulge, the tangent of a quarter of the arc's angle, so it
    // gives a half circle. Its centre is (100, 20), its radius 20 and its length 20 pi.
    edit.setVertices({{{0, 0, 10}}, {{100, 0, 10}, 1}, {{100, 40, 12}}, {{0, 40, 12}}});
    edit.addElevationPoint({0.5, 11});
}

struct FeatureLineTest : testing::Test {
    CxDbDatabase drawing;
    CxDbObjectId add(CxDbObjectId site = {}) {
        auto line = drawing.add(std::make_unique<RvcDbFeatureLine>(std::vector<CxGePoint3d>(), site));
        makeBent(*line);
        return line->objectId();
    }
};

} // namespace

TEST(FeatureLine, AnswersByParameter) {
    RvcDbFeatureLine line;
    // A line without vertices has no closest point.
    EXPECT_FALSE(line.closestInPlan({}));
    makeBent(line);
    // Heights of the places are ignored. At 0.25 the elevation lies between 10 at the start and 11
    // at 0.5, giving 10.5; at 0.75 it falls back from 11 towards 10. Places beyond an end get that
    // end, and (150, 20) meets the middle of the arc, halfway between 10 and 12.
    const struct {
        CxGePoint3d place;
        double parameter;
        CxGePoint3d point;
    } cases[]{{{25, -7, 99}, 0.25, {25, 0, 10.5}},
              {{75, -7, 0}, 0.75, {75, 0, 10.5}},
              {{-5, -5, 0}, 0, {0, 0, 10}},
              {{150, 20, 0}, 1.5, {120, 20, 11}},
              {{0, 44, 0}, 3, {0, 40, 12}}};
    for (const auto& [place, parameter, point] : cases) {
        EXPECT_NEAR(line.parameterOf(place).value_or(-1), parameter, 1e-9);
        EXPECT_LT(line.closestInPlan(place)->distanceTo(point), 1e-9) << parameter;
    }
    // Three stretches end at parameter 3, and nothing is extrapolated beyond.
    EXPECT_FALSE(line.pointAt(3.001));
}

TEST(FeatureLine, IsOneCurveInSpace) {
    RvcDbFeatureLine line;
    makeBent(line);
    CxGePoint3d last{0, 0, 10};
    for (const CurvePiece& piece : line.geometry()) {
        // Each piece must start where the one before it ended, in height as well, or the curve
        // would have gaps.
        EXPECT_LT(pointAt(piece, 0).distanceTo(last), 1e-9);
        for (const double share : {0.3, 0.8, 1.0}) {
            last = pointAt(piece, share);
            // Looser than at the joints: a piece may stray from the line itself by up to 0.004.
            EXPECT_LT(line.closestInPlan(last)->distanceTo(last), 2e-3 * 2);
        }
    }
    EXPECT_EQ(last, CxGePoint3d(0, 40, 12));
    EXPECT_GT(pointsOf(line, 0.01).size(), 50u);
}

TEST(FeatureLine, IsMetByARayLikeEveryCurve) {
    RvcDbFeatureLine line;
    makeBent(line);
    // Points come in order along the ray, not along the line, which is why the third case lists y
    // = 40 before y = 0. Extending the argument lets the ray reach backwards. Extending the line
    // itself continues its first stretch, which rises 1 in 50, so 5 units before the start it is
    // 0.1 lower.
    const struct {
        CxGePoint3d from;
        CxGeVector3d along;
        Extend extend;
        std::vector<CxGePoint3d> points;
    } cases[]{{{25, -5, 0}, {0, 1, 0}, Extend::none, {{25, 0, 10.5}, {25, 40, 12}}},
              {{25, 5, 0}, {0, 1, 0}, Extend::none, {{25, 40, 12}}},
              {{25, 5, 0}, {0, -1, 0}, Extend::argument, {{25, 40, 12}, {25, 0, 10.5}}},
              {{110, 20, 0}, {1, 0, 0}, Extend::none, {{120, 20, 11}}},
              {{0, 50, 0}, {1, 0, 0}, Extend::none, {}},
              {{-5, -5, 0}, {0, 1, 0}, Extend::self, {{-5, 0, 10 - 0.1}, {-5, 40, 12}}}};
    for (const auto& [from, along, extend, points] : cases) {
        // The rays run at height 0, far below the line, so they meet in plan only; the elevations
        // come from the line.
        const auto found = line.intersectWith(CxDbRay(from, along), extend, Plane{});
        EXPECT_EQ(found.status, Crvx::eOk);
        // Must stop the test on a mismatch, since the loop below indexes both lists.
        ASSERT_EQ(found.points.size(), points.size()) << from.x << ", " << from.y;
        for (size_t i = 0; i < points.size(); ++i)
            EXPECT_LT(found.points[i].distanceTo(points[i]), 1e-6) << from.x << ", " << from.y;
    }
}

TEST(FeatureLine, AnEditDropsElevationPointsWithoutPlace) {
    RvcDbFeatureLine line({{0, 0, 0}, {10, 0, 0}, {20, 0, 0}});
    {
        FeatureLineEdit edit(line);
        // 1.0 and 2.0 fall on vertices, 7.0 and -1.0 lie off the line, and 0.25 comes twice. What
        // remains is sorted: 0.25 and 1.5.
        for (const double parameter : {1.5, 0.25, 7.0, 1.0, 0.25, -1.0, 2.0})
            edit.addElevationPoint({parameter, 5});
    }
    EXPECT_EQ(line.imp().elevationPoints(), (std::vector<ElevationPoint>{{0.25, 5}, {1.5, 5}}));
    // With two vertices the line ends at parameter 1, so the point at 1.5 loses its place.
    FeatureLineEdit(line).setVertices({{{0, 0, 0}}, {{10, 0, 0}}});
    EXPECT_EQ(line.imp().elevationPoints(), (std::vector<ElevationPoint>{{0.25, 5}}));
}

TEST(FeatureLine, IsMovedTurnedMirroredAndScaled) {
    // The mirroring also turns the arc the other way round, and the scaling applies to elevations
    // too.
    for (const CxGeMatrix3d& way :
         {CxGeMatrix3d::translation({5, 6, 7}) * CxGeMatrix3d::rotation(1, {0, 0, 1}),
          CxGeMatrix3d::mirroring({{0, 0, 0}, {1, 2, 0}}), CxGeMatrix3d::scaling(3, {10, 20, 30})}) {
        RvcDbFeatureLine line, before;
        makeBent(line);
        makeBent(before);
        EXPECT_EQ(line.subTransformBy(way), Crvx::eOk);
        for (const double parameter : {0.0, 0.5, 1.3, 3.0})
            EXPECT_LT(line.pointAt(parameter)->distanceTo(way * *before.pointAt(parameter)), 1e-9) << parameter;
    }
    // Turning about the x axis would tilt the plan, which a feature line cannot express. It is
    // refused even when there are no vertices.
    EXPECT_EQ(RvcDbFeatureLine().subTransformBy(CxGeMatrix3d::rotation(1, {1, 0, 0})), Crvx::eNotUniform);
}

TEST_F(FeatureLineTest, IsFiledAndUndone) {
    const CxDbObjectId id = add();
    {
        const CommandScope command(drawing, "EDIT");
        // Removes all vertices in one command, so a single undo has to bring back vertices and
        // elevation points together.
        FeatureLineEdit(*open<RvcDbFeatureLine>(id, Access::write)).setVertices({});
    }
    EXPECT_FALSE(open<RvcDbFeatureLine>(id, Access::read)->elevationAt({}));
    drawing.undo().undo();
    std::string bytes;
    ASSERT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    CxDbDatabase reopened;
    ASSERT_EQ(reopened.readBytes(bytes), Crvx::eOk);
    // Object ids belong to one database, so the line is looked up by its handle in the reopened
    // one.
    EXPECT_NEAR(*open<RvcDbFeatureLine>(reopened.getCxDbObjectId(id.handle()), Access::read)->elevationAt({25, 0, 0}),
                10.5, 1e-12);
}

TEST_F(FeatureLineTest, LivesInASite) {
    const CxDbObjectId site = drawing.add(std::make_unique<RvcDbSite>())->objectId();
    const CxDbObjectId inside = add(site), outside = add();
    const CxDbObjectId figure = drawing.add(std::make_unique<RvcDbSvFigure>())->objectId();
    EXPECT_EQ(siteIds(drawing), CxDbObjectIdArray{site});
    EXPECT_EQ(featureLinesOf(drawing, site), CxDbObjectIdArray{inside});
    // A null site asks for lines outside any site, and a survey figure counts as one of them.
    EXPECT_EQ(featureLinesOf(drawing, {}), (CxDbObjectIdArray{outside, figure}));
}

TEST_F(FeatureLineTest, GivesAnAlignmentWithItsProfile) {
    const CxDbObjectId site = drawing.add(std::make_unique<RvcDbSite>())->objectId();
    const auto [alignmentId, profileId] = createFromFeatureLine(add(), site, "Kerb", "Kerb profiles");
    const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    ASSERT_TRUE(alignment && profile);
    EXPECT_EQ(alignment->name(), "Kerb");
    EXPECT_EQ(alignment->containerId(), site);
    EXPECT_EQ(profilesOf(alignment->objectId()), CxDbObjectIdArray{profileId});
    // Straight, arc and straight; the elevation point at 0.5 does not split the first of them.
    EXPECT_EQ(alignment->path().elements.size(), 3u) << "elevation points are no vertices";
    EXPECT_NEAR(*profile->elevationAt(50), 11, 1e-9);
    // Halfway along the arc of length 20 pi, where the elevation is midway between 10 and 12.
    EXPECT_NEAR(*profile->elevationAt(100 + 10 * pi), 11, 1e-9);
    EXPECT_NEAR(profile->endStation(), alignment->endStation(), 1e-9);
    EXPECT_TRUE(createFromFeatureLine({}, {}, "", "").alignment.isNull());
}

TEST_F(FeatureLineTest, IsDrawnAsItsStyleSays) {
    const CxDbObjectId id = add();
    const auto line = open<RvcDbFeatureLine>(id, Access::write);
    // Gives the line the style that the rest of the test edits.
    line->setDatabaseDefaults();
    ASSERT_FALSE(line->styleId().isNull());
    EXPECT_FALSE(drawOne(*line).empty());
    open<RvcDbStyle>(line->styleId(), Access::write)->addDisplayComponent(1, StyleView::plan).colour = 3;
    EXPECT_EQ(drawOne(*line).front().traits.trueColor, CxCmColor::index(3));
    open<RvcDbStyle>(line->styleId(), Access::write)->displayComponent(1, StyleView::plan)->visible = false;
    // Hiding the component leaves nothing to draw, not a fallback in default colours.
    EXPECT_TRUE(drawOne(*line).empty());
}

TEST(FeatureLine, IsWrittenToLandXml) {
    RvcDbFeatureLine line;
    XmlDocument document;
    XmlNode element = document.addRoot("PlanFeature");
    // A line without vertices is not written, and the result says so.
    EXPECT_FALSE(line.imp().landXmlOut(element));
    makeBent(line);
    line.setName("Kerb");
    EXPECT_TRUE(line.imp().landXmlOut(element));
    EXPECT_EQ(element.attribute("name"), "Kerb");
    // LandXML puts the northing first, so (0, 40) reads 40 0. The second Line is the stretch after
    // the curve; had the elevation point split the first one, it would end at (100, 0) instead.
    EXPECT_EQ(element.find("CoordGeom/Line[2]/End").text(), "40.000000 0.000000 12.000000");
    EXPECT_EQ(element.find("CoordGeom/Curve").attribute("rot"), "ccw");
    EXPECT_EQ(element.find("CoordGeom/Curve/Center").text(), "20.000000 100.000000");
}
