// One cross-section in place of several.
#pragma once

#include "roadway/sections/subassembly_data.h"

#include <span>

class CxDbDatabase;

/// All points, links and shapes, in this order. Points at the same place become one, which has the codes of all.
RvcSubassemblyData mergeCrossSections(std::span<const RvcSubassemblyData* const> sections);

/// Subassemblies that run no code: results are kept under their ids. The drawing has them in a block of their own and
/// gives the same ones every time.
CxDbObjectIdArray getPlaceholderSubassemblies(CxDbDatabase& drawing, size_t count);
