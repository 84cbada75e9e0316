/*
 * Code files of subassemblies are told apart by name, identified by digest and read out of
 * packages here. The name checks work on plain strings, the fixture checks on an object in a
 * drawing, and the digest and package checks on real files in a scratch folder. Packages are
 * written with a catalogue built by a small helper, so that each case can leave out one thing a
 * complete package needs.
 */
#include "roadway/codefiles/code_files.h"

#include "platform/files/files.h"
#include "platform/xml/document.h"
#include "roadway/subassembly/code_kinds.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/package.h"

using namespace RvcZBRSubassemblyPathUtils;

namespace {

// Holds 32 hexadecimal digits in both letter cases, the shape that the name of a code pair must
// have.
const std::string title = "0123456789abcdefABCDEF0123456789";

// Wraps the given markup in the element nesting of a tool catalogue; the caller decides whether a
// class and a version are in it.
std::string catalogue(const std::string& subassembly) {
    return "<ToolCatalog><Tools><Tool><Data><RvcDbSubassembly>" + subassembly +
           "</RvcDbSubassembly></Data></Tool></Tools></ToolCatalog>";
}

} // namespace

TEST(CodeFiles, KindsFollowFromTheName) {
    struct Case {
        std::string file;
        bool isGenerated, isPair;
        std::string package;
    };
    // A package gives its own name and a pair that of its folder. The near misses have 33 digits,
    // 31 digits, and 30 digits in braces; the last is again 32 characters long, so counting
    // characters would not be enough.
    for (const auto& [file, isGenerated, isPair, name] : {
             Case{"C:\\x\\Road.PKT", true, false, "Road"},
             Case{"C:\\x\\Road\\" + title + ".xaml", true, true, "Road"},
             Case{"C:\\x\\Road\\" + title + ".dll", true, true, "Road"},
             Case{"C:\\x\\Road\\" + title + ".atc", false, false, ""},
             Case{"C:\\x\\" + title + "0.dll", false, false, ""},
             Case{"C:\\x\\" + title.substr(1) + ".dll", false, false, ""},
             Case{"C:\\x\\{" + title.substr(2) + "}.dll", false, false, ""},
             Case{"", false, false, ""},
         }) {
        EXPECT_EQ(IsZBRSubassemblyFilePattern(file), isGenerated) << file;
        EXPECT_EQ(isCodePair(file), isPair) << file;
        EXPECT_EQ(ParsePktName(file), name) << file;
    }
    EXPECT_EQ(GetXamlFileName("C:\\x\\a.dll").text(), "C:\\x\\a.xaml");
    // There is a definition name for a library only; other extensions give an empty name.
    EXPECT_TRUE(GetXamlFileName("C:\\x\\a.pkt").empty());
    EXPECT_TRUE(IsVTRStockSubassemblyFilePattern("/content/VTRStockSubassemblies.DLL"));
}

using CodeFilesOf = SubassemblyTest;

TEST_F(CodeFilesOf, SubassembliesFollowFromFileAndRunner) {
    const auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
    const CxDbObjectId id = lane->objectId();
    lane->setAssemblyAndClassName({"C:\\x\\" + title + ".dll", "Lane"});
    EXPECT_TRUE(IsZBRSubassembly(id));
    EXPECT_EQ(CollectZBRSubassemblies(&drawing), CxDbObjectIdArray{id});
    // The file name alone does not decide: the same library stops counting once its kind of code
    // is com.
    lane->setCodeKind(SubassemblyCodeKind::com);
    EXPECT_FALSE(IsZBRSubassembly(id));
    lane->setAssemblyAndClassName({"C:\\x\\Lane.pkt", "Lane"});
    EXPECT_TRUE(IsLinkToPKTSubassembly(id)) << "whatever runs it";
    // An id of something other than a subassembly is answered with false, so callers may ask about
    // any object in the drawing.
    EXPECT_FALSE(IsLinkToPKTSubassembly(drawing.layers()));
}

