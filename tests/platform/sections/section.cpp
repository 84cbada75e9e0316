/*
 * Checks how sections follow what they are cut from. A group on a road holds sample lines and
 * sources, and a line gets a section for a source, with elevations read along the line. The tests
 * change the road, the ground, a line or the group and then ask the section again, so that
 * updates, undo, erasing and copying all have to reach it. Two tests set hooks that answer for
 * corridor surfaces and corridor sections.
 */
#include "platform/sections/section.h"

#include "platform/hooks/land_hooks.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/surfaces/surface_entity.h"
#include "tests/support/road_lines.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>

namespace {

/// A road to the east over ground that rises to the north by 1 in 10, with a group that cuts the ground.
struct SectionTest : testing::Test {
    // Members are initialised in this order: the road and the ground need the drawing, and the
    // group needs the road.
    CxDbDatabase drawing;
    const CxDbObjectId road = addStraight(drawing, {0, 50}, 100);
    const CxDbObjectId ground = RvcDbSurfaceTin::create(drawing, "Ground");
    const CxDbObjectId group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road))->objectId();

    SectionTest() { raise(0); }
    void raise(double by) {
        RvcSurfaceTin slope;
        // All five points lie on the plane y / 10 + by, the inner one too (41 / 10 = 4.1), so
        // elevations don't depend on how the points are joined to triangles.
        slope.addPointArray(std::vector<CxGePoint3d>{
            {0, 0, by}, {100, 0, by}, {100, 100, 10 + by}, {0, 100, 10 + by}, {37, 41, 4.1 + by}});
        open<RvcDbSurfaceTin>(ground, Access::write)->editSurface() = slope;
    }
    CxDbObjectId addLine(double station) {
        // The line reaches 20 to the left and 60 to the right of the road at y = 50: from y = 70
        // to y = -10, past the edge of the ground at y = 0.
        return drawing.add(std::make_unique<RvcDbSampleLine>(group, station, 20, 60))->objectId();
    }
    CxDbObjectId onlySection(CxDbObjectId line) {
        const auto sections = open<RvcDbSampleLine>(line, Access::read)->sections();
        EXPECT_EQ(sections.size(), 1u);
        // A wrong count is reported above; the null id avoids reading from an empty array.
        return sections.empty() ? CxDbObjectId() : sections[0];
    }
};

} // namespace

TEST_F(SectionTest, EveryLineCutsEverySource) {
    // One line is there before the source and one comes after it, since both orders must lead to a
    // section.
    const CxDbObjectId first = addLine(30);
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{ground}});
    const CxDbObjectId second = addLine(70);
    EXPECT_EQ(open<RvcDbSampleLineGroup>(group, Access::read)->sections(),
              (CxDbObjectIdArray{onlySection(first), onlySection(second)}));

    const CxDbObjectId id = onlySection(first);
    // Opens the section anew at each call, so the same lambda serves after every change below.
    const auto elevationAt = [&](double offset) { return open<RvcDbSection>(id, Access::read)->elevationAt(offset); };
    // Offsets are negative to the left: -20 is y = 70 with elevation 7, 10 is y = 40 with
    // elevation 4, and 55 is y = -5, off the ground.
    EXPECT_NEAR(elevationAt(-20).value_or(-1), 7, 1e-9);
    EXPECT_NEAR(elevationAt(10).value_or(-1), 4, 1e-9);
    EXPECT_FALSE(elevationAt(55)) << "beyond the ground";
    // The direction has length 1 and points to the right, where the ground falls by 1 in 10, hence
    // the negative sine.
    EXPECT_NEAR(open<RvcDbSection>(id, Access::read)->directionAt(3)->y, -std::sin(std::atan(0.1)), 1e-9);

    raise(5);
    EXPECT_NEAR(elevationAt(10).value_or(-1), 9, 1e-9) << "it follows its source";
    {
        const CommandScope command(drawing, "MOVE");
        open<RvcDbAlignment>(road, Access::write)->setPath({{0, 60}, 0, 0, {{100}}});
    }
    // With the road at y = 60, offset 10 lies at y = 50: 5 from the slope and 5 from the raise
    // make 10.
    EXPECT_NEAR(elevationAt(10).value_or(-1), 10, 1e-9) << "and the alignment";
    // This takes back the move alone; the ground stays raised, so the elevation is 9 and not 4.
    drawing.undo().undo();
    EXPECT_NEAR(elevationAt(10).value_or(-1), 9, 1e-9) << "also back again";
    // The line now ends 5 to the right of the road, short of offset 10.
    open<RvcDbSampleLine>(first, Access::write)->setPlace(30, 0, 5);
    EXPECT_FALSE(elevationAt(10)) << "and its line";
    open<RvcDbSampleLine>(first, Access::write)->erase();
    EXPECT_TRUE(id.isErased());
    {
        const CommandScope command(drawing, "ERASE");
        open<RvcDbSampleLineGroup>(group, Access::write)->erase();
    }
    EXPECT_TRUE(second.isErased()) << "lines go with their group";
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_TRUE(onlySection(second).isAlive());

    // Erases the group and brings it back without undo. The first line was erased on its own
    // before, so the group must not revive it.
    for (const bool erasing : {true, false})
        open<RvcDbSampleLineGroup>(group, Access::write, {.acceptErased = true})->erase(erasing);
    EXPECT_TRUE(onlySection(second).isAlive()) << "they come back with it";
    EXPECT_TRUE(first.isErased()) << "but not what was gone before";
}

