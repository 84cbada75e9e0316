/*
 * Checks the labels of corridor sections: those that a section draws itself from its code set, and
 * those in label groups that belong to a section view. The fixture gives one point code and one
 * link code a label style, and the tests then draw the section and find each label by its words.
 * The marker found that way is the handle for everything else, from reading fields to dragging,
 * hiding and resetting. Many tests change the road or the view between two drawings and compare
 * the places.
 */
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/references.h"
#include "platform/framework/subentity_services.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/gi/picture.h"
#include "platform/host/rx/services.h"
#include "platform/labels/label_style.h"
#include "platform/sections/section_view.h"
#include "platform/settings/name_templates.h"
#include "roadway/sectioncorridor/label_drawing.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/sectioncorridor/section_points.h"
#include "roadway/sectioncorridor/section_queries.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"
#include "tests/roadway/sectioncorridor/section_fixture.h"
#include "tests/support/drawn_labels.h"
#include "tests/support/property_values.h"
#include "tests/support/reopened.h"
#include "tests/support/road_lines.h"

namespace {

/// The road at station 10 in a view whose middle lies at x = 110. Its edge and its surface have labels.
struct SectionLabels : SectionTest {
    const CxDbObjectId line = addLine(10);
    // Line, section and view depend on each other in this order, which is also the order in which
    // members are initialised.
    const CxDbObjectId section = sectionOf(line)->objectId();
    const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(line, CxGePoint2d{100, 50}))->objectId();

    SectionLabels() {
        const auto codes = open<RvcDbRoadwayStyleSet>(sectionOf(line)->styleId(), Access::write);
        const auto label = [&](ElementKind kind, const char* code) {
            // Starting from the entry for unmatched codes keeps the look of the element and adds
            // just a description and a label.
            RvcCodeStyleEntry entry = codes->styles().of(kind).unmatched;
            // The mark at the end tells the description from the code itself.
            entry.description = std::string(code) + "!";
            entry.labelStyleId = defaultStyle(styles::label(labelKindOf(kind)), &drawing, true);
            codes->editStyles().of(kind).add(code, entry);
        };
        // The crown gets no entry of its own, so the section has two labels: one at the edge and
        // one on the surface.
        label(ElementKind::point, "Edge");
        label(ElementKind::link, "Top");
    }
    // The words are the keys, so looking up words that were not drawn gives an empty label instead
    // of an error.
    std::map<std::string, DrawnLabel> labels() const { return drawnLabelsOf(section); }
    // Expands the field of the attribute as the label with this marker would show it.
    std::string tell(int64_t marker, uint32_t attribute) const {
        return expandTemplate(fieldText(attribute), *open<RvcDbSectionCorridor>(section, Access::read),
                              {.marker = marker});
    }
    CxGePoint2d drawn(double offset, double elevation) const {
        return open<RvcDbSectionView>(view, Access::read)->toDrawing(offset, elevation)->point;
    }
};

// The words of the label on the lane, which falls by 0.02 per unit; tests use them as the key to
// find it.
constexpr const char* slope = "-2.00%";

} // namespace

TEST_F(SectionLabels, StandWhereTheirElementIsSeenAndTellOfAllOfIt) {
    auto drawnLabels = labels();
    ASSERT_EQ(drawnLabels.size(), 2u);
    // The link runs from offset 0 to 4, so its middle at 2 lies at x = 110 + 2.
    EXPECT_NEAR(drawnLabels[slope].place.x, 112, 0.1);
    // With the slope gone, the one label left is that of the edge, whatever its words are.
    drawnLabels.erase(slope);
    const int64_t edge = drawnLabels.begin()->second.marker;
    EXPECT_EQ(tell(edge, attr::pointOffset), "4.000");
    EXPECT_EQ(tell(edge, attr::pointOffsetSide), "Right");
    EXPECT_EQ(tell(edge, attr::pointCodeDescription), "Edge!");
    // A field of a link has no value at a point.
    EXPECT_EQ(tell(edge, attr::linkCode), "???");
    const auto placeOf = [&](uint32_t attribute, int64_t marker) {
        return valueOf(*open<RvcDbSectionCorridor>(section, Access::read), attribute, CxGePoint3d(),
                       {.marker = marker});
    };
    // Offset 4 lies at x = 114, and the point is taken down to the bottom of the view at y = 50.
    EXPECT_TRUE(placeOf(attr::pointBottom, edge).isEqualTo({114, 50, 0}, 1e-9));

    // The link is now seen from 0 to 1, which puts the middle of the visible part at 0.5, or x =
    // 110.5.
    open<RvcDbSectionView>(view, Access::write)->setOffsetRange(ValueRange{-10, 1});
    ASSERT_EQ(labels().size(), 1u) << "the edge lies beside the view";
    const DrawnLabel seen = labels()[slope];
    EXPECT_NEAR(seen.place.x, 110.5, 0.2);
    // The text still tells of the whole link. Its length is measured across: along the slope it
    // would be 4.0008 and read 4.001.
    EXPECT_EQ(tell(seen.marker, attr::linkLength), "4.000");
    EXPECT_EQ(tell(seen.marker, attr::linkEndOffset), "4.000");
}

