// A gutter beside the lane and the curb behind it, cast in one piece.
#include "subassemblies/stock.h"

namespace {

constexpr Choice side = sideWithTexts(12505);
constexpr Length gutterWidth{"GutterWidth", 0.3, 1, {12509, 12510}};
constexpr Input<double> gutterSlope{"GutterSlope", -0.06, {12511, 12512}};
constexpr Length height{"CurbHeight", 0.12, 0.4, {12513, 12514}}, batter{"CurbFaceWidth", 0.02, 0.05, {12515, 12516}},
    width{"CurbWidth", 0.15, 0.5, {12517, 12518}};
constexpr Length depth{"Depth", 0.3, 1, {12519, 12520}}; // below the edge of the lane

const Codes flangeCodes{"Flange"}, flowlineCodes{"Flowline_Gutter"}, topCodes{"Top_Curb"}, backCodes{"Back_Curb"},
    bottomCodes{"Bottom_Curb"}, top{"Top", "Curb"}, bottom{formation}, concrete{"Curb"};

struct CurbAndGutter : Code {
    void inputs(Declaration& declare) const override {
        declare(side, gutterWidth, gutterSlope, height, batter, width, depth);
    }

    /// Draws gutter and curb. Points 0 to 3 run from the lane over the flow line to the top and the back of the curb.
    void draw(CrossSection& section) const override {
        const double gutter = section[gutterWidth], face = gutter + section[batter], back = face + section[width];
        const double flowline = gutter * section[gutterSlope], crest = flowline + section[height];
        const CrossSection::Point outline[] = {
            section.point(0, 0, flangeCodes),     section.point(gutter, flowline, flowlineCodes),
            section.point(face, crest, topCodes), section.point(back, crest, backCodes),
            section.point(back, -section[depth]), section.point(0, -section[depth], bottomCodes),
        };
        section.shape({section.link({outline[0], outline[1]}, top), section.link({outline[1], outline[2]}, top),
                       section.link({outline[2], outline[3]}, top), section.link({outline[3], outline[4]}),
                       section.link({outline[4], outline[5]}, bottom), section.link({outline[5], outline[0]})},
                      concrete);
        section.join(outline[5], formation);
    }
};

} // namespace

const SubassemblyClass curbAndGutter{"Subassembly.CurbAndGutter", makeCode<CurbAndGutter>};
