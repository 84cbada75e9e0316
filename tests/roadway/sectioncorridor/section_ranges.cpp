#include "roadway/sectioncorridor/section_ranges.h"

#include "tests/roadway/sectioncorridor/section_fixture.h"

#include <numbers>

using SectionRangesTest = SectionTest;
using OffsetRangesTest = RebuildTest;

TEST_F(SectionRangesTest, TellHowFarTheCorridorReaches) {
    const auto opened = open<RvcDbCorridor>(id, Access::read);
    const auto all = getSectionRanges(*opened, baseline);
    ASSERT_EQ(all.size(), 5u) << "one where the two regions meet";
    const RvcCorridorSectionRange& range = all.at(10);
    EXPECT_EQ(range.left, 0);
    EXPECT_NEAR(range.right, 4, 1e-9);
    EXPECT_NEAR(range.top, roadAt(10), 1e-9);
    EXPECT_NEAR(range.bottom, roadAt(10) - 0.08, 1e-9);
    EXPECT_NEAR(range.profileGrade, 0.03, 1e-9);

    EXPECT_TRUE(getSectionRanges(*opened, baseline, {}, 13).empty());
    EXPECT_EQ(getSectionRanges(*opened, baseline, {}, 13, true).size(), 1u);
    EXPECT_EQ(getSectionRangesForAlignment(*opened, baseline, road.alignment, 10).size(), 1u);
    EXPECT_TRUE(getSectionRanges(*opened, 7).empty());
}

TEST_F(SectionRangesTest, HaveStationsInGapsToo) {
    const auto opened = open<RvcDbCorridor>(id, Access::read);
    EXPECT_EQ(getSectionStations(*opened, baseline, false), (std::vector<double>{0, 10, 20, 30, 40}));
    const auto all = getSectionStations(*opened, baseline, true);
    EXPECT_GT(all.size(), 6u);
    EXPECT_TRUE(std::ranges::is_sorted(all));
    EXPECT_NEAR(all.back(), 230, 1e-9);
    EXPECT_EQ(std::ranges::count(all, 40), 1);
}

TEST_F(SectionRangesTest, HaveTheirEndsInPlan) {
    using Points = std::vector<CxGePoint3d>;
    EXPECT_EQ(sectionPointsAtStation(id, baseline, 10), (Points{{10, 0, 0}, {10, -4, 0}}));
    const Points between = sectionPointsAtStation(id, baseline, 13);
    ASSERT_EQ(between.size(), 2u);
    EXPECT_TRUE(between[1].isEqualTo({13, -4, 0}, 1e-9));
    EXPECT_TRUE(sectionPointsAtStation(id, baseline, 100).empty());

    const AlignmentPath hairpin{{}, 0, 0, {{12}, {std::numbers::pi, 1, 1}, {100}}};
    open<RvcDbAlignment>(road.alignment, Access::write)->setPath(hairpin);
    corridor = open<RvcDbCorridor>(id, Access::write);
    corridor->setRegionEndStation(baseline, 0, 25, false);
    corridor->rebuildAll(true);
    corridor.close();
    const Points behindBend = sectionPointsAtStation(id, baseline, 19 + std::numbers::pi);
    ASSERT_EQ(behindBend.size(), 2u);
    EXPECT_TRUE(behindBend[0].isEqualTo({5, 2, 0}, 1e-9));
    EXPECT_TRUE(behindBend[1].isEqualTo({5, 6, 0}, 1e-9));
}

TEST_F(OffsetRangesTest, LieBesideTheRoadWithoutAnAlignmentOfTheirOwn) {
    const CxDbObjectId assembly = addAssembly();
    addPathLane(assembly, 12, 1);
    const uint32_t baseline = addRoad({assembly});
    corridor->rebuildAll(false);
    const auto ranges = getSectionRanges(*corridor, baseline, "Path", 10);
    ASSERT_EQ(ranges.size(), 1u);
    const RvcCorridorSectionRange& range = ranges.begin()->second;
    EXPECT_NEAR(range.right, 16, 1e-9);
    EXPECT_NEAR(range.top, range.profileElevation + 1, 1e-9);
}
