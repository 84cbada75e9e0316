// What a corridor lets go when something is erased that it is built from.
#pragma once

#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"

#include <optional>
#include <set>

class RvcDbCorridor;

/// Removes baselines along an erased alignment or feature line, with what was made from that line, regions with an
/// erased assembly, and erased targets; offset baselines along an erased alignment lie beside their baseline meanwhile.
/// A baseline keeps an erased profile: without one its road would be level. True when anything went; one undo brings it
/// back.
bool releaseErasedInput(RvcDbCorridor& corridor, CxDbObjectId erased);
/// Brings back what has gone with an object, unless something else has taken its place; with the corridor itself, which
/// was erased or frozen, all that has gone with objects which are there. Regions that are back lie beside junctions as
/// if they had never been away. True: something has come back.
bool takeBack(RvcDbCorridor& corridor, CxDbObjectId returned);
/// Brings back the baselines that have gone with a line, each in its old place; with the corridor itself those along
/// all lines that are there. Gives their GUIDs.
std::set<Guid> takeBackBaselines(RvcDbCorridor& corridor, CxDbObjectId source);
/// Brings back one region that has gone with its assembly, whether that is there or not. Gives its place; none: it is
/// not away.
std::optional<uint32_t> takeBackRegion(RvcDbCorridor& corridor, uint32_t baseline, const Guid& region);
/// Lets regions aim at all that is there of what they were given: what is erased leaves their targets, and comes back
/// to them unless they were given something else meanwhile. True: something has changed.
bool followTargets(RvcDbCorridor& corridor);
/// Lets go what was erased while the corridor was erased too: nobody has told it.
void releaseErasedInputs(RvcDbCorridor& corridor);
