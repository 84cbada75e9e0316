/*
 * Draws a lane into a picture and checks the pieces: how many there are, where they lie, and which
 * element each one's marker leads back to. The lane stands at (100, 50), so expected places are
 * that corner plus offset and elevation. The tests go from the ordinary picture to switched-off
 * codes and exploding, and then to what stands in for the geometry when code has failed, has drawn
 * nothing, or asks for a scheme of the layout.
 */
#include "platform/host/gi/picture.h"
#include "roadway/assembly/assembly.h"
#include "roadway/styles/code_set_style.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"

namespace {

struct SubassemblyDrawing : SubassemblyTest {
    // Made with the base's drawing, which exists by the time the members here are initialised.
    const Opened<RvcDbSubassembly> lane = addLane("Lane", {100, 50, 0});

    Picture draw() { return drawOne(*lane, View()); }
    /// The number of drawn pieces for each kind of element.
    std::map<std::string, int> drawnElements() {
        std::map<std::string, int> kinds;
        for (const Primitive& piece : draw()) {
            const int64_t marker = piece.traits.marker;
            const bool isPoint = lane->pointAtGsMarker(marker).has_value();
            const bool isLink = lane->linkAtGsMarker(marker) != noIndex;
            const bool isShape = lane->shapeAtGsMarker(marker) != noIndex;
            // A piece whose marker leads to no element is counted as "other", so a stray piece
            // makes the comparison fail instead of being overlooked.
            ++kinds[isPoint ? "point" : isLink ? "link" : isShape ? "shape" : "other"];
        }
        return kinds;
    }
    // Sets the outcome of a run directly, so no code has to be run for it.
    void setRunStatus(uint32_t code) { lane->imp().layoutData.setRunStatus({.code = code}); }
    // The first point of an arc in the picture is its centre.
    CxGePoint3dArray circleCentres() {
        CxGePoint3dArray centres;
        for (const Primitive& piece : draw())
            if (piece.kind == Primitive::Kind::arc) centres.push_back(piece.points.front());
        return centres;
    }
};

} // namespace

TEST_F(SubassemblyDrawing, EveryElementIsFoundByItsMarker) {
    EXPECT_EQ(drawnElements(),
              (std::map<std::string, int>{{"point", 4 * 3}, {"link", 4}, {"shape", 2}})) // an area and its outline
        << "a point is a circle with a cross";
    const Picture picture = draw();
    const auto top = std::ranges::find_if(
        picture, [&](const Primitive& piece) { return lane->linkAtGsMarker(piece.traits.marker) == 0; });
    EXPECT_EQ(top->points, (CxGePoint3dArray{{100, 50, 0}, {103.5, 49.93, 0}}));
}

TEST_F(SubassemblyDrawing, TwiceIsTheSameAndForgetsTheFirst) {
    const Picture first = draw(), second = draw();
    ASSERT_EQ(first.size(), second.size());
    for (size_t i = 0; i < first.size(); ++i)
        EXPECT_EQ(first[i].points, second[i].points);
    // Four points, four links and one shape have a marker each. If the markers of the first
    // drawing were kept there would be 18.
    EXPECT_EQ(lane->imp().markers.table(View().key)->size(), 4u + 4 + 1);
}

TEST_F(SubassemblyDrawing, LiesWithinItsExtentsWhenItsAssemblyLacksIt) {
    const auto extents = lane->getGeomExtents();
    // The lane names this assembly as its own, but the assembly is empty and has no place for it.
    lane->imp().assemblyId = drawing.add(std::make_unique<RvcDbAssembly>())->objectId();
    EXPECT_EQ(lane->getGeomExtents(), extents);
}

TEST_F(SubassemblyDrawing, ShowsOnlyCodesThatAreOn) {
    lane->setCodeSwitch(ElementKind::link, "Top", false);
    lane->setCodeSwitch(ElementKind::point, "", false);
    lane->setCodeSwitch(ElementKind::shape, "Pave1", false);
    // The empty code stands for elements without a code. For points this hides numbers 2 and 3 and
    // leaves two; of the links only "Top" goes, as the uncoded ones have a switch of their own.
    EXPECT_EQ(drawnElements(), (std::map<std::string, int>{{"point", 2 * 3}, {"link", 3}}));
    lane->setDrawable(false);
    EXPECT_TRUE(draw().empty());
}

TEST_F(SubassemblyDrawing, ExplodesIntoItsLinesAndCircles) {
    std::vector<std::unique_ptr<CxDbEntity>> pieces;
    EXPECT_EQ(lane->subExplode(pieces), Crvx::eOk);
    EXPECT_EQ(pieces.size(), 4u * 3 + 4 + 4 + 1) << "points, links, four sides of the shape, and its area";
}

TEST_F(SubassemblyDrawing, MarksWhereNothingCanBeShown) {
    const CxGePoint3dArray place{{110, 50, 0}, {100, 50, 0}}; // the default loop, and where it stands
    setRunStatus(RvcSubassemblyRunStatus::codeFailed);
    EXPECT_EQ(circleCentres(), place);
    // The last piece is a diagonal through the lane's location, from 2 to the upper right of (100,
    // 50) to 2 to the lower left.
    EXPECT_EQ(draw().back().points, (CxGePoint3dArray{{102, 52, 0}, {98, 48, 0}})) << "struck out";
    EXPECT_TRUE(lane->pointAtGsMarker(draw().front().traits.marker)->isDefaultLoop);

    // Without a failure but also without geometry the two circles remain and the stroke is gone.
    setRunStatus(0);
    lane->clearLayoutGeometry();
    EXPECT_EQ(circleCentres(), place);
    EXPECT_EQ(draw().size(), 2u);
}

TEST_F(SubassemblyDrawing, ExplainsLayoutsWithAScheme) {
    lane->clearLayoutGeometry();
    // Without this parameter the lane could not be put on the left at the end.
    lane->imp().addParam("Side", ParamKind::integer);
    // These two values appear in the words of kind 4, with two decimals.
    for (const auto& [name, value] : {std::pair{"MinimumDistance", 1.0}, {"MaximumDistance", 2.5}})
        lane->imp().addParam(name, ParamKind::real)->set(value);
    const struct {
        uint32_t kind;
        std::vector<std::string> words;
        size_t circles;
    } cases[] = {
        {0, {"In"}, 3},         {1, {}, 0}, {2, {"Out"}, 3}, {3, {"Up", "Down"}, 4}, {4, {"Cut  1.00 : 2.50"}, 0},
        {5, {"In", "Basin"}, 4}};
    // Kind 5 writes the local name beside its fixed word.
    lane->setLocalName("Basin");
    for (const auto& [kind, words, circles] : cases) {
        lane->setLayoutKind(kind);
        setRunStatus(RvcSubassemblyRunStatus::layoutScheme);
        std::vector<std::string> written;
        for (const Primitive& piece : draw())
            if (piece.kind == Primitive::Kind::text) written.push_back(piece.words);
        EXPECT_EQ(written, words) << kind;
        EXPECT_EQ(circleCentres().size(), circles) << kind;
    }
    lane->setLayoutKind(0);
    // Adds up to 105.7. On the left the same distance is measured the other way from 100, which
    // gives 200 - 105.7 = 94.3.
    const double wordWidth = 0.7, end = 100 + 2.5 + wordWidth + 0.5 + 2;
    EXPECT_NEAR(circleCentres().back().x, end, 1e-9);
    lane->setSide(SubassemblySide::left);
    EXPECT_NEAR(circleCentres().back().x, 200 - end, 1e-9) << "mirrored";
}
