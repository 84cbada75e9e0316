/*
 * Checks profile curves made from points with a station, an elevation and a curve length: the
 * elevations and grades they give, the stations they offer for sampling, when two of them count as
 * equal over a range, and which points are refused. Most tests share one hill. The curve of length
 * 80 at its vertex 200 runs from 160 to 240, and the expected numbers follow from that.
 */
#include "platform/profiles/profile_curve.h"

#include "platform/alignments/alignment_path.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// A profile that goes up 4 %, over a crest of length 80, down 2 %, through a kink, up 1 %.
const std::vector<ProfilePoint> hill{{100, 50}, {200, 54, 80}, {300, 52}, {400, 53}};

} // namespace

TEST(ProfileCurve, ParabolasTouchBothGrades) {
    const ProfileCurve profile(hill);
    const struct {
        double station, elevation, grade;
    } cases[]{{100, 50, 0.04},
              {150, 52, 0.04},
              {160, 52.4, 0.04},
              {200, 54 - 0.06 * 80 / 8, 0.01}, // the middle ordinate: difference of grades times length over 8
              {240, 53.2, -0.02},
              {300, 52, 0.01}, // the stretch that begins there
              {400, 53, 0.01},
              {400.005, 53.00005, 0.01}};
    // A missing value becomes -1, far from all expected numbers, so it fails with its station
    // printed.
    for (const auto& [station, elevation, grade] : cases) {
        EXPECT_NEAR(profile.elevationAt(station).value_or(-1), elevation, 1e-12) << station;
        EXPECT_NEAR(profile.gradeAt(station).value_or(-1), grade, 1e-12) << station;
    }
    // The ends have a small tolerance: 0.005 beyond still continues the last grade, 0.02 gives
    // nothing.
    EXPECT_FALSE(profile.elevationAt(99.98));
    EXPECT_FALSE(profile.gradeAt(400.02));
    EXPECT_FALSE(ProfileCurve().elevationAt(0));
}

TEST(ProfileCurve, NeedsALength) {
    EXPECT_FALSE(ProfileCurve::areValid(std::vector<ProfilePoint>{{100, 50}, {100 + 5e-8, 50}}));
    std::vector<ProfilePoint> dense;
    for (int i = 0; i < 5; ++i)
        dense.push_back({5e-8 * i, 50});
    // Neighbours are as close as the refused pair above, but the whole is 2e-7 long and has an
    // elevation in its middle.
    EXPECT_EQ(ProfileCurve(dense).elevationAt(1e-7), 50);
}

TEST(ProfileCurve, SamplesTheStationsOfEachKind) {
    const ProfileCurve profile(hill);
    using Stations = std::vector<double>;
    EXPECT_EQ(profile.sampleStations(StationKind::profileGeometry, 25, 0, 999), (Stations{100, 160, 240, 300, 400}));
    // These are multiples of 25 inside the curve, not steps from its start at 160, which would
    // give 185.
    EXPECT_EQ(profile.sampleStations(StationKind::profileCurves, 25, 0, 999), (Stations{175, 200, 225}));
    EXPECT_EQ(profile.sampleStations(StationKind::profileCurves, 25, 180, 999), (Stations{200, 225}));
    const auto extremes = profile.sampleStations(StationKind::profileExtremes, 25, 0, 999);
    ASSERT_EQ(extremes.size(), 2);
    // The grade drops by 6 % over 80 and is zero after 4/6 of that, at 213.33. The kink at 300
    // counts because the grade changes its sign.
    EXPECT_NEAR(extremes[0], 160 + 80 * 4 / 6.0, 1e-9);
    EXPECT_EQ(extremes[1], 300);

    const ProfileCurve crests({{0, 0}, {50, 2, 50}, {100, 2, 50}, {150, 0}}); // level only where they meet
    // The curves run from 25 to 75 and from 75 to 125; the level station they share must come
    // once.
    EXPECT_EQ(crests.sampleStations(StationKind::profileExtremes, 25, 0, 999), (Stations{75}));
}

TEST(ProfileCurve, FingerprintSeesWhatLiesInTheRange) {
    auto changed = hill;
    changed[1].curveLength = 60;
    const ProfileCurve before(hill), after(changed);
    // With length 60 the curve begins at 170 and ends at 230, so the profiles differ only between
    // 160 and 240.
    EXPECT_EQ(before.fingerprint(100, 160), after.fingerprint(100, 160));
    EXPECT_NE(before.fingerprint(100, 165), after.fingerprint(100, 165));
    EXPECT_EQ(before.fingerprint(240, 400), after.fingerprint(240, 400));
    EXPECT_NE(before.fingerprint(200, 200), after.fingerprint(200, 200)) << "a single station";
}

TEST(ProfileCurve, RefusesWhatIsNoProfile) {
    EXPECT_TRUE(ProfileCurve::areValid(hill));
    // Curves may touch each other and the ends: these cover 0 to 100 and 100 to 200.
    EXPECT_TRUE(ProfileCurve::areValid(std::vector<ProfilePoint>{{0, 0}, {50, 1, 100}, {150, 0, 100}, {200, 0}}));
    // In order: a single point, no length, a curve at an end, a curve that begins at -0.5, curves
    // that overlap from 75 to 80, and an elevation that is no number.
    for (const std::vector<ProfilePoint>& points : {std::vector<ProfilePoint>{{0, 0}},
                                                    {{0, 0}, {0, 1}},
                                                    {{0, 0, 10}, {100, 0}},
                                                    {{0, 0}, {50, 1, 101}, {150, 0}},
                                                    {{0, 0}, {50, 1, 60}, {100, 0, 50}, {200, 0}},
                                                    {{0, 0}, {100, std::nan("")}}})
        EXPECT_FALSE(ProfileCurve::areValid(points)) << points.size();
}
