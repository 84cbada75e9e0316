// How the sample road looks in pictures.
#pragma once

#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

#include <string_view>

struct SampleCorridor;

/// Colours the sample: asphalt, kerbs and paths grey, ditches and slopes green, edges of the carriageway white, ends of
/// cuts red and of fills green. In models each has its material, and the ground is left out, which would hide the cuts.
void styleSample(CxDbDatabase& drawing, const SampleCorridor& sample);

/// Makes a code set for cross-sections on a sheet, like the one that is given, except that offsets and elevations of
/// points stand upright along the lower edge of their views.
CxDbObjectId addSheetCodes(CxDbObjectId codeSet);

/// Writes on a sheet of cross-sections what they are, and what its lines and colours stand for.
void addSheetLegend(CxDbDatabase& drawing, const CxGePoint2d& upperLeft, std::string_view title);

/// A style for sections that are only measured.
CxDbObjectId hiddenSections(CxDbDatabase& drawing);
