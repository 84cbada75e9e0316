/*
 * Follows an intersection through its life beside the corridor, curb return and roads it names:
 * erasing, undoing, copying, changing, listing and the check for circular dependence. The tests
 * share the fixture's drawing and its open junction and corridor. Where a test undoes a command,
 * the command has a block of its own, which closes before the undo is asked for. What the junction
 * owns is mostly read from the other objects, so a link that breaks on either side shows.
 */
#include "platform/attributes/attribute_ids.h"
#include "platform/common/command_line.h"
#include "platform/host/db/clone.h"
#include "platform/services/user_interface.h"
#include "platform/settings/name_templates.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/intersection/intersection_style.h"
#include "tests/roadway/intersection/intersection_fixture.h"

namespace {

TEST_F(IntersectionTest, ManagesRegionsOfItsCorridorWhileItIsThere) {
    // Asks the corridor afresh at each call, so the same question can be put after the erasing,
    // the undo and the cut link.
    const auto managed = [&] {
        std::vector<bool> all;
        for (uint32_t region = 0; region < 4; ++region)
            all.push_back(corridor->isRegionFromIntersection(0, region));
        return all;
    };
    // The parentheses matter: none(4) is four false values, one for each region asked about.
    const std::vector<bool> second{false, true, false, false}, none(4);
    EXPECT_EQ(managed(), second);
    {
        const CommandScope command(drawing, "ERASE");
        junction->erase();
    }
    EXPECT_EQ(managed(), none);
    drawing.undo().undo();
    EXPECT_EQ(managed(), second);

    // Region 1 is the one the junction manages, so its identifier is the one that can answer for
    // the update switch.
    const Guid baseline = *corridor->getBaselineGuid(0), region = *corridor->getRegionGuid(0, 1);
    EXPECT_FALSE(IsRegionUpdateOnForCorridorRegion(baseline, region, id));
    junction->setRegionUpdate(true);
    EXPECT_TRUE(IsRegionUpdateOnForCorridorRegion(baseline, region, id));
    EXPECT_TRUE(IsIntersectionOfCorridor(junctionId, id));
    // Sets the field directly and leaves the corridor untouched. The corridor still stops
    // reporting region 1, so its answer hangs on the id that the junction holds.
    junction->imp().corridorId = {};
    EXPECT_EQ(managed(), none);
    // Both sides are null by now. Equal null ids must not count as belonging together.
    EXPECT_FALSE(IsIntersectionOfCorridor(junctionId, {}));
}

TEST_F(IntersectionTest, LosesRegionsThatAUserSplits) {
    // The second range is that of region 1, the managed one; its record tells the split which
    // region to cut.
    const RvcStationRangeRecord managed = collectBaselineRegionStationRanges(id, 0, false)[1];
    EXPECT_EQ(splitRegionAtStation(managed, 40), 2u);
    // Region 1 now ends at the cut, station 40. Neither it nor its neighbours count as managed any
    // more, so a split by hand takes the region away from the junction.
    EXPECT_EQ(spanOf(0, 1), (StationSpan{30, 40}));
    for (uint32_t region = 0; region < 4; ++region)
        EXPECT_FALSE(corridor->isRegionFromIntersection(0, region)) << region;
}

TEST_F(IntersectionTest, ErasingLeavesCurbReturnsFree) {
    // Gives what the start and the end of the curb return follow. The alignment closes on return,
    // so it is not held open while the undo runs.
    const auto ends = [&] {
        const auto alignment = open<RvcDbAlignment>(curbReturn, Access::read);
        return std::pair(valueOf(*alignment, attr::startFollows, 0), valueOf(*alignment, attr::endFollows, 0));
    };
    {
        const CommandScope command(drawing, "ERASE");
        junction->erase();
    }
    // Both ends change from 0 to 2 when the junction goes, and the undo must bring both back, not
    // only the junction.
    EXPECT_EQ(ends(), std::pair(2, 2));
    drawing.undo().undo();
    EXPECT_EQ(ends(), std::pair(0, 0));
}

TEST_F(IntersectionTest, CopiesLeaveCurbReturnsAndCorridorToTheOriginal) {
    const auto startOfCurbReturn = [&] {
        return valueOf(*open<RvcDbAlignment>(curbReturn, Access::read), attr::startFollows, 0);
    };
    junction->tellRelated(); // others learn from it which lines it names, and it stays open
    // Only the junction is cloned. Its curb return and corridor are not in the set, so the copy
    // must hold null ids for them, while the corner keeps its name and its legs.
    const CxDbObjectId copyId = cloneObjects({junctionId}).find(junctionId);
    {
        const auto copy = open<RvcDbIntersection>(copyId, Access::write);
        const IntersectionQuadrant corner = copy->getQuadrants().at(0);
        EXPECT_TRUE(corner.curbReturnAlignmentId().isNull());
        EXPECT_EQ(corner.name, "NE");
        EXPECT_EQ(corner.legs()->outgoing, side);
        EXPECT_TRUE(copy->corridorId().isNull());
        // Makes the copy name the original's curb return, then erases the copy. The erasing must
        // not free a curb return that another junction still holds.
        copy->setQuadrants(junction->getQuadrants()); // as copies in older drawings have them
        copy->erase();
    }
    EXPECT_EQ(startOfCurbReturn(), 0) << "the original has it still";
    // Cloned together, the three are tied to each other: the copy names the new curb return and
    // the new corridor, not the old ones.
    const IdMap both = cloneObjects({junctionId, curbReturn, id});
    const auto copy = open<RvcDbIntersection>(both.find(junctionId), Access::read);
    EXPECT_EQ(copy->getQuadrants()[0].curbReturnAlignmentId(), both.find(curbReturn));
    EXPECT_EQ(copy->corridorId(), both.find(id));
}

TEST_F(IntersectionTest, EveryChangeIsUndone) {
    using Change = std::function<void(RvcDbIntersection&)>;
    const Change changes[] = {
        [&](auto& x) { x.setStyleId(side); }, // any object serves
        [](auto& x) { x.setQuadrants({}); },
        [](auto& x) { x.setIntersectionType(IntersectionType::trafficOnTheRight); },
        [](auto& x) { x.setCrownMode(CrownMode::everyRoad); },
        [](auto& x) { x.setGradeRules({.maximumGrade = 0.08}); },
        [](auto& x) { x.setText("Town"); },
        [](auto& x) { x.setRegionUpdate(true); },
        [](auto& x) { x.setRegionUpdateInProgress(true); },
    };
    // Taken by reference, since the trace gets its index from the address of the element within
    // the array.
    for (const Change& change : changes) {
        SCOPED_TRACE(&change - changes);
        expectUndone(*junction, [&] { change(*junction); });
    }
}

TEST_F(IntersectionTest, ReadsRecordsOfSingleChanges) {
    // Empties the history, so that the one undo below can only meet the record written here.
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "EDIT");
        // Writes a record by hand instead of calling a setter. The order of the values is part of
        // the format: a number, then the two flags. No setter runs here, so the flags can only
        // become true through the undo reading them.
        UndoRecord record = junction->undoRecord(desc<RvcDbIntersection>());
        record.file().value(int32_t{1});
        record.file().value(true);
        record.file().value(true);
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(junction->getRegionUpdate());
    EXPECT_TRUE(junction->isRegionUpdateInProgress());
}

