// A ditch beside the road: down, level, and up again. On a fill there is none.
#include "subassemblies/stock.h"

namespace {

constexpr Target ground{"Ground", Target::surface};
constexpr Choice side = sideWithTexts(12905);
constexpr Input<double> foreSlope{"ForeSlopeSlope", 0.5, {12909, 12910}}; // height per length
constexpr Length depth{"DitchDepth", 0.5, 1.5, {12911, 12912}}, bottomWidth{"BottomWidth", 0.5, 1.5, {12913, 12914}};
constexpr Input<double> backSlope{"BackSlopeSlope", 0.5, {12915, 12916}};
constexpr Length backHeight{"BackSlopeHeight", 0.5, 1.5, {12917, 12918}};

const CodeList hingeCodes{"Hinge_Cut"}, inCodes{"Ditch_In"}, outCodes{"Ditch_Out"}, backCodes{"Ditch_Back"},
    soil{"Top", "Datum", "Ditch"};

struct Ditch : Code {
    void targets(Declaration& declare) const override { declare(ground); }
    void inputs(Declaration& declare) const override {
        declare(side, foreSlope, depth, bottomWidth, backSlope, backHeight);
    }
    /// What follows hangs from the end of the ditch, on a fill from its beginning.
    void draw(CrossSection& section) const override {
        const auto hinge = section.point(0, 0, hingeCodes);
        section.attachAt(hinge);
        if (section.ground(ground, 0).value_or(0) < 0) return;

        const auto in = section.point(section[depth] / section[foreSlope], -section[depth], inCodes);
        const auto out = section.point(in.offset + section[bottomWidth], in.elevation, outCodes);
        const auto back = section.point(out.offset + section[backHeight] / section[backSlope],
                                        out.elevation + section[backHeight], backCodes);
        section.link(hinge, in, soil);
        section.link(in, out, soil);
        section.link(out, back, soil);
        section.attachAt(back);
    }
};

} // namespace

const SubassemblyClass ditch{"Subassembly.Ditch", makeCode<Ditch>};
