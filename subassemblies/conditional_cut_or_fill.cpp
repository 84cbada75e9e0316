// Lets what hangs from it be drawn in a cut only, or on a fill only.
#include "subassemblies/stock.h"

namespace {

constexpr Target ground{"Ground", Target::surface};
constexpr Choice type{"Type", {"Cut", "Fill"}};
constexpr Length least{"MinimumDistance", 0, 0}, most{"MaximumDistance", 1000, 3000}; // from the ground, upright
constexpr Length layoutWidth{"LayoutWidth", 2, 6};
constexpr Input<double> layoutGrade{"LayoutGrade", 0.5};

struct ConditionalCutOrFill : Code {
    void targets(Declaration& declare) const override { declare(ground); }
    void inputs(Declaration& declare) const override { declare(side, layoutWidth, layoutGrade, type, least, most); }

    /// In a layout its branches lie apart.
    void draw(CrossSection& section) const override {
        const auto begin = section.point(0, 0);
        const bool isFill = section[type] == 1;
        if (!section.isOnRoad()) {
            const double width = section[layoutWidth], rise = width * section[layoutGrade];
            const auto end = section.point(width, isFill ? -rise : rise);
            section.link(begin, end);
            section.attachAt(end);
            return;
        }
        section.attachAt(begin);
        const auto above = section.ground(ground, 0);
        const double distance = isFill ? -above.value_or(0) : above.value_or(0);
        if (!above || distance < section[least] || distance > section[most]) section.leaveOutFollowing();
    }
};

} // namespace

const SubassemblyClass conditionalCutOrFill{"Subassembly.ConditionalCutOrFill", makeCode<ConditionalCutOrFill>};
