// Gives the point at which it hangs a name, for links that lead there.
#include "subassemblies/stock.h"

namespace {

constexpr Input<std::string_view> name{"PointName", "Mark", {13305, 13306}};

const Codes codes{"MarkedPoint"};

struct MarkPoint : Code {
    void inputs(Declaration& declare) const override { declare(name); }
    void draw(CrossSection& section) const override { section.mark(section[name], section.point(0, 0, codes)); }
};

} // namespace

const SubassemblyClass markPoint{"Subassembly.MarkPoint", makeCode<MarkPoint>};
