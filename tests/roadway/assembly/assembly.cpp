/*
 * Checks the assembly as an object of the drawing: how it gets its name and place, what survives
 * older file versions and an audit, and when the layouts of its subassemblies run. Handles and
 * command scopes are kept short, since some effects come only when they end. The layout test reads
 * the runs from `CodedSubassembly::layoutRuns`, a static list that has to be emptied before
 * counting.
 */
#include "platform/common/command_line.h"
#include "platform/common/scope.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/clone.h"
#include "platform/settings/name_templates.h"
#include "tests/roadway/assembly/assembly_fixture.h"
#include "tests/support/note.h"

TEST_F(AssemblyTest, NamesAreUniqueInTheDrawing) {
    // Gives the name the assembly ended up with, which may carry a number, or a word for a
    // refusal.
    const auto rename = [&](CxDbObjectId id, std::string_view name) {
        return open<RvcDbAssembly>(id, Access::write)->setName(name) ? nameOf(id) : "refused";
    };
    const CxDbObjectId second = drawing.add(std::make_unique<RvcDbAssembly>())->objectId();
    EXPECT_EQ(rename(assemblyId, "Road"), "Road");
    EXPECT_EQ(rename(assemblyId, "Road"), "Road"); // its own name is free for it
    EXPECT_EQ(rename(second, "road"), "road (2)"); // look-ups ignore case
    EXPECT_EQ(rename(second, ""), "refused");
    EXPECT_EQ(nameOf(second), "road (2)");

    // The copy in the same drawing gets (3), because "Road" and "road (2)" are taken. In another
    // drawing nothing holds the name, so it stays as it is.
    const IdMap copies = cloneObjects({assemblyId});
    EXPECT_EQ(nameOf(copies.find(assemblyId)), "Road (3)");
    CxDbDatabase other;
    EXPECT_EQ(nameOf(cloneObjects({assemblyId}, other.modelSpace()).find(assemblyId)), "Road");
    EXPECT_EQ(RvcDbAssembly::FindAssemblyByName("ROAD (3)"), copies.find(assemblyId));
    EXPECT_EQ(RvcDbAssembly::FindAssemblyByName("Road (4)"), CxDbObjectId());
}

TEST_F(AssemblyTest, NewOnesFollowTheSettingsAndFindAPlace) {
    open<RvcDbAssembly>(assemblyId, Access::write)->setLocation({40, -20, 0});
    const auto made = open<RvcDbAssembly>(RvcDbAssembly::create(&drawing), Access::read);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->name(), "Assembly - (1)");
    // A new assembly is put 10 below the one already there.
    EXPECT_EQ(made->location(), CxGePoint3d(40, -30, 0));
    EXPECT_EQ(RvcDbAssembly::create(nullptr), CxDbObjectId());
}

TEST_F(AssemblyTest, ReadsWhatOlderVersionsWrote) {
    RvcImpAssembly written;
    written.structure.addGroup("Right");
    written.type = AssemblyType::railway;
    written.drawable = false;
    written.codeSwitches.set(ElementKind::link, "Top", false);
    const struct {
        uint16_t version;
        AssemblyType type;
        bool drawable, hidesTop;
        uint32_t groups;
    } cases[] = {
        {currentObjectVersion, AssemblyType::railway, false, true, 1},
        {924, AssemblyType::other, false, true, 1},
        {920, AssemblyType::other, true, true, 1},
        {189, AssemblyType::other, true, false, 1},
        {186, AssemblyType::other, true, false, 1}, // had one more field
        {179, AssemblyType::other, true, false, 1}, // had a whole style of its own
        {157, AssemblyType::other, true, false, 0},
    };
    // Writing and reading go through the same fields() with the same version, so what that version
    // lacks keeps its default in `read`. 924, for example, loses the type but keeps `drawable`
    // false. Bytes left over would mean that the two directions disagree about the layout.
    for (const auto& [version, type, drawable, hidesTop, groups] : cases) {
        std::string bytes;
        FieldList out(bytes, false, version);
        written.fields(out);
        RvcImpAssembly read;
        FieldList in(bytes, true, version);
        read.fields(in);
        EXPECT_TRUE(in) << version;
        EXPECT_EQ(in.bytesLeft(), 0) << version;
        EXPECT_EQ(read.type, type) << version;
        EXPECT_EQ(read.drawable, drawable) << version;
        EXPECT_EQ(read.codeSwitches.isOn(ElementKind::link, "Top"), !hidesTop) << version;
        EXPECT_EQ(read.structure.groupCount(), groups) << version;
    }
}