TEST_F(IntersectionTest, CopiesNameTheObjectsOfTheirDrawing) {
    EXPECT_EQ(nameOf(cloneObjects({junctionId}).find(junctionId)), "");
    junction->setName("Market");
    corridor.close();
    junction.close();
    // The first copy stays in the drawing, so the next one cannot reuse its name and counts on to
    // 2.
    EXPECT_EQ(nameOf(cloneObjects({junctionId}).find(junctionId)), "Market (1)");
    EXPECT_EQ(nameOf(cloneObjects({junctionId}).find(junctionId)), "Market (2)");
    {
        // While this operation is current the junction is not cloned, and looking it up in the map
        // gives a null id.
        const OperationScope leavesThemOut(drawing, 33);
        EXPECT_EQ(cloneObjects({junctionId}).find(junctionId), CxDbObjectId());
    }

    CxDbDatabase other;
    // The other drawing has no junction of that name, so the copy keeps it without a number. The
    // side road is not in the list, yet the copy must name whatever the map gives for it, never
    // the id from the first drawing.
    const IdMap copies = cloneObjects({junctionId, id}, other.modelSpace());
    const auto copy = open<RvcDbIntersection>(copies.find(junctionId), Access::read);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->name(), "Market");
    EXPECT_EQ(copy->corridorId(), copies.find(id));
    EXPECT_EQ(copy->getRoads()[1].alignmentId, copies.find(side));
    EXPECT_EQ(copy->getQuadrants()[0].legs()->outgoing, copies.find(side));
    // The corridor's copy must find its way to the junction's copy to recognise region 1.
    EXPECT_TRUE(open<RvcDbCorridor>(copies.find(id), Access::read)->isRegionFromIntersection(0, 1));
}