TEST_F(SectionTest, UndoOfASourceLeavesTheSectionsOfOthersAsTheyAre) {
    const CxDbObjectId line = addLine(30);
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{ground}});
    const auto section = open<RvcDbSection>(onlySection(line), Access::read);
    const auto isDrawnAnewByUndo = [&](const std::function<void()>& change) {
        {
            const CommandScope command(drawing, "EDIT");
            change();
        }
        // Cleared after the command has ended, so the flag read below tells what the undo alone
        // has done.
        section->recordGraphicsModified(false);
        drawing.undo().undo();
        return section->isGraphicsModified();
    };
    // Undo takes the second source away again; the section of the ground has no part in that and
    // must not be drawn anew.
    EXPECT_FALSE(isDrawnAnewByUndo([&] {
        const CxDbObjectId other = RvcDbSurfaceTin::create(drawing, "Rock");
        open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{other}});
    }));
    EXPECT_TRUE(isDrawnAnewByUndo([&] {
        open<RvcDbAlignment>(road, Access::write)->setPath({{0, 60}, 0, 0, {{100}}});
    }));
    EXPECT_EQ(onlySection(line), section->objectId());
}

TEST_F(SectionTest, LinesStayWhereTheyAreWhenTheAlignmentCountsOtherwise) {
    const CxDbObjectId line = addLine(30), erased = addLine(30);
    const auto ends = [&](CxDbObjectId id) {
        // A set, because reversing the road swaps left and right ends. Rounding to 1e-6 lets the
        // places be compared exactly.
        std::set<std::pair<double, double>> places;
        const auto shown = open<RvcDbSampleLine>(id, Access::read)->planLine();
        for (const auto& vertex : shown->vertices)
            places.emplace(std::round(vertex.point.x * 1e6), std::round(vertex.point.y * 1e6));
        return places;
    };
    const auto before = ends(line);
    open<RvcDbSampleLine>(erased, Access::write)->erase();
    // The road now starts 20 further west and counts from 500, so x = 30 changes from station 30
    // to 550. A line that kept its number would lose its place.
    open<RvcDbAlignment>(road, Access::write)->setPath({{-20, 50}, 0, 500, {{120}}});
    EXPECT_EQ(ends(line), before) << "longer, with other numbers";
    open<RvcDbAlignment>(road, Access::write)->reverse();
    EXPECT_EQ(ends(line), before) << "reversed";
    // This line was erased during both changes and has to catch up with them when it returns.
    open<RvcDbSampleLine>(erased, Access::write, {.acceptErased = true})->erase(false);
    EXPECT_EQ(ends(erased), before) << "erased meanwhile";
    const AlignmentPath path = open<RvcDbAlignment>(road, Access::read)->path();
    AlignmentPath variant = path;
    variant.elements = {{20}, {90, 0.01, 0.01}};
    // The variant goes in first and then the path it was made from; the line must end where it
    // began, whatever the variant did to it.
    for (const AlignmentPath& each : {variant, path})
        open<RvcDbAlignment>(road, Access::write)->setPath(each);
    EXPECT_EQ(ends(line), before) << "a variant was tried";
}

