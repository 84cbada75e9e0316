// The slope from the edge of the road to the ground: up in a cut, down on a fill.
#include "subassemblies/stock.h"

namespace {

constexpr Target ground{"Ground", Target::surface};
constexpr Choice side = sideWithTexts(13105);
// Height per length
constexpr Input<double> cutSlope{"CutSlope", 0.5, {13109, 13110}}, fillSlope{"FillSlope", 0.5, {13111, 13112}};
constexpr Length layoutWidth{"LayoutWidth", 3, 10, {13113, 13114}}; // while there is no ground

const Codes cutHinge{"Hinge", "Hinge_Cut"}, fillHinge{"Hinge", "Hinge_Fill"}, cutEnd{"Daylight", "Daylight_Cut"},
    fillEnd{"Daylight", "Daylight_Fill"}, soil{"Top", formation, "Slope_Link"};

struct DaylightSlope : Code {
    void targets(Declaration& declare) const override { declare(ground); }
    void inputs(Declaration& declare) const override { declare(side, cutSlope, fillSlope, layoutWidth); }

    /// Draws the slope from point 0 to point 1. In a layout it goes up behind a ditch, else down.
    void draw(CrossSection& section) const override {
        const bool isCut = section.isInCut(ground).value_or(section.hangsAt("Ditch_Back"));
        const double slope = isCut ? section[cutSlope] : -section[fillSlope];
        const auto hinge = section.point(0, 0, isCut ? cutHinge : fillHinge);
        const double width = section[layoutWidth];
        const auto end =
            section.isOnRoad() ? section.reach(ground, hinge, slope) : CrossSection::Point{width, width * slope};
        section.link({hinge, section.point(end.offset, end.elevation, isCut ? cutEnd : fillEnd)}, soil);
        section.join(hinge, formation);
    }
};

} // namespace

const SubassemblyClass daylightSlope{"Subassembly.DaylightSlope", makeCode<DaylightSlope>};
