#include "platform/surfaces/region_reactor.h"

#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/support/reopened.h"

TEST(RegionReactor, KeepsTheBoundaryOfASurfaceAlongACurve) {
    CxDbDatabase drawing;
    auto surface = drawing.add(std::make_unique<RvcDbSurfaceTin>());
    surface->editSurface().addPointArray(std::vector<CxGePoint3d>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}});
    auto line = drawing.add(std::make_unique<CxDb3dPolyline>(CxGePoint3dArray{{0, 0, 0}, {5, 0, 0}, {5, 9, 0}}, true));
    auto reactor = drawing.add(std::make_unique<RvcDbRegionPersistentReactor>());
    reactor->boundaries = {line->objectId()};
    reactor->number = RvcSurface::outer;
    const CxDbObjectId id = reactor->objectId(), lineId = line->objectId(), surfaceId = surface->objectId();
    reactor.close();
    surface->addRegionReactor(id);
    surface.close();
    line.close();
    const auto reaches = [&](CxDbDatabase& in, double x, double y) {
        const auto found = open<RvcDbSurfaceTin>(in.getCxDbObjectId(surfaceId.handle()), Access::read);
        return found->elevationAt({x, y, 0}).has_value();
    };
    EXPECT_TRUE(reaches(drawing, 4, 1));
    EXPECT_FALSE(reaches(drawing, 8, 1));

    line = open<CxDb3dPolyline>(lineId, Access::write);
    line->assertWriteEnabled();
    line->points[1].x = line->points[2].x = 9;
    line.close();
    EXPECT_TRUE(reaches(drawing, 8, 1));
    EXPECT_FALSE(reaches(drawing, 9.5, 1));
    EXPECT_FALSE(reaches(*reopened(drawing), 9.5, 1));
    open<RvcDbSurfaceTin>(surfaceId, Access::write)->subTransformBy(CxGeMatrix3d::translation({1, 0, 0}));
    EXPECT_FALSE(reaches(drawing, 9.5, 1)) << "the curve was not moved";
    open<RvcDbSurfaceTin>(surfaceId, Access::write)->subTransformBy(CxGeMatrix3d::translation({-1, 0, 0}));

    const IdMap copies = cloneObjects({surfaceId, lineId});
    line = open<CxDb3dPolyline>(copies.find(lineId), Access::write);
    line->assertWriteEnabled();
    line->points[1].x = line->points[2].x = 5;
    line.close();
    EXPECT_TRUE(reaches(drawing, 8, 1)) << "it follows the original";
    EXPECT_FALSE(open<RvcDbSurfaceTin>(copies.find(surfaceId), Access::read)->elevationAt({8, 1, 0}));

    open<CxDb3dPolyline>(lineId, Access::write)->erase();
    EXPECT_TRUE(reaches(drawing, 9.5, 1)) << "without the curve the surface is whole";
}