TEST_F(SectionTest, DrawingsKeepNothingOfLinesThatAreGone) {
    addLine(30);
    const auto saved = [&] {
        std::string bytes;
        std::vector<ObjectReference> references;
        // References go to a vector of their own, so the comparison below covers just the bytes
        // that the group writes.
        FieldList file(bytes, FilerKind::file, &references);
        open<RvcDbSampleLineGroup>(group, Access::write)->fields(file);
        return bytes;
    };
    const std::string before = saved();
    const AlignmentPath path = open<RvcDbAlignment>(road, Access::read)->path();
    open<RvcDbAlignment>(road, Access::write)->setPath({{-20, 50}, 0, 500, {{120}}});
    // Station 560 exists only while the road counts from 500 to 620. The line comes and goes
    // between the two saves and must leave no trace in the bytes.
    open<RvcDbSampleLine>(addLine(560), Access::write)->erase();
    open<RvcDbAlignment>(road, Access::write)->setPath(path);
    EXPECT_EQ(saved(), before);
}

TEST_F(SectionTest, CopiesHaveTheirOwnLinesAndSections) {
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{ground}});
    const CxDbObjectId line = addLine(30), section = onlySection(line);
    // The group isn't copied here, so the copy joins the group of its original.
    const CxDbObjectId copy = cloneObjects({line}).find(line);
    EXPECT_EQ(open<RvcDbSampleLineGroup>(group, Access::read)->sampleLines(), (CxDbObjectIdArray{line, copy}));
    EXPECT_NE(onlySection(copy), section);
    open<RvcDbSampleLine>(copy, Access::write)->setPlace(30, 0, 5);
    EXPECT_TRUE(open<RvcDbSection>(section, Access::read)->elevationAt(-20));
    EXPECT_FALSE(open<RvcDbSection>(onlySection(copy), Access::read)->elevationAt(-20));

    const IdMap withSection = cloneObjects({line, section});
    // A section copied along with its line serves as the section of the new line; there must not
    // be a second one from the same source.
    EXPECT_EQ(onlySection(withSection.find(line)), withSection.find(section));
    EXPECT_TRUE(cloneObjects({section}).find(section).isNull()) << "its line has it already";
    const IdMap withGroup = cloneObjects({group, line});
    const auto other = open<RvcDbSampleLineGroup>(withGroup.find(group), Access::read);
    // The old group has three lines by now, the new one gets a single line.
    EXPECT_EQ(other->sampleLines(), CxDbObjectIdArray{withGroup.find(line)}) << "it has only those copied with it";
    EXPECT_NE(onlySection(withGroup.find(line)), section);
    const IdMap withGround = cloneObjects({ground, group, line});
    // When the source is copied too, the new section refers to the copy and not to the old ground.
    EXPECT_EQ(open<RvcDbSection>(onlySection(withGround.find(line)), Access::read)->imp().source.objectId(),
              withGround.find(ground));
}

