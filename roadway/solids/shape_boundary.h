// The boundary of a shape as one closed chain of points.
#pragma once

#include "roadway/sections/subassembly_data.h"
#include "roadway/solids/problems.h"

#include <span>

/// A link of the boundary, with its points in the direction of the chain.
struct BoundaryLink {
    uint32_t link = 0;
    std::vector<uint32_t> points;
};

/// Joins the links in their order, by common points or by points at the same place. A link that is stored the other way
/// round is turned. Empty when they make no closed chain; the defects say why. Some are only noted: the chain then
/// passes over what is wrong.
std::vector<BoundaryLink> chainShapeLinks(const RvcSubassemblyData& section, std::span<const uint32_t> links,
                                          std::vector<BoundaryDefect>& defects);
