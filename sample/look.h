// How the sample road looks in pictures.
#pragma once

#include "platform/host/db/object_id.h"

struct SampleCorridor;

/// Asphalt, kerbs and paths in greys, ditches and slopes green; edges of the carriageway white, the ends of cuts red
/// and those of fills green. In models each has its material, and the ground is left out, which would hide the cuts.
void styleSample(CxDbDatabase& drawing, const SampleCorridor& sample);

/// A code set for cross-sections on a sheet, like the one that is given: but offsets and elevations of points stand
/// upright along the lower edge of their views.
CxDbObjectId addSheetCodes(CxDbObjectId codeSet);

/// A style for sections that are only measured.
CxDbObjectId hiddenSections(CxDbDatabase& drawing);
