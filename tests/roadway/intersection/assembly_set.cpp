#include "roadway/intersection/assembly_set.h"

#include "platform/files/files.h"
#include "platform/host/db/text.h"
#include "platform/host/gi/picture.h"
#include "platform/services/user_interface.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/assembly/assembly.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"
#include "sample/assembly_builder.h"
#include "tests/support/sample_drawing.h"
#include "tests/support/scratch_folder.h"

namespace {

using Set = RvcIntersectionAssemblySet;
constexpr int32_t throughRoad = 2, curbReturn = 3;

struct AssemblySets : testing::Test, HostedDrawing {
    const ScratchFolder folder;

    void addAssembly(std::string_view name) {
        AssemblyBuilder builder(drawing, name, {0, 0, 0});
        const AssemblyBuilder::Part lane[]{{"Lane", 0}};
        builder.addSide(AssemblyBuilder::right, lane);
        builder.finish();
    }
};

} // namespace

TEST_F(AssemblySets, AreKeptWithTheirDrawings) {
    addAssembly("Through");
    addAssembly("../Kerb"); // no way out of the folder
    Set set;
    set.resetToDefaults();
    set.setAssemblyName(Set::crossingMainCrown, throughRoad, "Through");
    set.setAssemblyName(Set::crossingMainCrown, curbReturn, "../Kerb");
    set.setAssemblyName(Set::teeMainCrown, throughRoad, "Through"); // tees have no such regions
    EXPECT_TRUE(set.saveToXml(folder / "Set 10.xml"));
    EXPECT_TRUE(set.saveToXml(folder / "Set 2.xml"));
    EXPECT_TRUE(RvcWin32Utils::fileExists(folder / "Through.dwg"));
    EXPECT_TRUE(RvcWin32Utils::fileExists(folder / ".._Kerb.dwg"));
    folder.write("Other.xml", "<Other/>");
    const auto files = Set::FindAssemblySetFiles(folder);
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(files[0].name(), "Set 2.xml");

    CxDbDatabase other;
    Set loaded;
    loaded.filePath = files[0];
    EXPECT_TRUE(loaded.loadFromXml(false));
    EXPECT_EQ(loaded.getAssemblyName(Set::crossingMainCrown, throughRoad), "Through");
    EXPECT_EQ(loaded.getAssemblyName(Set::crossingMainCrown, 0), "Null Assembly");
    EXPECT_EQ(loaded.getAssemblyName(Set::teeMainCrown, throughRoad), "");
    const auto first = loaded.getAssemblyId(Set::crossingMainCrown, throughRoad, other);
    EXPECT_TRUE(first.isImported);
    const auto assembly = open<RvcDbAssembly>(first.id, Access::read);
    ASSERT_TRUE(assembly);
    EXPECT_EQ(assembly->getSubassemblyIdsByGroup().size(), 1u);
    const auto again = loaded.getAssemblyId(Set::crossingMainCrown, throughRoad, other);
    EXPECT_EQ(again.id, first.id);
    EXPECT_FALSE(again.isImported);
    EXPECT_TRUE(loaded.getAssemblyId(Set::crossingMainCrown, curbReturn, other).isImported);
    EXPECT_TRUE(loaded.getAssemblyId(Set::crossingMainCrown, 0, other).isImported) << "the null assembly";
}

