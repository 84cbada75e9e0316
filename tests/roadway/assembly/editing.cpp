#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/clone.h"
#include "platform/labels/label_properties.h"
#include "platform/settings/name_templates.h"
#include "tests/roadway/assembly/assembly_fixture.h"

namespace {

/// Two lanes and a curb on the right, each hanging from the one before it, a lane on the left, and a ditch beside.
struct AssemblyEditing : AssemblyTest {
    CxDbObjectId inner, outer, curb, left, ditch, loose, foreign;

    AssemblyEditing() {
        auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
        assembly->setLocation({100, 50, 0});
        for (const char* group : {"Right", "Left"})
            assembly->addGroup(group);
        assembly->addOffsetBaseline("Ditch", 20, 1);
        assembly->addGroup("Ditch", "Ditch");
        for (CxDbObjectId* id : {&inner, &outer, &curb, &left, &ditch, &loose, &foreign})
            *id = addLane()->objectId();
        assembly->addSubassembly(inner, "Right");
        assembly->attachSubassembly(outer, inner, RvcDbAssembly::AttachTo::givenPoint, 1);
        assembly->attachSubassembly(curb, outer, RvcDbAssembly::AttachTo::givenPoint, 1);
        assembly->addSubassembly(left, "Left");
        assembly->addSubassembly(ditch, "Ditch", "Ditch");

        auto other = drawing.add(std::make_unique<RvcDbAssembly>());
        other->addGroup("Right");
        other->addSubassembly(foreign, "Right");
    }

    using Edit = std::function<bool(RvcDbAssembly&)>;
    bool run(const Edit& edit) {
        const CommandScope command(drawing, "EDIT");
        return edit(*open<RvcDbAssembly>(assemblyId, Access::write));
    }
    CxGePoint3d place(CxDbObjectId id) { return open<RvcDbSubassembly>(id, Access::read)->location(); }
    CxDbObjectIdArray chain(CxDbObjectId id) {
        return open<RvcDbAssembly>(assemblyId, Access::read)->getParentChain(id);
    }
};

} // namespace

TEST_F(AssemblyEditing, SubassembliesLieWhereTheyHang) {
    EXPECT_EQ(place(inner), CxGePoint3d(100, 50, 0));
    EXPECT_TRUE(place(curb).isEqualTo({107, 49.86, 0})); // two lanes of 3.5 with 2 %
    EXPECT_EQ(place(ditch), CxGePoint3d(120, 51, 0));
    EXPECT_EQ(chain(curb), (CxDbObjectIdArray{outer, inner}));

    // What draws nothing in the layout is shown as two circles
    open<RvcDbSubassembly>(curb, Access::write)->clearLayoutGeometry();
    EXPECT_TRUE(open<RvcDbAssembly>(assemblyId, Access::write)
                    ->attachSubassembly(loose, curb, RvcDbAssembly::AttachTo::lastPoint));
    EXPECT_EQ(place(loose).x, place(curb).x + open<RvcDbSubassembly>(curb, Access::read)->getDefaultLoop().offset);

    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    RvcAssemblyReferencePair entry = *assembly->getSubassemblyEntry(curb).entry;
    entry.pointIndex = 7;
    EXPECT_TRUE(assembly->setSubassemblyEntry(curb, entry));
    EXPECT_EQ(place(curb), place(outer)) << "the lane has fewer points now";
}

TEST_F(AssemblyEditing, EachEditIsOneUndoStep) {
    const std::pair<const char*, Edit> edits[] = {
        {"add", [&](auto& a) { return a.addSubassembly(loose, "Left"); }},
        {"attach", [&](auto& a) { return a.attachSubassembly(loose, curb, RvcDbAssembly::AttachTo::lastPoint); }},
        {"insert above", [&](auto& a) { return a.insertSubassembly(outer, loose, false, 1); }},
        {"insert below", [&](auto& a) { return a.insertSubassembly(inner, loose, true, 1); }},
        {"replace", [&](auto& a) { return a.replaceSubassembly(outer, loose); }},
        {"remove", [&](auto& a) { return a.removeSubassembly(outer); }},
        {"erase", [&](auto&) { return open<RvcDbSubassembly>(outer, Access::write)->erase() == Crvx::eOk; }},
        {"add a group", [](auto& a) { return a.addGroup("Left") == "Left (2)"; }},
        {"rename a group", [](auto& a) { return a.renameGroup("Left", "Far left"); }},
        {"move a group", [](auto& a) { return a.moveGroupUp("Left") == 0; }},
        {"remove a group", [](auto& a) { return a.removeGroupWithSubassemblies("Right"); }},
        {"add an offset", [](auto& a) { return a.addOffsetBaseline("Ditch", 1, 2) == "Ditch.2"; }},
        {"rename an offset", [](auto& a) { return a.renameOffsetBaseline("Ditch", "Path"); }},
        {"erase an offset", [](auto& a) { return a.removeOffsetBaseline("Ditch", true); }},
        {"release an offset", [](auto& a) { return a.removeOffsetBaseline("Ditch", false); }},
        {"hide",
         [](auto& a) {
             a.setDrawable(false);
             return !a.isDrawable();
         }},
        {"move",
         [](auto& a) {
             return a.subTransformBy(CxGeMatrix3d::translation({1, 2, 0})) == Crvx::eOk;
         }},
    };
    const std::string before = content();
    for (const auto& [name, edit] : edits) {
        EXPECT_TRUE(run(edit)) << name;
        const std::string after = content();
        EXPECT_NE(after, before) << name;
        drawing.undo().undo();
        EXPECT_EQ(content(), before) << name;
        drawing.undo().redo();
        EXPECT_EQ(content(), after) << name;
        drawing.undo().undo();
    }
}

