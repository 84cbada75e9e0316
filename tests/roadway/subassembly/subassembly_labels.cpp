/*
 * Tests the labels beside points, links and shapes: where they stand, what they say, and how the
 * settings of a single label last through dragging, undo, copying, saving and renumbering. The
 * fixture gives label styles to three codes, so the standard lane has one label for each kind of
 * element. A test draws the lane, finds a label by its words, and hands its marker back to the
 * lane to change or question that label. The tests at the end check which way a segment leads and
 * which defaults commands start with.
 */
#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/subentity_services.h"
#include "platform/host/db/clone.h"
#include "platform/host/gi/picture.h"
#include "platform/host/rx/services.h"
#include "platform/labels/label_style.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "roadway/assembly/assembly.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/drawn_labels.h"
#include "tests/support/reopened.h"
#include "tests/support/undone.h"

namespace {

/// A lane whose codes have label styles: points on the right of (100, 50).
struct SubassemblyLabels : SubassemblyTest {
    // Only the id is kept, so the lane is closed again and each test opens it with the access it
    // needs.
    const CxDbObjectId lane = addLane("Lane", {100, 50, 0})->objectId();

    SubassemblyLabels() {
        const auto opened = open<RvcDbSubassembly>(lane, Access::read);
        const auto codes = open<RvcDbRoadwayStyleSet>(opened->codeSetStyleId(), Access::write);
        for (const ElementKind kind : elementKinds) {
            // A copy of the entry for unmatched codes, so that these codes differ from the others
            // in their label style alone.
            RvcCodeStyleEntry entry = codes->styles().of(kind).unmatched;
            entry.labelStyleId = defaultStyle(styles::label(labelKindOf(kind)), &drawing, true);
            // All three codes are added for each kind, but the lane uses ETW on a point, Top on a
            // link and Pave1 on the shape.
            for (const char* code : {"ETW", "Top", "Pave1"})
                codes->editStyles().of(kind).add(code, entry);
        }
    }

    DrawnLabel label(const std::string& words) const {
        const auto labels = drawnLabelsOf(lane);
        EXPECT_TRUE(labels.contains(words)) << words;
        // A missing label has already failed the test; the empty one lets it go on without an
        // exception.
        return labels.contains(words) ? labels.at(words) : DrawnLabel();
    }
};

// The words follow from the lane: offset and elevation of point 1, its slope of -0.07 / 3.5, and
// the code of the shape.
constexpr const char *edge = "3.500, -0.070", *slope = "-2.00%", *layer = "Pave1";

} // namespace

TEST_F(SubassemblyLabels, StandAtWhatTheyName) {
    EXPECT_EQ(drawnLabelsOf(lane).size(), 3u) << "elements without a label style have no labels";
    EXPECT_TRUE(label(edge).place.isEqualTo({103.5, 50, 0}, 0.2));
    // The middle of the link is at 100 + 3.5 / 2 = 101.75, and the label stands a little above it.
    EXPECT_TRUE(label(slope).place.isEqualTo({101.75, 50.1, 0}, 0.2));
    // The middle of the shape is at elevation -0.15, halfway between the crown at 0 and the lower
    // edge at -0.3.
    EXPECT_TRUE(label(layer).place.isEqualTo({101.75, 49.85, 0}, 0.01));
    // The labels have markers of their own, beside those of four points, four links and one shape.
    EXPECT_EQ(open<RvcDbSubassembly>(lane, Access::read)->imp().markers.table(View().key)->size(), 4u + 4 + 1 + 3);

    // An element that is switched off takes its label with it.
    open<RvcDbSubassembly>(lane, Access::write)->setCodeSwitch(ElementKind::link, "Top", false);
    EXPECT_EQ(drawnLabelsOf(lane).size(), 2u);
}

/// The lanes of both carriageways begin at the crown of the road.
TEST_F(SubassemblyLabels, StandOnceWhereTwoSubassembliesMeet) {
    const CxDbObjectId other = addLane("Other")->objectId();
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setDatabaseDefaults(&drawing);
    EXPECT_TRUE(assembly->addSubassembly(lane, assembly->addGroup("Right")));
    EXPECT_TRUE(assembly->addSubassembly(other, assembly->addGroup("Left")));
    auto& points =
        open<RvcDbRoadwayStyleSet>(assembly->getCodeSetStyleId(), Access::write)->editStyles().of(ElementKind::point);
    // The fixture gives the crown no label style, so it borrows the entry of ETW.
    points.add("Crown", points.styleOf("ETW"));
    constexpr const char* crown = "0.000, 0.000";
    // Both lanes have a point with these words in the same place. Which of them keeps the label
    // does not matter, as long as the other leaves it out.
    EXPECT_EQ(drawnLabelsOf(lane).count(crown) + drawnLabelsOf(other).count(crown), 1u);
}

