// What other libraries ask of the cross-sections of corridors, by their ids.
#pragma once

#include "platform/land/hooks.h"

/// All that carry the code, numbered from 0. Boundaries: a line for each link, as the outline goes through it;
/// outlines: the polygon around the shape, then those around its holes.
Crvx::ErrorStatus collectSectionCorridorShapes(CxDbObjectId section, const std::string& code, ShapeLines& boundaries,
                                               ShapeLines& outlines);
/// The corridor, and the codes of the shapes.
Crvx::ErrorStatus sectionCorridorSourceQuery(CxDbObjectId section, CxDbObjectId& source,
                                             std::vector<std::string>& shapeCodes);
/// 3: it is a section of something else.
Crvx::ErrorStatus isSectionOfCorridor(CxDbObjectId section, CxDbObjectId corridor);