TEST_F(AssemblyEditing, GripsMoveItOrOneOfItsBaselines) {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    const auto grips = [&] {
        std::vector<Grip> grips;
        assembly->subGetGripPoints({.viewUnitSize = 0.1, .gripSize = 5}, grips);
        return grips;
    };
    const auto drag = [&](size_t grip, const CxGeVector3d& offset) {
        assembly->subMoveGripPointsAt(std::vector{grips().at(grip)}, offset);
    };
    ASSERT_EQ(grips().size(), 3u); // the one that is clicked, then assembly and ditch
    EXPECT_EQ(grips()[0].point, CxGePoint3d(100, 52, 0));
    EXPECT_EQ(grips()[2].point, CxGePoint3d(120, 51, 0));
    drag(0, {5, 5, 0});
    drag(1, {0, 10, 0});
    EXPECT_EQ(assembly->location(), CxGePoint3d(100, 60, 0));

    static_cast<RvcDbGripData&>(*grips()[0].data).onHotGrip(assemblyId);
    drag(1, {3, 1, 0});
    EXPECT_EQ(assembly->location(), CxGePoint3d(100, 60, 0));
    EXPECT_EQ(place(inner), CxGePoint3d(103, 61, 0));
    EXPECT_EQ(place(ditch), CxGePoint3d(123, 62, 0));
    drag(2, {0, -5, 0});
    EXPECT_EQ(place(ditch), CxGePoint3d(123, 57, 0));
    drag(1, {-3 + 1e-12, -1, 0});
    EXPECT_EQ(assembly->getMainBaseline().offset, 0);
    EXPECT_EQ(grips().size(), 3u);
}

TEST_F(AssemblyEditing, RefusedEditsChangeNothing) {
    using At = RvcDbAssembly::AttachTo;
    const std::pair<const char*, Edit> edits[] = {
        {"belongs to another", [&](auto& a) { return a.addSubassembly(foreign, "Right"); }},
        {"of another drawing",
         [](auto& a) {
             CxDbDatabase other;
             return a.addSubassembly(other.add(std::make_unique<RvcDbSubassembly>())->objectId(), "Right");
         }},
        {"belongs to it already", [&](auto& a) { return a.attachSubassembly(left, curb, At::lastPoint); }},
        {"no such group", [&](auto& a) { return a.addSubassembly(loose, "Middle"); }},
        {"no such subassembly", [&](auto& a) { return a.attachSubassembly(loose, foreign, At::lastPoint); }},
        {"nothing to insert at", [&](auto& a) { return a.insertSubassembly(foreign, loose, true, 1); }},
        {"nothing to replace", [&](auto& a) { return a.replaceSubassembly(foreign, loose); }},
        {"replace by a member", [&](auto& a) { return a.replaceSubassembly(inner, left); }},
        {"not its own", [&](auto& a) { return a.removeSubassembly(foreign); }},
        {"taken group name", [](auto& a) { return a.renameGroup("Left", "Right"); }},
        {"empty group name", [](auto& a) { return a.renameGroup("Left", ""); }},
        {"taken offset name",
         [](auto& a) {
             return a.addOffsetBaseline("Path", 0, 0).empty() || a.renameOffsetBaseline("Ditch", "Path") ||
                    !a.removeOffsetBaseline("Path", true);
         }},
        {"no such offset", [](auto& a) { return a.removeOffsetBaseline("Path", true); }},
    };
    open<RvcDbAssembly>(assemblyId, Access::write)->setLocation({0, 0, 0});
    const std::string before = content();
    for (const auto& [name, edit] : edits) {
        EXPECT_FALSE(run(edit)) << name;
        EXPECT_EQ(content(), before) << name;
    }
}

