#include "platform/host/db/attached_drawing.h"

#include "platform/framework/object_reference.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/gi/picture.h"
#include "tests/support/scratch_folder.h"

#include <gtest/gtest.h>

#include <numbers>
#include <set>

namespace {

/// A drawing that shows another one, with a line in it, moved and turned to the left.
struct Attached : testing::Test {
    const ScratchFolder folder;
    const RvcFilename plan = folder / "Plan.dwg";
    CxDbDatabase source, drawing;
    const CxDbObjectId line =
        source.add(std::make_unique<CxDbLine>(CxGePoint3d{0, 0, 0}, CxGePoint3d{10, 0, 0}))->objectId();
    const CxGeMatrix3d placement =
        CxGeMatrix3d::translation({100, 0, 0}) * CxGeMatrix3d::rotation(std::numbers::pi / 2, {0, 0, 1});
    CxDbObjectId block, insert;

    Attached() {
        source.save(plan.text());
        block = attachDrawing(drawing, plan);
        insert = drawing.add(std::make_unique<BlockReference>(block, placement))->objectId();
        drawing.undo().clear();
    }
    XrefStatus status() const { return open<CxDbBlockTableRecord>(block, Access::read)->xrefStatus(); }
    void moveEnd(const CxGePoint3d& end) {
        open<CxDbLine>(line, Access::write)->end = end;
        source.save();
    }
    /// The far corner of all that the drawing shows.
    static CxGePoint3d farCorner(const CxDbDatabase& shown) { return shown.extents().maxPoint(); }
    std::string save() {
        const std::string file = (folder / "Site.dwg").text();
        EXPECT_EQ(drawing.save(file), Crvx::eOk);
        return file;
    }
};

} // namespace

TEST_F(Attached, IsShownWhereItIsInserted) {
    EXPECT_EQ(status(), XrefStatus::resolved);
    EXPECT_TRUE(farCorner(drawing).isEqualTo({100, 10, 0}, 1e-9));
    const Picture picture = drawDrawing(drawing, {});
    ASSERT_EQ(picture.size(), 1u);
    EXPECT_TRUE(picture[0].points.back().isEqualTo({100, 10, 0}, 1e-9));
    EXPECT_EQ(picture[0].entity, insert);

    const TesObjectReference reference(line, insert);
    EXPECT_EQ(open<CxDbLine>(reference.id(), Access::read)->end, (CxGePoint3d{10, 0, 0}));
    EXPECT_EQ(open<CxDbLine>(reference.id(), Access::write).status(), Crvx::eReadOnly);
    EXPECT_EQ(reference.id().database()->add(std::make_unique<CxDbLine>()).status(), Crvx::eReadOnly);
}

TEST_F(Attached, IsFoundAgainWhenTheDrawingIsOpened) {
    const std::string file = save();
    CxDbDatabase opened;
    ASSERT_EQ(opened.read(file), Crvx::eOk);
    EXPECT_TRUE(farCorner(opened).isEqualTo({100, 10, 0}, 1e-9));

    EXPECT_EQ(open<CxDbBlockTableRecord>(attachDrawing(opened, "PLAN.dwg"), Access::read)->xrefStatus(),
              XrefStatus::resolved)
        << "from the folder of the drawing";

    const ScratchFolder strangers; // the current folder is none in which files are looked for
    strangers.write("Other.dwg", "");
    const auto current = std::filesystem::current_path();
    std::filesystem::current_path(strangers.path());
    EXPECT_TRUE(findNamedFile(opened, "Other.dwg").empty());
    std::filesystem::current_path(current);

    const ScratchFolder elsewhere; // both files were moved
    for (const char* name : {"Plan.dwg", "Site.dwg"})
        std::filesystem::rename(folder.path() / name, elsewhere.path() / name);
    ASSERT_EQ(opened.read((elsewhere / "Site.dwg").text()), Crvx::eOk);
    EXPECT_TRUE(farCorner(opened).isEqualTo({100, 10, 0}, 1e-9));

    const ScratchFolder project; // it has a folder for each kind of drawing
    const std::string old = (project / "Old\\Plans\\Plan.dwg").text();
    for (const char* name : {"Plans", "Sites"})
        std::filesystem::create_directories(project.path() / "New" / name);
    std::filesystem::copy(elsewhere.path() / "Plan.dwg", project.path() / "New/Plans/Plan.dwg");
    ASSERT_EQ(opened.save((project / "New\\Sites\\Site.dwg").text()), Crvx::eOk);
    EXPECT_EQ(findNamedFile(opened, old).local(), project.path() / "New/Plans/Plan.dwg");
    EXPECT_TRUE(findNamedFile(opened, project / "Old\\Other\\Plan.dwg").empty());

    for (const bool isDamaged : {false, true}) {
        std::filesystem::remove(elsewhere.path() / "Plan.dwg");
        if (isDamaged) elsewhere.write("Plan.dwg", "no drawing");
        ASSERT_EQ(opened.read((elsewhere / "Site.dwg").text()), Crvx::eOk);
        const auto missing = open<CxDbBlockTableRecord>(opened.getCxDbObjectId(block.handle()), Access::read);
        EXPECT_EQ(missing->xrefStatus(), XrefStatus::fileMissing);
        EXPECT_TRUE(missing->entities().empty());
    }
}

