/*
 * Draws an assembly with two lanes into a list of primitives and checks shapes, texts and the
 * markers that lead from a primitive back to the part it shows. The fixture holds the assembly
 * open for writing during the whole test. Each draw() makes the picture anew, so a change to the
 * assembly, a lane or a marker style shows in the next one.
 */
#include "platform/host/gi/picture.h"
#include "platform/styles/marker_style.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/assembly/attribute_ids.h"
#include "tests/roadway/assembly/assembly_fixture.h"

namespace {

/// A lane on each side, and an offset baseline 14 to the left.
struct AssemblyDrawing : AssemblyTest {
    using Marker = AssemblyMarker;

    // Opened before the lanes, because members are initialised in this order and addLaneTo() uses
    // the handle.
    Opened<RvcDbAssembly> assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    CxDbObjectId right = addLaneTo("Right"), left = addLaneTo("Left");

    AssemblyDrawing() {
        assembly->setDatabaseDefaults(&drawing);
        assembly->setLocation({100, 50, 0});
    }

    CxDbObjectId addLaneTo(const std::string& group) {
        const CxDbObjectId lane = addLane()->objectId();
        assembly->addGroup(group);
        assembly->addSubassembly(lane, group);
        return lane;
    }
    Picture draw() { return drawOne(*assembly, View()); }
    std::vector<std::string> notes() {
        std::vector<std::string> words;
        for (const Primitive& piece : draw())
            if (piece.kind == Primitive::Kind::text) words.push_back(piece.words);
        return words;
    }
    DisplayStyle& display(Marker::Kind kind) {
        // The assembly's style only names a marker style for each kind; visibility is set in that
        // marker style.
        const auto style = open<RvcDbAssemblyStyle>(assembly->styleId(), Access::read);
        return *open<RvcDbStyle>(style->markerStyle(kind), Access::write)->displayComponent(0, StyleView::plan);
    }
};

} // namespace

TEST_F(AssemblyDrawing, ShowsItsBaselinesEachUnderAMarker) {
    assembly->addOffsetBaseline("Cycle path", -14, 1);
    std::map<Marker::Kind, CxGePoint3dArray> drawn;
    // try_emplace keeps the first primitive of a kind. The lines are 3 long about their baseline:
    // the main one about y = 50, the offset one at x = 100 - 14 = 86 about y = 50 + 1.
    for (const Primitive& piece : draw())
        drawn.try_emplace(assembly->baselineAtGsMarker(piece.traits.marker)->kind, piece.points);
    EXPECT_EQ(drawn.size(), 5u);
    EXPECT_EQ(drawn[Marker::mainLine], (CxGePoint3dArray{{100, 51.5, 0}, {100, 48.5, 0}}));
    EXPECT_EQ(drawn[Marker::offsetLine], (CxGePoint3dArray{{86, 52.5, 0}, {86, 49.5, 0}}));
    draw();
    EXPECT_EQ(assembly->imp().markers.table(View().key)->size(), 5u) << "markers of the first picture are gone";

    display(Marker::mainLine).visible = false;
    for (const Primitive& piece : draw())
        EXPECT_NE(assembly->baselineAtGsMarker(piece.traits.marker)->kind, Marker::mainPoint) << "goes with its line";
}

TEST_F(AssemblyDrawing, BringsItsSubassembliesWhenItIsRotated) {
    const size_t flat = draw().size();
    assembly->setRotatedForDisplay(true);
    // The two lanes now add more than eight pieces to the assembly's picture, while the lane
    // itself registers no markers for this view.
    EXPECT_GT(draw().size(), flat + 2 * 4);
    EXPECT_FALSE(open<RvcDbSubassembly>(right, Access::read)->imp().markers.table(View().key));
}

TEST_F(AssemblyDrawing, FlagsWhereGroupsCanTurn) {
    const auto give = [](CxDbObjectId id, std::string_view name, int32_t value) {
        open<RvcDbSubassembly>(id, Access::write)->imp().addParam(name, ParamKind::integer)->set(value);
    };
    const auto isFlag = [](const Primitive& piece) {
        return piece.kind == Primitive::Kind::polyline && piece.points.size() == 4;
    };
    const auto flags = [&] { return std::ranges::count_if(draw(), isFlag); };
    EXPECT_EQ(flags(), 0);
    give(right, "SupportAOR", 1);
    // One at each end of the right lane; the left lane has no such parameter.
    EXPECT_EQ(flags(), 2);
    EXPECT_EQ(notes(), std::vector<std::string>());
    // The lane ends 3.5 out and 0.07 down from (100, 50). The third point of its flag lies 1.5
    // back towards the baseline.
    const Primitive outer = draw().back();
    EXPECT_EQ(outer.points.front(), CxGePoint3d(103.5, 49.93, 0));
    EXPECT_DOUBLE_EQ(outer.points[2].x, 102) << "points inwards";

    assembly->setAssemblyType(AssemblyType::dividedCrowned);
    EXPECT_FALSE(assembly->setAttribute({attr::assemblyType, 99})) << "no such type";
    EXPECT_EQ(notes().size(), 1u) << "lacks a crown";
    open<RvcDbSubassembly>(left, Access::write)->imp().addParam("SE AOR Unsupported", ParamKind::boolean)->set(true);
    assembly->attachSubassembly(addLane()->objectId(), left, RvcDbAssembly::AttachTo::lastPoint);
    // The attached lane is last in the list, since it hangs in the last group. It adds two flags
    // to those on the right, and two notes to the one about the crown.
    give(assembly->getSubassemblyIdsByGroup().back(), "SupportAOR", 1);
    EXPECT_EQ(flags(), 4);
    EXPECT_EQ(notes().size(), 3u) << "at both ends of what hangs from one that cannot turn";
}

TEST_F(AssemblyDrawing, FlagsTheCrownInOneGroup) {
    const CxDbObjectId other = addLane()->objectId();
    assembly->addSubassembly(other, "Right");
    for (const CxDbObjectId id : {right, other}) {
        const auto lane = open<RvcDbSubassembly>(id, Access::write);
        lane->imp().addParam("SupportAOR", ParamKind::integer)->set(1);
        lane->imp().addParam(RvcDbSubassembly::seAorCrownPointName, ParamKind::integer)->set(0);
    }
    // Both lanes name a crown point, but there is a single note.
    EXPECT_EQ(notes().size(), 1u) << "only divided crowned roads have one";
    assembly->setAssemblyType(AssemblyType::dividedCrowned);
    EXPECT_EQ(notes(), std::vector<std::string>());
}
