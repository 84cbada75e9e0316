// Which code has drawn results. Undo brings these back, but not the code files.
#pragma once

#include "platform/host/db/field_list.h"

#include <set>

struct CorridorBaseline;
struct CorridorRegion;

/// A signature of the code files of subassemblies as they are now.
uint64_t codeOf(const std::set<CxDbObjectId>& subassemblies);
/// Files for undo which code has drawn a region, or all of a baseline. It comes back out of date when that was replaced
/// meanwhile.
void fileCode(FieldList& file, CorridorRegion& region);
void fileCode(FieldList& file, CorridorBaseline& baseline);
