// One cross-section in place of several.
#pragma once

#include "roadway/sections/subassembly_data.h"

#include <span>

class CxDbDatabase;

/// Merges all points, links and shapes, in this order. Points at the same place become one, which has the codes of all.
RvcSubassemblyData mergeCrossSections(std::span<const RvcSubassemblyData* const> sections);

/// Gives subassemblies that run no code, so that results can be kept under their ids. The drawing
/// has them in a block of their own and gives the same ones every time. None: the drawing cannot take them in.
CxDbObjectIdArray getPlaceholderSubassemblies(CxDbDatabase& drawing, size_t count);
