// Two structures of one assembly: the one that it has now, and an older one, with which stations of a corridor were
// built that users have edited since.
#pragma once

#include "roadway/assembly/structure/assembly_data.h"

/// Notes which subassemblies have the places of erased ones that only an older structure has: in the same group, and
/// hanging from the same point. Assemblies of old drawings did not keep that.
void noteReplacements(RvcAssemblyData& now, const RvcAssemblyData& older);

/// Gives the offset baselines of an older structure the names that they have now. False: they have them already.
bool takeOverOffsetNames(RvcAssemblyData& older, const RvcAssemblyData& now);
