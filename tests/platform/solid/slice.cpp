/*
 * Cuts lofted bodies with an upright plane, given by two points in plan and a lowest and highest
 * height, and checks the wires that come back. The bodies are built from wires by ruledLoft, with
 * bar() as the common one. text() turns a wire into a string of places and tags, so that a single
 * comparison covers shape, order and tags, and only() adds the demand that there is exactly one
 * wire.
 */
#include "platform/solid/body.h"

#include <gtest/gtest.h>

#include <tuple>

using namespace Kgm;

namespace {

/// A bar along the y axis, 10 wide and 2 high, with sections every 10; tags: 0 top, 1 right, 2 bottom, 3 left, and 10
/// to 13 at the corners where these begin.
Body bar(size_t sections = 3) {
    std::vector<Wire> wires;
    for (size_t k = 0; k < sections; ++k) {
        const double y = 10.0 * double(k);
        // The first point is repeated at the end to close the wire, which gives four edges: top,
        // right, bottom and left in that order.
        Wire wire = *makeWire(CxGePoint3dArray{{0, y, 0}, {10, y, 0}, {10, y, -2}, {0, y, -2}, {0, y, 0}});
        for (int32_t i = 0; i < 4; ++i) {
            wire.edges[size_t(i)].tags = {i};
            // A corner is held twice, as the start of one edge and the end of the edge before it,
            // so both get the tag. For i = 0 the edge before is (0 + 3) % 4 = 3, which closes the
            // ring.
            wire.edges[size_t(i)].start.tags = wire.edges[size_t(i + 3) % 4].end.tags = {10 + i};
        }
        wires.push_back(std::move(wire));
    }
    return ruledLoft(wires, Loft::solid);
}

std::string text(const Wire& wire) {
    std::ostringstream out;
    // Just the start of an edge is written, so the last point of an open wire does not show in the
    // text.
    for (const Edge& edge : wire.edges) {
        const CxGePoint3d& place = edge.start.position;
        out << place.x << "," << place.y << "," << place.z;
        for (const int32_t tag : edge.start.tags)
            out << " (" << tag << ")";
        out << " -" << (edge.tags.empty() ? "" : std::to_string(edge.tags[0])) << "- ";
    }
    return out.str();
}

std::string only(const std::vector<Wire>& wires) { return wires.size() == 1 ? text(wires[0]) : "not one"; }

} // namespace

TEST(Slice, GivesAClosedOutlineWithItsTags) {
    // At y = 5, halfway between two sections, the corners take the tags of the corners of the
    // sections and the edges those of the sides they cross.
    EXPECT_EQ(only(slice(bar(), {-5, 5}, {15, 5}, -9, 9)),
              "0,5,0 (10) -3- 0,5,-2 (13) -2- 10,5,-2 (12) -1- 10,5,0 (11) -0- ");
}

TEST(Slice, GoesOnOverSectionsWithoutACornerThere) {
    // The line meets the sections at x = 3, 5 and 7. The one at y = 10 lies inside the cut and
    // must not split the top or bottom edge, so four edges remain.
    EXPECT_EQ(slice(bar(), {2, -5}, {8, 25}, -9, 9)[0].edges.size(), 4u);
}

TEST(Slice, AlongTheBorderTheOutlineCloses) {
    // The range ends at x = 6 and z = -1, inside the bar. The two edges that run along this border
    // belong to no side and have no tags, hence the bare "--".
    EXPECT_EQ(only(slice(bar(), {-5, 5}, {6, 5}, -1, 9)), "6,5,-1 -- 6,5,0 -0- 0,5,0 (10) -3- 0,5,-1 -- ");
}

TEST(Slice, ASectionThatLiesInThePlaneIsTheOutline) {
    // At y = 10 two stretches of the loft share the section, which still has to come out once and
    // not twice.
    for (const double y : {0.0, 10.0, 20.0})
        EXPECT_EQ(slice(bar(), {-5, y}, {15, y}, -9, 9).size(), 1u) << y;
    EXPECT_TRUE(slice(bar(), {-5, 20.1}, {15, 20.1}, -9, 9).empty());
}

// Like a road through a hairpin, between two others.
TEST(Slice, ABodyThatBeginsAndEndsInThePlaneIsCutAtBothEndsOrAtItsLastOne) {
    std::vector<Wire> wires;
    // The sections go up at x 0 to 4, across, and down again at x 6 to 10, so the first and the
    // last both lie in the plane y = 0.
    for (const auto& [inner, outer] :
         {std::pair{CxGePoint2d{4, 0}, CxGePoint2d{0, 0}}, {{4, 9}, {0, 9}}, {{6, 9}, {10, 9}}, {{6, 0}, {10, 0}}})
        wires.push_back(*makeWire(CxGePoint3dArray{{inner.x, inner.y, 0},
                                                   {outer.x, outer.y, 0},
                                                   {outer.x, outer.y, 1},
                                                   {inner.x, inner.y, 1},
                                                   {inner.x, inner.y, 0}}));
    const Body hairpin = ruledLoft(wires, Loft::solid);
    EXPECT_EQ(slice(hairpin, {-1, 0}, {11, 0}, -9, 9).size(), 2u);
    // With false as last argument a section in the plane at the beginning of the body is left out,
    // and the one at its end stays. That is why the remaining outline has x of at least 6.
    const std::vector<Wire> last = slice(hairpin, {-1, 0}, {11, 0}, -9, 9, false);
    ASSERT_EQ(last.size(), 1u);
    EXPECT_GE(last[0].edges[0].start.position.x, 6);
    // The first section of the bar goes in the same way, but the middle one at y = 10 is kept.
    EXPECT_TRUE(slice(bar(), {-5, 0}, {15, 0}, -9, 9, false).empty());
    EXPECT_EQ(slice(bar(), {-5, 10}, {15, 10}, -9, 9, false).size(), 1u);
}

