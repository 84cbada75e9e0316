#include "platform/host/db/block_reference.h"

#include "platform/host/db/tables.h"
#include "platform/host/gi/draw_context.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

/// An entity that draws one line.
struct Line : CxDbEntity {
    bool subWorldDraw(CxGiWorldDraw& out) override {
        out.line({0, 0, 0}, {1, 0, 0});
        return true;
    }
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override {
        extents.addPoint({0, 0, 0});
        extents.addPoint({1, 0, 0});
        return Crvx::eOk;
    }
};

struct BlockReferenceTest : testing::Test {
    const CxRxClass* registered = registerClass({"Line", "CxDbEntity", "LINE", 25, 0, make<Line>});
    CxDbDatabase drawing;

    CxDbObjectId addBlock(const std::string& name) {
        return open<ObjectDictionary>(drawing.blocks(), Access::write)
            ->set(name, std::make_unique<CxDbBlockTableRecord>())
            ->objectId();
    }
    void show(CxDbObjectId block, CxDbObjectId where, double x = 0) {
        drawing.add(std::make_unique<BlockReference>(block, CxGeMatrix3d::translation({x, 0, 0})), where);
    }
};

TEST_F(BlockReferenceTest, BlocksThatShowThemselvesAreEmptyWhereTheyComeAgain) {
    const CxDbObjectId a = addBlock("A"), b = addBlock("B"), space = drawing.modelSpace();
    drawing.add(std::make_unique<Line>(), a);
    for (int i = 0; i < 12; ++i) { // enough for a long time if each of them went on
        show(b, a, 1);
        show(a, b, 1);
    }
    show(a, space);
    EXPECT_EQ(drawDrawing(drawing, {}).size(), 1u);
    EXPECT_EQ(drawing.extents().maxPoint(), CxGePoint3d(1, 0, 0));
}

TEST_F(BlockReferenceTest, NestingHasALimitAndExtentsDoNotMultiply) {
    CxDbObjectId inner = addBlock("0");
    drawing.add(std::make_unique<Line>(), inner);
    for (int level = 1; level <= 50; ++level) {
        const CxDbObjectId outer = addBlock(std::to_string(level));
        show(inner, outer);
        show(inner, outer, 1); // twice as much at each level
        inner = outer;
    }
    show(inner, drawing.modelSpace());
    EXPECT_EQ(drawing.extents().maxPoint(), CxGePoint3d(51, 0, 0));
    Recording picture;
    picture.mostInBlocks = 1000;
    BlockReference first(inner, CxGeMatrix3d()), second(inner, CxGeMatrix3d());
    for (BlockReference* each : {&first, &second})
        CxGiWorldDraw(picture).draw(*each);
    EXPECT_LT(picture.picture.size(), 1000u) << "of both together";

    for (int level = 51; level <= 20000; ++level) {
        const CxDbObjectId outer = addBlock(std::to_string(level));
        show(inner, outer, 1);
        inner = outer;
    }
    open<CxDbObject>(open<CxDbBlockTableRecord>(drawing.modelSpace(), Access::read)->entities()[0], Access::write)
        ->erase();
    show(inner, drawing.modelSpace());
    EXPECT_TRUE(drawDrawing(drawing, {}).empty()) << "it lies too deep";
}

} // namespace
