#include "roadway/subassembly/tool_catalogue.h"

#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/scratch_folder.h"

#include <stdexcept>

namespace {

std::string catalogue(const std::string& params, const std::string& root = "Palette") {
    const std::string tool = "<Tool><Properties><Help><HelpFile>a.chm</HelpFile><HelpCommand>b</HelpCommand>"
                             "<HelpData>c</HelpData></Help></Properties><Data><RvcDbSubassembly>"
                             "<DotNetClass>Subassembly.Lane</DotNetClass><Params>";
    return "<" + root + "><Tools><Tool/>" + tool + params + "</Params></RvcDbSubassembly></Data></Tool>" + tool +
           "<Second DataType='Bool'>1</Second></Params></RvcDbSubassembly></Data></Tool></Tools></" + root + ">";
}

struct ToolCatalogue : SubassemblyTest {
    const ScratchFolder folder;

    Opened<RvcDbSubassembly> loaded(const std::string& content) {
        auto lane = addLane();
        lane->setAssemblyAndClassName({"Lanes.dll", "Subassembly.Lane"});
        loadSubassemblyParamsFromCatalogue(*lane, folder.write("lanes.atc", content));
        return lane;
    }
};

} // namespace

TEST_F(ToolCatalogue, GivesTheSubassemblyItsParametersAndHelp) {
    const std::string params =
        "<Width DataType='double' DisplayName='Lane width' ReadOnly='True' Access='2'>3.5 m</Width>"
        "<Unknown DataType='Integer'>7</Unknown>"
        "<Side DataType='Long' Access=' 2' ReadOnly='true'>1<Enum><Right DisplayName='right side'>0</Right>"
        "<Left DisplayName='left side'>1a</Left><None>2</None></Enum></Side>"
        "<Count DataType='Long'/><Paved DataType='Bool'>TRUE</Paved><Note DataType='String'>x</Note>";
    for (const char* root : {"Palette", "Category"}) {
        const auto lane = loaded(catalogue(params, root));
        EXPECT_EQ(lane->getDoubleParam("Width"), 3.5);
        EXPECT_EQ(lane->getIntParam("Side"), 1);
        EXPECT_EQ(lane->getIntParam("Count"), 0);
        EXPECT_EQ(lane->getBoolParam("Paved"), true);
        EXPECT_EQ(lane->getStringParam("Note"), "x");
        EXPECT_FALSE(lane->getBoolParam("Second"));
        EXPECT_EQ(lane->getHelpInfo(), (SubassemblyHelp{"a.chm", "b", "c"}));
        EXPECT_EQ(lane->pointCount(), 0u);
        EXPECT_FALSE(lane->subassemblyData().hasRunParams()); // a run takes only its own ones

        const auto& width = *lane->subassemblyData().findParam("Width", ParamKind::real).value;
        EXPECT_EQ(width.usage, Usage::output);
        EXPECT_EQ(width.description().displayName, "Lane width");
        EXPECT_FALSE(width.description().readOnly);
        const auto& side = *lane->subassemblyData().findParam("Side", ParamKind::integer).value;
        EXPECT_EQ(side.usage, Usage::input);
        EXPECT_EQ(side.description().order, 1);
        EXPECT_TRUE(side.description().readOnly);
        EXPECT_EQ(side.description().choices,
                  (std::vector<ParamChoice>{{"Right", "right side", 0}, {"Left", "left side", 1}}));
    }
}

TEST_F(ToolCatalogue, ChangesNothingWhenItIsOfNoUse) {
    const std::string other = "<Palette><Tools><Tool><Data><RvcDbSubassembly><DotNetClass>subassembly.lane"
                              "</DotNetClass><Params/></RvcDbSubassembly></Data></Tool></Tools></Palette>";
    for (const std::string& content : {std::string("<Palette>"), other}) {
        const auto lane = loaded(content);
        EXPECT_EQ(lane->pointCount(), 4u);
        EXPECT_EQ(lane->getHelpInfo(), SubassemblyHelp());
    }
    auto lane = addLane();
    lane->setAssemblyAndClassName({"Lanes.dll", "Subassembly.Lane"});
    for (const char* bad : {"<A DataType='Bool'>perhaps</A>", "<A DataType='Long'><Enum/>1</A>"}) {
        const RvcFilename file = folder.write("bad.atc", catalogue(bad));
        EXPECT_THROW(loadSubassemblyParamsFromCatalogue(*lane, file), std::invalid_argument);
        EXPECT_EQ(lane->pointCount(), 4u);
        EXPECT_EQ(RvcDbSubassembly::createInDatabase("Subassembly.Lane", "Lanes.dll", "", file, &drawing),
                  CxDbObjectId());
    }
    EXPECT_EQ(RvcDbSubassembly::getAllSubassemblyIds().size(), 3u);
}
