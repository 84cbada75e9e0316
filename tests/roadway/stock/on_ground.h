// Stock subassemblies beside a road on sloping ground.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/roadway/stock/drawn.h"
#include "tests/support/road_lines.h"

/// A road to the east, and ground that rises by 1 : 10 to the south (right of the road) from elevation 100 under it.
class OnGround : public testing::Test {
protected:
    OnGround() {
        alignment = addStraight(drawing, {0, 0}, 100);
        ground = RvcDbSurfaceTin::create(drawing, "Ground");
        const std::vector<CxGePoint3d> corners{{0, -50, 105}, {100, -50, 105}, {100, 50, 95}, {0, 50, 95}};
        open<RvcDbSurfaceTin>(ground, Access::write)->editSurface().addPointArray(corners);
    }
    /// What a subassembly draws at the edge of a road, 5 to the right or left of the alignment.
    RvcSubassemblyData beside(std::string_view className, int side, double elevation,
                              std::vector<GivenInput> inputs = {}) {
        inputs.insert(inputs.end(), {{"Side", side}, {"Ground", ground}});
        return drawn(className, inputs,
                     {.alignment = alignment, .station = 40, .offset = side ? -5.0 : 5.0, .elevation = elevation});
    }

    CxDbDatabase drawing;
    CxDbObjectId alignment, ground;
};
