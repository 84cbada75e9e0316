#include "roadway/corridor/rebuild/target_parameters.h"

#include "platform/host/db/clone.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "platform/surface/surface_entity.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"

namespace {

/// Its lanes reach to what they are aimed at: an edge of the road, and the ground at that edge.
struct TargetParameters : RebuildTest {
    struct WideLane : Subassembly::Code {
        static constexpr Subassembly::Target edge{"Edge", Subassembly::Target::offset},
            ground{"Ground", Subassembly::Target::surface};
        void targets(Subassembly::Declaration& declare) const override { declare(edge, ground); }
        void inputs(Subassembly::Declaration& declare) const override { declare(Subassembly::side); }
        void draw(Subassembly::CrossSection& section) const override {
            const double width = section.offsetOf(edge).value_or(3);
            const double end = section.ground(ground, width).value_or(0);
            section.link(section.point(0, 0), section.point(width, end), {"Top"});
        }
    };
    const CxDbObjectId layer = open<ObjectDictionary>(drawing.layers(), Access::write)
                                   ->set("Edges", std::make_unique<LayerRecord>())
                                   ->objectId();

    TargetParameters() {
        RvcDotNetUtils::offer(code,
                              {{"Lane", Subassembly::makeCode<Lane>}, {"WideLane", Subassembly::makeCode<WideLane>}});
    }

    CxDbObjectId addWideAssembly() {
        const auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
        lane->setAssemblyAndClassName({code, "WideLane"});
        lane->upgradeSubassemblyParams();
        RvcAssemblyData structure;
        structure.addGroup("Right");
        structure.addSubassembly(lane->objectId(), "Right");
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        assembly->setAssemblyData(structure);
        return assembly->objectId();
    }
    CxDbObjectId laneOf(uint32_t region) { return this->region(0, region).assemblyData.getSubassemblyIds().at(0); }
    /// Beside the road, on the layer of edges.
    CxDbObjectId drawEdge(double from, double to, double offset) {
        const auto edge = drawing.add(std::make_unique<CxDbPolyline>());
        edge->vertices = {{{from, -offset}}, {{to, -offset}}};
        edge->setLayer(layer);
        return edge->objectId();
    }
    void aimAtLayer(uint32_t region) {
        RvcParameterTable rows = collectTargetParameters(*corridor, 0, region);
        ASSERT_EQ(rows.size(), 2u);
        rows[0].layers = {layer};
        EXPECT_TRUE(corridor->applyTargetParameterRecords(rows, true));
    }
    double widthAt(uint32_t region, double station) {
        return this->region(0, region).dataAtStation(station)->getExtremePoints().right.x;
    }
};

TEST_F(TargetParameters, ByLayerTakeUpWhatIsDrawnThere) {
    addRoad({addWideAssembly()});
    drawEdge(-5, 12, 5);
    aimAtLayer(0);
    corridor->rebuildAll(false);
    EXPECT_NEAR(widthAt(0, 10), 5, 1e-9);
    EXPECT_EQ(widthAt(0, 20), 3) << "nothing there yet";
    drawEdge(12, 30, 6);
    corridor->rebuildAll(true);
    EXPECT_NEAR(widthAt(0, 20), 6, 1e-9);
}

TEST_F(TargetParameters, LayersStayWithTheirRegion) {
    addRoad({addWideAssembly(), addWideAssembly()});
    drawEdge(0, 50, 5);
    aimAtLayer(1);
    const CxDbObjectId lane = laneOf(1);
    corridor->insertRegionWithRange(0, addAssembly(), {}, {50, 60}, 0);
    ASSERT_TRUE(region(0, 2).layersOf(lane, "Edge"));
    corridor.close();

    const auto layersIn = [&](CxDbDatabase& other, CxDbObjectId corridorId) {
        const auto read = open<RvcDbCorridor>(corridorId, Access::read);
        const auto& region = read->imp().baselines[0].regions[2];
        const auto* layers = region.layersOf(region.assemblyData.getSubassemblyIds().at(0), "Edge");
        return layers && layers->size() == 1 && layers->begin()->database() == &other;
    };
    const auto again = reopened(drawing);
    EXPECT_TRUE(layersIn(*again, RvcDbCorridor::getAllCorridorIds(again.get()).at(0)));
    const auto written = writeOut({id});
    EXPECT_TRUE(layersIn(*written, RvcDbCorridor::getAllCorridorIds(written.get()).at(0)));
    const auto both = reopened(*written);
    EXPECT_TRUE(layersIn(*both, RvcDbCorridor::getAllCorridorIds(both.get()).at(0)));
}

TEST_F(TargetParameters, GoOverToANewAssembly) {
    const CxDbObjectId old = addWideAssembly(), other = addWideAssembly();
    addRoad({old});
    RvcVantrelParamValue target(ParamType::objects);
    target.set(std::vector{TesObjectReference(drawEdge(-5, 30, 7))});
    corridor->setRegionTarget({0, 0, laneOf(0), ParamKind::offsetTargets}, "Edge", target);
    corridor->setRegionAssembly(0, 0, other);
    carryTargetsToNewAssembly(*corridor, 0, 0, old, other);
    corridor->rebuildAll(false);
    EXPECT_NEAR(widthAt(0, 10), 7, 1e-9);
}

TEST_F(TargetParameters, LeaveOutWhatIsErasedOrNamedTwice) {
    const CxDbObjectId edge = drawEdge(0, 10, 5), gone = drawEdge(0, 10, 6);
    open<CxDbObject>(gone, Access::write)->erase();
    std::vector<TesObjectReference> targets{TesObjectReference(gone), TesObjectReference(edge),
                                            TesObjectReference(edge)};
    EXPECT_TRUE(purgeMappedTargets(targets));
    EXPECT_EQ(targets, std::vector{TesObjectReference(edge)});
    EXPECT_FALSE(purgeMappedTargets(targets));
}

// The first corridor of the drawing reaches for the ground that the second one makes.
TEST_F(TargetParameters, CorridorsAreBuiltAfterThoseThatTheyAimAt) {
    addRoad({addWideAssembly()});
    const auto addSecond = [&] {
        const auto second = drawing.add(std::make_unique<RvcDbCorridor>());
        second->addBaseline(road.alignment);
        second->setBaselineProfile(0, road.profile);
        second->insertRegionWithRange(0, addAssembly(), {}, {0, 40});
        second->addSurface("Ground");
        second->addSurfaceCode(0, RvcDbCorridor::SurfaceCodes::ofLinks, "Top", true);
        return second->objectId();
    };
    const CxDbObjectId second = addSecond();
    RvcVantrelParamValue ground(ParamType::object);
    ground.set(open<RvcDbCorridor>(second, Access::read)->surfaces()[0].surfaceEntityId);
    corridor->setRegionTarget({0, 0, laneOf(0), ParamKind::surface}, "Ground", ground);
    corridor.close();

    CxDbObjectIdArray order;
    EXPECT_TRUE(rebuildCorridorsInDependencyOrder(
        drawing, false, {.corridorRebuilt = [&](RvcDbCorridor& built, auto) { order.push_back(built.objectId()); }}));
    EXPECT_EQ(order, (CxDbObjectIdArray{second, id}));
    EXPECT_NEAR(region(0, 0).dataAtStation(10)->getExtremePoints().right.y, -0.06, 1e-9) << "on the new ground";
    EXPECT_FALSE(open<RvcDbCorridor>(id, Access::read)->isOutOfDate());
}

} // namespace
