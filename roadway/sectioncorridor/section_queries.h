// What other libraries ask of the cross-sections of corridors, by their ids.
#pragma once

#include "platform/land/hooks.h"
#include "roadway/sectioncorridor/region_intersections.h"

/// All that carry the code, numbered from 0. Boundaries: a line for each link, as the outline goes through it;
/// outlines: the polygon around the shape, then those around its holes.
Crvx::ErrorStatus collectSectionCorridorShapes(CxDbObjectId section, const std::string& code, ShapeLines& boundaries,
                                               ShapeLines& outlines);
/// The corridor, and the codes of the shapes.
Crvx::ErrorStatus sectionCorridorSourceQuery(CxDbObjectId section, CxDbObjectId& source,
                                             std::vector<std::string>& shapeCodes);
/// 3: it is a section of something else.
Crvx::ErrorStatus isSectionOfCorridor(CxDbObjectId section, CxDbObjectId corridor);

// What reports call the baselines of a section: by their alignments. "" when the corridor does not open.
std::string getSectionBaselineDisplayName(CxDbObjectId corridor, uint32_t baseline);
/// The name of the offset baseline when it has no alignment of its own; "" for a piece of a main baseline.
std::string getOffsetBaselineDisplayName(CxDbObjectId corridor, const RvcSectionCorridorDataKey& piece);
