// Cross-sections that a line in plan cuts out of a corridor at any angle.
#pragma once

#include "roadway/corridor/model/baseline.h"
#include "roadway/solids/problems.h"

#include <span>

/// A straight piece of a line in plan.
struct CutLinePiece {
    CxGePoint2d start, end;
    double offset = 0; // of the start, along the whole line
};
/// Splits a line into straight pieces; vertices on a straight way become one piece. Empty with fewer than two.
std::vector<CutLinePiece> cutLinePieces(std::span<const CxGePoint2d> vertices, double startOffset = 0);

/// The regions that sweep what lies between two stations: the first one, and those into which it goes on from there.
std::vector<uint32_t> regionsBetween(const CorridorBaseline& baseline, uint32_t first, const StationSpan& stations);
/// A number that changes with the results of these regions.
uint64_t revisionBetween(const CorridorBaseline& baseline, uint32_t first, const StationSpan& stations);

/// The section of what one assembly baseline of a region sweeps between two stations, ends included; the empty name
/// means the main one. Both ends are to lie beyond the line. A stretch that reaches into regions behind this one is cut
/// as if they were one.
///
/// Each subassembly has the points, links and shapes that the line cuts, with their codes, as if the assembly had been
/// applied there: offsets count along the line, elevations are those of the drawing.
struct RegionCut {
    std::optional<RvcRoadwayStateData> section; // none: the line cuts nothing
    SolidProblems problems;
};
RegionCut cutRegion(const CorridorBaseline& baseline, uint32_t region, std::string_view assemblyBaseline,
                    const StationSpan& stations, std::span<const CutLinePiece> line);
