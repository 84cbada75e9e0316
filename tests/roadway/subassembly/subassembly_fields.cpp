/*
 * Writes subassemblies to a string of bytes and reads them back, without any drawing. The helper
 * refiled sends the fields through a writing and then a reading FieldList of the same version and
 * kind, and demands that the reader succeeds and uses up every byte. With it the tests check what
 * each file version keeps, what a reader puts in place of values that a version lacks, and how old
 * names of resources are renewed. The last test cuts the bytes short to see that the reader
 * reports it.
 */
#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/field_list.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"

namespace {

using SubassemblyFields = SubassemblyTest;

/// A subassembly that is in no drawing.
struct Filed {
    RvcDbSubassembly subassembly;
    // Leads straight to the data, so that tests can set fields without the checks and undo of the
    // public setters.
    RvcImpSubassembly* operator->() { return &subassembly.imp(); }
};

/// The subassembly that a file of that version gives back.
std::unique_ptr<Filed> refiled(Filed& source, uint16_t version, FilerKind kind = FilerKind::file) {
    std::string bytes;
    FieldList out(bytes, false, version, kind);
    source->fields(out);
    auto read = std::make_unique<Filed>();
    // Version and kind must be those of the writer, since they decide which fields are in the
    // bytes.
    FieldList in(bytes, true, version, kind);
    (*read)->fields(in);
    EXPECT_EQ(in.status(), Crvx::eOk) << version;
    // A field that is written but not read for this version would leave bytes over, even if the
    // status is good.
    EXPECT_EQ(in.bytesLeft(), 0u) << version;
    return read;
}

} // namespace

TEST_F(SubassemblyFields, OfEveryVersionComeBackAsFarAsItHeldThem) {
    Filed source;
    // Differs from the name set next, so that it shows where a reader had to fall back on the name
    // of the entity.
    source->setAttributeValue({attr::name, nameHandle("Entity name")});
    source->subassemblyName = "Lane";
    source->localName = "Fahrstreifen";
    source->code = {"Lanes.dll", "Lane"};
    source->help = {"a", "b", "c"};
    source->resourceModule = "Own.dll";
    source->codeKind = SubassemblyCodeKind::com;
    source->classId = Guid::create();
    source->useEmbeddedProject = true;
    source->defaultLoop = {4, true};
    source->auxiliaryString = "x";
    source->extraOption = true;
    source->drawable = false;
    source->codeSwitches.set(ElementKind::link, "Top", false);
    // Looking up a key makes an entry with default settings, which is enough to see whether the
    // keys come back.
    source->elementLabelSettings.of(ElementKind::point)[{1, 0, "Crown"}];
    source->elementLabelSettings.of(ElementKind::link)[{1, 2, "Top"}];
    source->layoutData.addPoint(3, 1, "Crown");

    // The versions stand on both sides of each change of the format, such as 929 and 930, so a
    // limit that is off by one is noticed.
    for (const uint16_t version : {158, 179, 180, 181, 182, 183, 186, 187, 189, 190, 218, 219, 220, 225, 226, 303,
                                   304, 346, 347, 401, 402, 424, 425, 663, 664, 704, 705, 920, 921, 929, 930, 1210}) {
        SCOPED_TRACE(version);
        const auto read = refiled(source, version);
        // Gives the value from the first version that holds it and the other before that. For the
        // name, 929 gives "Entity name" and 930 gives "Lane". The cast gives both branches the
        // same type.
        const auto since = [&](uint16_t first, auto value, auto otherwise) {
            return version >= first ? value : decltype(value)(otherwise);
        };
        RvcImpSubassembly& data = read->subassembly.imp();
        EXPECT_EQ(data.subassemblyName, since(930, source->subassemblyName, "Entity name"));
        EXPECT_EQ(data.localName, since(347, source->localName, "Entity name"));
        EXPECT_EQ(data.code, source->code);
        EXPECT_EQ(data.help, since(220, source->help, SubassemblyHelp()));
        EXPECT_EQ(data.resourceModule, since(402, source->resourceModule, "RvcStockSubassemblyScriptsRC.dll"));
        // Files before 425 cannot tell this kind of code exactly: up to 182 it comes back as
        // dotNet, from 183 to 424 as macro, and from 425 as the com that was stored.
        const auto oldKind = since(183, SubassemblyCodeKind::macro, SubassemblyCodeKind::dotNet);
        EXPECT_EQ(data.codeKind, since(425, source->codeKind, oldKind));
        EXPECT_EQ(data.classId, since(425, source->classId, Guid()));
        EXPECT_EQ(data.useEmbeddedProject, version >= 219);
        EXPECT_EQ(data.defaultLoop.offset, since(226, 4.0, 0));
        EXPECT_EQ(data.codeSwitches, since(190, source->codeSwitches, CodeSwitches()));
        EXPECT_EQ(data.elementLabelSettings.of(ElementKind::point),
                  since(304, source->elementLabelSettings.of(ElementKind::point), OwnLabelSettings()));
        EXPECT_EQ(data.elementLabelSettings.of(ElementKind::link),
                  since(304, source->elementLabelSettings.of(ElementKind::link), OwnLabelSettings()));
        EXPECT_EQ(data.auxiliaryString, since(664, source->auxiliaryString, ""));
        EXPECT_EQ(data.extraOption, version >= 705);
        // The source is not drawable, but before 921 that is not stored and the lane comes back as
        // drawable.
        EXPECT_EQ(data.drawable, version < 921);
        EXPECT_EQ(data.layoutData.points(), source->layoutData.points());
    }
}

TEST_F(SubassemblyFields, NameTheStockTextsInOldDrawingsAnew) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "RvcStockSubassemblyScriptsRC.dll"},
        {"VTRStockSubassemblyScriptsRC.dll", "RvcStockSubassemblyScriptsRC.dll"},
        {"Own.dll", "Own.dll"},
    };
    for (const auto& [stored, read] : cases) {
        Filed source;
        source->resourceModule = stored;
        EXPECT_EQ((*refiled(source, currentObjectVersion))->resourceModule, read);
        // Undo has to restore exactly what was there, so the name is renewed only when it comes
        // from a file.
        EXPECT_EQ((*refiled(source, currentObjectVersion, FilerKind::undo))->resourceModule, stored);
    }
}

TEST_F(SubassemblyFields, EndWhereTheFileIsDamaged) {
    Filed source;
    source->layoutData.addPoint(3, 1, "Crown");
    std::string bytes;
    FieldList out(bytes, false);
    source->fields(out);
    // Tries every length short of the whole, from no bytes at all to one byte too few, so that the
    // end falls within each field in turn.
    for (size_t length = 0; length < bytes.size(); ++length) {
        std::string cut = bytes.substr(0, length);
        FieldList in(cut, true);
        Filed read;
        read->fields(in);
        EXPECT_NE(in.status(), Crvx::eOk) << length;
    }
}
