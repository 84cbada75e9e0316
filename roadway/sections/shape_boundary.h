// The boundary of a shape as one closed chain of points.
#pragma once

#include "roadway/sections/subassembly_data.h"

#include <span>
#include <vector>

/// A defect in the boundary of a shape. Only errors keep the shape from being closed.
struct BoundaryDefect {
    enum Code : uint32_t {
        linkMissing = 1,
        tooFewPoints = 2,
        gap = 3,
        noLinks = 4,
        notClosed = 5,
        repeatedPoint = 6,
    };

    Code code{};
    uint32_t link = noIndex;

    bool isError() const { return code == gap || code == noLinks || code == notClosed; }
    bool operator==(const BoundaryDefect&) const = default;
};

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

/// Whether links lead all around a shape, or lie in one point: a user may have removed one. An open shape encloses
/// nothing.
bool isClosedBoundary(const RvcSubassemblyData& section, std::span<const uint32_t> links);
