// Alignments and profiles that are made from feature lines.
#pragma once

#include "roadway/corridor/model/offset_baseline.h"

/// Brings an alignment and a profile in line with a feature line. Ids that do not open are passed over. False: nothing
/// was different, or the line is no longer than a point.
bool copyFeatureLine(CxDbObjectId line, CxDbObjectId alignment, CxDbObjectId profile);
/// Brings what an offset baseline has made from the feature line in line with it. False: nothing was different.
bool followFeatureLine(const OffsetBaseline& offset, CxDbObjectId line);
