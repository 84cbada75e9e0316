// One lane beside others, or the only one of a narrow road.
#include "subassemblies/pavement.h"
#include "subassemblies/stock.h"

namespace {

constexpr Target edge{"Lane Edge", Target::offset};
constexpr Input<double> slope{"DefaultSlope", -0.02};
constexpr Length width{"Width", 3.5, 12}, pave1{"Pave1Depth", 0.04, 0.15}, pave2{"Pave2Depth", 0.08, 0.25},
    base{"BaseDepth", 0.2, 0.65}, subBase{"SubBaseDepth", 0.3, 1};
constexpr Output<double> slopeUsed{"Lane Slope"};

struct Lane : Code {
    void targets(Declaration& declare) const override { declare(edge); }
    void inputs(Declaration& declare) const override { declare(side, width, slope, pave1, pave2, base, subBase); }
    void outputs(Declaration& declare) const override { declare(slopeUsed, turnsWithRoad); }

    /// Points 0 and 1 are its inner and outer edge.
    void draw(CrossSection& section) const override {
        if (!section.isOnRoad()) section.set(turnsWithRoad, 1);
        const auto superelevation = section.superelevation();
        const double lean = superelevation ? superelevation->outsideLane : section[slope];
        if (superelevation) section.turnWithRoad();
        section.set(slopeUsed, lean);
        const double end = section.offsetOf(edge).value_or(section[width]);
        const auto inner = section.point(0, 0, Pavement::lane[0]);
        const auto outer = section.point(end, end * lean, Pavement::lane[0]);

        const Pavement pavement({section[pave1], section[pave2], section[base], section[subBase]});
        const auto innerEnd = pavement.below(section, inner, Pavement::lane);
        section.addCode(pavement.fill(section, innerEnd, pavement.below(section, outer, Pavement::lane)).bottom,
                        "Datum");
    }
};

} // namespace

const SubassemblyClass lane{"Subassembly.Lane", makeCode<Lane>};
