// A new course on an old pavement: on what is left after milling, on a course that levels it, or on both.
//
// The cross slope of the old pavement stays where it comes near the one that the road should have, else it is
// corrected. In a superelevated bend that is the slope of the superelevation. The new surface then lies as low as the
// old one allows.
#include "platform/framework/resource_texts.h"
#include "subassemblies/stock.h"

namespace {

constexpr ResourceText noOldPavement{13598, stockModule};

constexpr Target oldSurface{"Existing Pavement", Target::surface};
constexpr Choice side = sideWithTexts(13505);
constexpr Length overlayDepth{"OverlayDepth", 0.05, 0.15, {13509, 13510}},
    millDepth{"MillDepth", 0.04, 0.15, {13511, 13512}}, levelDepth{"LevelDepth", 0.02, 0.05, {13513, 13514}};

/// The names of one lane's parameters; a crown has two of them.
struct Lane {
    Length width;
    Input<double> slope, tolerance;
    Output<double> oldSlope, rightSlope, newSlope, least, clearance;
    Output<int32_t> control;
    int direction;
};
constexpr Lane single[] = {{{"Width", 3.5, 12, {13515, 13516}},
                            {"DefaultSlope", -0.02, {13517, 13518}},
                            {"SlopeTolerance", 0.005, {13519, 13520}},
                            {"EG Slope", {13580}},
                            {"Design Cross Slope", {13595}},
                            {"Corrected Cross Slope", {13581}},
                            {"Minimum Level Depth", {13582}},
                            {"Minimum Clearance", {13583}},
                            {"Control Point Index", {13584}},
                            1}};
constexpr Lane crown[] = {{{"LeftWidth", 3.5, 12, {13521, 13522}},
                           {"LeftDefaultSlope", -0.02, {13523, 13524}},
                           {"LeftSlopeTolerance", 0.005, {13525, 13526}},
                           {"Left EG Slope", {13585}},
                           {"Left Design Cross Slope", {13596}},
                           {"Left Corrected Cross Slope", {13586}},
                           {"Left Minimum Level Depth", {13587}},
                           {"Left Minimum Clearance", {13588}},
                           {"Left Control Point Index", {13589}},
                           -1},
                          {{"RightWidth", 3.5, 12, {13527, 13528}},
                           {"RightDefaultSlope", -0.02, {13529, 13530}},
                           {"RightSlopeTolerance", 0.005, {13531, 13532}},
                           {"Right EG Slope", {13590}},
                           {"Right Design Cross Slope", {13597}},
                           {"Right Corrected Cross Slope", {13591}},
                           {"Right Minimum Level Depth", {13592}},
                           {"Right Minimum Clearance", {13593}},
                           {"Right Control Point Index", {13594}},
                           1}};

const Codes top{"Top", "Overlay"}, crownCodes{"Crown", "Crown_Overlay"}, edgeCodes{"ETW", "ETW_Overlay"},
    overlay{"Overlay"}, level{"Level"}, mill{"Mill"};

/// The levels at an edge of a lane, one below the other: the new surface, the bottom of the overlay, the old surface,
/// and what milling leaves of it.
using Column = std::array<CrossSection::Point, 4>;
enum Level { surface, bottom, old, milled };
using Line = std::vector<CrossSection::Point>;

/// A lane between its edges. The old surface has ruts, and milling takes as much of it everywhere.
struct Courses {
    const Column &inner, &outer;
    const Line& ruts;
    const double cut;