TEST_F(Attached, ARingEnds) {
    const std::string site = save();
    const CxDbObjectId back = attachDrawing(source, site);
    source.add(std::make_unique<BlockReference>(back, CxGeMatrix3d::translation({0, 50, 0})));
    source.save();
    ASSERT_EQ(reloadDrawing(block), Crvx::eOk);
    EXPECT_EQ(drawDrawing(drawing, {}).size(), 1u) << "the drawing does not come again in itself";
    EXPECT_TRUE(farCorner(source).isEqualTo({10, 0, 0}, 1e-9));

    const CxDbObjectId itself = attachDrawing(drawing, site);
    EXPECT_EQ(open<CxDbBlockTableRecord>(itself, Access::read)->xrefStatus(), XrefStatus::fileMissing);
    open<BlockReference>(insert, Access::write)->block = drawing.modelSpace();
    EXPECT_TRUE(drawDrawing(drawing, {}).empty());
}

TEST_F(Attached, EachFileIsReadOnceHoweverOftenItIsShown) {
    const RvcFilename other = folder / "Other.dwg";
    CxDbDatabase second;
    second.add(std::make_unique<CxDbLine>(CxGePoint3d{0, 20, 0}, CxGePoint3d{10, 20, 0}));
    second.save(other.text());
    const auto attachOften = [](CxDbDatabase& drawing, const RvcFilename& file) {
        for (int i = 0; i < 40; ++i)
            drawing.add(std::make_unique<BlockReference>(attachDrawing(drawing, file), CxGeMatrix3d()));
        drawing.save();
    };
    attachOften(source, other);
    attachOften(second, plan);
    attachOften(drawing, plan);
    attachOften(drawing, other);
    EXPECT_EQ(drawDrawing(drawing, {}).size(), (1u + 40 + 40) * (1 + 40));
    const CxDbObjectIdArray blocks = attachedDrawings(drawing);
    EXPECT_EQ(blocks.size(), 81u);
    std::set<const CxDbDatabase*> read;
    for (const CxDbObjectId id : blocks) {
        CxDbDatabase& shown = *open<AttachedDrawing>(id, Access::read)->xrefDatabase();
        read.insert(&shown);
        for (const CxDbObjectId inner : attachedDrawings(shown))
            read.insert(open<AttachedDrawing>(inner, Access::read)->xrefDatabase());
    }
    EXPECT_EQ(read.size(), 2u);

    const CxDbObjectId shownLine = TesObjectReference(line, insert).id();
    unloadDrawing(block);
    EXPECT_TRUE(shownLine.isAlive()) << "others show it too";
    moveEnd({30, 0, 0});
    EXPECT_EQ(farCorner(drawing).x, 10) << "not yet";
    reloadDrawing(blocks[1]);
    EXPECT_EQ(farCorner(drawing).x, 30);
}

TEST_F(Attached, ObjectsAreFoundByHandleAfterReloading) {
    const TesObjectReference reference(line, insert);
    const CxDbObjectId before = reference.id();
    moveEnd({20, 0, 0});
    EXPECT_TRUE(farCorner(drawing).isEqualTo({100, 10, 0}, 1e-9)) << "not yet";
    reloadDrawing(block);
    EXPECT_NE(reference.id(), before);
    EXPECT_FALSE(before.isValid());
    EXPECT_EQ(open<CxDbLine>(reference.id(), Access::read)->end, (CxGePoint3d{20, 0, 0}));
    EXPECT_TRUE(farCorner(drawing).isEqualTo({100, 20, 0}, 1e-9));

    unloadDrawing(block);
    EXPECT_EQ(reference.reach(), TesObjectReference::Reach::notLoaded);
    drawing.undo().undo();
    EXPECT_EQ(reference.reach(), TesObjectReference::Reach::reached);

    open<CxDbLine>(line, Access::write)->erase();
    source.save();
    reloadDrawing(block);
    EXPECT_EQ(reference.reach(), TesObjectReference::Reach::gone);
}

TEST_F(Attached, DetachingTakesItsInsertsAway) {
    const TesObjectReference reference(line, insert);
    {
        const CommandScope command(drawing, "DETACH");
        EXPECT_EQ(detachDrawing(block), Crvx::eOk);
    }
    EXPECT_EQ(reference.reach(), TesObjectReference::Reach::gone);
    EXPECT_TRUE(attachedDrawings(drawing).empty());
    EXPECT_TRUE(drawDrawing(drawing, {}).empty());
    drawing.undo().undo();
    EXPECT_EQ(reference.reach(), TesObjectReference::Reach::reached);
    EXPECT_TRUE(farCorner(drawing).isEqualTo({100, 10, 0}, 1e-9));
}
