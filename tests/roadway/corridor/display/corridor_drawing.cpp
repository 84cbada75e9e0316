#include "platform/host/gi/picture.h"
#include "roadway/corridor/display/code_set_style.h"
#include "roadway/corridor/display/style_classes.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

using CorridorDrawing = RebuildTest;

TEST_F(CorridorDrawing, ShowsLinksAsTheirCodesSay) {
    addRoad({addAssembly()});
    const CxDbObjectId codeSet = defaultStyle(styles::codeSet, &drawing, true);
    corridor->setCodeSetStyleId(codeSet);
    corridor->rebuildAll(false);
    const auto linksIn = [&](uint16_t colour) {
        return std::ranges::count_if(drawOne(*corridor), [&](const Primitive& drawn) {
            return drawn.traits.trueColor == CxCmColor::index(colour);
        });
    };
    EXPECT_EQ(linksIn(153), 3); // one at each station

    const CxDbObjectId red = findStyle(styles::link, "Red", &drawing, true);
    open<RvcDbStyle>(red, Access::write)->displayComponent(0, StyleView::plan)->colour = 1;
    open<RvcDbRoadwayStyleSet>(codeSet, Access::write)->editStyles().of(ElementKind::link).add("Top", {.styleId = red});
    EXPECT_EQ(linksIn(1), 3);
    EXPECT_EQ(linksIn(153), 0);
    model.codeSwitches.set(ElementKind::link, "Top", false);
    EXPECT_EQ(linksIn(1), 0);
}

TEST_F(CorridorDrawing, ShowsFeatureLinesAndThePatternBetweenThem) {
    addRoad({addAssembly()});
    corridor->rebuildAll(false);
    const auto drawn = [&] { return drawOne(*corridor).size(); };
    ASSERT_EQ(drawn(), 5u) << "two lines, and the link of each section";
    const CxDbObjectId style = defaultStyle(styles::slopePattern, &drawing, true);
    model.slopePatterns.push_back(
        {.upper = {.address = {.code = "Crown"}}, .lower = {.address = {.code = "Edge"}}, .styleId = style});
    EXPECT_GT(drawn(), 6u);
    model.baselines[0].regions[0].shown = false;
    EXPECT_EQ(drawn(), 2u) << "sections and patterns belong to their region";
    EXPECT_TRUE(corridor->setFeatureLineCodeShown("Crown", false));
    EXPECT_EQ(drawn(), 1u);
}
