#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"
#include "roadway/assembly/assembly.h"
#include "roadway/rehab/recognition.h"
#include "roadway/rehab/warning_marker.h"
#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/subassembly/subassembly.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"

namespace {

using Values = std::map<std::string, double>;

/// A cross-section of a renewed pavement at a station, with these parameters.
RvcSubassemblyData section(const Values& values, double station = 0, std::optional<int32_t> side = {}) {
    RvcSubassemblyData made;
    made.addPoint(station, 0, 0, {});
    for (const auto& [name, value] : values)
        made.setRunParam(name, ParamKind::real, true)->set(value);
    if (side) made.setRunParam("Side", ParamKind::integer, true)->set(*side);
    return made;
}

struct Rehab : testing::Test {
    const LoadedModule module;
    CxDbDatabase drawing;
    WorkingDatabase working{&drawing};

    CxDbObjectId addSubassembly(const char* path, const char* className) {
        auto made = std::make_unique<RvcDbSubassembly>();
        made->imp().code = {RvcFilename(path), className};
        return drawing.add(std::move(made))->objectId();
    }
};

} // namespace

TEST_F(Rehab, IsWhatSixStockSubassembliesDo) {
    const auto typeOf = [&](const char* path, const char* name) {
        return static_cast<int>(rehabTypeOf(*open<RvcDbSubassembly>(addSubassembly(path, name), Access::read)));
    };
    EXPECT_EQ(typeOf("C:\\lib\\VTRStockSubassemblies.DLL", "Subassembly.Overlay_Mill_Crown"), 5);
    EXPECT_EQ(typeOf("C:\\lib\\vtrstocksubassemblies_newrehab.dll", "Subassembly.Overlay_Level_1Lane_1Side"), 1);
    EXPECT_EQ(typeOf("VTRStockSubassemblies.dll", "Subassembly.Overlay_Level_Crown"), 4);
    EXPECT_EQ(typeOf("/srv/lib/VTRStockSubassemblies.dll", "Subassembly.Overlay_Mill_1Lane_1Side"), 2);
    EXPECT_EQ(typeOf("C:\\lib\\vtrstocksubassemblies.dll", "subassembly.overlay_mill_crown"), 0);
    EXPECT_EQ(typeOf("C:\\lib\\own.dll", "Subassembly.Overlay_Mill_Crown"), 0);
}

using RehabRoad = CorridorTest;

TEST_F(RehabRoad, KnowsWhereItRenewsThePavement) {
    const auto add = [&](const char* className) {
        auto made = std::make_unique<RvcDbSubassembly>();
        made->imp().code = {RvcFilename("VTRStockSubassemblies.dll"), className};
        return drawing.add(std::move(made))->objectId();
    };
    const CxDbObjectId lane = add("Subassembly.BasicLane"), crown = add("Subassembly.Overlay_Mill_Crown"),
                       path = add("Subassembly.Overlay_Level_1Lane_1Side");
    RvcAssemblyData structure;
    structure.addOffsetBaseline("Right", 12, 0);
    structure.addGroup("Path", "Right");
    structure.addSubassembly(path, "Path", "Right");
    structure.addGroup("Road");
    structure.addSubassembly(lane, "Road");
    structure.addSubassembly(crown, "Road");
    const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
    assembly->setAssemblyData(structure);
    const uint32_t baseline = addBaseline({{0, 10}, {10, 20}, {20, 30}});
    auto& regions = model.baselines[baseline].regions;
    regions[1].assemblyId = regions[2].assemblyId = assembly->objectId();
    regions[2].shown = false;
    corridor.close();
    EXPECT_EQ(rehabBaselineNamesByRegion(id, baseline),
              (std::map<uint32_t, std::vector<std::string>>{{1, {"", "Right"}}}));

    RvcRoadwayStateData result;
    result.setAssemblyData(structure);
    const auto setCrown = [&](CxDbObjectId subassembly, double elevation) {
        RvcSubassemblyData section;
        section.addPoint(0, elevation, "Crown");
        result.setSubassemblyData(subassembly, section);
    };
    EXPECT_FALSE(findRehabCrownElevation(result));
    setCrown(lane, 5);
    setCrown(path, 7);
    EXPECT_EQ(findRehabCrownElevation(result), 7);
    setCrown(crown, 3);
    EXPECT_EQ(findRehabCrownElevation(result), 3) << "the renewed pavement counts more than the highest one";
}

