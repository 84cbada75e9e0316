#include "roadway/subassembly/run/section_code.h"

using namespace Subassembly;

constexpr Length width{"Width", 3, 10}; // metres, feet

struct Lane : Code {
    void inputs(Declaration& declare) const override { declare(side, width); }
    void draw(CrossSection& section) const override {
        const double end = section[width];
        section.link({section.point(0, 0, {"Crown"}), section.point(end, -0.02 * end, {"ETW"})}, {"Top"});
    }
};

extern "C" const SubassemblyLibrary* subassemblyLibrary() {
    static const SubassemblyClass classes[] = {{"Own.Lane", makeCode<Lane>}};
    static const SubassemblyLibrary library{.classes = classes};
    return &library;
}
