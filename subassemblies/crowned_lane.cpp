// Two lanes that fall away from the crown at which they hang.
#include "subassemblies/pavement.h"
#include "subassemblies/stock.h"

namespace {

// What differs between the two sides. The direction, -1 to the left and 1 to the right, gives
// offsets their sign, so one piece of code can draw both.
struct Lane {
    Target edge;
    Length width;
    Input<double> slope, baseSlope;
    Output<double> slopeUsed;
    int direction;
};
// The left lane must stay first: targets, outputs and the drawing reach the lanes by their index.
const Lane lanes[] = {
    {{"Left Edge", Target::offset},
     {"LeftLaneWidth", 3.5, 12, {11005, 11006}},
     {"DefaultLeftSlope", -0.02, {11009, 11010}},
     {"BaseLeftSlope", -0.02, {11011, 11012}},
     {"Left Lane Slope", {11080}},
     -1},
    {{"Right Edge", Target::offset},
     {"RightLaneWidth", 3.5, 12, {11007, 11008}},
     {"DefaultRightSlope", -0.02, {11025, 11026}},
     {"BaseRightSlope", -0.02, {11027, 11028}},
     {"Right Lane Slope", {11081}},
     1},
};
constexpr Length pave1{"Pave1Depth", 0.04, 0.15, {11013, 11014}}, pave2{"Pave2Depth", 0.08, 0.25, {11015, 11016}},
    base{"BaseDepth", 0.2, 0.65, {11017, 11018}}, subBase{"SubBaseDepth", 0.3, 1, {11019, 11020}};

struct CrownedLane : Code {
    void targets(Declaration& declare) const override { declare(lanes[0].edge, lanes[1].edge); }
    void inputs(Declaration& declare) const override {
        for (const Lane& lane : lanes)
            declare(lane.width, lane.slope, lane.baseSlope);
        declare(pave1, pave2, base, subBase);
    }
    void outputs(Declaration& declare) const override {
        declare(lanes[0].slopeUsed, lanes[1].slopeUsed, turnsWithRoad);
    }

    /// Draws both lanes. Points 0, 1 and 2 are the crown and the left and right edge of the surface.
    void draw(CrossSection& section) const override {
        if (!section.isOnRoad()) section.set(turnsWithRoad, 1);
        const Pavement pavement(section, {pave1, pave2, base, subBase});
        const auto crown = section.point(0, 0, Pavement::crown[0]);

        struct Edge {
            Pavement::Point point;
            double baseRise;
        };
        // Superelevation, where the road has it, takes the place of the slope that was entered,
        // and the base then runs parallel to the surface. Otherwise the second number is how much
        // the base departs from the surface at the edge: with a width of 3.5, a slope of -0.02 and
        // a base slope of -0.03 the surface drops by 0.07 and the base by 0.035 more.
        const auto edge = [&](const Lane& lane) {
            const double width = section.width(lane.edge, lane.width, lane.direction);
            const auto superelevation = section.superelevation(lane.direction);
            const double slope = superelevation ? superelevation->outsideLane : section[lane.slope];
            section.set(lane.slopeUsed, slope);
            return Edge{section.point(lane.direction * width, width * slope, Pavement::lane[0]),
                        superelevation ? 0 : width * (section[lane.baseSlope] - slope)};
        };
        // The left edge is made before the right one, and both after the crown, which gives the
        // points their numbers.
        const Edge left = edge(lanes[0]), right = edge(lanes[1]);
        section.turnWithRoad(crown, left.point, right.point);

        // Both halves share these points below the crown, so the layers meet there without a gap.
        const Pavement::End middle = pavement.below(section, crown, Pavement::crown);
        for (const auto& [point, baseRise] : {left, right}) {
            const auto links = pavement.fill(section, middle, pavement.below(section, point, Pavement::lane, baseRise));
            section.addCode(links.bottom, formation);
        }
    }
};

} // namespace

const SubassemblyClass crownedLane{"Subassembly.CrownedLane", makeCode<CrownedLane>};
