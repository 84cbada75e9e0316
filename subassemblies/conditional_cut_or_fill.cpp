// Lets what hangs from it be drawn in a cut only, or on a fill only.
#include "subassemblies/stock.h"

namespace {

constexpr Target ground{"Ground", Target::surface};
constexpr Choice side = sideWithTexts(11805);
constexpr Length layoutWidth{"LayoutWidth", 2, 6, {11809, 11810}};
constexpr Input<double> layoutGrade{"LayoutGrade", 0.5, {11811, 11812}};
constexpr Choice type{"Type", {{{"Cut", 11815}, {"Fill", 11816}}}, 0, {11813, 11814}};
// Distances from the ground, measured upright
constexpr Length least{"MinimumDistance", 0, 0, {11817, 11818}}, most{"MaximumDistance", 1000, 3000, {11819, 11820}};

struct ConditionalCutOrFill : Code {
    void targets(Declaration& declare) const override { declare(ground); }
    void inputs(Declaration& declare) const override { declare(side, layoutWidth, layoutGrade, type, least, most); }

    /// Draws what the condition says. In a layout the branches lie apart, and each says when it is drawn.
    void draw(CrossSection& section) const override {
        const auto begin = section.point(0, 0);
        const bool isFill = section[type] == 1;
        if (!section.isOnRoad()) {
            const double width = section[layoutWidth], rise = width * section[layoutGrade];
            const auto end = section.point(width, isFill ? -rise : rise);
            section.link({begin, end});
            section.attachAt(end);
            section.explainBy(CrossSection::Scheme::slope);
            return;
        }
        section.attachAt(begin);
        const double distance = std::abs(section.ground(ground, 0).value_or(0));
        if (section.isInCut(ground) != !isFill || distance < section[least] || distance > section[most])
            section.leaveOutFollowing();
    }
};

} // namespace

const SubassemblyClass conditionalCutOrFill{"Subassembly.ConditionalCutOrFill", makeCode<ConditionalCutOrFill>};
