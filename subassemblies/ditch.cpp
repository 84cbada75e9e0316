// A ditch beside the road: down, level, and up again. On a fill there is none.
#include "subassemblies/stock.h"

namespace {

constexpr Target ground{"Ground", Target::surface};
constexpr Choice side = sideWithTexts(12905);
constexpr Input<double> foreSlope{"ForeSlopeSlope", 0.5, {12909, 12910}}; // height per length
constexpr Length depth{"DitchDepth", 0.5, 1.5, {12911, 12912}}, bottomWidth{"BottomWidth", 0.5, 1.5, {12913, 12914}};
constexpr Input<double> backSlope{"BackSlopeSlope", 0.5, {12915, 12916}};
constexpr Length backHeight{"BackSlopeHeight", 0.5, 1.5, {12917, 12918}};

const Codes hingeCodes{"Hinge_Cut"}, inCodes{"Ditch_In"}, outCodes{"Ditch_Out"}, backCodes{"Ditch_Back"},
    soil{"Top", formation, "Ditch"};

struct Ditch : Code {
    void targets(Declaration& declare) const override { declare(ground); }
    void inputs(Declaration& declare) const override {
        declare(side, foreSlope, depth, bottomWidth, backSlope, backHeight);
    }
    /// Draws the ditch. Points 0 to 3 run from the road to its end. On a fill only the first is there, so that what
    /// hangs from the last point goes on from the road.
    void draw(CrossSection& section) const override {
        if (!section.isInCut(ground).value_or(true)) {
            section.point(0, 0);
            return;
        }
        const auto hinge = section.point(0, 0, hingeCodes);
        const auto in = section.point(section[depth] / section[foreSlope], -section[depth], inCodes);
        const auto out = section.point(in.offset + section[bottomWidth], in.elevation, outCodes);
        const auto back = section.point(out.offset + section[backHeight] / section[backSlope],
                                        out.elevation + section[backHeight], backCodes);
        section.link({hinge, in}, soil);
        section.link({in, out}, soil);
        section.link({out, back}, soil);
        section.join(hinge, formation);
    }
};

} // namespace

const SubassemblyClass ditch{"Subassembly.Ditch", makeCode<Ditch>};