// Like the lane of a street corner, which ends on the axis of the side street for a while: the line follows that.
TEST(Slice, ASideThatRunsAlongThePlaneIsCutUpToBothEnds) {
    // The body touches the plane y = 0 from x = 1 to x = 7 and lies wholly on one side of it, once
    // on either side. The cut has to span that contact in full.
    for (const double side : {1, -1}) {
        std::vector<Wire> wires;
        for (const auto& [x, y] : {std::pair{0.0, side}, {1, 0}, {4, 0}, {7, 0}, {9, side}})
            wires.push_back(*makeWire(
                CxGePoint3dArray{{x, 3 * side, 0}, {x, y, 0}, {x, y, -1}, {x, 3 * side, -1}, {x, 3 * side, 0}}));
        const CxDbExtents cut = wireBody(slice(ruledLoft(wires, Loft::solid), {-1, 0}, {11, 0}, -9, 9)).extents();
        EXPECT_EQ(cut.minPoint(), CxGePoint3d(1, 0, -1)) << side;
        EXPECT_EQ(cut.maxPoint(), CxGePoint3d(7, 0, 0)) << side;
    }
}

TEST(Slice, ASheetGivesAnOpenWireFromItsFirstSide) {
    std::vector<Wire> wires;
    for (const double y : {0.0, 10.0, 20.0})
        wires.push_back(*makeWire(CxGePoint3dArray{{0, y, 0}, {4, y, 1}, {8, y, 0}}));
    const Body sheet = ruledLoft(wires, Loft::sheet);
    // The result starts at x = 0 for both directions of the line, so the order follows the sheet
    // and not the cut.
    for (const auto& [from, to] : {std::pair{CxGePoint2d{-1, 5}, CxGePoint2d{9, 5}}, {{9, 5}, {-1, 5}}})
        EXPECT_EQ(only(slice(sheet, from, to, -9, 9)), "0,5,0 -- 4,5,1 -- ");
    // The ridge reaches z = 1 and the range stops at 0.5, which leaves one piece from x = 0 to 2
    // and another from 6 to 8.
    EXPECT_EQ(slice(sheet, {-1, 5}, {9, 5}, -9, 0.5).size(), 2u);
}

// Like a road beside a corner that turns around where its first section ends.
TEST(Slice, ASheetIsCutFromWhereItLeavesASectionInThePlaneToBothSides) {
    // The first section lies in the plane and the second crosses it at its middle, (10, 0, 1).
    // Halfway along the sections the sheet stays in the plane, so the cut runs from there to (3,
    // 0, 1), the middle of the first section.
    const Body sheet = ruledLoft(
        {*makeWire(CxGePoint3dArray{{2, 0, 0}, {4, 0, 2}}), *makeWire(CxGePoint3dArray{{9, 3, 0}, {11, -3, 2}})},
        Loft::sheet);
    const std::vector<Wire> cut = slice(sheet, {-1, 0}, {19, 0}, -9, 9, false);
    ASSERT_EQ(only(cut), "10,0,1 -- ");
    EXPECT_EQ(cut[0].edges[0].end.position, CxGePoint3d(3, 0, 1));
}

// Like a road that climbs through a tight bend, whose sections all end in its centre.
TEST(Slice, ASectionInThePlaneIsCutWholeWhereItsNeighboursEndOnIt) {
    std::vector<Wire> wires;
    for (const auto& [x, y, climb] : {std::tuple{0, -3, 0}, {0, 0, 1}, {0, 3, 2}, {4, 6, 3}})
        wires.push_back(*makeWire(CxGePoint3dArray{{double(x), double(y), 0.0 + climb}, {4, 0, 2.0 + climb}}));
    // Lofts the sections from the given one on. It answers the origin unless there is exactly one
    // wire, which is how the last check tells that nothing was cut.
    const auto endOf = [&](size_t first, bool withStart) {
        const std::vector<Wire> cut = slice(ruledLoft({wires.begin() + long(first), wires.end()}, Loft::sheet), {-1, 0},
                                            {9, 0}, -9, 9, withStart);
        return cut.size() == 1 ? cut[0].edges[0].end.position : CxGePoint3d();
    };
    // The section from (0, 0, 1) to (4, 0, 3) lies in the plane, once with a section before it and
    // once as the first.
    for (const size_t first : {0, 1})
        EXPECT_EQ(endOf(first, true), CxGePoint3d(4, 0, 3)) << first;
    EXPECT_EQ(endOf(1, false), CxGePoint3d()) << "what comes before has it";
}