    uint32_t link(CrossSection& section, Level level) const {
        Line bends = level == old || level == milled ? ruts : Line();
        for (CrossSection::Point& bend : bends)
            bend.elevation -= level == milled ? cut : 0;
        return section.linkThrough({inner[level], outer[level]}, bends);
    }
    /// Draws what lies between two levels. Gives the link along the lower one.
    uint32_t fill(CrossSection& section, Level above, Level below, const Codes& material) const {
        const uint32_t upper = link(section, above), outside = section.link({outer[above], outer[below]}),
                       lower = link(section, below), inside = section.link({inner[above], inner[below]});
        section.shape({upper, outside, lower, inside}, material);
        return lower;
    }
};

/// Finds the bends of a line between its ends, at each station as many: only sections that agree in that can be joined
/// along the road. Ruts and humps stay; what lies nearest to the line between its neighbours goes.
Line bendsOf(Line line) {
    constexpr size_t count = 10; // the ends, two ruts with three bends each, and a crown beside that of the road
    // Twice the area of the triangle with both neighbours
    const auto areaAt = [&](size_t i) {
        const CrossSection::Point &last = line[i - 1], &next = line[i + 1];
        return std::abs((line[i].offset - last.offset) * (next.elevation - last.elevation) -
                        (next.offset - last.offset) * (line[i].elevation - last.elevation));
    };
    while (line.size() > 2) {
        size_t flattest = 1;
        for (size_t i = 2; i + 1 < line.size(); ++i)
            if (areaAt(i) < areaAt(flattest)) flattest = i;
        constexpr double straight = 1e-6;
        if (line.size() <= count && areaAt(flattest) > straight) break;
        line.erase(line.begin() + ptrdiff_t(flattest));
    }
    while (line.size() < count) {
        size_t widest = 1;
        const auto widthAt = [&](size_t i) { return std::abs(line[i].offset - line[i - 1].offset); };
        for (size_t i = 2; i < line.size(); ++i)
            if (widthAt(i) > widthAt(widest)) widest = i;
        const CrossSection::Point &from = line[widest - 1], &to = line[widest];
        line.insert(line.begin() + ptrdiff_t(widest),
                    {(from.offset + to.offset) / 2, (from.elevation + to.elevation) / 2, 0});
    }
    return {line.begin() + 1, line.end() - 1};
}

template <bool isCrown, bool mills, bool levels> struct Overlay : Code {
    static constexpr std::span<const Lane> lanes =
        isCrown ? std::span<const Lane>(crown) : std::span<const Lane>(single);

    void targets(Declaration& declare) const override { declare(oldSurface); }
    void inputs(Declaration& declare) const override {
        if (!isCrown) declare(side);
        for (const Lane& lane : lanes)
            declare(lane.width, lane.slope, lane.tolerance);
        declare(overlayDepth);
        if (mills) declare(millDepth);
        if (levels) declare(levelDepth);
    }
    void outputs(Declaration& declare) const override {
        for (const Lane& lane : lanes) {
            declare(lane.oldSlope, lane.rightSlope, lane.newSlope, lane.control, lane.clearance);
            if (levels) declare(lane.least);
        }
    }

    void draw(CrossSection& section) const override {
        const double cut = mills ? section[millDepth] : 0, least = levels ? section[levelDepth] : 0;
        const double oldCrown = oldHeight(section, 0, 0);
        struct Edge {
            double offset, oldHeight;
            double rise;   // of the new surface, from the crown
            double wanted; // the height at the crown with which the overlay just keeps its distance all along the lane
            Line ruts;
        };
        std::array<Edge, lanes.size()> edges;
        // The bottom of the overlay at the crown: courses that level lift it, milling alone lowers it
        double base = oldCrown - cut + least;
        const Lane* controlling = nullptr; // null: the crown holds all lanes at their height
        for (size_t i = 0; i < lanes.size(); ++i) {
            const Lane& lane = lanes[i];
            const double width = section[lane.width], offset = lane.direction * width;
            const auto superelevation = section.superelevation(lane.direction);
            const double rightSlope = superelevation ? superelevation->outsideLane : section[lane.slope];
            const double oldEdge = oldHeight(section, offset, width * rightSlope);
            const double oldSlope = (oldEdge - oldCrown) / width;
            const bool isGood = std::abs(oldSlope - rightSlope) <= section[lane.tolerance];
            const double newSlope = isGood ? oldSlope : rightSlope;

            // The old pavement may have its crown beside that of the road
            double wanted = oldEdge - cut + least - newSlope * width;
            const Line ground = section.groundLine(oldSurface, 0, offset);
            for (const CrossSection::Point& bend : ground) {
                const double there = bend.elevation - cut + least - newSlope * std::abs(bend.offset);
                wanted = levels ? std::max(wanted, there) : std::min(wanted, there);
            }
            edges[i] = {offset, oldEdge, newSlope * width, wanted, {}};
            if (section.isOnRoad())
                edges[i].ruts = bendsOf(ground.empty() ? Line{{0, oldCrown, 0}, {offset, oldEdge, 0}} : ground);
            constexpr double rounding = 1e-6; // a lane whose slope stays wants what the crown has
            if (levels ? wanted > base + rounding : wanted < base - rounding) {
                base = wanted;
                controlling = &lane;
            }
            section.set(lane.oldSlope, oldSlope);
            section.set(lane.rightSlope, rightSlope);
            section.set(lane.newSlope, newSlope);
        }
        for (const Lane& lane : lanes)
            section.set(lane.control, int32_t{controlling == &lane});

        const auto column = [&](const Edge& edge, const Codes& codes) -> Column {
            const double height = base + edge.rise;
            return {section.point(edge.offset, height + section[overlayDepth], codes),
                    section.point(edge.offset, height), section.point(edge.offset, edge.oldHeight),
                    section.point(edge.offset, edge.oldHeight - cut)};
        };
        const Column middle = column({0, oldCrown, 0, 0, {}}, crownCodes);
        std::vector<Column> outer;
        for (const Edge& edge : edges)
            outer.push_back(column(edge, edgeCodes));
        constexpr Level lowest = levels ? milled : bottom; // on which the road is built
        for (size_t i = 0; i < lanes.size(); ++i) {
            const Courses courses{middle, outer[i], edges[i].ruts, cut};
            const double atCrown = oldCrown - cut + least;
            section.set(lanes[i].clearance, levels ? least + base - std::max(edges[i].wanted, atCrown)
                                                   : cut + std::min(edges[i].wanted, atCrown) - base);
            if (levels) section.set(lanes[i].least, least);
            section.link({middle[surface], outer[i][surface]}, top);
            uint32_t built = courses.fill(section, surface, bottom, overlay);
            if (levels) built = courses.fill(section, bottom, milled, level);
            section.addCode(built, formation);
            if (mills) courses.fill(section, old, lowest, mill);
        }
        if (!isCrown) section.join(middle[lowest], formation);
    }

private:
    static double oldHeight(const CrossSection& section, double offset, double layoutRise) {
        if (!section.isOnRoad()) return layoutRise - section[overlayDepth];
        const auto height = section.ground(oldSurface, offset);
        if (!height) throw std::runtime_error(resourceText(noOldPavement));
        return *height;
    }
};

} // namespace

const SubassemblyClass overlays[] = {
    {"Subassembly.Overlay_Level_1Lane_1Side", makeCode<Overlay<false, false, true>>},
    {"Subassembly.Overlay_Mill_1Lane_1Side", makeCode<Overlay<false, true, false>>},
    {"Subassembly.Overlay_Mill_Level_1Lane_1Side", makeCode<Overlay<false, true, true>>},
    {"Subassembly.Overlay_Level_Crown", makeCode<Overlay<true, false, true>>},
    {"Subassembly.Overlay_Mill_Crown", makeCode<Overlay<true, true, false>>},
    {"Subassembly.Overlay_Mill_Level_Crown", makeCode<Overlay<true, true, true>>},
};
