/*
 * Tests a subassembly as an object of the drawing: saving, undo, setters, side, origin, snapping,
 * attributes and drawing hooks. One table of edits drives the two broadest tests, which compare
 * whole drawings byte by byte, so a field that is forgotten in filing or in undo shows up without
 * a check of its own. Further tests take the fixture's lane, change it, and compare with numbers
 * that follow from its points at offsets 0 and 3.5.
 */
#include "roadway/subassembly/subassembly.h"

#include "platform/framework/display.h"
#include "platform/host/db/polyline.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/subassembly/attribute_ids.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/reopened.h"

namespace {

using Subassembly = SubassemblyTest;
using enum SubassemblySide;

void addParam(RvcDbSubassembly& subassembly, std::string_view name, ParamKind kind) {
    subassembly.imp().addParam(name, kind);
}

/// Edits, each of which changes something else of a lane.
const std::pair<const char*, void (*)(RvcDbSubassembly&)> edits[] = {
    {"name", [](auto& lane) { lane.setSubassemblyName("Shoulder"); }},
    {"local name", [](auto& lane) { lane.setLocalName("Bankett"); }},
    {"description", [](auto& lane) { lane.setDescription("gravel"); }},
    {"kind of code", [](auto& lane) { lane.setCodeKind(SubassemblyCodeKind::macro); }},
    {"code",
     [](auto& lane) {
         lane.setAssemblyAndClassName({"C:\\Code\\Lane.dll", "Subassembly.Lane"});
     }},
    {"class id", [](auto& lane) { lane.setClassId(Guid::create()); }},
    {"texts", [](auto& lane) { lane.setResourceModule("Own.dll"); }},
    {"help",
     [](auto& lane) {
         lane.setHelpInfo({"a.chm", "b", "c"});
     }},
    {"embedded project", [](auto& lane) { lane.setUseEmbeddedProject(true); }},
    {"auxiliary text", [](auto& lane) { lane.setAuxiliaryString("x"); }},
    {"extra option", [](auto& lane) { lane.setExtraOption(true); }},
    {"drawable", [](auto& lane) { lane.setDrawable(false); }},
    {"default loop",
     [](auto& lane) {
         lane.setDefaultLoop({-4, false});
     }},
    {"code switch", [](auto& lane) { lane.setCodeSwitch(ElementKind::link, "Top", false); }},
    {"parameter", [](auto& lane) { addParam(lane, "Width", ParamKind::real); }},
    {"point", [](auto& lane) { lane.setPointElevation(1, 5); }},
    {"removed link", [](auto& lane) { lane.removeLink(0, true); }},
    {"codes", [](auto& lane) { lane.takePointCodes(0); }},
    {"attach point", [](auto& lane) { lane.setAttachPoint(true, 2); }},
    {"origin",
     [](auto& lane) {
         lane.moveLayoutOrigin({7, 8, 9});
     }},
    {"layout",
     [](auto& lane) {
         // Puts an empty result in place of the lane's geometry. The saving test leaves this edit
         // out, as the lane would have little left to save.
         lane.resetRunData({}, {true, true, true}, true);
     }},
    {"label",
     [](auto& lane) {
         // The map below is changed directly and not through a setter, so the object has to
         // announce the change itself; otherwise undo would have no earlier state to go back to.
         lane.assertWriteEnabled();
         lane.imp().elementLabelSettings.of(ElementKind::link)[{2, 1, "Top"}] = lane.imp().labelSettings;
     }},
};

} // namespace

TEST_F(Subassembly, SurvivesSavingWhole) {
    auto lane = addLane("Lane", {10, 20, 30});
    for (const auto& [what, edit] : edits)
        if (what != std::string_view("layout")) edit(*lane);
    // Both are noted before the lane is closed, since it cannot be asked through this handle
    // afterwards.
    const CxDbObjectId id = lane->objectId();
    const CxGePoint3d location = lane->location();
    lane.close();

    const auto copy = reopened(drawing);
    std::string bytes;
    ASSERT_EQ(copy->writeBytes(bytes), Crvx::eOk);
    // The copy was read from the saved drawing and written again. Equal bytes mean that nothing
    // was lost, added or altered on the way.
    EXPECT_EQ(bytes, content());
    // Object ids hold for one database only, while the handle is saved with the object, so the
    // lane is found again by its handle.
    const auto read = open<RvcDbSubassembly>(copy->getCxDbObjectId(id.handle()), Access::read);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->location(), location);
    // The data refers back to its owner, and after reading this must be the id in the new drawing,
    // not the one it was saved with.
    EXPECT_EQ(read->subassemblyData().subassemblyId(), read->objectId());
    EXPECT_EQ(read->getAttachPoint(), (RvcSubassemblyData::AttachPoint{true, 2}));
}

