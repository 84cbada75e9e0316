#include "roadway/missingcode/paths_updater.h"

#include "platform/common/command_line.h"
#include "platform/services/event_log.h"
#include "platform/services/user_interface.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/assembly/assembly.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/missingcode/change_warnings.h"
#include "roadway/subassembly/run/section_code.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/package.h"

using namespace Subassembly;
using namespace RvcZBRSubassemblyPathUtils;

namespace {

struct Point : Code {
    void draw(CrossSection& section) const override { section.point(1, 0); }
};

const SubassemblyClass classes[] = {{"Subassembly.Kerb", makeCode<Point>},
                                    {"Subassembly.Lane", makeCode<Point>},
                                    {"Subassembly.Walk", makeCode<Point>}};
enum Class { kerb, lane, walk };

/// The files in the package of a class.
std::vector<std::pair<std::string, std::string>> contentOf(Class number, const std::string& definition = "x") {
    const std::string name = classes[number].name;
    return {{"a.atc", "<ToolCatalog><Tools><Tool><Data><RvcDbSubassembly><DotNetClass Assembly=\"Code.dll\">" + name +
                          "</DotNetClass></RvcDbSubassembly></Data></Tool></Tools></ToolCatalog>"},
            {"Code.xaml", definition}};
}

/// Three packages that ran from one folder, and lie in another one and below it now.
struct MovedPackages : RebuildTest {
    MovedPackages() {
        std::filesystem::create_directories(folder.path() / "new/deeper");
        for (const auto& [number, old, now] : {std::tuple(kerb, "Kerb.pkt", "new/Kerb.pkt"),
                                               {lane, "Lane.pkt", "new/Lane.pkt"},
                                               {walk, "Walk.pkt", "new/deeper/Renamed.pkt"}}) {
            const RvcFilename file = writePackage(folder, contentOf(number), old);
            RvcDotNetUtils::offer(file, {classes[number]});
            ids.push_back(RvcDbSubassembly::createInDatabase(classes[number].name, file, "", "", &drawing));
            EXPECT_FALSE(ids.back().isNull()) << old;
            std::filesystem::rename(file.local(), folder.path() / now);
            RvcDotNetUtils::offer(folder / now, {classes[number]});
        }
        service<RvcBaseServices>()->taskDialog = [this](std::string_view dialog, const auto&) {
            asked.emplace_back(dialog.substr(dialog.rfind('_') + 1));
            return answer;
        };
        updater.initialize(&drawing, {});
    }
    ~MovedPackages() override { service<RvcBaseServices>()->taskDialog = nullptr; }

    std::string shown() const {
        std::string all;
        for (const auto& item : updater.items())
            all += item.displayText + (item.replaced ? "! " : " ");
        return all;
    }
    RvcFilename codeOf(CxDbObjectId id) const {
        return open<RvcDbSubassembly>(id, Access::read)->getAssemblyAndClassName().assemblyPath;
    }

    CxDbObjectIdArray ids;
    std::vector<std::string> asked;
    int answer = 0;
    RvcZBRSubassemblyPathsUpdater updater;
};

} // namespace

TEST_F(MovedPackages, FollowOneChoice) {
    ASSERT_EQ(shown(), "Kerb Lane Walk ");
    const RvcFilename before = codeOf(ids[lane]);
    updater.replacePath(1, folder / "new/Lane.pkt");
    EXPECT_EQ(shown(), "Kerb! Lane! Renamed! ");
    EXPECT_EQ(codeOf(ids[lane]), before) << "nothing is written yet";

    EXPECT_EQ(updater.finalize(), 3);
    EXPECT_TRUE(updater.items().empty());
    EXPECT_TRUE(asked.empty());
    for (const CxDbObjectId id : ids)
        EXPECT_EQ(open<RvcDbSubassembly>(id, Access::read)->getCodeFileState(), CodeFileState::asStored);
}

TEST_F(MovedPackages, LeaveRoadsAsTheyAreUnlessTheyHoldOtherCode) {
    updater.replacePath(lane, folder / "new/Lane.pkt");
    updater.finalize();
    const CxDbObjectId assembly = drawing.add(std::make_unique<RvcDbAssembly>())->objectId();
    const auto edit = [&] { return open<RvcDbAssembly>(assembly, Access::write); };
    edit()->addSubassembly(ids[lane], edit()->addGroup("Right"));
    addRoad({assembly});
    EXPECT_EQ(corridor->rebuildAll(true), Crvx::eOk);
    corridor.close();
    const auto isOutOfDateWith = [&](const RvcFilename& file) {
        RvcDotNetUtils::offer(file, {classes[lane]});
        updater.initialize(&drawing, {});
        updater.replacePath(0, file);
        EXPECT_EQ(updater.finalize(), 1);
        return open<RvcDbCorridor>(id, Access::read)->isOutOfDate();
    };
    answer = 1;
    const RvcFilename same = folder / "Same.pkt";
    std::filesystem::rename(codeOf(ids[lane]).local(), same.local());
    EXPECT_FALSE(isOutOfDateWith(same));
    std::filesystem::remove(same.local());
    EXPECT_TRUE(isOutOfDateWith(writePackage(folder, contentOf(lane, "another one"), "Other.pkt")));
}

TEST_F(MovedPackages, MustHoldTheCode) {
    updater.replacePath(1, folder / "new/Kerb.pkt");
    updater.replacePath(1, folder / "new/Lane.dll");
    EXPECT_EQ(asked, (std::vector<std::string>{"IncompatiblePKTFile", "IncompatiblePKTFile"}));
    // The right class in another version is the user's choice
    writePackage(folder, contentOf(lane, "another one"), "new/Lane.pkt");
    updater.replacePath(1, folder / "new/Lane.pkt");
    EXPECT_EQ(asked.back(), "DifferentPKTFile");
    EXPECT_EQ(shown(), "Kerb Lane Walk ");
    answer = 1;
    updater.replacePath(1, folder / "new/Lane.pkt");
    EXPECT_EQ(shown(), "Kerb! Lane! Renamed! ");
}

TEST_F(MovedPackages, AreReportedWithThoseWhoUseThem) {
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setName("Road");
    assembly->addSubassembly(ids[lane], assembly->addGroup("Right"));
    EXPECT_EQ(GetSubassembliesForStatusFrom({assembly->objectId()}, CodeFileState::missing),
              CxDbObjectIdArray{ids[lane]});

    RvcSAChangeTracker& tracker = RvcSAChangeTracker::Instance();
    tracker.startTracking();
    open<RvcDbSubassembly>(ids[lane], Access::write)->runInLayout();
    eventLog(&drawing).clear();
    const PrintCapture printed;
    tracker.stopTracking(issueWarnings);
    EXPECT_FALSE(printed.text().empty());
    ASSERT_EQ(eventLog(&drawing).size(), 1u);
    const std::string& message = eventLog(&drawing)[0].message;
    EXPECT_NE(message.find("Lane"), std::string::npos) << message;
    EXPECT_NE(message.find("Road"), std::string::npos) << message;
}