TEST_F(SubassemblyLabels, BecomeTextsWhenTheSubassemblyExplodes) {
    EXPECT_EQ(explodedTextsOf(lane), (std::set<std::string>{edge, slope, layer}));
}

TEST_F(SubassemblyLabels, TellAllAboutTheirElement) {
    const auto opened = open<RvcDbSubassembly>(lane, Access::read);
    {
        const auto codes = open<RvcDbRoadwayStyleSet>(opened->codeSetStyleId(), Access::write);
        // Descriptions end in "!", so an answer shows whether it came from the code or from its
        // description.
        for (const ElementKind kind : elementKinds)
            for (auto& [code, entry] : codes->editStyles().of(kind).codes)
                entry.description = code + "!";
    }
    const auto labels = drawnLabelsOf(lane);
    // These refer into the map of labels, which therefore has to live as long as the cases.
    const DrawnLabel &ofPoint = labels.at(edge), &ofLink = labels.at(slope), &ofShape = labels.at(layer);
    // The slope length of 3.501 is the root of 3.5 squared plus 0.07 squared, and the area is 3.5
    // wide times 0.23 thick, which is 0.805. An offset of 0 has no side and gives an empty text. A
    // field of a shape that is asked of a point gives question marks.
    const struct {
        const char* field;
        const DrawnLabel& asked;
        const char* answer;
    } cases[] = {
        {"SubassemblyPointCode", ofPoint, "ETW"},
        {"SubassemblyPointCodeDesc", ofPoint, "ETW!"},
        {"SubassemblyPointOffsetSide", ofPoint, "Right"},
        {"SubassemblyPointCrossSlopeOffset", ofPoint, "3.501"},
        {"SubassemblyLinkCode", ofLink, "Top"},
        {"SubassemblyLinkCodeDesc", ofLink, "Top!"},
        {"SubassemblyLinkSegmentLength", ofLink, "3.500"},
        {"SubassemblyLinkSegmentSlopeLength", ofLink, "3.501"},
        {"SubassemblyLinkSegmentStartOffset", ofLink, "0.000"},
        {"SubassemblyLinkSegmentStartOffsetSide", ofLink, ""},
        {"SubassemblyLinkSegmentStartElevation", ofLink, "0.000"},
        {"SubassemblyLinkSegmentEndOffset", ofLink, "3.500"},
        {"SubassemblyLinkSegmentEndOffsetSide", ofLink, "Right"},
        {"SubassemblyLinkSegmentEndElevation", ofLink, "-0.070"},
        {"SubassemblyLinkSegmentElevationChange", ofLink, "-0.070"},
        {"SubassemblyShapeCode", ofShape, "Pave1"},
        {"SubassemblyShapeCodeDesc", ofShape, "Pave1!"},
        {"SubassemblyShapeArea", ofShape, "0.805"},
        {"SubassemblyLocalName", ofShape, ""},
        {"SubassemblyShapeArea", ofPoint, "???"},
    };
    RvcAttributeContext context;
    for (const auto& [field, asked, answer] : cases) {
        // The marker tells the template which element its fields are about.
        context.marker = asked.marker;
        EXPECT_EQ(expandTemplate(fieldText(attributeId(field)), *opened, context), answer) << field;
    }
}

TEST_F(SubassemblyLabels, HaveSettingsOfTheirOwnOnlyWhileTheseDiffer) {
    const auto opened = open<RvcDbSubassembly>(lane, Access::write);
    const int64_t marker = label(slope).marker;
    // The label is not flipped anyway, so setting this must not leave an entry behind.
    EXPECT_EQ(opened->setLabelAttribute(marker, {attr::labelFlipped, false}), Crvx::eOk);
    EXPECT_FALSE(opened->hasLabelOverride(marker));
    EXPECT_TRUE(opened->toggleLabelFlag(marker));
    EXPECT_TRUE(opened->hasLabelOverride(marker));
    // The second toggle leads back to what the style says, and the settings of its own go away
    // with the difference.
    EXPECT_FALSE(opened->toggleLabelFlag(marker));
    EXPECT_FALSE(opened->hasAnyElementLabelSettings());

    opened->setLabelAttribute(marker, {attr::labelVisible, false});
    EXPECT_EQ(drawnLabelsOf(lane).size(), 2u);
    opened->clearAllElementLabelSettings();
    const CxDbObjectId codesOnly = findStyle(styles::label(attr::linkLabel), "Codes", &drawing, true);
    {
        const auto style = open<RvcDbLabelStyle>(codesOnly, Access::write);
        LabelComponent text(LabelComponent::text, "Code");
        // The style shows the code of the link in place of its slope, so the label can next be
        // found by the word "Top".
        text.set({attr::labelContents, fieldText(attr::linkCode)});
        style->addComponent(text, attr::linkEnd);
    }
    // The lane has been drawn again since the first marker was taken, and a drawing replaces the
    // table of markers, so the label is looked up anew.
    opened->setLabelAttribute(label(slope).marker, {attr::labelStyle, codesOnly});
    EXPECT_NE(label("Top").marker, 0);

    // The first marker in the table belongs to an element and not to a label, so settings for it
    // are refused.
    const int64_t noLabel = opened->imp().markers.table(View().key)->front().first;
    EXPECT_FALSE(opened->isLabelMarker(noLabel));
    EXPECT_EQ(opened->setLabelAttribute(noLabel, {attr::labelVisible, false}), Crvx::eNotFound);
}