TEST_F(Subassembly, UndoTakesBackEveryEditExactly) {
    const CxDbObjectId id = addLane()->objectId();
    for (const auto& [what, edit] : edits) {
        SCOPED_TRACE(what);
        const std::string before = content();
        {
            // The scope ends before the bytes are taken, so the edit is one finished step that a
            // single undo takes back.
            const CommandScope command(drawing, "EDIT");
            edit(*open<RvcDbSubassembly>(id, Access::write));
        }
        const std::string after = content();
        // Without this, an edit that does nothing would pass the comparisons below and prove
        // nothing.
        EXPECT_NE(after, before);
        drawing.undo().undo();
        EXPECT_EQ(content(), before);
        drawing.undo().redo();
        EXPECT_EQ(content(), after);
        // Leaves the lane as it was, so the next edit starts from the same state and not from the
        // sum of the earlier ones.
        drawing.undo().undo();
    }
}

TEST_F(Subassembly, SettersOfWhatIsThereWriteNothing) {
    const CxDbObjectId id = addLane()->objectId();
    // Making the lane may have left steps of its own; from here on the count is that of the
    // setters below.
    drawing.undo().clear();
    const auto lane = open<RvcDbSubassembly>(id, Access::read);
    lane->setSubassemblyName("Lane");
    lane->setCodeKind(SubassemblyCodeKind::none);
    lane->setDefaultLoop(lane->getDefaultLoop());
    EXPECT_FALSE(lane->setAssemblyAndClassName({}));
    EXPECT_TRUE(lane->updateLink(0, *lane->link(0)));
    // A difference of 1e-12 is within tolerance, so 3.5 counts as the value already there.
    EXPECT_FALSE(lane->setPointOffset(1, 3.5 + 1e-12));
    EXPECT_FALSE(lane->addShapeCode(0, "Pave1"));
    // The lane has points 0 to 3, so there is no point 4 to remove. In the same way the next lines
    // name a parameter and a style that do not exist.
    EXPECT_FALSE(lane->removePoint(4, true));
    EXPECT_FALSE(lane->setIntParam("Side", 1));
    EXPECT_EQ(lane->setCodeSetStyleId(CxDbObjectId(12345)), Crvx::eInvalidInput);
    EXPECT_EQ(drawing.undo().undoCount(), 0u);
}

TEST_F(Subassembly, ForgetsWhereItsOldCodeFileWas) {
    auto lane = addLane();
    lane->setAssemblyAndClassName({"A.dll", "Lane"});
    setValue(*lane, 0x0404D01E, "[\"%PROJECT%\\\\A.dll\"]");
    // Another class from the same file keeps the stored place of the file; going from A.dll to
    // B.dll below empties it, because it would point to the wrong file.
    lane->setAssemblyAndClassName({"A.dll", "Curb"});
    EXPECT_NE(valueOf(*lane, 0x0404D01E, ""), "");
    lane->setAssemblyAndClassName({"B.dll", "Curb"});
    EXPECT_EQ(valueOf(*lane, 0x0404D01E, ""), "");
}

TEST_F(Subassembly, TakesItsSideFromItsParameterOrItsPoints) {
    auto lane = addLane();
    // There is no Side parameter yet, so the points decide: their offsets are 0 and 3.5, none of
    // them negative. With true the points are not consulted, and the side is undetermined.
    EXPECT_EQ(lane->side(), right);
    EXPECT_EQ(lane->side(true), undetermined);
    // Now there are points at -3.5 and at 3.5, and the points no longer agree on a side.
    lane->addPoint(-3.5, 0);
    EXPECT_EQ(lane->side(), undetermined);
    // A side can be stored only in the Side parameter, which the lane does not have yet.
    EXPECT_FALSE(lane->setSide(left));

    addParam(*lane, "Side", ParamKind::integer);
    EXPECT_TRUE(lane->setSide(left));
    EXPECT_EQ(lane->side(), left);
    // The default loop stands at 10 on the right; on the left its offset changes sign.
    EXPECT_EQ(lane->getDefaultLoop().offset, -10);
    lane->setDefaultLoop({-10, false}); // what hangs there stays on the left
    EXPECT_EQ(lane->getDefaultLoop().offset, -10);
    // The value 5 stands for no side, and the lane does not fall back on another answer.
    lane->setIntParam("Side", 5);
    EXPECT_EQ(lane->side(), undetermined);
}

