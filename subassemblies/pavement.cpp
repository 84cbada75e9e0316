/*
 * Turns a list of layer depths into the points, links and shapes beneath a road surface. The
 * constructor keeps the layers to be drawn with their summed depth, below() makes a point for each
 * of them under a surface point, and fill() joins two such ends. Both ends must come from the same
 * Pavement, since their points are matched by index.
 */
#include "subassemblies/pavement.h"

using namespace Subassembly;

namespace {

const Codes surface{"Top", "Pave"};
const std::array<Codes, 5> bottoms{{{}, {"Pave1"}, {"Pave2"}, {"Base"}, {"SubBase"}}}, &materials = bottoms;
constexpr size_t base = 3;

} // namespace

const Pavement::EndCodes Pavement::crown{{{"Crown"}, {"Crown_Pave1"}, {"Crown_Pave2"}, {"Crown_Base"}, {"Crown_Sub"}}};
const Pavement::EndCodes Pavement::lane{{{"ETW"}, {"ETW_Pave1"}, {"ETW_Pave2"}, {"ETW_Base"}, {"ETW_Sub"}}};
const Pavement::EndCodes Pavement::shoulder{{{"EPS"}, {"EPS_Pave1"}, {"EPS_Pave2"}, {"EPS_Base_In"}, {"EPS_Sub_In"}}};
const Pavement::EndCodes Pavement::joint{};

Pavement::Pavement(const CrossSection& section, std::initializer_list<Length> depths) {
    double bottom = 0;
    size_t number = 0;
    for (const Length& each : depths) {
        const double depth = section[each];
        ++number;
        // Skipping keeps the number: depths 0.04, 0 and 0.2 with the second not driven leave layer
        // 1 at 0.04 and layer 3 at 0.24, so codes still fit.
        if (depth <= 0 && !section.isDriven(each)) continue;
        bottom += std::max(depth, 0.0);
        layers_[count_++] = {number, bottom, depth > 0};
    }
}

Pavement::End Pavement::below(CrossSection& section, const Point& surface, const EndCodes& codes,
                              double baseRise) const {
    End end{surface};
    for (size_t i = 0; i < count_; ++i) {
        const auto& [number, bottom, hasDepth] = layers_[i];
        const double elevation = surface.elevation - bottom + (number >= base ? baseRise : 0);
        // The minimum stops a raised base from crossing the layer above: bottom 0.24 with a rise
        // of 0.3 would give +0.06, but stays at the -0.04 before it.
        end[i + 1] =
            section.point(surface.offset, std::min(elevation, end[i].elevation), hasDepth ? codes[number] : Codes());
    }
    return end;
}

Pavement::Sides Pavement::fill(CrossSection& section, const End& inner, const End& outer) const {
    Sides sides{section.link({inner[0], outer[0]}, surface), {}};
    sides.outside.reserve(count_);
    for (size_t i = 1; i <= count_; ++i) {
        const Layer& layer = layers_[i - 1];
        const uint32_t above = sides.bottom, outside = section.link({outer[i - 1], outer[i]});
        sides.bottom = section.link({inner[i], outer[i]}, layer.hasDepth ? bottoms[layer.number] : Codes());
        section.shape({above, outside, sides.bottom, section.link({inner[i - 1], inner[i]})}, materials[layer.number]);
        sides.outside.push_back(outside);
    }
    return sides;
}
