#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/settings/name_templates.h"
#include "platform/subassemblycode/loader.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/mapped_target.h"
#include "roadway/assembly/parameter_tables.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/run/section_code.h"
#include "sample/road.h"
#include "tests/roadway/subassembly/subassembly_fixture.h"
#include "tests/support/scratch_folder.h"

using namespace Subassembly;

namespace {

/// What the code declares in this test.
std::function<void(Declaration&)> declared;

struct Slope : Code {
    void targets(Declaration& declare) const override {
        declare(Target{"Edge", Target::offset}, Target{"Ground", Target::surface});
    }
    void inputs(Declaration& declare) const override { declared(declare); }
    void outputs(Declaration& declare) const override { declare(Output<double>{"Area"}); }
    void draw(CrossSection& section) const override { section.point(0, 0); }
};

class CodeParameters : public SubassemblyTest {
protected:
    CodeParameters() {
        declared = [](Declaration& declare) {
            declare(Input<double>{"DaylightSlopeWidth", 4}, Input<int32_t>{"Count", 3}, Input<double>{"Length", -2.7},
                    Choice{"Kind", {"Thin", "Thick"}, 1}, Input<bool>{"Old", true}, Input<int32_t>{"Version", 1});
        };
        RvcDotNetUtils::trust(folder);
        code = folder.write("Slope.dll", "first");
        RvcDotNetUtils::offer(code, {{"Slope", makeCode<Slope>}});
        slope = drawing.add(std::make_unique<RvcDbSubassembly>());
        slope->setAssemblyAndClassName({code, "Slope"});
        slope->upgradeSubassemblyParams();
        slope->recordCodeFileHash();
    }
    void replaceCode() {
        folder.write("Slope.dll", "second, which is longer");
        std::filesystem::last_write_time(code.local(), std::filesystem::file_time_type());
        RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
    }
    const RvcVantrelParamValue* value(std::string_view name, ParamKind kind) {
        return slope->subassemblyData().params().findParam(name, kind);
    }

    const ScratchFolder folder;
    RvcFilename code;
    Opened<RvcDbSubassembly> slope;
};

void newDeclaration(Declaration& declare) {
    declare(Input<double>{"DaylightSlope", 1}, Input<double>{"DaylightWidth", 1}, Input<double>{"Count", 0},
            Input<int32_t>{"Length", 0}, Choice{"Kind", {"Only"}}, Input<double>{"New", 7});
}

} // namespace

TEST_F(CodeParameters, FollowACodeFileThatHasChanged) {
    EXPECT_EQ(value("Count", ParamKind::integer)->description().order, 101) << "the second that is declared";
    EXPECT_EQ(readSubassemblyToolParams(*slope), ParamUpdate::unchanged) << "it is the code that was run last";
    declared = newDeclaration;
    replaceCode();
    double& offset = RvcDbRoadwayState::getRoadwayState(&drawing)->imp().context.offset;
    offset = 3.5;
    RvcSAChangeTracker& messages = RvcSAChangeTracker::Instance();
    messages.startTracking();
    EXPECT_EQ(readSubassemblyToolParams(*slope), ParamUpdate::changed);
    EXPECT_EQ(messages.lostValues().at(slope->objectId()), "Old = Yes");
    messages.stopTracking([](const auto&) {});
    EXPECT_EQ(offset, 3.5) << "where it is laid out";

    EXPECT_EQ(slope->getDoubleParam("Count"), 3);
    EXPECT_EQ(slope->getIntParam("Length"), -2);
    EXPECT_EQ(slope->getIntParam("Kind"), 0) << "the old choice is gone";
    EXPECT_EQ(slope->getDoubleParam("New"), 7);
    EXPECT_EQ(slope->getDoubleParam("DaylightSlope"), 0.25);
    EXPECT_EQ(slope->getDoubleParam("DaylightWidth"), 4);
    EXPECT_FALSE(value("DaylightSlopeWidth", ParamKind::real));
    EXPECT_FALSE(value("Old", ParamKind::boolean));
    EXPECT_TRUE(value("Version", ParamKind::integer)) << "never goes";
}

TEST_F(CodeParameters, StayWhenTheCodeDoesNotAnswer) {
    declared = [](Declaration&) { throw std::runtime_error("No parameters today."); };
    replaceCode();
    EXPECT_EQ(readSubassemblyToolParams(*slope), ParamUpdate::unknown);
    slope->upgradeSubassemblyParams();
    EXPECT_EQ(slope->getIntParam("Count"), 3);
    EXPECT_EQ(slope->runInLayout(), Crvx::eOk) << "it still draws";
    EXPECT_TRUE(slope->isCodeFileChanged()) << "the next run asks again";
    declared = newDeclaration;
    EXPECT_EQ(slope->runInLayout(), Crvx::eOk);
    EXPECT_EQ(slope->getDoubleParam("New"), 7);
}

TEST_F(CodeParameters, KeepTheSlopeThatTheUserGave) {
    declared = [](Declaration& declare) {
        declare(Input<double>{"DaylightSlopeWidth", 4}, Input<double>{"DaylightSlope", 0.5},
                Input<double>{"DaylightWidth", 9});
    };
    slope->upgradeSubassemblyParams();
    declared = newDeclaration;
    replaceCode();
    EXPECT_EQ(readSubassemblyToolParams(*slope), ParamUpdate::changed);
    EXPECT_EQ(slope->getDoubleParam("DaylightSlope"), 0.5);
    EXPECT_EQ(slope->getDoubleParam("DaylightWidth"), 9);
}