TEST_F(IntersectionTest, HasTheStyleOfItsDrawingFromTheStart) {
    const auto style = open<RvcDbIntersectionStyle>(junction->styleId(), Access::read);
    ASSERT_TRUE(style);
    const auto plan = style->getDisplayComponents(StyleView::plan);
    // Stops the test here if the count is off, because the lines below index the first component.
    ASSERT_EQ(plan.size(), 1u);
    EXPECT_EQ(plan[0].display.colour, 4);
    EXPECT_EQ(plan[0].name, "Intersection Marker");
}

TEST_F(IntersectionTest, ListsItsRoads) {
    open<RvcDbAlignment>(side, Access::write)->setName("Mill Lane");
    // Must exist before the listing is printed, or the text would not be caught.
    const PrintCapture printed;
    junction->subList();
    const std::string text = printed.text();
    // The line break in the pattern requires the name to stand at the end of its line.
    EXPECT_NE(text.find("Mill Lane\n"), text.npos) << text;
    EXPECT_NE(text.find("50.00\n"), text.npos) << text;
}

TEST_F(IntersectionTest, AlignmentsCannotFollowEachOtherInACircle) {
    const CxDbObjectId edge = addLine({{0, -4}, {200, -4}});
    // Makes the new line the left edge of the first road, which brings it into the junction's
    // dependencies.
    junction->imp().roads[0].left.alignmentId = edge;
    // The order of the arguments decides: the same two alignments give no circle one way round and
    // a circle the other.
    EXPECT_FALSE(IsIntersectionDependencyCyclic(road.alignment, side));
    EXPECT_TRUE(IsIntersectionDependencyCyclic(side, road.alignment));
    EXPECT_TRUE(IsIntersectionDependencyCyclic(side, edge));
    junction->setCrownMode(CrownMode::everyRoad);
    // The same pair was a circle a moment ago; the crown mode alone changes the answer.
    EXPECT_FALSE(IsIntersectionDependencyCyclic(side, edge));

    // Two roads that lead each other, each at one of their crossings, are nobody else's business.
    drawing.add(std::make_unique<RvcDbIntersection>(IntersectionType::trafficOnTheRight,
                                                    CxDbObjectIdArray{side, road.alignment}, CxGePoint3d()));
    // The search must come to an end and not report the circle between the two roads, since the
    // fresh line has no part in it.
    EXPECT_FALSE(IsIntersectionDependencyCyclic(edge, addLine({{0, 90}, {9, 90}})));
}

} // namespace