TEST(RehabSlopes, BreakBetweenLanesAndChangeAlongTheRoad) {
    const auto crown = section({{"Left Corrected Cross Slope", -0.02}, {"Right Corrected Cross Slope", -0.02}});
    EXPECT_DOUBLE_EQ(getCrossSlopeBreak(crown, crown).value_or(-1), 0.04);
    const auto a = section({{"Corrected Cross Slope", -0.01}}, 0, 0),
               b = section({{"Corrected Cross Slope", 0.02}}, 10);
    EXPECT_DOUBLE_EQ(getCrossSlopeBreak(a, b).value_or(-1), 0.03);
    EXPECT_DOUBLE_EQ(getCrossSlopeBreak(section({{"Corrected Cross Slope", -0.01}}, 0, 1), b).value_or(1), -0.03);
    EXPECT_FALSE(getCrossSlopeBreak(b, crown)) << "nobody knows the side";
    EXPECT_DOUBLE_EQ(getCrossSlopeChangeRate(b, a, true).value_or(-1), 0.003);
    EXPECT_FALSE(getCrossSlopeChangeRate(a, b, true)) << "the other one lies behind";
}

TEST(RehabSlopes, LevelingKeepsOlderSubassembliesApart) {
    auto made = section({{"Minimum Clearance", 0.05},
                         {"Left Minimum Clearance", 0},
                         {"Right Minimum Clearance", 0.1},
                         {"Right Minimum Level Depth", 0.2}});
    for (const char* side : {"", "Left ", "Right "})
        made.setRunParam(side + std::string("Control Point Index"), ParamKind::integer, true)->set(4);
    EXPECT_EQ(getLevelingParameters(made),
              (RehabValues{{0, 4}, {1, 4}, {2, 4}, {3, 0.05}, {5, 0.2}, {7, 0}, {8, 0.1}}));
    made.setRunParam("Control Point Index", ParamKind::integer, true)->set(-1);
    EXPECT_FALSE(getLevelingParameters(made).contains(0));
}

TEST_F(Rehab, SaysWhatIsOffBesideTheSection) {
    const auto slopes = getSlopeCorrections(section({{"EG Slope", -0.05},
                                                     {"DefaultSlope", -0.02},
                                                     {"SlopeTolerance", 0.01},
                                                     {"Corrected Cross Slope", -0.03},
                                                     {"Left EG Slope", -0.05}}));
    ASSERT_EQ(slopes.size(), 4u);
    EXPECT_NEAR(slopes.at(0), 0.03, 1e-12);

    const CxDbObjectId lane = addSubassembly("x\\own.dll", "Own");
    const auto marker = drawing.add(std::make_unique<RvcDbRehabWarningMarker>());
    marker->location = {5, 6, 0};
    marker->updateWarningNote(lane, slopes, true, 0.01, -0.006);
    ASSERT_EQ(marker->textItems().size(), 1u);
    const std::string& text = marker->textItems()[0].text;
    EXPECT_EQ(std::ranges::count(text, '\n'), 7) << text;
    for (const char* part : {"Slope of Existing Ground\n", "Corrected Cross Slope\n",
                             "gradient is 1.00%; the limit is 0.30%.", "break slope is -0.0060; the limit is 0.0050."})
        EXPECT_NE(text.find(part), std::string::npos) << text;
    marker->updateWarningNote({}, {}, true, {}, {});
    EXPECT_EQ(marker->textItems().size(), 1u) << "no subassembly";
    marker->updateWarningNote(lane, {}, true, 0.00003, 0.0001);
    EXPECT_TRUE(marker->textItems().empty());
}

TEST_F(Rehab, NotesAreShownForOneObjectOrForAllOthers) {
    const auto add = [&](const char* text, bool excludes) {
        const auto note = drawing.add(std::make_unique<RvcDbRehabNoteLabel>());
        note->setNote(text, {0, 0, 0});
        note->excludesFilterObject = excludes;
        note->transform = CxGeMatrix3d::translation({0, 50, 0});
        EXPECT_EQ(note->subTransformBy(CxGeMatrix3d::translation({9, 0, 0})), Crvx::eOk);
        return note->objectId();
    };
    const CxDbObjectId others = add("others", true), own = add("own", false);
    const auto shown = [&] {
        std::string words;
        for (const Primitive& piece : drawDrawing(drawing, {}))
            if (piece.kind == Primitive::Kind::text) {
                words += piece.words + " ";
                EXPECT_GE(piece.points[0].y, 49);
                EXPECT_LT(piece.points[0].x, 9) << "it stays where it was put";
            }
        return words;
    };
    EXPECT_EQ(shown(), "others own ");
    for (const auto& [filtered, words] : {std::pair(own, "others own "), {others, ""}}) {
        displayFilter() = [&](CxDbDatabase&) { return DisplayFilter{true, filtered}; };
        EXPECT_EQ(shown(), words);
    }
    displayFilter() = {};
}
