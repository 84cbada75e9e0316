/*
 * Checks how a code set style chooses the look of points, links and shapes by their codes, and how
 * it is merged, stored, undone, changed and audited. For each kind of element there is a list of
 * codes, one entry for codes that are not listed and one for elements without a code. The first
 * tests use these lists directly; the later ones go through the style object in a drawing, which
 * has to be opened for writing and closed again before the drawing is saved or undone.
 */
#include "roadway/styles/code_set_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/command_line.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "roadway/module/host_program.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

namespace {

using enum ElementKind;

struct CodeSetStyle : testing::Test {
    // Declared first so that the module is loaded before the styles below are created and is
    // unloaded after the drawing is gone.
    const LoadedModule module;
    CxDbDatabase drawing;
    const CxDbObjectId id = defaultStyle(styles::codeSet, &drawing, true);
    const CxDbObjectId one = findStyle(styles::marker, "One", &drawing, true),
                       two = findStyle(styles::marker, "Two", &drawing, true);
};

TEST_F(CodeSetStyle, EachCodeLooksAsListedElseAsTheDefault) {
    RvcCodeStyles codes{.unmatched = {.styleId = one}};
    EXPECT_TRUE(codes.add("Edge", {.styleId = two}));
    // Codes differ by case, so this is a second entry. It is also why the rename to "edge" fails
    // further down: that name is taken.
    EXPECT_TRUE(codes.add("edge", {}));
    EXPECT_FALSE(codes.add("Edge", {}));
    EXPECT_FALSE(codes.add("", {}));
    EXPECT_EQ(codes.styleOf("Edge").styleId, two);
    EXPECT_EQ(codes.styleOf("Kerb").styleId, one);
    EXPECT_FALSE(codes.rename("Edge", "edge"));
    EXPECT_TRUE(codes.rename("Edge", "Kerb"));
    EXPECT_EQ(codes.styleOf("Kerb").styleId, two);
}

TEST_F(CodeSetStyle, IsWhatPickedPointsAreDrawnWith) {
    const auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
    lane->setCodeSetStyleId(id);
    open<RvcDbRoadwayStyleSet>(id, Access::write)->editStyles().of(point) = {
        .noCode = {.styleId = one}, .unmatched = {.styleId = two}, .codes = {{"Edge", {.styleId = one}}}};
    lane->addPoint(0, 0, "Edge");
    for (const char* code : {"Kerb", "Lip"})
        lane->addPointCode(0, code);
    lane->addPoint(1, 0);
    const auto stylesAt = [&](uint32_t index, bool label) {
        RvcImpSubassembly& data = lane->imp();
        const int64_t marker = data.markers.add(5, {SubassemblyMarker::point, index, label});
        CxDbObjectIdArray found;
        const Crvx::ErrorStatus status = data.objectsAt(marker, nullptr, found);
        EXPECT_EQ(status, found.empty() ? Crvx::eNoStyleAtMarker : Crvx::eOk);
        return found;
    };
    // "Edge" gives one. "Kerb" and "Lip" are not listed and both give two, which appears just
    // once.
    EXPECT_EQ(stylesAt(0, false), (CxDbObjectIdArray{one, two}));
    EXPECT_EQ(stylesAt(1, false), (CxDbObjectIdArray{one}));
    // None of the entries has a label style, so the same point gives nothing when its label is
    // picked.
    EXPECT_TRUE(stylesAt(1, true).empty());
}

TEST_F(CodeSetStyle, MergingOverwritesOnlyWhenAsked) {
    RvcRoadwayStyleSetData mine, theirs;
    mine.of(link).codes = {{"Top", {.styleId = one}}};
    theirs.of(link) = {.noCode = {.styleId = two}, .codes = {{"Base", {}}, {"Top", {.styleId = two}}}};
    RvcRoadwayStyleSetData kept = mine;
    kept.merge(theirs, false);
    EXPECT_EQ(kept.of(link).codes.size(), 2u);
    EXPECT_EQ(kept.of(link).styleOf("Top").styleId, one);
    // An entry that is empty on this side is left empty too; without overwriting, merging only
    // adds codes that were not listed.
    EXPECT_TRUE(kept.of(link).noCode.styleId.isNull());
    mine.merge(theirs, true);
    // The result equals the other set because this one had no code that the other lacks.
    EXPECT_EQ(mine, theirs);
}

TEST_F(CodeSetStyle, IsReadFromAllVersions) {
    {
        const auto style = open<RvcDbRoadwayStyleSet>(id, Access::write);
        RvcCodeStyles& points = style->editStyles().of(point);
        EXPECT_TRUE(points.unmatched.styleId.isValid());
        EXPECT_TRUE(points.noCode.featureLineStyleId.isValid());
        points.add("Edge", {.extraText = "EP", .styleId = one, .payItems = {{"203"}}, .keyedIds = {{7, two}}});
    }
    // The numbers lie on both sides of the versions that added something. 1105 still keeps the pay
    // items but loses the extra text, and 714 loses both.
    for (const uint16_t version : {1210, 1105, 714, 566, 433, 190, 186}) {
        std::unique_ptr<CxDbDatabase> read;
        {
            // Must enclose the writing of the drawing, since it decides the version in which
            // objects are stored.
            const ObjectVersionScope older(version);
            read = reopened(drawing);
        }
        const auto style = open<RvcDbRoadwayStyleSet>(read->getCxDbObjectId(id.handle()), Access::read);
        ASSERT_TRUE(style) << version;
        const RvcCodeStyles& points = style->styles().of(point);
        const RvcCodeStyleEntry* edge = points.find("Edge");
        ASSERT_TRUE(edge) << version;
        // The ids belong to two databases and would differ, but handles survive saving.
        EXPECT_EQ(edge->styleId.handle(), one.handle());
        EXPECT_EQ(edge->keyedIds.at(7).handle(), two.handle());
        EXPECT_EQ(edge->payItems.size(), version >= 715 ? 1u : 0u);
        EXPECT_EQ(edge->extraText, version >= 1106 ? "EP" : "");
        // The entry was added without a feature line style. Up to version 433 there was none in
        // the data, and one is put in on reading.
        EXPECT_EQ(edge->featureLineStyleId.isNull(), version >= 434);
        EXPECT_TRUE(points.unmatched.styleId.isValid());
    }
}

TEST_F(CodeSetStyle, UndoTakesAddedCodesAway) {
    // Leaves the edit below as the only thing that can be undone. The command must also have ended
    // before undo() is called, hence the block.
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "EDIT");
        open<RvcDbRoadwayStyleSet>(id, Access::write)->editStyles().of(shape).add("Pave", {});
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(open<RvcDbRoadwayStyleSet>(id, Access::read)->styles().of(shape).codes.empty());
}

