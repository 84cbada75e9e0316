// What other libraries ask of the cross-sections of corridors, by their ids.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/hooks/land_hooks.h"
#include "platform/views/graph_frame.h"
#include "roadway/sectioncorridor/region_intersections.h"
#include "roadway/sections/subassembly_data.h"

/// Collects all shapes that carry the code, numbered from 0. Boundaries: a line for each link, as the outline goes
/// through it; outlines: the polygon around the shape, then those around its holes.
Crvx::ErrorStatus collectSectionCorridorShapes(CxDbObjectId section, const std::string& code, ShapeLines& boundaries,
                                               ShapeLines& outlines);
/// Gives the corridor of a section, and the codes of its shapes.
Crvx::ErrorStatus sectionCorridorSourceQuery(CxDbObjectId section, CxDbObjectId& source,
                                             std::vector<std::string>& shapeCodes);
/// Tells whether a section is one of the corridor. eInvalidInput: it is a section of something else.
Crvx::ErrorStatus isSectionOfCorridor(CxDbObjectId section, CxDbObjectId corridor);

/// The ends of the part of a segment, given as (along, offset, elevation), that a section view shows, where they lie in
/// the drawing. None: the segment lies outside.
std::optional<std::pair<CxGePoint2d, CxGePoint2d>> clipSegmentToRange(const GraphFrame& frame, const CxGePoint3d& from,
                                                                      const CxGePoint3d& to);

// The names by which reports call the baselines of a section: "" when the corridor does not open.
std::string getSectionBaselineDisplayName(CxDbObjectId corridor, uint32_t baseline);
/// The name of the offset baseline when it has no alignment of its own; "" for a piece of a main baseline.
std::string getOffsetBaselineDisplayName(CxDbObjectId corridor, const RvcSectionCorridorDataKey& piece);

// ---- What only other modules call
/// Appends to a chain what a section view shows of a line: from where the line leaves the view the chain goes straight
/// on to where it comes back.
void appendClippedSectionSegments(const GraphFrame& frame, std::span<const CxGePoint3d> line, CxGePoint3dArray& chain);
/// The side to which all points lie from the first one; none when they lie on both, or less than a centimetre away.
std::optional<AlignmentSide> allPointsOnOneSide(const RvcSubassemblyData& section);
