#include "roadway/corridor/editing/region_settings.h"

#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

TEST_F(RebuildTest, TargetsGoToTheSameAssemblyOnly) {
    addRoad({addAssembly()});
    RvcRegionSettingsRecord settings = *readRegionSettings(*corridor, 0, 0);
    const CxDbObjectId lane = region(0, 0).assemblyData.getSubassemblyIds()[0];
    settings.targets[lane].addParam("Width", ParamKind::alignment)->set(road.alignment);
    settings.frequency.tangentFrequency = 3;
    EXPECT_TRUE(applyRegionSettings(id, 0, 0, settings, RegionSettings::targets));
    EXPECT_TRUE(corridor->regionTarget({0, 0, lane, ParamKind::alignment}, "Width"));
    EXPECT_NE(corridor->regionFrequency(0, 0)->tangentFrequency, 3);
    EXPECT_TRUE(applyRegionSettings(id, 0, 0, settings, RegionSettings::frequencies));
    EXPECT_EQ(corridor->regionFrequency(0, 0)->tangentFrequency, 3);
    settings.assemblyId = addAssembly();
    EXPECT_FALSE(applyRegionSettings(id, 0, 0, settings, RegionSettings::targets));
}

TEST_F(RebuildTest, APartBeyondAJunctionKnowsItsRegionUnderAnotherGuidAlsoWhileItIsAway) {
    const CxDbObjectId assembly = addAssembly();
    addRoad({addAssembly(), assembly});
    const auto erase = [&](bool erasing) {
        corridor.close(); // so that it hears of that
        open<RvcDbAssembly>(assembly, Access::write, {.acceptErased = true})->erase(erasing);
        corridor = open<RvcDbCorridor>(id, Access::write);
    };
    erase(true);
    ASSERT_EQ(model.baselines[0].regionsAway.size(), 1u);
    model.baselines[0].regionsAway[0].partOf = *corridor->getRegionGuid(0, 0);

    const Guid renamed = Guid::create();
    const auto rename = [&](auto& each) { return each.setRegionGuid(0, 0, renamed); };
    isUndone(rename);
    rename(*corridor);
    erase(false);
    ASSERT_EQ(corridor->regionCount(0), 2u);
    EXPECT_EQ(region(0, 1).partOf, renamed);
}

} // namespace