TEST_F(SectionLabels, BecomeTextsWhenTheSectionExplodes) {
    EXPECT_TRUE(explodedTextsOf(section).contains(slope));
    EXPECT_EQ(explodedTextsOf(section).size(), labels().size());
}

TEST_F(SectionLabels, ReadAcrossTheMiddleFromWhereTheSubassemblyHangs) {
    // This alignment runs 1 to the right of the road, so in its sections the lane reaches from
    // offset -1 to 3, over the middle.
    const CxDbObjectId beside = addStraight(drawing, {0, -1}, 40);
    const CxDbObjectId others = drawing.add(std::make_unique<RvcDbSampleLineGroup>(beside))->objectId();
    open<RvcDbSampleLineGroup>(others, Access::write)->addSource({{id}, RvcSampledObjectInfo::corridor});
    open<RvcDbSectionView>(view, Access::write)->erase();
    widen(0, 4); // lays it out
    {
        const CommandScope command(drawing, "LINK");
        constexpr uint32_t crown = 0, edge = 1;
        // Adds a second Top link between the two points of the lane, given from the edge to the
        // crown.
        open<RvcDbCorridor>(id, Access::write)->addLinkAtStation({baseline, 10, laneOf(0), edge}, crown, "Top");
    }
    const CxDbObjectId across = drawing.add(std::make_unique<RvcDbSampleLine>(others, 10, 10, 10))->objectId();
    drawing.add(std::make_unique<RvcDbSectionView>(across));
    std::vector<std::string> grades;
    for (const Primitive& piece : drawOne(*sectionOf(across, Access::write)))
        if (piece.kind == Primitive::Kind::text && piece.words.ends_with("%")) grades.push_back(piece.words);
    // Neither the direction of a link nor the middle of the section turns the sign, and equal
    // words on the same spot are drawn once.
    EXPECT_EQ(grades, std::vector<std::string>{slope}) << "both links say the same";
}

TEST_F(SectionLabels, JoinTheStraightLinksOfACutOutOfSolids) {
    // The section has to stay open, as cut refers into its data and the drawing below is made from
    // that edited data without a rebuild.
    const auto edited = sectionOf(line, Access::write);
    RvcRoadwayStateData& cut = edited->imp().dataMap.begin()->second.at(0);
    cut.set(RvcRoadwayStateData::sectionCut);
    RvcSubassemblyData lane;
    // The first two pieces fall by 2%. The last goes from 0.04 to 0.18 below the profile over a
    // width of 2, which is 7%.
    for (const double offset : {0, 1, 2, 4}) // the last piece is steeper
        lane.addPoint(offset, roadAt(10) - 0.02 * offset - (offset > 2 ? 0.1 : 0), "Edge");
    for (const uint32_t from : {0, 1, 2})
        lane.addLinkWithCodes(from, from + 1, "Top");
    cut.setSubassemblyData(laneOf(0), lane);
    std::multiset<std::string> words;
    for (const Primitive& piece : drawOne(*edited))
        if (piece.kind == Primitive::Kind::text) words.insert(piece.words);
    // The pieces from 0 to 1 and 1 to 2 share one label, and the point at 1 between them gets
    // none, which leaves the points at 0, 2 and 4.
    EXPECT_EQ(words.size(), 5u) << "two links and three points";
    EXPECT_EQ(words.count(slope), 1u);
}