TEST(CodeFiles, CodePairsAreIdentifiedByDefinitionAndCatalogue) {
    const ScratchFolder folder;
    const RvcFilename code = folder.write(title + ".dll", "code");
    // With neither definition nor catalogue beside it, the library has a digest of its own.
    const std::string alone = CalculateMD5Hash(code);
    folder.write(title + ".xaml", "definition");
    const std::string defined = CalculateMD5Hash(code);
    EXPECT_NE(defined, alone);
    // Either file of the pair leads to the same digest.
    EXPECT_EQ(CalculateMD5Hash(code.withExtension(".xaml")), defined);
    // Once a definition is there, the content of the library no longer counts, so a rebuilt
    // library keeps its identity. A catalogue that joins the pair does change it.
    folder.write(title + ".dll", "other code");
    EXPECT_EQ(CalculateMD5Hash(code), defined);
    folder.write(title + ".atc", "catalogue");
    EXPECT_NE(CalculateMD5Hash(code), defined);
}

TEST(CodeFiles, PackagesTellWhatTheyHold) {
    const ScratchFolder folder;
    const std::string code = R"(<DotNetClass Assembly="C:\made\Lane.dll">Subassembly.Lane</DotNetClass>)";
    const std::string version = "<Version>2.1</Version>";

    const auto whole =
        GetSAInfoFromPKTFile(writePackage(folder, {{"a.atc", catalogue(code + version)}, {"Lane.xaml", "x"}}));
    EXPECT_TRUE(whole);
    EXPECT_EQ(whole.assembly, "C:\\made\\Lane.dll");
    EXPECT_EQ(whole.className, "Subassembly.Lane");
    EXPECT_EQ(whole.version, "2.1");

    // The result converts to false without a definition in the package, but what the catalogue
    // told is still filled in. A false result is therefore not an empty one.
    const auto withoutDefinition = GetSAInfoFromPKTFile(writePackage(folder, {{"a.atc", catalogue(code + version)}}));
    EXPECT_FALSE(withoutDefinition);
    EXPECT_EQ(withoutDefinition.version, "2.1");

    // The class element lacks its Assembly attribute here, which makes the information incomplete.
    EXPECT_FALSE(GetSAInfoFromPKTFile(
        writePackage(folder, {{"a.atc", catalogue("<DotNetClass>Lane</DotNetClass>")}, {"Lane.xaml", "x"}})));
    EXPECT_FALSE(GetSAInfoFromPKTFile(writePackage(folder, {{"Lane.xaml", "x"}})));
    EXPECT_FALSE(GetSAInfoFromPKTFile(writePackage(folder, {{"a.atc", "no catalogue"}})));
    // The path of this entry climbs out of the folder the package is unpacked to, and nothing
    // usable may come back.
    EXPECT_FALSE(GetSAInfoFromPKTFile(writePackage(folder, {{"../a.atc", catalogue(code)}, {"Lane.xaml", "x"}})));
}

TEST(CodeFiles, UnpackedPackagesGoUnlessTheyAreKept) {
    const ScratchFolder folder;
    const RvcFilename file = writePackage(folder, {{"a.atc", catalogue("")}});
    RvcFilename unpacked;
    // Remembers the folder that the callback is shown, so that the test can look for it after the
    // call has returned.
    const auto read = [&](const RvcFilename& place, const XmlDocument&) { unpacked = place; };
    EXPECT_TRUE(GetInfoFromPKTFile(file, read));
    EXPECT_FALSE(RvcWin32Utils::folderExists(unpacked));
    EXPECT_TRUE(GetInfoFromPKTFile(file, read, false));
    EXPECT_TRUE(RvcWin32Utils::folderExists(unpacked));
    // With false as the last argument the folder outlives the call, and removing it is up to the
    // caller.
    RvcWin32Utils::removeFolder(unpacked);
}
