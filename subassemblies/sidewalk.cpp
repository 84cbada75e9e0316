// A walk that drains towards the road.
#include "subassemblies/stock.h"

namespace {

constexpr Target outerEdge{"Sidewalk Edge", Target::offset};
constexpr Choice side = sideWithTexts(12705);
constexpr Length width{"Width", 2, 6, {12709, 12710}};
constexpr Input<double> slope{"Slope", 0.02, {12711, 12712}};
constexpr Length depth{"Depth", 0.1, 0.35, {12713, 12714}};

const Codes innerCodes{"Sidewalk_In"}, outerCodes{"Sidewalk_Out"}, top{"Top", "Sidewalk"}, bottom{formation},
    material{"Sidewalk"};

struct Sidewalk : Code {
    void targets(Declaration& declare) const override { declare(outerEdge); }
    void inputs(Declaration& declare) const override { declare(side, width, slope, depth); }

    /// Draws the walk. Points 0 and 1 are its inner and outer edge.
    void draw(CrossSection& section) const override {
        // A positive slope lifts the outer edge, so water runs to the inner one: width 2 and slope
        // 0.02 give a rise of 0.04.
        const double end = section.width(outerEdge, width), rise = end * section[slope];
        const auto inner = section.point(0, 0, innerCodes), outer = section.point(end, rise, outerCodes);
        // The depth is taken straight down at both edges, which keeps the underside parallel to
        // the top: with depth 0.1 it lies at -0.1 and -0.06.
        const auto below = section.point(0, -section[depth]), outerBelow = section.point(end, rise - section[depth]);
        // Links in the braces are made from left to right, and they go round the walk: top, outer
        // side, bottom, inner side.
        section.shape({section.link({inner, outer}, top), section.link({outer, outerBelow}),
                       section.link({below, outerBelow}, bottom), section.link({below, inner})},
                      material);
        section.join(below, formation);
    }
};

} // namespace

const SubassemblyClass sidewalk{"Subassembly.Sidewalk", makeCode<Sidewalk>};