TEST_F(SectionLabels, KeepClearOfThoseOfOtherCorridors) {
    // The new assembly below has a lane of 4, so the two edges lie 0.2 apart and their labels want
    // the same room.
    widen(0, 4.2);
    auto other = drawing.add(std::make_unique<RvcDbCorridor>());
    const uint32_t beside = other->addBaseline(road.alignment);
    other->setBaselineProfile(beside, road.profile);
    other->insertRegionWithRange(beside, addAssembly(), RvcRegionFrequency(), {0, 20});
    other->rebuildAll(false);
    // The id has to be taken before the corridor is closed.
    const CxDbObjectId source = other->objectId();
    other.close();
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{source}, RvcSampledObjectInfo::corridor});

    std::vector<PlanBox> edges;
    // The whole drawing is drawn, as the labels of both sections must be there to be compared.
    // Words that end in a percent sign belong to links and are left out.
    for (const Primitive& text : drawDrawing(drawing, View()))
        if (text.kind == Primitive::Kind::text && text.entity.runtimeClass() == desc<RvcDbSectionCorridor>() &&
            !text.words.ends_with("%")) {
            PlanBox& box = edges.emplace_back();
            // All corners go into the box, so it also covers a text that is turned.
            for (const CxGePoint3d& corner : text.points)
                box.add(corner.inPlan());
        }
    ASSERT_EQ(edges.size(), 2u);
    EXPECT_FALSE(edges[0].touches(edges[1]));
    open<RvcDbSectionCorridor>(section, Access::write)->dragLabel(labels()[slope].marker, {0, 3, 0});
    // The other corridor became a source last, so its section is the last one of the line.
    const CxDbObjectId last = open<RvcDbSampleLine>(line, Access::read)->sections().back();
    EXPECT_TRUE(open<RvcDbSection>(last, Access::read)->isGraphicsModified()) << "its labels have other room";
}