TEST_F(Subassembly, KnowsWhatItsParametersName) {
    const auto lane = addLane();
    const CxDbObjectId kerb = addLane("Kerb")->objectId();
    EXPECT_FALSE(lane->queryParamMaps(kerb));
    // The kerb is found through the value of a parameter, so the answer changes once one refers to
    // it.
    lane->imp().addParam("Edge", ParamKind::offsetTargets)->set(std::vector{TesObjectReference(kerb)});
    EXPECT_TRUE(lane->queryParamMaps(kerb));
}

TEST_F(Subassembly, MovesItsOriginUnderItsPoints) {
    auto lane = addLane();
    // The points stay where they are in the drawing, so their own coordinates shrink by what the
    // origin gains: 3.5 - 1 = 2.5 and -0.07 - 2 = -2.07.
    EXPECT_TRUE(lane->moveLayoutOrigin({1, 2, 0}));
    EXPECT_DOUBLE_EQ(*lane->getPointOffset(1), 2.5);
    EXPECT_DOUBLE_EQ(*lane->getPointElevation(1), -2.07);
    EXPECT_EQ(lane->location(), (CxGePoint3d{1, 2, 0}));
    // In the section's own coordinates the offset is y and the elevation z. The placement turns
    // them into x and y of the drawing: 1 + 2.5 = 3.5 and 2 - 2.07 = -0.07.
    EXPECT_TRUE((*lane->getPlacement(true) * CxGePoint3d(0, 2.5, -2.07)).isEqualTo({3.5, -0.07, 0}));
    lane->setCodeKind(SubassemblyCodeKind::dotNet);
    // A lane with this kind of code refuses to have its origin moved.
    EXPECT_FALSE(lane->moveLayoutOrigin({}));
}

TEST_F(Subassembly, IsMadeFromAnOutline) {
    using enum RvcDbSubassembly::Outline;
    CxDb3dPolyline square;
    // The last vertex repeats the first. It closes the outline but gives no fifth point.
    square.points = {{10, 10, 5}, {12, 10, 5}, {12, 11, 5}, {10, 11, 5}, {10, 10, 5}};
    const RvcDbSubassembly onlyPoints(square, 0.1, points), ring(square, 0.1, oneLink), sides(square, 0.1, links);
    EXPECT_EQ(onlyPoints.pointCount(), 4u);
    EXPECT_EQ(onlyPoints.linkCount(), 0u);
    // One link runs round the whole outline and names point 0 twice to close it; with a link for
    // each side, the last leads from point 3 back to 0.
    EXPECT_EQ(ring.link(0)->pointIndices, (IndexList{0, 1, 2, 3, 0}));
    ASSERT_EQ(sides.linkCount(), 4u);
    EXPECT_EQ(sides.link(3)->pointIndices, (IndexList{3, 0}));
    // Positions are relative to the first vertex: (12, 11) less (10, 10) gives offset 2 and
    // elevation 1, and the first vertex itself becomes the location.
    EXPECT_EQ(sides.point(2)->position(), (CxGePoint3d{0, 2, 1}));
    EXPECT_EQ(sides.location(), (CxGePoint3d{10, 10, 5}));
}

