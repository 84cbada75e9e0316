// What subassemblies aim at, as rows: those by layer follow the objects of their layers, and regions take the targets
// of an assembly over to another one.
#pragma once

#include "roadway/subassembly/run/parameter_tables.h"

#include <span>

class RvcDbCorridor;

/// The logical names of the subassemblies in one region, with their targets and layers.
RvcParameterTable collectTargetParameters(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region);

/// Takes up the objects that lie on the layers of the rows now. Layers without such objects go, and a layer joins when
/// all its objects are aimed at. Gives the rows that have changed.
///
/// Feature lines that follow this corridor, or one that is built from it, are no targets: the corridor would run after
/// itself.
RvcParameterTable refreshLayerTargets(const RvcParameterTable& rows, const RvcDbCorridor& corridor);

/// Each row of the second table takes over the targets of one in the first: of the same kind, for a subassembly of the
/// same class and side. Each row is used once; an equal logical name and an equal code file go before.
void copyTargetParameters(const RvcParameterTable& from, RvcParameterTable& to);

/// The region aims the subassemblies of the new assembly where it aimed those of the old one. What the new assembly
/// has no counterpart for is left out.
void carryTargetsToNewAssembly(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, CxDbObjectId oldAssembly,
                               CxDbObjectId newAssembly);

/// Without objects that are erased, or named twice. False: nothing was to be left out.
bool purgeMappedTargets(std::vector<TesObjectReference>& targets);
