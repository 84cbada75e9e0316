/*
 * Compares two ways of cutting a surface along a line: through the full triangulation, and through
 * just the triangles near the line. Random roads supply the surfaces, changed in one stretch
 * before a comparison, and the full mesh gives the answer that the nearby triangles have to match
 * point by point. One seeded generator is passed around by reference, so a run repeats exactly as
 * long as the order of the draws stays the same.
 */
#include "platform/surfaces/tin_triangles.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

using Points = std::vector<CxGePoint3d>;
using Dice = std::mt19937;

double between(double low, double high, Dice& dice) { return std::uniform_real_distribution(low, high)(dice); }

/// A long road with bends, whose cross-sections stand at other distances in each of its stretches.
class WindingRoad {
public:
    // These give 6000 / 500 = 12 stretches, with one distance between sections for each.
    static constexpr double length = 6000, stretch = 500;

    explicit WindingRoad(Dice& dice) : dice_(dice) {
        for (double& distance : distances_)
            distance = newDistance();
        bend_ = between(150, 400, dice);
    }
    void editStretch() { distances_[dice_() % distances_.size()] = newDistance(); }

    CxGePoint3d at(double station, double offset) const {
        // The centre line has y = -bend * cos(station / bend), whose slope is this sine. Moving by
        // (-turn, 1) times the offset is therefore at right angles to the road, though longer than
        // the offset in a bend.
        const double turn = std::sin(station / bend_);
        return {4'500'000 + station - offset * turn, 5'300'000 - bend_ * std::cos(station / bend_) + offset,
                100 + std::sin(station / 30) - 0.02 * std::abs(offset)};
    }
    TinTriangles::Source surface() const {
        RvcSurface::Boundaries boundaries;
        TinTriangles::Source made;
        TinData& data = made.data.write();
        const auto addLine = [&](const Points& line) {
            // The breakline stores the index of its first point, so it must be added before the
            // points are.
            data.breaklines.push_back({uint32_t(data.points.size()), uint32_t(line.size())});
            data.points.insert(data.points.end(), line.begin(), line.end());
        };
        Points left, right;
        for (size_t i = 0; i < distances_.size(); ++i)
            for (double station = i * stretch; station < (i + 1) * stretch; station += distances_[i]) {
                // The points at 3.5 and 3.501 nearly coincide, which gives very thin triangles.
                addLine({at(station, -8), at(station, -3.5), at(station, 0), at(station, 3.5), at(station, 3.501),
                         at(station, 8)});
                left.push_back(at(station, 12));
                right.push_back(at(station, -8));
            }
        addLine(left);
        // The right side forwards and the left side backwards form one ring around the road.
        right.insert(right.end(), left.rbegin(), left.rend());
        made.boundaries.push_back({RvcSurface::check(right), RvcSurface::outer});
        // Cuts a small hidden triangle out of the surface every 170 along the road.
        for (double station = 100; station < length; station += 170)
            made.boundaries.push_back(
                {RvcSurface::check({at(station, -1), at(station + 20, -1), at(station, 6)}), RvcSurface::hide});
        return made;
    }

private:
    double newDistance() { return between(2, 10, dice_); }

    Dice& dice_;
    std::array<double, size_t(length / stretch)> distances_;
    double bend_;
};

} // namespace

TEST(NearbyTriangles, CutAsAllTrianglesDoAfterAnyEdit) {
    Dice dice(1);
    for (int i = 0; i < 3; ++i) {
        WindingRoad road(dice);
        for (int edit = 0; edit < 3; ++edit) {
            road.editStretch();
            TinTriangles::Source surface = road.surface();
            if (edit == 2) surface.boundaries = {}; // triangles span the bends then
            const SurfaceMesh all = TinTriangles(surface).all();
            for (int cut = 0; cut < 10; ++cut) {
                const double station = between(0, road.length, dice), skew = between(-15, 15, dice);
                // The ends lie at offsets -20 and 25, beyond the edges at -8 and 12, so the line
                // crosses the full width. The skew slants it by up to 30 along the road.
                const CxGePoint3d from = road.at(station - skew, -20), to = road.at(station + skew, 25);
                const size_t most = surface.data->points.size();
                const auto found = NearbyTriangles(*surface.data, surface.boundaries, most).cutAlong(from, to);
                // The search can come back without a result, so this is checked before it is used.
                ASSERT_TRUE(found) << i << " " << edit << " " << cut;
                const auto wanted = all.cutAlong(from, to);
                ASSERT_EQ(found->size(), wanted.size()) << i << " " << edit << " " << cut;
                // Lines and points have to agree in number and order too. The sizes are compared
                // first, which keeps the indices below in range.
                for (size_t line = 0; line < wanted.size(); ++line) {
                    ASSERT_EQ((*found)[line].size(), wanted[line].size()) << i << " " << edit << " " << cut;
                    for (size_t point = 0; point < wanted[line].size(); ++point)
                        ASSERT_LT((*found)[line][point].distanceTo(wanted[line][point]), 1e-6);
                }
            }
        }
    }
}
