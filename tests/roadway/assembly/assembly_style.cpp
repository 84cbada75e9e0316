/*
 * Checks that an assembly style has marker styles of its own and that they go where it goes:
 * through copying, erasing, cloning into another drawing and an audit. The tests start from the
 * default style of a fresh drawing. markersOf() follows the style's attributes and gathers the
 * owned marker styles as a set, so the size of a set shows whether some are missing or shared.
 */
#include "roadway/assembly/assembly_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/command_line.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/styles/marker_style.h"
#include "roadway/assembly/assembly.h"
#include "roadway/module/host_program.h"
#include "roadway/styles/style_classes.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

#include <set>

namespace {

// The first leads to the marker style of display component 0, the second to that of the main line.
constexpr uint32_t markerAttributes[] = {0x10048001, 0x10048002, 0x10048003, 0x10048004, 0x10048005};
constexpr uint32_t shownComponent = 0x0D048000;

struct AssemblyStyle : testing::Test {
    // Declared before the drawing, so the module is loaded first and goes last.
    const LoadedModule module;
    CxDbDatabase drawing;
    const CxDbObjectId id = defaultStyle(styles::assembly, &drawing, true);

    std::set<CxDbObjectId> markersOf(CxDbObjectId style) {
        std::set<CxDbObjectId> markers;
        const auto opened = open<RvcDbAssemblyStyle>(style, Access::read);
        for (const uint32_t attribute : markerAttributes) {
            const CxDbObjectId marker = valueOf(*opened, attribute, CxDbObjectId());
            const auto isOwned = open<RvcDbMarkerStyle>(marker, Access::read);
            // An id counts only if it opens as a marker style whose own attribute says that it is
            // owned.
            if (isOwned && valueOf(*isOwned, 0x0300102A, false)) markers.insert(marker);
        }
        return markers;
    }
};

TEST_F(AssemblyStyle, OwnsAMarkerStyleForEachThing) {
    EXPECT_EQ(markersOf(id).size(), 5u);
    const auto style = open<RvcDbAssemblyStyle>(id, Access::read);
    const auto plan = style->getDisplayComponents(StyleView::plan), model = style->getDisplayComponents(1);
    ASSERT_EQ(plan.size(), 5u);
    ASSERT_EQ(model.size(), 5u);
    EXPECT_EQ(plan[4].display.colour, 6);
    EXPECT_EQ(model[4].display.colour, 256);
    EXPECT_EQ(plan[4].name, style->displayComponentName(4));
    EXPECT_FALSE(plan[4].name.empty());
    EXPECT_TRUE(style->getDisplayComponents(2).empty());
    std::vector<uint32_t> ids;
    style->listAttributeIds(ids);
    // The five attributes close the list, in the order given above.
    EXPECT_TRUE(std::ranges::equal(std::span(ids).last(5), markerAttributes));
}

TEST_F(AssemblyStyle, CopiesHaveMarkerStylesOfTheirOwn) {
    const CxDbObjectId first = valueOf(*open<RvcDbStyle>(id, Access::read), markerAttributes[0], CxDbObjectId());
    {
        const auto marker = open<RvcDbMarkerStyle>(first, Access::write);
        // The colour is written straight into the display settings, so write access is asserted by
        // hand first.
        marker->assertWriteEnabled();
        marker->displayComponent(0, StyleView::plan)->colour = 30;
    }
    setValue(*open<RvcDbStyle>(id, Access::write), shownComponent, 3);
    const CxDbObjectId copy = open<RvcDbStyle>(id, Access::write)->copyAs("Other");
    EXPECT_EQ(valueOf(*open<RvcDbStyle>(id, Access::read), shownComponent, 0), 3);
    // The shown component is not taken over: the copy starts at 0 again.
    EXPECT_EQ(valueOf(*open<RvcDbStyle>(copy, Access::read), shownComponent, 0), 0);
    std::set<CxDbObjectId> all = markersOf(id);
    all.merge(markersOf(copy));
    // A marker style in both sets would be counted once, so ten means that none is shared.
    EXPECT_EQ(all.size(), 10u);
    EXPECT_EQ(open<RvcDbAssemblyStyle>(copy, Access::read)->getDisplayComponents(StyleView::plan)[0].display.colour,
              30);
}

TEST_F(AssemblyStyle, TakesItsMarkerStylesAlongWhenItGoes) {
    const CxDbObjectId copy = open<RvcDbStyle>(id, Access::write)->copyAs("Other");
    // Collected before the style is erased, so that the same objects can be looked up afterwards.
    const std::set<CxDbObjectId> markers = markersOf(copy);
    const auto areThere = [&] { return std::ranges::count_if(markers, &CxDbObjectId::isAlive); };
    open<RvcDbStyle>(copy, Access::write)->erase();
    EXPECT_EQ(areThere(), 0);
    EXPECT_EQ(markersOf(id).size(), 5u);
    // Opening an erased object takes acceptErased; erase(false) then brings back the style
    // together with its marker styles.
    open<RvcDbStyle>(copy, Access::write, {.acceptErased = true})->erase(false);
    EXPECT_EQ(areThere(), 5);
}

TEST_F(AssemblyStyle, GoesWithItsAssemblyIntoAnotherDrawing) {
    const CxDbObjectId other = findStyle(styles::assembly, "Other", &drawing, true);
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setDatabaseDefaults(&drawing);
    assembly->setStyleId(other);
    CxDbDatabase target;
    const IdMap copies = cloneObjects({assembly->objectId()}, target.modelSpace());
    // `read` is another database than `target`, so an id of the one doesn't serve in the other.
    // The copy is found by its handle instead.
    const auto read = reopened(target);
    const auto copy =
        open<RvcDbAssembly>(read->getCxDbObjectId(copies.find(assembly->objectId()).handle()), Access::read);
    ASSERT_TRUE(copy);
    EXPECT_EQ(nameOf(copy->styleId()), "Other");
    EXPECT_EQ(copy->styleId().database(), read.get());
    EXPECT_EQ(markersOf(copy->styleId()).size(), 5u);
}

TEST_F(AssemblyStyle, AuditMakesMissingMarkerStylesAnew) {
    // The layer exists but is no marker style, so this attribute counts as missing one and four
    // are left.
    setValue(*open<RvcDbStyle>(id, Access::write), markerAttributes[2], drawing.currentLayer());
    EXPECT_EQ(markersOf(id).size(), 4u);
    const PrintCapture printed;
    CxDbAuditInfo info;
    info.fixErrors = true;
    EXPECT_EQ(open<RvcDbStyle>(id, Access::write)->audit(info), Crvx::eAuditFixed);
    EXPECT_EQ(info.found(), 1);
    EXPECT_EQ(info.fixed(), 1);
    EXPECT_EQ(markersOf(id).size(), 5u);
}

TEST_F(AssemblyStyle, IsFoundByWhatWasDrawnWithIt) {
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setDatabaseDefaults(&drawing);
    constexpr int64_t view = 5;
    RvcImpAssembly& data = assembly->imp();
    // Registers a marker without drawing a picture. The number after it was not given out and
    // finds no style.
    const int64_t line = data.markers.add(view, {.kind = AssemblyMarker::mainLine});
    CxDbObjectIdArray found;
    EXPECT_EQ(data.objectsAt(line, nullptr, found), Crvx::eOk);
    EXPECT_EQ(found,
              CxDbObjectIdArray{valueOf(*open<RvcDbStyle>(id, Access::read), markerAttributes[1], CxDbObjectId())});
    EXPECT_EQ(data.objectsAt(line + 1, nullptr, found), Crvx::eNoStyleAtMarker);
}

} // namespace
