// A paved shoulder, and the slope beside it down to the bottom of the sub-base.
#include "subassemblies/pavement.h"
#include "subassemblies/stock.h"

namespace {

constexpr Target edgeTarget{"Shoulder Edge", Target::offset};
constexpr Choice side = sideWithTexts(11205);
constexpr Length width{"ShoulderWidth", 1.5, 5, {11209, 11210}};
// SO and SI: the slope of the outside or inside shoulder
constexpr Choice superelevationSlope{
    "UseSuperelevationSlope", {{{"No", 11213}, {"SO", 11214}, {"SI", 11215}}}, 0, {11211, 11212}};
constexpr Input<double> slope{"ShoulderSlope", -0.04, {11216, 11217}};
// The width is held when the slope is not
constexpr Choice holdSlope{"HoldDaylightSlope", {{{"False", 11221}, {"True", 11220}}}, 1, {11218, 11219}};
constexpr Input<double> sideSlope{"DaylightSlope", 0.25, {11222, 11223}}; // fall per length
constexpr Length sideWidth{"DaylightWidth", 4, 12, {11224, 11225}};
// The sub-base leans along with the surface
constexpr Choice leanSubBase{"SuperelevateSubBase", {{{"No", 11229}, {"Yes", 11228}}}, 1, {11226, 11227}};
constexpr Input<double> subBaseSlope{"SubbaseSlope", -0.04, {11230, 11231}};
constexpr Length pave1{"Pave1Depth", 0.04, 0.15, {11232, 11233}}, pave2{"Pave2Depth", 0.08, 0.25, {11234, 11235}},
    base{"BaseDepth", 0.2, 0.65, {11236, 11237}}, subBase{"SubbaseDepth", 0.3, 1, {11238, 11239}};
constexpr Output<double> slopeUsed{"Daylight Slope", {11240}}, endOffset{"Daylight Offset", {11241}},
    endElevation{"Daylight Elevation", {11242}};

const Codes footCodes{"Daylight_Sub"}, unpaved{"Top"}, bottom{"SubBase", formation}, material{"SubBase"};

double surfaceSlope(const CrossSection& section) {
    const auto slopes = section[superelevationSlope] ? section.superelevation() : std::nullopt;
    // The entered slope serves in two cases: the choice is "No", or the section gives no
    // superelevation.
    if (!slopes) return section[slope];
    return section[superelevationSlope] == 1 ? slopes->outsideShoulder : slopes->insideShoulder;
}

struct ShoulderWidening : Code {
    void targets(Declaration& declare) const override { declare(edgeTarget); }
    void inputs(Declaration& declare) const override {
        declare(side, width, superelevationSlope, slope, holdSlope, sideSlope, sideWidth, leanSubBase, subBaseSlope,
                pave1, pave2, base, subBase);
    }
    void outputs(Declaration& declare) const override { declare(slopeUsed, endOffset, endElevation); }

    /// Draws the shoulder. Points 0, 1 and 2 are the edges of lane and shoulder, and the foot of the slope beside it.
    void draw(CrossSection& section) const override {
        // A lean is rise per length outwards, so negative values fall away from the lane. The
        // bottom of the sub-base either copies the lean of the surface or has its own.
        const double lean = surfaceSlope(section), bottomLean = section[leanSubBase] ? lean : section[subBaseSlope];
        const double depth = section[pave1] + section[pave2] + section[base] + section[subBase];
        const double end = section.width(edgeTarget, width);
        const auto inner = section.point(0, 0, Pavement::lane[0]);
        const auto edge = section.point(end, end * lean, Pavement::shoulder[0]);

        // The slope ends where it meets the bottom of the sub-base
        const double height = edge.elevation + depth - edge.offset * bottomLean;
        // The side falls by sideSlope while the bottom rises by bottomLean, so the gap between
        // them closes by the sum.
        const double approach = section[sideSlope] + bottomLean; // per length
        // With width 1.5, both leans -0.04, depth 0.62 and side slope 0.25, the gap at the edge is
        // 0.62, it closes by 0.21 per length, and the reach is about 2.95. If the bottom falls as
        // fast as the side or faster, they never meet, and the entered width is taken instead.
        const double reach = section[holdSlope] && approach > 0 ? std::max(height, 0.0) / approach : section[sideWidth];
        const double footOffset = edge.offset + reach;
        const auto foot = section.point(footOffset, footOffset * bottomLean - depth, footCodes);
        // Without reach there is nothing to divide by, so the entered slope is reported, negative
        // because it falls. In the example above the quotient is -0.25 too.
        section.set(slopeUsed, reach > 0 ? (foot.elevation - edge.elevation) / reach : -section[sideSlope]);
        section.set(endOffset, foot.offset);
        section.set(endElevation, foot.elevation);

        // The sub-base is left out here because it runs on under the side slope to the foot; its
        // shape is put together below.
        const Pavement pavement(section, {pave1, pave2, base});
        const auto innerEnd = pavement.below(section, inner, Pavement::lane);
        const auto links = pavement.fill(section, innerEnd, pavement.below(section, edge, Pavement::shoulder));
        const auto corner = section.point(0, -depth, Pavement::lane[4]);

        // The links go round the sub-base in order: out along the lowest pavement link, up the
        // outer end, down the side to the foot, back along the bottom, and up at the lane.
        std::vector<uint32_t> subBaseLinks;
        subBaseLinks.reserve(links.outside.size() + 4);
        subBaseLinks.push_back(links.bottom);
        // The outside links come from the top down, but the way round needs them from the bottom
        // up. Without pavement layers the loop does nothing, and the sub-base starts at the
        // surface link itself.
        for (size_t i = links.outside.size(); i-- > 0;)
            subBaseLinks.push_back(links.outside[i]);
        subBaseLinks.push_back(section.link({edge, foot}, unpaved));
        subBaseLinks.push_back(section.link({corner, foot}, bottom));
        subBaseLinks.push_back(section.link({pavement.bottom(innerEnd), corner}));
        section.shape(subBaseLinks, material);
        section.join(corner, formation);
    }
};

} // namespace

const SubassemblyClass shoulderWidening{"Subassembly.ShoulderWidening", makeCode<ShoulderWidening>};
