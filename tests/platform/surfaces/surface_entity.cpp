#include "platform/surfaces/surface_entity.h"

#include "platform/hooks/land_hooks.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"

#include <gtest/gtest.h>

#include <ranges>

namespace {

const std::vector<CxGePoint3d> slope{{0, 0, 0}, {100, 0, 10}, {100, 100, 10}, {0, 100, 0}};

/// An entity that stands for a corridor with one surface: its description is the elevation of a level square.
struct Source : RvcDbEntity {};

struct SurfaceEntityTest : testing::Test {
    const CxRxClass* type = registerClass({"Source", "RvcDbEntity", "SOURCE", 25, 0, make<Source>});
    CxDbDatabase drawing;
    const CxDbObjectId corridor = drawing.add(std::make_unique<Source>())->objectId();
    const Guid key = Guid::create();
    int copies = 0;

    static double levelOf(CxDbObjectId corridor) {
        const std::string level = open<Source>(corridor, Access::read)->description();
        return level.empty() ? 0 : std::stod(level);
    }
    const HookEntry copy = landHooks().copyCorridorSurface.set([this](RvcDbSurfaceTin& into, CxDbObjectId id, Guid) {
        ++copies;
        RvcSurfaceTin level;
        const double z = levelOf(id);
        level.addPointArray(std::vector<CxGePoint3d>{{0, 0, z}, {10, 0, z}, {10, 10, z}, {0, 10, z}});
        into.editSurface() = level;
        return true;
    });
    const HookEntry compare =
        landHooks().updateCorridorSurfaceRevision.set([](CxDbObjectId id, Guid, CorridorSurfaceRevision& made) {
            made = {1, static_cast<uint64_t>(levelOf(id))};
            return true;
        });

    CxDbObjectId addSurface() {
        const CxDbObjectId id = RvcDbSurfaceTin::create(drawing, "Road");
        open<RvcDbSurfaceTin>(id, Access::write)->setCorridorSource(corridor, key);
        return id;
    }
    void raise(double level) {
        const CommandScope command(drawing, "EDIT");
        open<Source>(corridor, Access::write)->setDescription(std::to_string(level));
        EXPECT_EQ(copies, 0) << "it waits for the end of the command";
    }
};

} // namespace

TEST_F(SurfaceEntityTest, FollowsItsCorridor) {
    const CxDbObjectId id = addSurface();
    raise(5);
    EXPECT_EQ(copies, 1);
    EXPECT_EQ(open<RvcDbSurfaceTin>(id, Access::read)->elevationAt({5, 5, 0}), 5);
    drawing.undo().undo();
    EXPECT_EQ(open<RvcDbSurfaceTin>(id, Access::read)->elevationAt({5, 5, 0}), 0);
    copies = 0;
    open<Source>(corridor, Access::write)->setName("same geometry");
    EXPECT_EQ(copies, 0);
}

TEST_F(SurfaceEntityTest, IsOutOfDateUntilItMayRebuild) {
    const CxDbObjectId id = addSurface();
    open<RvcDbSurfaceTin>(id, Access::write)->setAutoRebuild(false);
    raise(5);
    EXPECT_EQ(copies, 0);
    const auto isOutOfDate = [&] { return open<RvcDbSurfaceTin>(id, Access::read)->isOutOfDate(); };
    EXPECT_TRUE(isOutOfDate());
    raise(0);
    EXPECT_FALSE(isOutOfDate()) << "everything is as it was built";
    raise(5);
    const auto surface = open<RvcDbSurfaceTin>(id, Access::write);
    EXPECT_TRUE(surface->rebuild());
    EXPECT_FALSE(surface->isOutOfDate());
    EXPECT_EQ(surface->elevationAt({5, 5, 0}), 5);
}

TEST_F(SurfaceEntityTest, IsOutOfDateInAFileSavedBeforeTheCommandEnds) {
    const CxDbObjectId id = addSurface();
    std::string bytes;
    {
        const CommandScope command(drawing, "EDIT");
        open<Source>(corridor, Access::write)->setDescription("5");
        ASSERT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    }
    EXPECT_FALSE(open<RvcDbSurfaceTin>(id, Access::read)->isOutOfDate());
    CxDbDatabase reopened;
    ASSERT_EQ(reopened.readBytes(bytes), Crvx::eOk);
    EXPECT_TRUE(open<RvcDbSurfaceTin>(reopened.getCxDbObjectId(id.handle()), Access::read)->isOutOfDate());
}

TEST_F(SurfaceEntityTest, IsFiledWithItsOperations) {
    const CxDbObjectId id = RvcDbSurfaceTin::create(drawing, "Ground");
    EXPECT_TRUE(RvcDbSurfaceTin::create(drawing, "GROUND").isNull());
    EXPECT_FALSE(RvcDbSurfaceTin::isNameTaken(drawing, "ground", id));
    {
        const auto surface = open<RvcDbSurfaceTin>(id, Access::write);
        surface->editSurface().addPointArray(slope);
        surface->setOperations({RvcSurfaceOpPaste{id}, RvcSurfaceOpCreatedFromCorridor{corridor, key}});
    }
    std::string bytes;
    ASSERT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    CxDbDatabase reopened;
    ASSERT_EQ(reopened.readBytes(bytes), Crvx::eOk);
    const auto at = [&](CxDbObjectId old) { return reopened.getCxDbObjectId(old.handle()); };
    const auto surface = open<RvcDbSurfaceTin>(at(id), Access::read);
    ASSERT_EQ(surface->operations().size(), 2u);
    EXPECT_EQ(surface->operations()[0], SurfaceOperation(RvcSurfaceOpPaste{at(id)}));
    EXPECT_EQ(surface->operations()[1], SurfaceOperation(RvcSurfaceOpCreatedFromCorridor{at(corridor), key}));
    EXPECT_NEAR(*surface->elevationAt({30, 50, 0}), 3, 1e-12);
    EXPECT_EQ(surface->getGeomExtents()->maxPoint(), CxGePoint3d(100, 100, 10));
}

TEST_F(SurfaceEntityTest, DrawsContoursOrTriangles) {
    RvcDbSurfaceTin surface;
    EXPECT_TRUE(drawOne(surface).empty());
    surface.editSurface().addPointArray(slope);
    const Picture flat = drawOne(surface);
    ASSERT_EQ(flat.size(), 1u + 20) << "the outline, and a contour each 0.5 up to the upper edge";
    for (const Primitive& contour : flat | std::views::drop(1))
        for (const CxGePoint3d& point : contour.points)
            EXPECT_NEAR(point.x, 10 * point.z, 1e-9);
    surface.editSurface() = RvcSurfaceTin();
    constexpr double high = 9e11; // a millimetre there is less than doubles can tell
    surface.editSurface().addPointArray(std::vector<CxGePoint3d>{{0, 0, high}, {9, 0, high + 0.001}, {9, 9, high}});
    EXPECT_LT(drawOne(surface).size(), 100u);
    surface.editSurface().addPointArray(slope);
    View shaded;
    shaded.visualStyle = 0;
    EXPECT_EQ(drawOne(surface, shaded).front().kind, Primitive::Kind::shell);
}