TEST_F(SubassemblyLabels, AreDraggedByTheirGrips) {
    const CxGePoint3d before = label(edge).place;
    // The grip asked for below is that of a selected label, so the label is selected by its marker
    // first.
    service<RvcSubEntServices>()->selection(lane, true)->insert(label(edge).marker);
    std::vector<Grip> grips;
    {
        const CommandScope command(drawing, "GRIP_STRETCH");
        const auto opened = open<RvcDbSubassembly>(lane, Access::write);
        opened->subGetGripPoints({}, grips);
        ASSERT_EQ(grips.size(), 1u);
        // The grip of the label that has not been moved yet is at the point it names, not at its
        // text.
        EXPECT_TRUE(grips[0].point.isEqualTo({103.5, 49.93, 0}));
        // One view serves both drawings, so what is kept for it during the drag is still there
        // when the drag ends.
        View window;
        for (const bool isDragging : {true, false}) { // the picture follows the mouse
            window.dragging = isDragging;
            drawDrawing(drawing, window);
        }
        opened->subMoveGripPointsAt(grips, {1, 2, 0});
        // Only the label moves; the lane stays at its location.
        EXPECT_EQ(opened->location(), (CxGePoint3d{100, 50, 0}));
    }
    EXPECT_TRUE(label(edge).place.isEqualTo(before + CxGeVector3d{1, 2, 0}));
    drawing.undo().undo();
    EXPECT_TRUE(label(edge).place.isEqualTo(before));
    drawing.undo().redo();

    // What follows the label everywhere is its distance from the point
    const CxGeVector3d away = label(edge).place - CxGePoint3d{103.5, 49.93, 0};
    // The copy must bring the settings of the label along, though its lane has another id.
    const CxDbObjectId copy = cloneObjects({lane}).find(lane);
    {
        const CommandScope command(drawing, "MOVE", {copy});
        open<CxDbEntity>(copy, Access::write)->subTransformBy(CxGeMatrix3d::translation({0, 20, 0}));
    }
    // The copy has been moved up by 20, so its point is at 49.93 + 20 = 69.93 and the label keeps
    // its distance from there.
    EXPECT_TRUE(drawnLabelsOf(copy).at(edge).place.isEqualTo(CxGePoint3d{103.5, 69.93, 0} + away));
    const auto read = reopened(drawing);
    // Makes the reread drawing the working one while its labels are drawn.
    const WorkingDatabase other(read.get());
    EXPECT_TRUE(drawnLabelsOf(read->getCxDbObjectId(lane.handle()))
                    .at(edge)
                    .place.isEqualTo(CxGePoint3d{103.5, 49.93, 0} + away));
}

TEST_F(SubassemblyLabels, StayWithTheirElementWhenItGetsAnotherNumber) {
    const auto opened = open<RvcDbSubassembly>(lane, Access::write);
    // Moves a label up by 5. Labels that start near 50 end near 55, so a height above 54 tells a
    // dragged label from one that has fallen back to its usual place.
    const auto drag = [&](const char* words) { opened->dragLabel(label(words).marker, {0, 5, 0}); };
    drag(edge);
    drag(slope);
    drag(layer);
    const auto expectDragged = [&](const char* words) { EXPECT_GT(label(words).place.y, 54) << words; };

    // Another run draws a kerb in front of everything
    RvcSubassemblyData other;
    // A copy, because the lane's own data is replaced further down.
    const RvcSubassemblyData old = opened->subassemblyData();
    other.addPoint(0, 0.5, "Kerb");
    // The kerb has taken index 0, so the old points 0 to 3 become 1 to 4. Each is added as a
    // placeholder and then overwritten whole, codes included.
    for (const auto& point : old.points())
        other.setPoint(other.addPoint(0, 0), point);
    // Takes link 0 for the kerb, so the old links move up by one as well.
    other.addLink(0, 1);
    for (const auto& link : old.links()) {
        const uint32_t added = other.addLink();
        other.link(added)->codes = link.codes;
        // The old indices have to follow the points: a link from 0 to 1 now leads from 1 to 2.
        for (const uint32_t point : link.pointIndices)
            other.addPointToLink(added, point + 1);
    }
    other.addShape("Kerb");
    other.addShape("Pave1");
    // The old links 0 to 3 are 1 to 4 now, and the old shape is number 1.
    for (uint32_t link = 1; link <= 4; ++link)
        other.addLinkToShape(1, link);
    // The settings must move along with their elements: ETW goes from point 1 to 2, Top from link
    // 0 to 1 and Pave1 from shape 0 to 1.
    opened->resetRunData(other, {}, false);
    expectDragged(edge);
    expectDragged(slope);
    expectDragged(layer);

    // The kerb goes away: its link and its shape too
    opened->removePoint(0, true);
    // With the point and its link gone, and now the shape, the old elements get back the numbers
    // they began with.
    opened->removeShape(0);
    expectDragged(edge);
    expectDragged(slope);
    expectDragged(layer);
    // Point 1 is ETW again. Its links go with it, Top among them, and settings for elements that
    // no longer exist must not stay behind.
    opened->removePoint(1, true);
    EXPECT_EQ(opened->imp().elementLabelSettings.of(ElementKind::point).size(), 0u);
    EXPECT_EQ(opened->imp().elementLabelSettings.of(ElementKind::link).size(), 0u);
}

