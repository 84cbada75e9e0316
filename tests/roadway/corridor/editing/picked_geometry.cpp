#include "platform/framework/subentity_services.h"
#include "platform/host/db/curve.h"
#include "platform/host/rx/services.h"
#include "roadway/sectioneditor/editor_data.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

/// One region with a lane to the south of the road, drawn at stations 10 and 20, and the feature line of its edge.
struct PickedGeometry : RebuildTest {
    static constexpr int64_t view = 7;
    int64_t crown, top, edgeLine;

    PickedGeometry() {
        addRoad({addAssembly()});
        corridor->rebuildAll(true);
        crown = draw(ElementKind::point, 10);
        top = draw(ElementKind::link, 10);
        const FeatureLineAddress edge{.code = "Edge"};
        edgeLine = corridor->addMarker(view, false, {CorridorMarker::Line{edge, 0}});
    }
    int64_t draw(ElementKind kind, double station) {
        return corridor->addMarker(
            view, false,
            {CorridorMarker::Element{kind, 0, 0, station, region(0, 0).assemblyData.getSubassemblyIds()[0], 0}});
    }
    double roadAt(double station) const {
        return open<RvcDbVAlignment>(road.profile, Access::read)->elevationAt(station).value();
    }
    CxGePoint3dArray snaps(int mode, int64_t marker, const CxGePoint3d& pick = {}, const CxGePoint3d& last = {}) const {
        CxGePoint3dArray points;
        EXPECT_EQ(corridor->subGetOsnapPoints({mode, marker, pick, last, {}}, points), Crvx::eOk);
        return points;
    }
};

TEST_F(PickedGeometry, OffersPlacesToSnapTo) {
    using Mode = SnapRequest;
    const double level = roadAt(10);
    EXPECT_EQ(snaps(Mode::end, top).size(), 2u);
    EXPECT_TRUE(snaps(Mode::end, top)[1].isEqualTo({10, -4, level - 0.08}, 1e-9));
    EXPECT_TRUE(snaps(Mode::middle, top).at(0).isEqualTo({10, -2, level - 0.04}, 1e-9));
    EXPECT_TRUE(snaps(Mode::middle, edgeLine, {14, -3, 0}).at(0).inPlan().isEqualTo({15, -4}, 1e-9));
    EXPECT_TRUE(snaps(Mode::perpendicular, edgeLine, {14, -3, 0}, {13, 9, 0}).at(0).inPlan().isEqualTo({13, -4}, 1e-6));
    for (const int mode : {0, 5, 9, 11, int(Mode::centre), int(Mode::node)})
        EXPECT_TRUE(snaps(mode, top).empty()) << mode;
    EXPECT_TRUE(snaps(Mode::end, 12).empty()) << "nothing was drawn there";
    const CxDbObjectId lane = region(0, 0).assemblyData.getSubassemblyIds()[0];
    region(0, 0).dataAtStationForWrite(10)->getSubassemblyData(lane)->point(1)->setHidden(true);
    EXPECT_EQ(snaps(Mode::end, top).size(), 2u) << "a link that is drawn ends there";
}

TEST_F(PickedGeometry, CrossesOtherObjects) {
    const CxDbLine along({0, -2, 0}, {30, -2, 0}), across({5, -9, 0}, {5, 9, 0});
    const Plane plan;
    const auto crossing = corridor->intersectWith(along, Extend::none, plan, top);
    ASSERT_EQ(crossing.points.size(), 1u);
    EXPECT_TRUE(crossing.points[0].isEqualTo({10, -2, roadAt(10) - 0.04}, 1e-9));
    EXPECT_EQ(across.intersectWith(*corridor, Extend::none, plan, 0, edgeLine).points.size(), 1u);
    EXPECT_TRUE(corridor->intersectWith(across, Extend::none, plan, top).points.empty());
    EXPECT_TRUE(corridor->intersectWith(along, Extend::none, plan).points.empty()) << "no piece of it";

    EXPECT_EQ(corridor->intersectWith(*corridor, Extend::none, plan, top, edgeLine).points.size(), 1u);
    EXPECT_TRUE(corridor->intersectWith(*corridor, Extend::none, plan, top, draw(ElementKind::link, 10)).points.empty())
        << "pieces of one region";
}

TEST_F(PickedGeometry, HasGripsOnlyInTheSectionEditor) {
    auto& services = *service<RvcSubEntServices>();
    std::vector<Grip> grips;
    EXPECT_EQ(corridor->subGetGripPointsAtSubentPath({{id}, top}, {}, grips), Crvx::eOk);
    EXPECT_EQ(services.selection(id, false), nullptr);
    RvcCSVEditorData::create(id);
    EXPECT_TRUE(corridor->isCurrentEditCorridor());
    for (int twice = 0; twice < 2; ++twice)
        corridor->subGetGripPointsAtSubentPath({{id}, top}, {}, grips);
    ASSERT_NE(services.selection(id, false), nullptr);
    EXPECT_EQ(*services.selection(id, false), std::set<int64_t>{top});
    corridor->subGripStatus(2);
    EXPECT_NE(services.selection(id, false), nullptr);
    corridor->subGripStatus(1);
    EXPECT_EQ(services.selection(id, false), nullptr);

    corridor = {};
    EXPECT_EQ(const_cast<RvcDbCorridor&>(*open<RvcDbCorridor>(id, Access::read)).subMoveGripPointsAt({}, {}), Crvx::eOk)
        << "nothing to move needs no write access";
}

} // namespace