TEST_F(AssemblyEditing, WhatHungFromARemovedSubassemblyStaysInPlace) {
    open<RvcDbSubassembly>(outer, Access::write)->setAttachPoint(true, 2); // overrules where the curb hangs
    const CxGePoint3d lies = place(curb);
    EXPECT_TRUE(run([&](auto& a) { return a.removeSubassembly(outer); }));
    EXPECT_TRUE(place(curb).isEqualTo(lies));
    EXPECT_EQ(open<RvcDbSubassembly>(inner, Access::write)->erase(), Crvx::eOk); // without asking the assembly
    EXPECT_TRUE(place(curb).isEqualTo(lies));
    EXPECT_TRUE(chain(curb).empty());
    EXPECT_TRUE(outer.isErased());
}

TEST_F(AssemblyEditing, InsertedAndReplacingSubassembliesTakeOverTheChain) {
    EXPECT_TRUE(run([&](auto& a) { return a.insertSubassembly(inner, loose, false, 0); }));
    EXPECT_EQ(chain(curb), (CxDbObjectIdArray{outer, inner, loose}));
    EXPECT_TRUE(place(curb).isEqualTo({110.5, 49.79, 0})); // at the outer end of the new lane, on its surface

    const CxDbObjectId other = addLane()->objectId(), drain = addLane()->objectId();
    EXPECT_TRUE(
        run([&](auto& a) { return a.attachSubassembly(drain, outer, RvcDbAssembly::AttachTo::givenPoint, 0); }));
    open<RvcDbSubassembly>(curb, Access::write)
        ->imp()
        .addParam("Slope", ParamKind::real)
        ->setReference({outer, "Slope"});
    const CxGePoint3d before = place(outer);
    EXPECT_TRUE(run([&](auto& a) { return a.replaceSubassembly(outer, other); }));
    EXPECT_EQ(chain(curb), (CxDbObjectIdArray{other, inner, loose}));
    EXPECT_EQ(place(drain), place(other)) << "it hangs from the inner end, as before";
    const auto slope =
        open<RvcDbSubassembly>(curb, Access::read)->subassemblyData().findParam("Slope", ParamKind::real);
    EXPECT_EQ(slope.value->reference()->subassembly, other);
    EXPECT_TRUE(outer.isErased());
    open<CxDbObject>(outer, Access::write, {.acceptErased = true})->erase(false);
    EXPECT_EQ(place(outer), before);
}

TEST_F(AssemblyEditing, ReleasedSubassembliesStayWhereTheyLay) {
    EXPECT_TRUE(run([](auto& a) { return a.removeOffsetBaseline("Ditch", false); }));
    const auto released = open<RvcDbSubassembly>(ditch, Access::read);
    EXPECT_TRUE(released->assemblyId().isNull());
    EXPECT_EQ(released->location(), CxGePoint3d(120, 51, 0));
    EXPECT_TRUE(released->isNameUnique(released->subassemblyName()));
}

TEST_F(AssemblyEditing, AnswersForAllSubassemblies) {
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    EXPECT_EQ(assembly->getPointCodes(), (std::vector<std::string>{"Crown", "ETW"}));
    EXPECT_EQ(assembly->getUncodedPoints().at(curb), (std::vector<uint32_t>{2, 3}));
    EXPECT_FALSE(assembly->hasUncodedShapes());
    EXPECT_EQ(assembly->getGroupSide("Right"), AssemblySide::none);
    const auto extents = assembly->getGeomExtents();
    ASSERT_TRUE(extents);
    EXPECT_TRUE(extents->maxPoint().isEqualTo({123.5, 51, 0}));

    RvcAttribute name(attr::name);
    ASSERT_TRUE(assembly->getAttribute(name, {.object = curb}));
    EXPECT_EQ(nameText(*name.get<NameHandle>()), nameOf(curb));
}

TEST_F(AssemblyEditing, CopiesHaveSubassembliesOfTheirOwn) {
    for (const CxDbObjectIdArray& copied : {CxDbObjectIdArray{assemblyId}, {assemblyId, inner, outer}}) {
        const IdMap copies = cloneObjects(copied);
        const auto copy = open<RvcDbAssembly>(copies.find(assemblyId), Access::read);
        ASSERT_EQ(copy->getSubassemblyIdsByGroup().size(), 5);
        const CxDbObjectId copiedCurb = copy->getGroupSubassemblyIds("Right").at(2);
        EXPECT_NE(copiedCurb, curb);
        EXPECT_EQ(open<RvcDbSubassembly>(copiedCurb, Access::read)->assemblyId(), copy->objectId());
        EXPECT_EQ(copy->getParentChain(copiedCurb).size(), 2);
        EXPECT_EQ(place(copiedCurb), place(curb));
        EXPECT_EQ(nameOf(copiedCurb), nameOf(curb));
    }
}