TEST_F(SubassemblyLabels, DoNotChangeTheRoad) {
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setDatabaseDefaults(&drawing);
    assembly->setLocation({103.5, 60, 0});
    {
        const CommandScope command(drawing, "ADD");
        assembly->addSubassembly(lane, assembly->addGroup("Right"));
    }
    // Brings the layouts up to date, so that a need for another update could come only from the
    // drag below.
    assembly->updateSubassemblyLayouts();
    {
        const CommandScope command(drawing, "DRAG");
        const auto opened = open<RvcDbSubassembly>(lane, Access::write);
        opened->dragLabel(label(edge).marker, {1, 0, 0});
    }
    EXPECT_FALSE(assembly->isLayoutOutOfDate());
}

// Two subassemblies hang from the middle of a road: whichever way their links lead, they fall outwards.
TEST(SegmentRun, LeadsAwayFromTheMiddle) {
    // The side is 0 where a segment crosses the middle or lies on it; otherwise it is the sign of
    // its offsets. It is reversed where it leads towards the middle, as from 5 to 2. An end at 0
    // takes the side of the other end, and 1e-12 counts as 0. With equal offsets there is no
    // outward direction: at 3 the segment is reversed, at -3 it is not.
    const struct {
        double first, second;
        int32_t side;
        bool isReversed;
    } cases[] = {{2, 5, 1, false},  {5, 2, 1, true},    {-2, -5, -1, false}, {-5, -2, -1, true},
                 {-2, 3, 0, false}, {0, 0, 0, false},   {3, 3, 1, true},     {-3, -3, -1, false},
                 {0, 2, 1, false},  {0, -2, -1, false}, {-2, 0, -1, true},   {1e-12, -2, -1, false}};
    for (const auto& [first, second, side, isReversed] : cases) {
        const SegmentRun run = SegmentRun::between(first, second);
        EXPECT_EQ(run.side, side) << first << " to " << second;
        EXPECT_EQ(run.isReversed, isReversed) << first << " to " << second;
    }
}

TEST_F(SubassemblyTest, CommandsBeginWithTheirDefaults) {
    const auto settings = open<RvcDbSettings>(RvcDbSubassembly::featureSettingsId(&drawing), Access::read);
    const auto lane = addLane();
    // Class and side have to be there before the name is set, because the template asks for them
    // at that moment. The last part of the class name gives "Outer".
    lane->setAssemblyAndClassName({RvcFilename("Lib.dll"), "Lib.Lanes.Outer"});
    lane->imp().addParam("Side", ParamKind::integer);
    EXPECT_TRUE(lane->setSubassemblyName(valueOf(*settings, attr::subassemblyNameTemplate, "")));
    EXPECT_EQ(lane->subassemblyName(), "Outer (Right) - (1)");
    // No settings of the command exist yet, so the fallback of 0.0 comes back.
    EXPECT_EQ(setting(&drawing, "RvcSubAssembly\\RvcCreateSubFromPline", attr::polylineMidOrdinate, 0.0), 0.0)
        << "nobody has used the command";
    // Asking for the settings of the command creates them with their defaults, and the same
    // question now gives 0.01 instead of the fallback.
    commandSettings(&drawing, "RvcSubAssembly\\RvcCreateSubFromPline");
    EXPECT_EQ(setting(&drawing, "RvcSubAssembly\\RvcCreateSubFromPline", attr::polylineMidOrdinate, 0.0), 0.01);
}
