// Drawing surfaces for modules that show them before there is one.
#pragma once

#include "platform/geometry/point.h"

#include <span>

class CxDbObjectId;
class TesStreamCxGi;

/// Draws the surface through the points as far as it lies inside the boundary: one shell in the colour of the stream,
/// with a material that may be null. Nothing for a boundary that is no polygon.
void drawTinPreview(TesStreamCxGi& out, std::span<const CxGePoint3d> points, const CxGePoint3dArray& boundary,
                    CxDbObjectId material);
