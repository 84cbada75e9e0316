/*
 * Checks the display components that styles of roadway elements begin with, what is added when
 * older drawings are read, and how links are drawn with them. A component is found by its number
 * and a view, and a null result means that the style has none for that view. The fixture loads the
 * module and makes styles in an empty drawing. DrawnLink builds on it: it turns link data into a
 * recorded picture, whose entries are then compared one by one.
 */
#include "roadway/styles/element_styles.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/guid.h"
#include "platform/framework/display.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "roadway/module/host_program.h"
#include "roadway/styles/style_classes.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace {

struct ElementStyles : testing::Test {
    const LoadedModule module;
    CxDbDatabase drawing;

    // Gives the drawing's default style of the class, so repeated calls for a class open the same
    // one. Changes made through it show in whatever uses the default style, such as draw() in the
    // tests of links.
    template <class Style = RvcDbStyle> Opened<Style> newStyle(const StyleClass& ofClass) {
        return open<Style>(defaultStyle(ofClass, &drawing, true), Access::write);
    }
};

TEST_F(ElementStyles, BeginWithTheirComponents) {
    struct Look {
        const StyleClass& ofClass;
        int component, view;
        std::optional<uint16_t> colour; // none: there is no such component
        bool visible = true;
    };
    // Being absent and being hidden are different: links have no component in view 2, while shapes
    // have one there that is switched off.
    const Look looks[] = {{styles::link, 0, 0, 153},           {styles::link, 0, 1, 153},
                          {styles::link, 0, 3, 153},           {styles::link, 0, 2, {}},
                          {styles::shape, 0, 0, 53},           {styles::shape, 0, 2, 53, false},
                          {styles::shape, 1, 2, 252},          {styles::shape, 1, 3, 252},
                          {styles::subassembly, 4, 1, 6},      {styles::subassembly, 5, 0, 3},
                          {styles::subassembly, 0, 3, {}},     {styles::corridor, 0, 0, 256, false},
                          {styles::corridor, 3, 1, 256, false}};
    for (const Look& look : looks) {
        const DisplayStyle* made = newStyle(look.ofClass)->displayComponent(look.component, look.view);
        SCOPED_TRACE(std::string(look.ofClass.className) + " " + std::to_string(look.component) + " in view " +
                     std::to_string(look.view));
        // Stops the test on a mismatch, because the checks below need both the component and its
        // expected colour.
        ASSERT_EQ(made != nullptr, look.colour.has_value());
        if (!made) continue;
        EXPECT_EQ(made->colour, look.colour);
        EXPECT_EQ(made->visible, look.visible);
    }
    EXPECT_EQ(newStyle(styles::shape)->hatchComponent(0, 2)->pattern, 3);

    const auto corridor = newStyle(styles::corridor);
    // Listed by component, not by text number; the two orders differ.
    const int32_t names[] = {1377, 1379, 1378, 1376};
    for (int component = 0; component < 4; ++component)
        EXPECT_EQ(corridor->displayComponentName(component), resourceText({names[component]}));
}

TEST_F(ElementStyles, TellTheirClass) {
    std::set<std::string> types, classIds;
    // Six classes go in, so sets of six prove that no two share a type or an id.
    for (const StyleClass& ofClass :
         {styles::link, styles::shape, styles::subassembly, styles::corridor, styles::assembly, styles::codeSet}) {
        const auto style = newStyle(ofClass);
        types.insert(valueOf(*style, attr::styleType, ""));
        Guid id;
        EXPECT_EQ(style->subGetClassID(id), Crvx::eOk);
        classIds.insert(id.text());
    }
    EXPECT_EQ(types.size(), 6u);
    EXPECT_FALSE(types.contains(""));
    EXPECT_EQ(classIds.size(), 6u);
}

TEST_F(ElementStyles, OlderOnesGetTheViewsThatCameLater) {
    // Only collections begin without any component
    const auto readBack = [&](const StyleClass& ofClass, uint16_t version) {
        {
            const auto bare = open<RvcDbStyle>(styleCollection(ofClass, &drawing, true), Access::write);
            // Without components of its own, the collection shows plainly what reading adds. It
            // gets a single one, for the plan view, in colour 7.
            bare->assertWriteEnabled();
            bare->addDisplayComponent(0, StyleView::plan).colour = 7;
        }
        // Covers both writing and reading. The style must be closed by then, which the block above
        // sees to.
        const ObjectVersionScope older(version);
        const auto read = reopened(drawing);
        // Holds copies, because the reopened drawing is gone when the lambda returns.
        std::map<std::pair<int, int>, DisplayStyle> found;
        const auto style = open<RvcDbStyle>(styleCollection(ofClass, read.get(), false), Access::read);
        for (const int component : {0, 1})
            for (const int view : {2, 3})
                if (const DisplayStyle* each = style->displayComponent(component, view))
                    found.emplace(std::pair(component, view), *each);
        return found;
    };
    // From version 700 on, a link style is taken as stored, so the missing view stays missing. At
    // 600 it is added and copies the colour of the plan view.
    EXPECT_TRUE(readBack(styles::link, 700).empty());
    const auto link = readBack(styles::link, 600);
    ASSERT_EQ(link.size(), 1u);
    EXPECT_EQ(link.at({0, 3}).colour, 7);

    EXPECT_TRUE(readBack(styles::shape, 800).empty());
    EXPECT_EQ(readBack(styles::shape, 700).size(), 2u);
    const auto shape = readBack(styles::shape, 600);
    ASSERT_EQ(shape.size(), 4u);
    EXPECT_EQ(shape.at({0, 3}).colour, 7);
    EXPECT_TRUE(shape.at({0, 3}).visible);
    // The view added as 2 takes over the plan's colour but is hidden, just as in a new shape
    // style.
    EXPECT_EQ(shape.at({0, 2}).colour, 7);
    EXPECT_FALSE(shape.at({0, 2}).visible);
    // No component 1 was stored from which a colour could be copied, so it gets the one that new
    // styles have.
    EXPECT_EQ(shape.at({1, 2}).colour, 252);
}

