/*
 * Checks what a subassembly opens when its help is asked for. The fixture puts recorders in place
 * of the help service and the document opener, and both write to one list, so a test can compare
 * everything shown, in order, with plain strings. One test goes by topics and help files, the
 * other by a document that the catalogue of a package names.
 */
#include "platform/common/command_line.h"
#include "platform/files/files.h"
#include "platform/services/user_interface.h"
#include "platform/subassemblycode/loader.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/package.h"

namespace {

struct SubassemblyHelpTest : SubassemblyTest {
    const ScratchFolder folder;
    std::vector<std::string> shown;

    SubassemblyHelpTest() {
        service<RvcBaseServices>()->help = [&](std::string_view file, std::string_view topic, int command) {
            shown.push_back(std::string(file) + "|" + std::string(topic) + "|" + std::to_string(command));
        };
        RvcWin32Utils::setDocumentOpener([&](const std::filesystem::path& file) {
            // Reads the document at the moment it is opened, because the next request for help
            // deletes the unpacked file.
            shown.push_back(RvcWin32Utils::readFile(file.string()).value_or("missing"));
            return true;
        });
    }
    ~SubassemblyHelpTest() override {
        // Both recorders refer to this object, so they have to go before its list does.
        service<RvcBaseServices>()->help = nullptr;
        RvcWin32Utils::setDocumentOpener(nullptr);
    }
};

} // namespace

TEST_F(SubassemblyHelpTest, IsATopicOfTheProduct) {
    auto lane = addLane();
    lane->setHelpInfo({"WBH", "help_hhwnd_topic", "Lane"});
    lane->showHelp();
    const std::string own = (folder / "Own.chm").text();
    folder.write("Own.chm", "");
    lane->setHelpInfo({own, "HELP_OTHER", "Lane"});
    {
        const PrintCapture printed;
        // Nothing is opened here, so the list still holds just the topic from the first call.
        lane->showHelp();
        EXPECT_EQ(shown.size(), 1u) << "such a file can run code";
        EXPECT_NE(printed.text().find("trusted"), std::string::npos);
    }
    RvcDotNetUtils::trust(folder.path().string());
    lane->showHelp();
    EXPECT_EQ(shown, (std::vector<std::string>{"|Lane.htm|1", own + "|Lane.htm|3"}));
}

TEST_F(SubassemblyHelpTest, IsADocumentInThePackage) {
    const std::string catalogue = "<Catalog><Tools><Tool><Properties><Help><HelpFile>..\\..\\lane.pdf</HelpFile>"
                                  "<HelpData>x</HelpData></Help></Properties></Tool></Tools></Catalog>";
    const RvcFilename package = writePackage(folder, {{"a.atc", catalogue}, {"lane.pdf", "about lanes"}});
    auto lane = addLane();
    lane->setAssemblyAndClassName({package, "Lane"});
    lane->setHelpInfo({"a", "b", "c"});
    // The catalogue gives a file and data but no command, so "b" stays from the lane's own help.
    const SubassemblyHelp first = lane->getHelpInfoFromPktFile(lane->getHelpInfo());
    EXPECT_EQ(first.command, "b");
    EXPECT_EQ(first.data, "x");
    EXPECT_TRUE(RvcWin32Utils::fileExists(first.file));
    lane->showHelp();
    EXPECT_EQ(shown, std::vector<std::string>{"about lanes"});
    EXPECT_FALSE(RvcWin32Utils::fileExists(first.file)) << "each request clears up after the last one";

    lane->setAssemblyAndClassName({folder / "gone.pkt", "Lane"});
    // With no package to read, the lane's own help comes back unchanged.
    EXPECT_EQ(lane->getHelpInfoFromPktFile(lane->getHelpInfo()), (SubassemblyHelp{"a", "b", "c"}));
}