TEST_F(AssemblySets, AskBeforeTheyTakeAnIncompleteFile) {
    Set set;
    set.resetToDefaults();
    set.filePath = folder.write("Set.xml", R"(<?xml version="1.0"?><AssemblySet>
        <AssemblySetType Name="SimpleHoldMainRoadCrown"><RegionTypes>
          <ThroughRoad DisplayName="Through" AssemblyName="Gone" AssemblyPath="Gone.dwg"/></RegionTypes></AssemblySetType>
        <AssemblySetType Name="Unknown"/></AssemblySet>)");
    int answer = 0;
    service<RvcBaseServices>()->taskDialog = [&](auto&&...) { return answer; };
    EXPECT_FALSE(set.loadFromXml(true));
    EXPECT_EQ(set.getDisplayName(Set::crossingMainCrown, throughRoad), "ThroughRoad") << "as it was";
    answer = 1;
    EXPECT_TRUE(set.loadFromXml(true));
    EXPECT_EQ(set.getDisplayName(Set::crossingMainCrown, throughRoad), "Through");
    EXPECT_EQ(set.getAssemblyName(Set::crossingMainCrown, throughRoad), "Null Assembly");
    set.filePath = "missing.xml";
    EXPECT_FALSE(set.loadFromXml(true));
    EXPECT_EQ(set.getDisplayName(Set::crossingMainCrown, throughRoad), "Through");
}

TEST_F(AssemblySets, NameWhatTheyBringIntoADrawingWhereNothingElseIs) {
    Set shipped;
    shipped.filePath = Set::FindDefaultAssemblySetFiles().front();
    ASSERT_TRUE(shipped.loadFromXml(false));
    for (const int32_t region : {0, 3, 8, 9})
        shipped.getAssemblyId(Set::crossingMainCrown, region, drawing);
    const Picture picture = drawDrawing(drawing, View::of(drawing.extents()));
    const CxDbObjectIdArray captions = objectsOf<CxDbMText>(&drawing);
    EXPECT_EQ(captions.size(), 4u);
    for (const CxDbObjectId id : captions) {
        const auto caption = open<CxDbMText>(id, Access::read);
        const CxGePoint3dArray corners = caption->corners();
        for (const Primitive& drawn : picture)
            for (const CxGePoint3d& point : drawn.points)
                EXPECT_TRUE(drawn.entity == id || point.x < corners[0].x || point.x > corners[2].x ||
                            point.y < corners[0].y || point.y > corners[2].y)
                    << caption->contents;
    }
}

TEST_F(AssemblySets, ContinueJunctionsWithoutAStep) {
    for (const Unit unit : {unit::metre, unit::foot}) {
        CxDbDatabase project;
        const WorkingDatabase working(&project);
        setLinearUnit(project, unit);
        const auto settings = open<RvcDbSettings>(commandSettings(&project, createIntersectionSettings), Access::read);
        Set shipped;
        shipped.filePath = Set::FindDefaultAssemblySetFiles().front();
        ASSERT_TRUE(shipped.loadFromXml(false));
        const auto street =
            open<RvcDbAssembly>(shipped.getAssemblyId(Set::crossingMainCrown, 0, project).id, Access::read);
        const auto lane = open<RvcDbSubassembly>(street->getSubassemblyIdsByGroup().front(), Access::read);
        EXPECT_EQ(lane->getDoubleParam("Width"), valueOf(*settings, attr::ixMainLeftOffset, 0.0));
    }
}

TEST_F(AssemblySets, RememberTheOneInUse) {
    EXPECT_EQ(GetDefaultAssembliesFolder(), "%RVCCONTENT_DIR%\\Assemblies\\Metric");
    Set::SetCurrentAssemblySetPath("C:\\Sets\\Town.xml");
    EXPECT_EQ(Set::GetCurrentAssemblySetPath(), "C:\\Sets\\Town.xml");
    EXPECT_EQ(Set::GetAssemblySetFolder().text(), "C:\\Sets");
    Set::SetCurrentAssemblySetPath(GetDefaultAssembliesFolder() + "\\Streets.xml");
    Set shipped;
    shipped.filePath = Set::GetCurrentAssemblySetPath();
    EXPECT_TRUE(shipped.loadFromXml(false)) << "the path has a variable";
    EXPECT_EQ(Set::FindAssemblySetFiles(Set::GetAssemblySetFolder()).size(), 2u) << "one for each side of traffic";
    Set::SetCurrentAssemblySetPath("");
}
