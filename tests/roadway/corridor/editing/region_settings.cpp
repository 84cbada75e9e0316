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

} // namespace
