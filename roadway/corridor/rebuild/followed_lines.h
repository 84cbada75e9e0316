// Alignments and profiles that are made from feature lines.
#pragma once

#include "platform/host/db/object_id.h"

/// Brings an alignment and a profile in line with a feature line. Ids that do not open are passed over. False: nothing
/// was different, or the line is no longer than a point.
bool copyFeatureLine(CxDbObjectId line, CxDbObjectId alignment, CxDbObjectId profile);