TEST_F(SectionLabels, KeepWhatUsersChangeOnThem) {
    const CxGePoint3d before = labels()[slope].place;
    // Only the selected label offers its grip, which is why a single one is expected below.
    service<RvcSubEntServices>()->selection(section, true)->insert(labels()[slope].marker);
    std::vector<Grip> grips;
    {
        // The scope makes the move one command, which the undo after the block takes back as a
        // whole.
        const CommandScope command(drawing, "GRIP_STRETCH");
        const auto opened = open<RvcDbSectionCorridor>(section, Access::write);
        EXPECT_EQ(opened->subGetGripPoints({}, grips), Crvx::eOk);
        ASSERT_EQ(grips.size(), 1u);
        // The grip sits on the link itself at its middle: offset 2, and 0.04 below the profile.
        const CxGePoint2d middle = drawn(2, roadAt(10) - 0.04);
        EXPECT_TRUE(grips[0].point.isEqualTo({middle.x, middle.y, 0}, 1e-6));
        opened->subMoveGripPointsAt(grips, {0, 3, 0});
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(labels()[slope].place.isEqualTo(before, 1e-6));
    EXPECT_EQ(drawing.undo().redo(), Crvx::eOk);
    EXPECT_TRUE(labels()[slope].place.isEqualTo(before + CxGeVector3d{0, 3, 0}, 1e-6));
    widen(0, 6);
    // The middle of the link moves from offset 2 to 3 and falls from 0.04 to 0.06 below the
    // profile. With the drag of 3 that makes 1 across and 3 - 0.02 = 2.98 up.
    EXPECT_TRUE(labels()[slope].place.isEqualTo(before + CxGeVector3d{1, 2.98, 0}, 1e-6)) << "it goes with its link";
    // Back to the first width, so that the place from the start can be compared again.
    widen(0, 4);

    const auto opened = open<RvcDbSectionCorridor>(section, Access::write);
    EXPECT_TRUE(opened->hasLabelOverride(labels()[slope].marker));
    EXPECT_TRUE(opened->resetLabel(labels()[slope].marker));
    EXPECT_FALSE(opened->hasLabelOverrides());
    EXPECT_TRUE(labels()[slope].place.isEqualTo(before, 1e-6));
    // The first call sets the flag and the second clears it; after that nothing is left of the
    // override.
    EXPECT_TRUE(opened->toggleLabelFlag(labels()[slope].marker));
    EXPECT_FALSE(opened->toggleLabelFlag(labels()[slope].marker));
    EXPECT_FALSE(opened->hasLabelOverrides());

    // Hiding leaves the label of the edge.
    opened->setLabelAttribute(labels()[slope].marker, {attr::labelVisible, false});
    EXPECT_EQ(labels().size(), 1u);
    // No label of this section has this marker, so changes to it must fail and leave no entry.
    const int64_t none = 3;
    EXPECT_EQ(opened->setLabelAttribute(none, {attr::labelVisible, false}), Crvx::eNotFound);
    EXPECT_FALSE(opened->resetLabel(none));
}

TEST_F(SectionLabels, ListAllCodesWhereSomebodyChecksThem) {
    setCodeListLabelOptions(true, 0.3, 0.2);
    const auto withCodes = labels();
    // The options are not tied to this drawing, so they are put back at once and do not reach
    // other tests.
    setCodeListLabelOptions(false, 0, 0);
    // The codes are drawn as they are, even for the crown, which has no label in the code set.
    for (const char* codes : {"Crown", "Edge", "Top"})
        EXPECT_TRUE(withCodes.contains(codes)) << codes;
    EXPECT_EQ(labels().size(), 2u);
}

TEST_F(SectionLabels, StandInGroupsAtThePointsOfAView) {
    const std::string name = desc<RvcDbSectionCorridorPointLabeling>()->name();
    CxDbObjectId style;
    // The hook fills in the style, which is null until then and is needed for the group and the
    // new component below.
    const auto settings = landHooks().labelGroupSettings[name](style, &drawing);
    ASSERT_TRUE(settings);
    // Without a view no group is made.
    EXPECT_TRUE(landHooks().createLabelGroup[name](nullptr, style, section, {}).isNull());
    // Within this test the name hides the id of the corridor.
    const CxDbObjectId id = landHooks().createLabelGroup[name](nullptr, style, section, view);
    EXPECT_EQ(landHooks().labelGroupsOf(section), CxDbObjectIdArray{id});

    const auto group = open<RvcDbSectionCorridorPointLabeling>(id, Access::write);
    EXPECT_EQ(group->anchors().size(), 2u) << "crown and edge";
    const auto words = [](RvcDbSectionCorridorPointLabeling& drawn) {
        std::vector<std::string> all;
        for (const Primitive& piece : drawOne(drawn))
            if (piece.kind == Primitive::Kind::text) all.push_back(piece.words);
        return all;
    };
    const std::vector<std::string> atEdge = words(*group);
    ASSERT_EQ(atEdge.size(), 2u) << "the code set has no label for the crown";
    EXPECT_EQ(atEdge[0], "Edge");
    EXPECT_TRUE(atEdge[1].starts_with("Point offset 4.000, Point elevation "));
    // The second anchor is that of the edge, at offset 4 and 0.08 below the profile.
    const auto place = sectionOf(line)->getAnchorPlacement(group->anchors()[1]);
    ASSERT_TRUE(place);
    const CxGePoint2d edge = drawn(4, roadAt(10) - 0.08);
    EXPECT_TRUE(place->point.isEqualTo({edge.x, edge.y, 0}, 1e-9));
    for (const Primitive& text : drawOne(*group))
        if (text.kind == Primitive::Kind::text) { // they run upwards
            // In a text that runs upwards, its top points to the left. Its lower edge is therefore
            // its rightmost x and its upper edge its leftmost, so "Edge" stands wholly left of the
            // line and the other text wholly right of it.
            const double lowerEdge = text.points[0].x, upperEdge = text.points[2].x;
            EXPECT_TRUE(text.words == "Edge" ? lowerEdge < edge.x : upperEdge > edge.x) << "beside the line";
        }

    const auto read = reopened(drawing);
    // An id holds within one drawing, so the group is found in the one read back by its handle.
    EXPECT_EQ(words(*open<RvcDbSectionCorridorPointLabeling>(read->getCxDbObjectId(id.handle()), Access::write)),
              atEdge);

    LabelComponent mark(LabelComponent::text, "Mark");
    mark.set({attr::labelContents, "mark"});
    // The new text hangs on the place of the group, not on the point, so the two ways of placing
    // it can be told apart by its height.
    EXPECT_TRUE(open<RvcDbLabelStyle>(style, Access::write)->addComponent(std::move(mark), attr::groupPlace));
    int64_t marker = 0;
    // Draws the group anew each time and notes the marker of the text on the way.
    const auto heightOfMark = [&] {
        for (const Primitive& piece : drawOne(*group))
            if (piece.words == "mark") {
                marker = piece.traits.marker;
                return piece.points[0].y;
            }
        return noValue;
    };
    // This first call also sets the marker that the next line needs.
    const double above = heightOfMark(), distance = group->imp().placeDistance;
    group->setLabelAttribute(marker, {attr::placeMode, int32_t{RvcImpSectionLabeling::atPoint}});
    // Moving from the common place of the group down to the point costs exactly the distance
    // between the two.
    EXPECT_NEAR(above - heightOfMark(), distance, 1e-9) << "a user has put this one to its point";
    service<RvcSubEntServices>()->selection(id, true)->insert(marker);
    std::vector<Grip> grips;
    EXPECT_EQ(group->subGetGripPoints({}, grips), Crvx::eOk);
    ASSERT_EQ(grips.size(), 1u);
    EXPECT_TRUE(grips[0].point.isEqualTo(place->point, 1e-9));
    group->subMoveGripPointsAt(grips, {0, 3, 0});
    // The drag of 3 upwards takes 3 off the drop measured before.
    EXPECT_NEAR(above - heightOfMark(), distance - 3, 1e-9);
    // The reset removes both the placing at the point and the drag, so the text is back at its
    // first height.
    EXPECT_TRUE(group->resetLabel(marker));
    EXPECT_FALSE(group->hasLabelOverride(marker));
    EXPECT_NEAR(heightOfMark(), above, 1e-9);
    // The limit is just short of the edge at offset 4, so the crown alone is left.
    group->imp().highOffset = 3.999;
    EXPECT_EQ(group->anchors().size(), 1u);
    open<RvcDbSectionCorridor>(section, Access::write)->erase();
    // Without its section the group stays but draws nothing; it goes with its view.
    EXPECT_TRUE(words(*group).empty());
    open<RvcDbSectionView>(view, Access::write)->erase();
    EXPECT_TRUE(id.isErased());
}

TEST_F(SectionLabels, KeepTheirEditsWhenTheirRegionGetsAnotherPlace) {
    const CxDbObjectId style = defaultStyle(styles::label(attr::sectionPointLabel), &drawing, true);
    const CxDbObjectId group = createSectionCorridorPointLabeling(nullptr, style, section, view);
    constexpr int64_t edge = 2;
    // Gives the group an edit that has to be found again after the regions have moved.
    open<RvcDbSectionCorridorPointLabeling>(group, Access::write)
        ->setLabelAttribute(edge, {attr::dragOffset, CxGeVector3d{0, 3, 0}});
    for (const uint32_t guid : {0x0404A61E, 0x0404A61F}) // old drawings lack those of region and baseline
        open<RvcDbSectionCorridorPointLabeling>(group, Access::write)
            ->imp()
            .edited.at(0)
            .anchor.attributes()
            .remove(guid);
    // Has to run before the regions change, while the section still tells which region and
    // baseline the edited label belongs to.
    noteRegionsOfLabels(drawing);
    const CxDbObjectId assembly = region(baseline, 0).assemblyId;
    // The new region covers the stations from 40 to 60 but goes in at index 0, which pushes the
    // region cut at station 10 to index 1.
    open<RvcDbCorridor>(id, Access::write)->insertRegionWithRange(baseline, assembly, {}, {40, 60}, 0);
    open<RvcDbCorridor>(id, Access::write)->rebuildAll(false);
    EXPECT_TRUE(open<RvcDbSectionCorridorPointLabeling>(group, Access::read)->hasLabelOverride(edge));
    // Confirms that the index did change, since the check above would otherwise prove nothing.
    ASSERT_EQ(sectionOf(line)->dataMap().begin()->first.regionIndex, 1u);
}

TEST_F(SectionLabels, StayWhereTheyAreUntilTheRoadIsBuiltWithoutTheirBaseline) {
    // With automatic rebuilds off, deleting the baseline leaves the last results in the section
    // until the rebuild below.
    open<RvcDbCorridor>(id, Access::write)->setRebuildAutomatic(false);
    open<RvcDbSectionCorridor>(section, Access::write)->dragLabel(labels()[slope].marker, {0, 3, 0});
    const CxGePoint3d dragged = labels()[slope].place;
    open<RvcDbCorridor>(id, Access::write)->deleteBaseline(baseline);
    EXPECT_TRUE(labels()[slope].place.isEqualTo(dragged, 1e-9));
    open<RvcDbCorridor>(id, Access::write)->rebuildAll(false);
    EXPECT_TRUE(labels().empty());
}

TEST_F(SectionLabels, LetPanelsChangeTheStyleOfAGroup) {
    const CxDbObjectId style = defaultStyle(styles::label(attr::sectionPointLabel), &drawing, true);
    const CxDbObjectId group = createSectionCorridorPointLabeling(nullptr, style, section, view);
    // The panel has a property for the points, and its value is the name of the label style.
    EXPECT_EQ(propertyValues(group)["Corridor Points"], nameOf(style));
}

TEST_F(SectionLabels, SayWhereAReferenceHasNoSectionOfItsOwn) {
    // The link hangs on the corridor and makes it a reference to one in another place.
    drawing.add(std::make_unique<SourceLink>(), id);
    const auto cut = sectionOf(line, Access::write);
    cut->imp().dataMap.begin()->second.at(0).set(RvcRoadwayStateData::sectionSolid);
    // Draws anew on each call, so it sees the flag that the view gets in between.
    const auto countTexts = [&] {
        const Picture picture = drawOne(*cut);
        return std::ranges::count(picture, Primitive::Kind::text, &Primitive::kind);
    };
    EXPECT_EQ(countTexts(), 1) << "the slope";
    // The switch belongs to the view, although it is the section that draws the texts.
    EXPECT_TRUE(setValue(*open<RvcDbSectionView>(view, Access::write), attr::flaggedLabelsOn, true));
    EXPECT_EQ(countTexts(), 3) << "the edge, and a note";
}

TEST_F(SectionLabels, PointsAreCountedOnceForEachOfTheirCodes) {
    std::vector<RvcFeatureAnchorDefinition> anchors;
    RvcSubassemblyPointData point(0, 1, 2);
    buildSectionPointAnchors(anchors, {.point = 7}, point, section);
    // A point without codes gives no anchor at all.
    EXPECT_TRUE(anchors.empty());
    point.addCode("B");
    point.addCode("A");
    buildSectionPointAnchors(anchors, {.point = 7}, point, section);
    ASSERT_EQ(anchors.size(), 2u);
    // The number comes from the key that is passed in, and both anchors share it.
    EXPECT_EQ(valueOf(anchors[0], attr::pointNumber, 0), 7);
    // The codes are compared with each other, so their order does not matter.
    EXPECT_NE(valueOf(anchors[0], attr::pointCode, ""), valueOf(anchors[1], attr::pointCode, ""));
    // The lane has no point 7, so the anchor finds no place.
    EXPECT_FALSE(sectionOf(line)->getAnchorPlacement(anchors[0]));
}

TEST_F(SectionLabels, PiecesKnowTheirNamesAndTheStationsOfTheirResults) {
    EXPECT_EQ(getSectionBaselineDisplayName(id, baseline), nameOf(road.alignment));
    // An index without a baseline gives a text with the number instead of failing.
    EXPECT_EQ(getSectionBaselineDisplayName(id, 7), "7 (section baseline index)");
    // From here on the name stands for the corridor and hides the road of the fixture.
    const auto road = open<RvcDbCorridor>(id, Access::read);
    RvcSectionCorridorDataKey piece{.baselineIndex = baseline, .offsetBaselineName = "Path"};
    // The piece is not yet of the kind for offset baselines, so its name is ignored.
    EXPECT_EQ(getOffsetBaselineDisplayName(id, piece), "");
    // Results lie at station 10: 0.00005 beside it still finds them, 0.001 does not.
    EXPECT_TRUE(findOffsetBaselineStationEntry(*road, piece, 10.00005));
    EXPECT_FALSE(findOffsetBaselineStationEntry(*road, piece, 10.001));
    piece.kind = piece.offsetBaseline;
    EXPECT_EQ(getOffsetBaselineDisplayName(id, piece), "Path");
    // The corridor has no offset baseline called Path, so there is no entry even at the exact
    // station.
    EXPECT_FALSE(findOffsetBaselineStationEntry(*road, piece, 10));
    // A region index out of range gives no entry either.
    piece.regionIndex = 9;
    EXPECT_FALSE(findOffsetBaselineStationEntry(*road, piece, 10));
}