TEST_F(Subassembly, SnapsToThePickedPiece) {
    auto lane = addLane("Lane", {100, 50, 1});
    RvcImpSubassembly& data = lane->imp();
    using enum SubassemblyMarker::Kind;
    const int64_t point1 = data.addGsMarker(5, point, 1), top = data.addGsMarker(5, link, 0);
    // A view without a key keeps no markers, and 0 means that there is none.
    EXPECT_EQ(data.addGsMarker(noViewKey, point, 1), 0);
    const auto snaps = [&](int mode, int64_t marker) {
        CxGePoint3dArray found;
        lane->subGetOsnapPoints({.mode = mode, .marker = marker}, found);
        return found;
    };
    // Point 1 lies at offset 3.5 and elevation -0.07 from (100, 50, 1), which gives (103.5, 49.93,
    // 1).
    EXPECT_EQ(snaps(SnapRequest::node, point1), (CxGePoint3dArray{{103.5, 49.93, 1}}));
    EXPECT_EQ(snaps(SnapRequest::end, top), (CxGePoint3dArray{{100, 50, 1}, {103.5, 49.93, 1}}));
    EXPECT_EQ(snaps(SnapRequest::middle, top).size(), 1u);
    EXPECT_TRUE(snaps(SnapRequest::end, point1).empty());
    EXPECT_EQ(lane->pointAtGsMarker(point1)->index, 1u);
    // A marker belongs to one kind of element, so asking for another kind finds nothing.
    EXPECT_FALSE(lane->pointAtGsMarker(top));
    EXPECT_EQ(lane->linkAtGsMarker(point1), noIndex);
}

TEST_F(Subassembly, AnswersAttributesAndTakesThem) {
    auto lane = addLane();
    lane->setAssemblyAndClassName({"Lanes.dll", "Subassembly.Lane"});
    lane->setHelpInfo({"a", "b", "c"});
    // The short name is what follows the last dot of the class name.
    EXPECT_EQ(valueOf(*lane, attr::subassemblyShortClassName, ""), "Lane");
    EXPECT_TRUE(setValue(*lane, attr::subassemblyHelpCommand, "x"));
    EXPECT_EQ(lane->getHelpInfo(), (SubassemblyHelp{"a", "x", "c"}));

    // Points on the right alone do not answer this attribute; it needs the Side parameter that is
    // added below.
    RvcAttribute isLeft(attr::subassemblyIsLeft);
    EXPECT_FALSE(lane->getAttribute(isLeft)); // it has no side
    addParam(*lane, "Side", ParamKind::integer);
    EXPECT_TRUE(setValue(*lane, attr::subassemblyIsLeft, true));
    EXPECT_EQ(lane->side(), left);
    EXPECT_EQ(lane->getDefaultLoop().offset, -10);
    // Fields in a name are replaced by their values when it is set: the short class name gives
    // "Lane" and the side gives "Left".
    lane->setSubassemblyName(fieldText(attr::subassemblyShortClassName) + " " + fieldText(attr::subassemblyIsLeft));
    EXPECT_EQ(lane->subassemblyName(), "Lane Left");

    const CxDbObjectId style = drawing.currentLayer(); // any object serves
    lane->setCodeSetStyleId(style);
    EXPECT_FALSE(setValue(*lane, attr::codeSetStyleName, "no such style"));
    CxDbDatabase other;
    // A style from another database is refused, and like the unknown name above it leaves the
    // present style in place.
    EXPECT_EQ(lane->setCodeSetStyleId(other.currentLayer()), Crvx::eInvalidInput);
    EXPECT_EQ(lane->codeSetStyleId(), style);
}

TEST(CrownElevation, IsThatOfTheHighestCrown) {
    RvcSubassemblyData section;
    // Codes are compared with regard to case, so "crown" does not count, although at 99 it would
    // be the highest.
    section.addPoint(0, 99, "crown");
    EXPECT_FALSE(getCrownElevation(section));
    for (const double elevation : {10.0, 12.5, 11.0})
        section.addPoint(0, elevation, "Crown");
    EXPECT_EQ(getCrownElevation(section), 12.5);
}

TEST_F(Subassembly, IsDrawnOnByOtherModules) {
    std::string drawn;
    const auto add = [&](const char* name, const char* text) {
        subassemblyDrawHooks().set(name, [&drawn, text](auto&&...) { drawn += text; });
    };
    add("b", "old");
    // A second hook under the same name replaces the first, so "old" is never drawn.
    add("b", "second");
    // Hooks run in the order of their names, so this one comes before "b" although it was added
    // later.
    add("a", "first ");
    TesStreamCxGi out(nullptr);
    subassemblyDrawHooks().call(*addLane(), out);
    RvcDbSubassembly inNoDrawing;
    // A subassembly that is in no drawing adds nothing to the text.
    subassemblyDrawHooks().call(inNoDrawing, out);
    EXPECT_EQ(drawn, "first second");
    // The hooks outlive this test but refer to its local string, so they have to be taken out
    // again.
    subassemblyDrawHooks().set("a", nullptr);
    subassemblyDrawHooks().set("b", nullptr);
}
