// The cross-section between two results.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

#include <functional>
#include <span>
#include <utility>
#include <vector>

/// What one or several subassemblies have drawn for a cross-section.
struct DrawnSection {
    using Locate = std::function<CxGePoint3d(const RvcSubassemblyPointData&)>;

    /// What one has drawn that hangs at a place in the assembly; `locate` gives the places of points.
    DrawnSection(const RvcSubassemblyData& drawn, const CxGeVector3d& place, const Locate& locate);
    void add(const DrawnSection& other);

    RvcSubassemblyData data;      // from where the first subassembly hangs
    CxGeVector3d place;           // of that in the assembly
    CxGePoint3dArray points;      // the places of its points, in the assembly or in the drawing
    CxGePoint3dArray origins;     // where the subassemblies hang, like the points
    std::vector<uint32_t> owners; // of the points, by their places among the origins
};

/// Which of two cross-sections have something of a subassembly.
struct DrawnWhere {
    std::pair<uint32_t, uint32_t> group; // of the assembly; any numbers
    bool before = false, behind = false;
};
/// Puts subassemblies together that take turns: of a group one draws before and another one behind, like the slopes of
/// a cut and of a fill. They go on as each other. All others stay alone. Gives their places in the list.
std::vector<std::vector<size_t>> findTurns(std::span<const DrawnWhere> subassemblies);

/// The places that the points of a cross-section have in another one of the same subassemblies: those of the points as
/// which they go on. One that a user has added to a link lies on the way between its ends; what else the other one
/// lacks comes out of the point from which a link leads there, or out of the place at which the subassembly hangs.
CxGePoint3dArray placesInOther(const DrawnSection& here, const DrawnSection& there);

/// What becomes of points, links and shapes that only one of two results has.
enum class LooseParts {
    end,    // they end at their result, as solids and areas do
    shrink, // they get smaller until the other result has nothing of them, as surfaces do
};

/// The cross-section between two results that follow each other; `share` is the part of the way to the second one. Each
/// point lies on the straight line between its places in the assembly at both.
///
/// Points, links and shapes go on as those with the same codes, in their order and so that they move least. The points
/// carry no station.
RvcRoadwayStateData betweenResults(RvcRoadwayStateData before, RvcRoadwayStateData behind, double share,
                                   LooseParts loose);
