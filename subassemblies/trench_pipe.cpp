// A trench for one or two pipes, whose bottoms lie as high as the point at which it hangs.
#include "subassemblies/stock.h"

namespace {

using Point = CrossSection::Point;

constexpr Target ground{"Ground", Target::surface}, rock{"Rock", Target::surface};
/// The parameters that both trenches have. Each has texts of its own, in the same order.
struct Parameters {
    int32_t first;                                                     // text
    Input<double> slope{"Sideslope", 4, {first, first + 1}};           // height per length
    Length bedding{"BeddingDepth", 0.15, 0.5, {first + 2, first + 3}}; // below the pipes
    // Selected material above and beside the pipes
    Length cover{"SBMCover", 0.3, 1, {first + 4, first + 5}}, depth{"SBMDepth", 0.4, 1.3, {first + 6, first + 7}};
    Length width{"Width", 1, 3, {first + 8, first + 9}}; // of the bottom at each pipe
    Input<double> firstPipe{"PipeNetworkOffset1", 0, {first + 10, first + 11}};
    Input<double> secondPipe{"PipeNetworkOffset2", 0, {first + 12, first + 13}};
};
constexpr Input<double> rockSlope{"SideslopeRock", 10, {11619, 11620}};
constexpr double layoutHeight = 2;

const Codes bottomCodes{"Trench_Bottom"}, daylightCodes{"Trench_Daylight"}, walls{"Trench", formation},
    selected{"Trench_Bedding"}, backfill{"Trench_Backfill"};

/// One side of a trench, from the bottom up: beside the bedding with the pipes, beside their cover, and from there to
/// the ground. Where rock ends it has a corner.
using Wall = std::array<std::vector<Point>, 3>;

template <bool isInRock> struct TrenchPipe : Code {
    static constexpr Parameters own{isInRock ? 11605 : 11405};

    void targets(Declaration& declare) const override {
        declare(ground);
        if (isInRock) declare(rock);
    }
    void inputs(Declaration& declare) const override {
        declare(own.slope, own.bedding, own.cover, own.depth, own.width, own.firstPipe, own.secondPipe);
        if (isInRock) declare(rockSlope);
    }

    void draw(CrossSection& section) const override {
        const auto [first, second] = std::minmax({section[own.firstPipe], section[own.secondPipe]});
        const Wall left = raise(section, first - section[own.width] / 2, -1);
        const Wall right = raise(section, second + section[own.width] / 2, 1);

        const uint32_t bottom = section.link({left[0].front(), right[0].front()}, walls);
        const uint32_t pipes = fill(section, bottom, left[0], right[0], selected);
        const uint32_t cover = fill(section, pipes, left[1], right[1], selected);
        fill(section, cover, left[2], right[2], backfill);
    }

private:
    static Wall raise(CrossSection& section, double offset, int towards) {
        const double pipes = section[own.depth], cover = pipes + section[own.cover], soil = section[own.slope];
        Point last = section.point(offset, -section[own.bedding], bottomCodes);
        const double rockEnd = isInRock ? topOfRock(section, last, towards).value_or(cover) : last.elevation;
        Wall wall;
        const auto riseTo = [&](std::vector<Point>& part, double elevation, double slope) {
            if (part.empty()) part.push_back(last);
            if (elevation <= last.elevation) return;
            last = section.point(last.offset + towards * (elevation - last.elevation) / slope, elevation);
            part.push_back(last);
        };
        const auto riseThroughRock = [&](std::vector<Point>& part, double elevation) {
            riseTo(part, std::min(elevation, rockEnd), section[rockSlope]);
            riseTo(part, elevation, soil);
        };
        riseThroughRock(wall[0], pipes);
        riseThroughRock(wall[1], cover);
        riseThroughRock(wall[2], std::max(rockEnd, cover));
        const Point end = section.isOnRoad()
                              ? section.reach(ground, last, soil, towards)
                              : Point{last.offset + towards * layoutHeight / soil, last.elevation + layoutHeight};
        wall[2].push_back(section.point(end.offset, end.elevation, daylightCodes));
        return wall;
    }

    /// Where a wall that begins at the foot leaves the rock. None: nobody knows where there is rock.
    static std::optional<double> topOfRock(const CrossSection& section, const Point& foot, int towards) {
        const auto height = section.ground(rock, foot.offset);
        if (!height || *height <= foot.elevation) return height;
        const auto top = section.meet(rock, foot, section[rockSlope], towards);
        return top ? std::optional(top->elevation) : height;
    }

    /// Fills the trench between its two sides, above a link; gives the link on top.
    static uint32_t fill(CrossSection& section, uint32_t below, const std::vector<Point>& left,
                         const std::vector<Point>& right, const Codes& material) {
        std::vector<uint32_t> around{below};
        for (size_t i = 1; i < right.size(); ++i)
            around.push_back(section.link({right[i - 1], right[i]}, walls));
        const uint32_t top = section.link({left.back(), right.back()});
        around.push_back(top);
        for (size_t i = left.size(); i-- > 1;)
            around.push_back(section.link({left[i - 1], left[i]}, walls));
        section.shape(around, material);
        return top;
    }
};

} // namespace

const SubassemblyClass trenchPipe{"Subassembly.TrenchPipe2", makeCode<TrenchPipe<false>>};
const SubassemblyClass trenchPipeInRock{"Subassembly.TrenchPipe3", makeCode<TrenchPipe<true>>};