TEST_F(CodeParameters, AreDescribedByTheTableBesideTheCode) {
    folder.write("Slope.json", R"({"5": "Type of slope", "6": "Flat", "1": "One", "2": "Two"})");
    declared = [](Declaration& declare) {
        declare(Choice{"Kind", {{{"Thin", 6}, {"Thick", 7}}}, 0, {5, 8}}, Input<double>{"Length", 1, {9}},
                Choice{"Lanes", {"1", "2"}});
    };
    replaceCode();
    EXPECT_EQ(readSubassemblyToolParams(*slope), ParamUpdate::changed);
    const ParamDescription kind = value("Kind", ParamKind::integer)->description();
    EXPECT_EQ(kind.displayName, "Type of slope");
    EXPECT_EQ(kind.choices[0].text, "Flat");
    EXPECT_EQ(kind.choices[1].text, "Thick") << "a number without a text";
    EXPECT_EQ(value("Length", ParamKind::real)->description().displayName, "Length");
    EXPECT_EQ(value("Lanes", ParamKind::integer)->description().choices[1].text, "2") << "a name, no number of a text";

    const RvcFilename other = folder.write("other/Slope.dll", "another library of that name");
    folder.write("other/Slope.json", R"({"5": "Another text"})");
    RvcDotNetUtils::offer(other, {{"Slope", makeCode<Slope>}});
    const auto second = drawing.add(std::make_unique<RvcDbSubassembly>());
    second->setAssemblyAndClassName({other, "Slope"});
    second->upgradeSubassemblyParams();
    EXPECT_EQ(second->subassemblyData().params().findParam("Kind", ParamKind::integer)->description().displayName,
              "Another text");
}

TEST_F(CodeParameters, BecomeRows) {
    const auto names = [&](uint32_t usage) {
        RvcParameterTable table;
        EXPECT_TRUE(collectParamTableForId(table, usage, slope->objectId()));
        std::string all;
        for (const auto& row : table)
            all += row.name + " ";
        return all;
    };
    declared = [](Declaration& declare) { declare(side); };
    EXPECT_EQ(names(Usage::input), "Side ");
    EXPECT_EQ(names(Usage::output), "Area ");
    EXPECT_EQ(names(Usage::both), "Side Area ");

    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->addSubassembly(slope->objectId(), assembly->addGroup("Slopes"));
    RvcParameterTable table;
    EXPECT_TRUE(collectAssemblyLogicalNames(table, assembly->objectId()));
    ASSERT_EQ(table.size(), 2u);
    EXPECT_EQ(table[0].targetKind, LogicalName::offsetsByLayer);
    EXPECT_EQ(table[1].targetKind, LogicalName::surface);
    EXPECT_EQ(table[1].targetText, "<None>");

    slope->setCodeKind(SubassemblyCodeKind::none);
    EXPECT_EQ(names(Usage::both), "");
}

TEST_F(CodeParameters, NameWhatTheyAimAt) {
    RvcVantrelParamValue ground(ParamType::object);
    ground.set(RvcDbSurfaceTin::create(drawing, "Ground"));
    RvcParameterData row;
    row.takeTargets(ground);
    EXPECT_EQ(row.targetText, "Ground");

    const SampleRoad road = addShortRoad(drawing);
    open<RvcDbAlignment>(road.alignment, Access::write)->setName("Road");
    open<RvcDbVAlignment>(road.profile, Access::write)->setName("Level");
    RvcLogicalNameMappedTarget shown{TesObjectReference(road.profile)};
    for (const bool erased : {false, true}) {
        EXPECT_TRUE(shown.refresh());
        EXPECT_EQ(shown.displayName, "Road-Level") << "also without the road";
        if (!erased) open<RvcDbAlignment>(road.alignment, Access::write)->erase();
    }
}

TEST_F(CodeParameters, AreListedByTheAssembly) {
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->addGroup("Right");
    const CxDbObjectId lane = addLane()->objectId(), coded = slope->objectId();
    slope.close();
    assembly->addSubassembly(lane, "Right");
    assembly->addSubassembly(coded, "Right");

    std::string rows;
    for (const RvcDbAssembly::SubObject& row : assembly->listSubObjects())
        rows += std::to_string(row.number) + " " + row.parameter + "=" +
                textOf(*assembly, row.attribute, row.context()) + "\n";
    EXPECT_EQ(rows, "1 =Lane\n1 =\n2 =\n2 =\n2 DaylightSlopeWidth=4.000\n2 Count=3\n2 Length=-2.700\n2 Kind=Thick\n"
                    "2 Old=True\n2 Version=1\n2 Area=\n")
        << "name and description come first, then parameters as declared; before a run there is no area";

    assembly->setName("Road");
    EXPECT_TRUE(assembly->setAttribute({attr::name, nameHandle("Slope")}, {.object = lane}));
    EXPECT_TRUE(assembly->setAttribute({attr::listedInteger, 5}, {.object = coded, .parameter = {{.name = "Count"}}}));
    EXPECT_EQ(assembly->name(), "Road");
    EXPECT_EQ(open<RvcDbSubassembly>(lane, Access::read)->subassemblyName(), "Slope");
    EXPECT_EQ(open<RvcDbSubassembly>(coded, Access::read)->getIntParam("Count"), 5);
}
