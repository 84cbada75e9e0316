// One lane beside others, or the only one of a narrow road.
#include "subassemblies/pavement.h"
#include "subassemblies/stock.h"

namespace {

constexpr Target edge{"Lane Edge", Target::offset}, edgeElevation{"Lane Edge Elevation", Target::elevation};
constexpr Choice side = sideWithTexts(12305);
constexpr Length width{"Width", 3.5, 12, {12309, 12310}};
constexpr Input<double> slope{"DefaultSlope", -0.02, {12311, 12312}};
constexpr Length pave1{"Pave1Depth", 0.04, 0.15, {12313, 12314}}, pave2{"Pave2Depth", 0.08, 0.25, {12315, 12316}},
    base{"BaseDepth", 0.2, 0.65, {12317, 12318}}, subBase{"SubBaseDepth", 0.3, 1, {12319, 12320}};
constexpr Output<double> slopeUsed{"Lane Slope", {12380}};

constexpr double narrowest = 1e-4; // a lane that runs out has no slope of its own

struct EdgeCodes {
    const Pavement::EndCodes &begin, &end;
};
/// The codes of the edge where the lane hangs, and of that up to which it reaches. On the baseline lies the crown of
/// the road; but a curb return is the edge of its pavement, which goes on where the lane ends.
EdgeCodes edgeCodes(const CrossSection& section) {
    if (!section.isOnBaseline()) return {section.hangsAt("ETW") ? Pavement::joint : Pavement::lane, Pavement::lane};
    if (section.isAlongCurbReturn()) return {Pavement::lane, Pavement::joint};
    return {Pavement::crown, Pavement::lane};
}

struct Lane : Code {
    void targets(Declaration& declare) const override { declare(edge, edgeElevation); }
    void inputs(Declaration& declare) const override { declare(side, width, slope, pave1, pave2, base, subBase); }
    void outputs(Declaration& declare) const override { declare(slopeUsed, turnsWithRoad); }

    /// Draws the lane. Points 0 and 1 are its inner and outer edge.
    void draw(CrossSection& section) const override {
        if (!section.isOnRoad()) section.set(turnsWithRoad, 1);
        const double end = section.width(edge, width);
        const auto edgeLevel = section.elevationOf(edgeElevation);
        const auto superelevation = edgeLevel ? std::nullopt : section.superelevation();
        double lean = superelevation ? superelevation->outsideLane : section[slope];
        if (edgeLevel && end > narrowest) lean = *edgeLevel / end;
        if (superelevation) section.turnWithRoad();
        section.set(slopeUsed, lean);
        const auto [beginCodes, endCodes] = edgeCodes(section);
        const auto inner = section.point(0, 0, beginCodes[0]);
        if (edgeLevel) section.turnWithRoad(inner, inner, inner); // it lies as high as it was told, and lacks no axis
        const auto outer = section.point(end, edgeLevel.value_or(end * lean), endCodes[0]);

        const Pavement pavement(section, {pave1, pave2, base, subBase});
        const auto innerEnd = pavement.below(section, inner, beginCodes);
        section.addCode(pavement.fill(section, innerEnd, pavement.below(section, outer, endCodes)).bottom, formation);
        section.join(pavement.bottom(innerEnd), formation);
    }
};

} // namespace

const SubassemblyClass lane{"Subassembly.Lane", makeCode<Lane>};