TEST_F(SectionTest, LinesShareTheSurfaceOfACorridor) {
    int made = 0;
    uint64_t built = 1;
    // Answers with a copy of the ground and counts how often it is asked.
    const HookEntry copy = landHooks().copyCorridorSurface.set([&](RvcDbSurfaceTin& surface, CxDbObjectId, Guid) {
        surface.editSurface() = open<RvcDbSurfaceTin>(ground, Access::read)->surface();
        return ++made > 0;
    });
    const HookEntry compare =
        landHooks().updateCorridorSurfaceRevision.set([&](CxDbObjectId, Guid, CorridorSurfaceRevision& made) {
            // Here `made` is the parameter, which hides the counter of the same name. Another
            // value of `built` tells that surfaces copied earlier are out of date.
            made = {1, built};
            return built > 0;
        });
    const CxDbObjectIdArray lines{addLine(30), addLine(70)};
    const auto addSource = [&] {
        // A new key at each call makes it a different surface of the same corridor.
        open<RvcDbSampleLineGroup>(group, Access::write)->addSource({.object = {road}, .surfaceKey = Guid::create()});
    };
    const auto look = [&](double elevation) {
        for (const CxDbObjectId line : lines)
            for (const CxDbObjectId section : open<RvcDbSampleLine>(line, Access::read)->sections())
                EXPECT_NEAR(open<RvcDbSection>(section, Access::read)->elevationAt(10).value_or(-1), elevation, 1e-9);
    };
    addSource();
    EXPECT_EQ(made, 0) << "nobody has asked for it";
    look(4);
    EXPECT_EQ(made, 1);
    addSource();
    look(4);
    // Four sections are read now, but the first surface is still current, so one copy is added: 1
    // + 1 = 2.
    EXPECT_EQ(made, 2);
    built = 2;
    open<RvcDbAlignment>(road, Access::write)->setPath({{0, 60}, 0, 0, {{100}}});
    look(5);
    // Both surfaces are out of date, which adds two copies to the two before. The lines ask in the
    // order A, B, A, B, so keeping just the latest surface would copy four times and give 6.
    EXPECT_EQ(made, 4) << "each line asks for both surfaces in turn";
}

TEST_F(SectionTest, ALineHasItsCornersBySide) {
    const auto line = open<RvcDbSampleLine>(addLine(30), Access::write);
    using Points = std::vector<CxGePoint3d>;
    EXPECT_EQ(line->vertices(AlignmentSide::left), (Points{{30, 70, 0}}));
    EXPECT_EQ(line->vertices(AlignmentSide::right), (Points{{30, -10, 0}}));
    EXPECT_EQ(line->along({30, 45, 0})->offset, 5);
    line->setPlace(30, -10, 60);
    EXPECT_EQ(line->vertices(AlignmentSide::left), Points());
    EXPECT_EQ(line->vertices(AlignmentSide::right), (Points{{30, 40, 0}, {30, -10, 0}}));
    EXPECT_EQ(line->planLine()->vertices[0].point, CxGePoint2d(30, 40));
    // The road is 100 long, so there is no station 300 to stand on.
    line->setPlace(300, 1, 1);
    EXPECT_FALSE(line->isPlaced());
}

TEST_F(SectionTest, CorridorsGetTheirSectionsFromTheModule) {
    std::set<int> asked;
    const HookEntry one =
        landHooks().createSection.set([&](RvcDbSampleLine&, RvcDbSampleLineGroup&, const auto& source) {
            asked.insert(source.kind);
            return Crvx::eOk;
        });
    const HookEntry all = landHooks().createSections.set([&](RvcDbSampleLine& line, RvcDbSampleLineGroup&, bool) {
        line.assertWriteEnabled();
        // 0 stands for this hook in the set; the other one enters the kind of its source.
        asked.insert(0);
        return Crvx::eOk;
    });
    const CxDbObjectId line = addLine(30);
    open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{road}, RvcSampledObjectInfo::corridor});
    EXPECT_EQ(asked, (std::set<int>{0, RvcSampledObjectInfo::corridor}));
    asked.clear();
    {
        const CommandScope command(drawing, "MOVE");
        open<RvcDbSampleLine>(line, Access::write)->setPlace(40, 1, 1);
        // Inside a command the module isn't asked at once, but when the scope ends, as the check
        // after the block shows.
        EXPECT_TRUE(asked.empty());
    }
    EXPECT_FALSE(asked.empty());
}
