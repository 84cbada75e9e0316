#include "platform/host/gi/picture.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"

#include <ctime>

using StrangeDrawings = RebuildTest;

// Whoever gets a drawing may get one that was damaged or made to do harm.
TEST_F(StrangeDrawings, AreOpenedBuiltAndShownInATwinkling) {
    const CxDbObjectId assembly = addAssembly(12);
    addRoad({assembly, assembly});
    corridor->addSurface("Top");
    corridor->addSurfaceCode(0, Imp::SurfaceCodes::ofLinks, "Top", true);
    const CxDbObjectId lane = open<RvcDbAssembly>(assembly, Access::read)->getAssemblyData().getSubassemblyIds().front();
    corridor->rebuildAll(false);
    const auto setRoad = [&](const AlignmentPath& path) {
        open<RvcDbAlignment>(road.alignment, Access::write)->setPath(path);
    };
    const auto setGround = [&](const CxGePoint3dArray& points) {
        const auto ground = open<RvcDbSurfaceTin>(drawing.add(std::make_unique<RvcDbSurfaceTin>())->objectId(), Access::write);
        ground->editSurface().addPointArray(points);
    };
    const struct {
        const char* name;
        std::function<void()> make;
    } cases[]{
        {"a clothoid without length", [&] { setRoad({{0, 0}, 0, 0, {{10}, {2e-308, 0.1, 0.2}, {10}}}); }},
        {"a road nowhere", [&] { setRoad({{1e300, 0}, 0, 0, {{20}}}); }},
        {"a road without end", [&] { setRoad({{0, 0}, 0, 0, {{1e300}}}); }},
        {"stations that steps do not change", [&] { setRoad({{0, 0}, 0, 1e17, {{20}}}); }},
        {"a lane across the sky", [&] { open<RvcDbSubassembly>(lane, Access::write)->setDoubleParam("Width", 1e18); }},
        {"a point without a place", [&] { corridor->movePointsAtStation({0, 20, lane, 0}, 0, NAN, 0); }},
        {"contours that steps do not change", [&] { setGround({{0, 0, 1e17}, {10, 0, 1e17 + 64}, {0, 10, 1e17}}); }},
        {"ground around the sun", [&] { setGround({{0, 0, 0}, {1e19, 0, 1}, {0, 1e19, 2}, {1e11, 1e11, 3}}); }},
    };
    for (const auto& [name, make] : cases) {
        const std::clock_t start = std::clock(); // processor time: the machine may be busy
        setRoad({{0, 0}, 0, 0, {{230}}});
        make();
        corridor.close();
        const auto read = reopened(drawing);
        open<RvcDbCorridor>(read->getCxDbObjectId(id.handle()), Access::write)->rebuildAll(true);
        drawDrawing(*read, {});
        corridor = open<RvcDbCorridor>(id, Access::write);
        EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << name;
    }
}
