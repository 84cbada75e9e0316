// A ditch and the slope behind it through rock and soil; on a fill a slope down to the ground.
#include "platform/geometry/fuzzy.h"
#include "subassemblies/stock.h"

namespace {

using Point = CrossSection::Point;

constexpr Target ground{"Ground", Target::surface}, rock{"Rock", Target::surface};
constexpr Choice side = sideWithTexts(10405);
// The value is the index of the choice: 0 is "True", which leaves out the slope to the ground,
// hence the tests for == 0.
constexpr Choice omitDaylight{"OmitDaylightLink", {{{"True", 10411}, {"False", 10412}}}, 1, {10409, 10410}};
// Slopes as height per length
constexpr Input<double> cutSlope{"CutSlope", 0.5, {10413, 10414}}, fillSlope{"FillSlope", 0.5, {10415, 10416}};
constexpr Input<double> foreSlope{"ForeSlopeSlope", 0.25, {10417, 10418}};
constexpr Length depth{"DitchDepth", 0.5, 1.5, {10419, 10420}}, bottomWidth{"BottomWidth", 1, 3, {10421, 10422}};
constexpr Input<double> backSlope{"BackSlopeSlope", 0.5, {10423, 10424}};
constexpr Length backWidth{"BackSlopeWidth", 1, 3, {10425, 10426}};
constexpr Length shallowRock{"RockCut1DepthLimit", 3, 10, {10427, 10428}}; // a deeper cut takes the second slope
constexpr Input<double> shallowSlope{"RockCut1Slope", 4, {10429, 10430}}, deepSlope{"RockCut2Slope", 2, {10431, 10432}};
constexpr Length bench{"EGStrippingWidth", 1, 3, {10433, 10434}}; // on top of the rock
constexpr Input<double> soilSlope{"DaylightLinkSlope", 0.5, {10435, 10436}};

/// The lining below links that are not too steep for it.
constexpr Choice lined{"PlaceMaterial",
                       {{{"AllLinks", 10439}, {"DaylightLinks", 10440}, {"FillLinks", 10441}, {"None", 10442}}},
                       3,
                       {10437, 10438}};
struct Lining {
    Input<double> steepest;
    Length thickness;
    Input<std::string_view> material;
};
// The first entry whose limit the slope keeps wins, so the limits should rise from entry to entry;
// one that is not above an earlier limit is never picked. A slope of 0.4 passes over 0.33 and
// takes the entry with 0.5.
constexpr Lining linings[] = {{{"SlopeLimit1", 0.33, {10443, 10444}},
                               {"MaterialThickness1", 0.1, 0.35, {10445, 10446}},
                               {"MaterialName1", "Sod", {10447, 10448}}},
                              {{"SlopeLimit2", 0.5, {10449, 10450}},
                               {"MaterialThickness2", 0.2, 0.65, {10451, 10452}},
                               {"MaterialName2", "Lining_Material", {10453, 10454}}},
                              {{"SlopeLimit3", 1, {10455, 10456}},
                               {"MaterialThickness3", 0.3, 1, {10457, 10458}},
                               {"MaterialName3", "Lining_Material", {10459, 10460}}}};
enum Links { ditchLinks, cutLinks, fillLinks };

const Codes hingeCodes{"Hinge"}, inCodes{"Ditch_In"}, outCodes{"Ditch_Out"}, rockCodes{"Bench_In"},
    benchCodes{"Bench_Out"}, cutEnd{"Daylight", "Daylight_Cut"}, fillEnd{"Daylight", "Daylight_Fill"},
    soil{"Top", formation, "Slope_Link"};

// Adds a shape under a link already drawn by shifting both its ends straight down. The thickness
// is therefore measured vertically, not square to the slope. Rising and falling links are treated
// alike, by their absolute slope.
void line(CrossSection& section, const Point& from, const Point& to, uint32_t link, double slope) {
    const auto lining = std::ranges::find_if(
        linings, [&](auto& l) { return RvcGeUtils::fuzzyLessThanEq(std::abs(slope), section[l.steepest], 1e-6); });
    // A slope steeper than all limits gets no lining. Nor does one whose entry has no thickness:
    // the search does not go on to the next entry.
    if (lining == std::end(linings) || section[lining->thickness] <= 0) return;
    const double thickness = section[lining->thickness];
    const Point below = section.point(from.offset, from.elevation - thickness);
    const Point end = section.point(to.offset, to.elevation - thickness);
    section.shape({link, section.link({to, end}), section.link({below, end}), section.link({below, from})},
                  {section[lining->material]});
}

/// Draws a link on from a point to the next one, and the lining below it.
Point lead(CrossSection& section, const Point& from, double offset, double elevation, const Codes& codes, Links kind) {
    const Point to = section.point(offset, elevation, codes);
    const uint32_t link = section.link({from, to}, soil);
    const int32_t place = section[lined];
    // 0 lines all links, 1 leaves out those of the ditch, 2 takes those of a fill alone, and 3
    // matches nothing here.
    const bool isLined = place == 0 || (place == 1 && kind != ditchLinks) || (place == 2 && kind == fillLinks);
    // A link without width has no slope: the test keeps a bench or a ditch bottom of width 0 from
    // a division by zero.
    if (isLined && to.offset > from.offset)
        line(section, from, to, link, (to.elevation - from.elevation) / (to.offset - from.offset));
    return to;
}

struct DaylightRockCut : Code {
    void targets(Declaration& declare) const override { declare(ground, rock); }
    void inputs(Declaration& declare) const override {
        declare(side, omitDaylight, cutSlope, fillSlope, foreSlope, depth, bottomWidth, backSlope, backWidth,
                shallowRock, shallowSlope, deepSlope, bench, soilSlope, lined);
        for (const Lining& lining : linings)
            declare(lining.steepest, lining.thickness, lining.material);
    }