TEST_F(CodeSetStyle, SetsAllLabelsOfAKindAtOnce) {
    const auto style = open<RvcDbRoadwayStyleSet>(id, Access::write);
    style->editStyles().of(link).add("Top", {});
    // One attribute reaches the listed link codes and the entry for links without a code, but not
    // the points.
    EXPECT_TRUE(style->setAttribute(RvcAttribute(attr::linkLabel, one)));
    EXPECT_EQ(style->styles().of(link).styleOf("Top").labelStyleId, one);
    EXPECT_EQ(style->styles().of(link).noCode.labelStyleId, one);
    EXPECT_TRUE(style->styles().of(point).noCode.labelStyleId.isNull());
}

TEST_F(CodeSetStyle, AuditReplacesStylesOfAnotherClass) {
    // The id is that of the code set style itself: it is valid, but no marker style, so a check
    // for null alone would not find it.
    open<RvcDbRoadwayStyleSet>(id, Access::write)->editStyles().of(point).add("Edge", {.styleId = id});
    const PrintCapture printed;
    CxDbAuditInfo info;
    info.fixErrors = true;
    // With fixErrors set, the audit puts the default marker style in its place instead of merely
    // reporting it.
    EXPECT_EQ(open<RvcDbRoadwayStyleSet>(id, Access::write)->audit(info), Crvx::eAuditFixed);
    const auto style = open<RvcDbRoadwayStyleSet>(id, Access::read);
    EXPECT_EQ(style->styles().of(point).styleOf("Edge").styleId, defaultStyle(styles::marker, &drawing, false));
}

} // namespace
