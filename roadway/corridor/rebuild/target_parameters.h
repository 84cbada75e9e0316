// What subassemblies aim at, as rows: those by layer follow the objects of their layers, and regions take the targets
// of an assembly over to another one.
#pragma once

#include "roadway/assembly/parameter_tables.h"

#include <map>

class RvcDbCorridor;

/// The logical names of the subassemblies in one region, with their targets and layers. Another assembly may stand in
/// for the one that the region has.
RvcParameterTable collectTargetParameters(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                                          CxDbObjectId assembly = {});

// ---- Targets by layer

/// The candidates on each layer, in the order of the scan.
using CandidatesByLayer = std::map<CxDbObjectId, CxDbObjectIdArray>;

/// All feature lines, survey figures and polylines of the drawing that a row of this kind can aim at; for elevations no
/// flat polylines. Feature lines that follow this corridor, or one that is built from it, are left out: the corridor
/// would run after itself.
CxDbObjectIdArray scanTargetCandidates(const RvcDbCorridor& corridor, uint32_t kind);
CandidatesByLayer groupCandidatesByLayer(const CxDbObjectIdArray& candidates);
/// Lets a row take up what lies on its layers. False: it has all of it.
bool addLayerCandidates(RvcParameterData& row, const CandidatesByLayer& candidates);
/// Adds a layer when the row aims at all that lies there, and not just at one line, which was chosen for itself. False:
/// there is no such layer. Those without candidates stay: a user has chosen them for what will lie there again.
bool syncTargetLayers(RvcParameterData& row, const CandidatesByLayer& candidates);

// ---- Upkeep

/// Drops objects that are gone, or named twice; those in attached drawings that are not loaded stay. False: nothing was
/// to be left out.
bool purgeMappedTargets(std::vector<TesObjectReference>& targets);

// ---- What only other modules call
/// Brings targets and layers of each row by layer in line; gives the rows that have changed. The
/// drawing is gone through once for each of the two kinds, and only when a row has targets or layers.
RvcParameterTable refreshLayerTargets(RvcParameterTable rows, const RvcDbCorridor& corridor);
/// The logical names of one assembly for every region in turn, whatever assembly that has.
RvcParameterTable collectLogicalNamesOfAssembly(const RvcDbCorridor& corridor, CxDbObjectId assembly);
/// Lists candidates in attached drawings: users can pick them, but never get them by layer. Each is listed once for
/// every place where its drawing is shown.
std::vector<TesObjectReference> scanXrefCandidates(CxDbDatabase& drawing, uint32_t kind);
/// Gives rows of the second table the targets of one in the first: of the same kind, for a subassembly of the same
/// class and side. Each row is used once; an equal logical name and an equal code file go before. Layers stay.
void copyTargetParameters(const RvcParameterTable& from, RvcParameterTable& to);
/// Aims the subassemblies of the new assembly where the region aimed those of the old one, by layer too. What
/// the new assembly has no counterpart for is left out; surfaces go by their places when both ask for as many.
void carryTargetsToNewAssembly(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, CxDbObjectId oldAssembly,
                               CxDbObjectId newAssembly);
