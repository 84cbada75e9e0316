// The layers below the surface of a road.
#pragma once

#include "roadway/subassembly/run/section_code.h"

#include <array>

/// Two courses of pavement, base and sub-base, between two ends. Layers without depth are left out, but for those whose
/// depth runs out along the road: their shape tapers to nothing, and the rest of them ends there.
class Pavement {
public:
    using Point = Subassembly::CrossSection::Point;
    /// The names of the points at an end: the surface, then the bottom of each layer.
    using EndCodes = std::array<Subassembly::Codes, 5>;
    static const EndCodes crown, lane, shoulder;
    static const EndCodes joint; ///< no names: the same pavement goes on there

    /// Takes the depths of up to four layers from the top down.
    Pavement(const Subassembly::CrossSection& section, std::initializer_list<Subassembly::Length> depths);

    /// The points at an end: that of the surface and those below it.
    using End = std::array<Point, 5>;
    /// Makes the points below one of the surface. Base and sub-base lie `baseRise` higher where they lean otherwise,
    /// but never above the layer on them.
    End below(Subassembly::CrossSection& section, const Point& surface, const EndCodes& codes,
              double baseRise = 0) const;

    const Point& bottom(const End& end) const { return end[count_]; }

    struct Sides {
        uint32_t bottom;               // the lowest link; without layers the surface itself
        std::vector<uint32_t> outside; // the upright links at the outer end, from the top down
    };
    /// Draws links and shapes from end to end.
    Sides fill(Subassembly::CrossSection& section, const End& inner, const End& outer) const;

private:
    struct Layer {
        size_t number; // its place in the tables of codes
        double bottom; // below the surface
        bool hasDepth;
    };
    std::array<Layer, 4> layers_;
    size_t count_ = 0;
};
