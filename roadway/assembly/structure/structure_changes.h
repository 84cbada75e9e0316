// What becomes of a structure that was applied somewhere when its assembly is edited.
//
// Stations that users have edited keep the structure that they were edited in. Edits of the assembly go on in there: a
// subassembly that was replaced is replaced there too, one that was erased goes, and offset baselines get their new
// names.
#pragma once

#include "roadway/assembly/structure/assembly_data.h"

/// Notes which subassemblies have the places of erased ones that only an older structure has: in the same group, and
/// hanging from the same point. Assemblies of old drawings did not keep that.
void noteReplacements(RvcAssemblyData& now, const RvcAssemblyData& older);

/// Gives the offset baselines of an older structure the names that they have now. False: they have them already.
bool takeOverOffsetNames(RvcAssemblyData& older, const RvcAssemblyData& now);
