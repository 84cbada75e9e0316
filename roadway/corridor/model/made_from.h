// What is made from what: corridors, and the surfaces, feature lines, alignments and profiles that lie between them.
#pragma once

#include "platform/framework/dependency_graph.h"

#include <map>
#include <optional>

class RvcDbCorridor;
class RvcImpCorridor;
struct CorridorBaseline;
struct CorridorRegion;

/// Everything that is made from some objects, however far, and these themselves. Each corridor that comes up is asked
/// once for the lines that it makes.
DependencyGraph allMadeFrom(const CxDbObjectIdArray& sources);
/// Whether an object is made from another one, like a profile from a corridor on whose surface it lies, also by way of
/// others. The source cannot be built from the object then: it would change with each rebuild.
bool isMadeFrom(CxDbObjectId object, CxDbObjectId source);

/// The alignments and profiles that a corridor makes from the feature lines along which it runs, each with its line.
using MadeLines = std::map<CxDbObjectId, CxDbObjectId>;
MadeLines madeLinesOf(const RvcImpCorridor& corridor);
MadeLines madeLinesOf(const CorridorBaseline& baseline);
MadeLines madeLinesOf(const CorridorRegion& region);
/// Erases lines that were made for a corridor which goes, unless another one needs them.
void eraseLines(const MadeLines& lines, CxDbObjectId corridor);
/// Erases lines that a corridor has let go, unless it or another one still needs them.
void eraseLinesLetGo(const MadeLines& lines, const RvcImpCorridor& corridor);
/// Brings back lines that have gone with what they were made for.
void bringBackLines(const MadeLines& lines);
/// Has undo and redo bring back lines as they are now: from here on nobody makes them anew.
void keepLines(const MadeLines& lines);

/// Whether a corridor can run along a feature line, an alignment or a profile: with one of its baselines, or a new or
/// an offset one where none is given. It can run along feature lines that follow its other baselines, as long as these
/// do not follow this one. Anything else that is made from the corridor is refused with a message.
bool canRunAlong(const RvcDbCorridor& corridor, CxDbObjectId line, std::optional<uint32_t> baseline = {});
/// Whether a feature line that is not linked can follow a baseline of a corridor. The line is refused with a message
/// when the corridor is built from it, unless only other baselines run along it.
bool canFollow(CxDbObjectId line, const RvcDbCorridor& corridor, uint32_t baseline);
