// Which code has drawn results. Undo brings these back, but not the code files.
#pragma once

#include "platform/host/db/field_list.h"
#include "roadway/common/revision.h"

#include <set>
#include <span>

struct CorridorRegion;

/// A signature of the code files of subassemblies as they are now.
uint64_t codeOf(const std::set<CxDbObjectId>& subassemblies);
/// Files for undo which code has drawn regions. They come back out of date when it was replaced meanwhile.
void fileCode(FieldList& file, std::span<const CorridorRegion> regions, BuildRecord& build);