    // Draws the ditch and the cut behind it, or a single slope on a fill. On the road, a section
    // for which isInCut has no answer counts as a fill; a layout shows the cut.
    void draw(CrossSection& section) const override {
        const Point hinge = section.point(0, 0, hingeCodes);
        const bool isFill = section.isOnRoad() && !section.isInCut(ground).value_or(false);
        if (!isFill)
            cut(section, hinge);
        else if (section[omitDaylight] == 0)
            return;
        else
            daylight(section, hinge, -section[fillSlope], fillEnd, fillLinks);
        section.join(hinge, formation);
    }

private:
    // Goes outward link by link; end is a copy that moves on to each new point. With a depth of
    // 0.5, a fore slope of 0.25, and bottom and back 1 wide with a back slope of 0.5, the ditch
    // runs from (0, 0) over (2, -0.5) and (3, -0.5) to (4, 0).
    static void cut(CrossSection& section, Point end) {
        end = lead(section, end, section[depth] / section[foreSlope], -section[depth], inCodes, ditchLinks);
        end = lead(section, end, end.offset + section[bottomWidth], end.elevation, outCodes, ditchLinks);
        end = lead(section, end, end.offset + section[backWidth],
                   end.elevation + section[backWidth] * section[backSlope], {}, ditchLinks);
        // Measured at the outer end of the ditch. Without a rock surface there the difference is
        // 0, so the cut goes on at cutSlope, with no bench.
        const double rockAbove = section.ground(rock, end.offset).value_or(end.elevation) - end.elevation;
        if (rockAbove <= CxGeContext::gTol.equalPoint) return daylightFromCut(section, end, section[cutSlope]);

        // The height of the rock decides on one slope for the whole face: with a limit of 3, rock
        // 3 above the ditch gets shallowSlope, and rock 3.5 above it gets deepSlope.
        const double slope = section[rockAbove > section[shallowRock] ? deepSlope : shallowSlope];
        const Point top = section.reach(rock, end, slope);
        end = lead(section, end, top.offset, top.elevation, rockCodes, cutLinks);
        end = lead(section, end, end.offset + section[bench], end.elevation, benchCodes, cutLinks);
        daylightFromCut(section, end, section[soilSlope]);
    }

    /// Leads a cut on to the ground. Where that falls, a ditch or a bench may come out above it: then a fill ends
    /// there. What comes out on the ground, to rounding, is still a cut.
    static void daylightFromCut(CrossSection& section, const Point& from, double slope) {
        // Without ground the difference is 0, so the slope stays that of a cut.
        const double groundAbove = section.ground(ground, from.offset).value_or(from.elevation) - from.elevation;
        if (groundAbove < -CxGeContext::gTol.equalPoint)
            daylight(section, from, -section[fillSlope], fillEnd, fillLinks);
        else
            daylight(section, from, slope, cutEnd, cutLinks);
    }

    // The caller gives the slope its sign: a fill passes it negative. The omission is tested here
    // because a cut has drawn its ditch and bench by now, and these stay.
    static void daylight(CrossSection& section, const Point& from, double slope, const Codes& codes, Links kind) {
        if (section[omitDaylight] == 0) return;
        // A layout does not look for the ground but draws the slope 2 wide: at 0.5 it ends 1
        // higher.
        const Point end = section.isOnRoad() ? section.reach(ground, from, slope)
                                             : Point{from.offset + 2, from.elevation + 2 * slope};
        lead(section, from, end.offset, end.elevation, codes, kind);
    }
};

} // namespace

const SubassemblyClass daylightRockCut{"Subassembly.DaylightRockCut", makeCode<DaylightRockCut>};