// ---- Drawing links

struct DrawnLink : ElementStyles {
    // The lookup in draw() knows the first three only. Index 3 stands for a missing point, and its
    // odd coordinates would show up in a picture that used it.
    const CxGePoint3d points[4] = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}, {9, 9, 9}};
    const CxDbObjectId style = defaultStyle(styles::link, &drawing, true);

    // Draws into a recording instead of onto a screen. The style is opened anew each time, so
    // changes made between two calls are seen.
    Picture draw(const RvcSubassemblyLinkData& link, int view = StyleView::plan) {
        Recording recording;
        const CxGiWorldDraw out(recording);
        TesStreamCxGi stream(&out);
        const PointLookup pointAt = [&](uint32_t index) {
            return index < 3 ? std::optional(points[index]) : std::nullopt;
        };
        drawLinkWithStyle(stream, link, pointAt, *open<RvcDbRoadwayLinkStyle>(style, Access::read), view);
        return recording.picture;
    }
    static RvcSubassemblyLinkData linkOf(IndexList indices, uint32_t flags = 0) {
        RvcSubassemblyLinkData link;
        link.pointIndices = std::move(indices);
        link.flags = flags;
        return link;
    }
};

TEST_F(DrawnLink, PassesOverMissingPoints) {
    const Picture picture = draw(linkOf({3, 0, 3, 1, 2}));
    // Without the unknown index, 0, 1 and 2 remain: two lines, each an entry of its own. The gap
    // does not break the link between 0 and 1.
    ASSERT_EQ(picture.size(), 2u);
    EXPECT_EQ(picture[0].points, (CxGePoint3dArray{points[0], points[1]}));
    EXPECT_EQ(picture[1].points, (CxGePoint3dArray{points[1], points[2]}));
    EXPECT_EQ(picture[0].traits.trueColor, CxCmColor::index(153));
    // One known point is left, which makes no line.
    EXPECT_TRUE(draw(linkOf({3, 0})).empty());
    EXPECT_TRUE(draw(linkOf({0, 1}), 2).empty()); // links are not shown there

    const auto links = newStyle(styles::link);
    links->assertWriteEnabled();
    links->displayComponent(0, StyleView::plan)->visible = false;
    EXPECT_TRUE(draw(linkOf({0, 1})).empty());
}

TEST_F(DrawnLink, ShowsItsDirectionWithArrowheads) {
    const Picture picture = draw(linkOf({0, 1, 1}, RvcSubassemblyLinkData::direction));
    // Each of the two lines is followed by its arrowhead, so the heads are at 1 and 3.
    ASSERT_EQ(picture.size(), 4u);
    // The head has its tip at the end of the line, reaches 0.4 back and 0.1 to each side, and
    // returns to the tip to close.
    EXPECT_EQ(picture[1].points, (CxGePoint3dArray{{2, 0, 0}, {1.6, -0.1, 0}, {1.6, 0.1, 0}, {2, 0, 0}}));
    // The second line goes from point 1 to itself. Its head shrinks to that point, where dividing
    // by the length would have given no usable numbers.
    EXPECT_EQ(picture[3].points, CxGePoint3dArray(4, points[1])); // without a direction
}

TEST_F(DrawnLink, IsDashedWhereTheDrawingHasThatLinetype) {
    const auto dashedLink = linkOf({0, 1}, RvcSubassemblyLinkData::dashed | RvcSubassemblyLinkData::direction);
    const CxDbObjectId linetype = newStyle(styles::link)->displayComponent(0, StyleView::plan)->linetype,
                       dashed = open<ObjectDictionary>(drawing.linetypes(), Access::read)->find("DASHED");
    const Picture picture = draw(dashedLink);
    // Only the line is dashed. The arrowhead keeps the style's linetype, as dashes would break up
    // so small an outline.
    EXPECT_EQ(picture.at(0).traits.linetype, dashed);
    EXPECT_EQ(picture.at(1).traits.linetype, linetype); // the arrowhead
    // Without that linetype in the drawing, the link is still drawn, with the one of its style.
    open<LinetypeRecord>(dashed, Access::write)->erase();
    EXPECT_EQ(draw(dashedLink).at(0).traits.linetype, linetype);
}

} // namespace