TEST_F(AssemblyTest, AuditDropsWhatIsMissing) {
    const CxDbObjectId lane = addLane()->objectId();
    {
        auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
        assembly->addGroup("Right");
        assembly->addSubassembly(lane, "Right");
        // The bad entries go into a copy of the structure, which then replaces the assembly's own.
        // The block closes the handle before the audit opens the assembly for writing again.
        RvcAssemblyData broken = assembly->getAssemblyData();
        broken.addSubassembly({}, "Right", {}, true);
        broken.addSubassembly(drawing.layers(), "Right"); // something else
        assembly->setAssemblyData(broken);
    }
    CxDbAuditInfo info;
    info.fixErrors = true;
    const PrintCapture silent;
    auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
    EXPECT_EQ(assembly->audit(info), Crvx::eAuditFixed);
    // The null id is gone. The layer table exists, so its entry stays although it is no
    // subassembly.
    EXPECT_EQ(assembly->getSubassemblyIdsByGroup(), (CxDbObjectIdArray{lane, drawing.layers()}));
}

TEST_F(AssemblyTest, LayoutsAreBroughtUpToDateOnceACommandEnds) {
    const CxDbObjectId drawn = addLane()->objectId(), first = addSubassembly("Lane"), second = addSubassembly("Curb");
    {
        auto assembly = open<RvcDbAssembly>(assemblyId, Access::write);
        assembly->addGroup("Right");
        assembly->addSubassembly(drawn, "Right");
        assembly->addSubassembly(first, "Right");
        assembly->attachSubassembly(second, first, RvcDbAssembly::AttachTo::lastPoint);
    }
    // Building the assembly outside of a command may already have run layouts.
    CodedSubassembly::layoutRuns.clear();
    const auto edit = [&](auto change) {
        // The handle opened inside closes before the scope ends, and the end of the scope brings
        // the layouts up to date.
        const CommandScope scope(drawing, "EDIT", {});
        change(*open<CodedSubassembly>(first, Access::write));
    };
    edit([](auto& lane) { lane.setLocalName("Wide lane"); });
    edit([](auto& lane) { lane.setVisible(false); });
    edit([](auto& lane) { lane.setColor(CxCmColor::index(1)); });
    // Only the new name causes runs; visibility and colour leave the layout alone. `second` runs
    // too because it hangs from `first`. runInLayout() itself renames the subassembly, and that
    // must not start another round.
    EXPECT_EQ(CodedSubassembly::layoutRuns, (CxDbObjectIdArray{first, second}));
    { const CommandScope nothing(drawing, "ZOOM"); }
    EXPECT_EQ(CodedSubassembly::layoutRuns.size(), 2);
    EXPECT_FALSE(open<RvcDbAssembly>(assemblyId, Access::read)->isLayoutOutOfDate());

    // Outside of commands the layouts follow at once, and an object that follows the assembly hears of the change
    Note::registerClass();
    int heard = 0;
    const ValueScope counting(Note::reaction(), {[&](Note&, const RelatedChange&) { ++heard; }});
    drawing.add(std::make_unique<Note>())->follow(assemblyId);
    // Counting starts here, so that nothing reported while the note began to follow is included.
    heard = 0;
    open<CodedSubassembly>(second, Access::write)->setLocalName("changed");
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(CodedSubassembly::layoutRuns, (CxDbObjectIdArray{first, second, second})) << "from the changed one on";
    CodedSubassembly::layoutRuns.clear();
    // Each pass opens and closes the lane on its own, so each point is one change and runs the two
    // coded subassemblies that come after it in the group.
    for (const double offset : {1, 2})
        open<RvcDbSubassembly>(drawn, Access::write)->addPoint(offset, 0, "Edge");
    EXPECT_EQ(CodedSubassembly::layoutRuns, (CxDbObjectIdArray{first, second, first, second}))
        << "without code it draws its own points";
    EXPECT_FALSE(open<RvcDbAssembly>(assemblyId, Access::read)->isLayoutOutOfDate());
}
