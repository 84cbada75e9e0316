// The section editor on the sample road, as a designer uses it.
#include "platform/alignments/alignment.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/database.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/editing/region_split.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/station_ranges.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/session.h"
#include "tests/support/sample_drawing.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

struct SectionEditorOnTheSampleRoad : testing::Test, SampleDrawing {};

TEST_F(SectionEditorOnTheSampleRoad, WalksFromTheCountryIntoTheVillage) {
    build();
    const CxDbObjectId id = openSectionEditor(sample.corridor);
    const auto editor = [&] { return open<RvcCSVEditorData>(id, Access::write); };

    std::vector<double> walked{editor()->state().currentStation};
    while (const auto next = editor()->getNextStation()) {
        editor()->moveToStation(*next);
        walked.push_back(*next);
    }
    EXPECT_EQ(walked, editor()->state().sectionStations);
    EXPECT_EQ(walked.front(), 0);
    EXPECT_EQ(walked.back(), 600);
    EXPECT_EQ(editor()->getPreviousRegionStart(), 360);

    ASSERT_EQ(editor()->state().baselineChoices.size(), 1u);
    EXPECT_EQ(editor()->state().baselineChoices[0].names, (std::vector<std::string>{"Centre line", "Cycle path"}));

    editor()->setBaseline(0, "Cycle path");
    EXPECT_FALSE(editor()->state().offsetAlignmentId.isNull());
    EXPECT_EQ(editor()->getFirstStation(), 360);
    for (const auto& [old, name] : {std::pair("Cycle path", "Footway"), {"Footway", "Cycle path"}}) {
        {
            const CommandScope command(drawing, "RENAME");
            open<RvcDbAssembly>(sample.villageAssembly, Access::write)->renameOffsetBaseline(old, name);
        }
        EXPECT_EQ(editor()->state().offsetBaselineName, name);
    }
    editor()->moveToStation(100);
    EXPECT_EQ(editor()->state().offsetBaselineName, "") << "the path begins in the village";
    EXPECT_EQ(editor()->state().currentStation, 100);

    drawing.undo().clear();
    {
        const CommandScope command(drawing, "SPLIT");
        const auto regions = rangesAtStation(sample.corridor, 0, 100);
        ASSERT_TRUE(splitRegionAtStation(regions.front(), 100));
    }
    EXPECT_EQ(editor()->state().regionRanges.size(), 3u);
    EXPECT_EQ(editor()->state().currentStation, 100);
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(editor()->state().regionRanges.size(), 2u);

    {
        const CommandScope command(drawing, "ERASE");
        EXPECT_EQ(open<RvcDbAlignment>(sample.road.alignment, Access::write)->erase(), Crvx::eOk);
    }
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(editor()->state().baselineAlignmentId, sample.road.alignment);
    EXPECT_EQ(editor()->state().sectionStations, walked);
}

// For a while the region has a copy of its assembly. What hangs from a part that comes back is erased then, too.
TEST_F(SectionEditorOnTheSampleRoad, KeepsASectionTogetherThatWasEditedWhenItsOldAssemblyIsBack) {
    build();
    const auto road = [&] { return open<RvcDbCorridor>(sample.corridor, Access::write); };
    const auto hinges = [&] {
        std::vector<double> offsets;
        for (const auto& line : road()->imp().baselines[0].featureLines.front().linesByCode.at("Hinge"))
            for (const auto& point : line.points)
                offsets.push_back(point.offset);
        return offsets;
    };
    EXPECT_TRUE(road()->splitLinkAtStation({0, 175, sample.countryLane}, "Cable"));
    build();
    const std::vector<double> before = hinges();
    const CxDbObjectId assembly = *road()->regionAssembly(0, 0), copy = cloneObjects({assembly}).find(assembly);
    for (const CxDbObjectId each : {copy, assembly}) {
        EXPECT_TRUE(road()->setRegionAssembly(0, 0, each));
        if (each == assembly) open<RvcDbAssembly>(copy, Access::write)->erase();
        build();
    }
    EXPECT_EQ(hinges(), before);
}

} // namespace
