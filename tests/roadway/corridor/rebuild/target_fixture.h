// A corridor whose lanes can be aimed at lines beside the road.
#pragma once

#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "roadway/corridor/rebuild/target_parameters.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

/// A corridor whose lanes reach to what they are aimed at: an edge of the road, and the ground at that edge.
struct TargetParameters : RebuildTest {
    struct WideLane : Subassembly::Code {
        static constexpr Subassembly::Target edge{"Edge", Subassembly::Target::offset},
            ground{"Ground", Subassembly::Target::surface};
        void targets(Subassembly::Declaration& declare) const override { declare(edge, ground); }
        void inputs(Subassembly::Declaration& declare) const override { declare(Subassembly::side); }
        void draw(Subassembly::CrossSection& section) const override {
            const double width = section.offsetOf(edge).value_or(3);
            const double end = section.ground(ground, width).value_or(0);
            section.link({section.point(0, 0), section.point(width, end)}, {"Top"});
        }
    };
    const CxDbObjectId layer = open<ObjectDictionary>(drawing.layers(), Access::write)
                                   ->set("Edges", std::make_unique<LayerRecord>())
                                   ->objectId();

    TargetParameters() {
        RvcDotNetUtils::offer(code, {{"Lane", Subassembly::makeCode<Lane>},
                                     {"WideLane", Subassembly::makeCode<WideLane>},
                                     {"OtherLane", Subassembly::makeCode<WideLane>}});
    }

    CxDbObjectId addWideAssembly(const char* lane = "WideLane", int lanes = 1) {
        RvcAssemblyData structure;
        structure.addGroup("Right");
        for (; lanes > 0; --lanes) {
            const auto subassembly = drawing.add(std::make_unique<RvcDbSubassembly>());
            subassembly->setAssemblyAndClassName({code, lane});
            subassembly->upgradeSubassemblyParams();
            structure.addSubassembly(subassembly->objectId(), "Right");
        }
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        assembly->setAssemblyData(structure);
        return assembly->objectId();
    }
    CxDbObjectId laneOf(uint32_t region, size_t lane = 0) {
        return this->region(0, region).assemblyData.getSubassemblyIds().at(lane);
    }
    /// Draws an edge beside the road, on the layer of edges.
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
        EXPECT_TRUE(corridor->applyTargetParameterRecords(rows, true).offsets);
    }
    double widthAt(uint32_t region, double station) {
        return this->region(0, region).dataAtStation(station)->getExtremePoints().right.x;
    }
};
