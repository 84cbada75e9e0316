// What a corridor lets go when something is erased that it is built from.
#pragma once

#include "platform/host/db/object_id.h"

class RvcDbCorridor;

/// Removes baselines along an erased alignment or feature line, with what was made from that line, regions with an
/// erased assembly, and erased targets; offset baselines along an erased alignment lie beside their baseline from now
/// on. A baseline keeps an erased profile: without one its road would be level. True when anything went; one undo
/// brings it back.
bool releaseErasedInput(RvcDbCorridor& corridor, CxDbObjectId erased);
/// Brings back what has gone with an object: the baselines along it, or the regions with it as their assembly, unless
/// others have taken their places. True: there is something.
bool takeBack(RvcDbCorridor& corridor, CxDbObjectId returned);
/// Removes erased targets: after undo a rebuild may have found some on their layers that undo takes away in turn.
void releaseErasedTargets(RvcDbCorridor& corridor);
/// Lets go what was erased while the corridor was erased too: nobody has told it.
void releaseErasedInputs(RvcDbCorridor& corridor);
