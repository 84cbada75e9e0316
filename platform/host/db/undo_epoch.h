// Whether a partial record for undo says anything new.
#pragma once

#include <cstdint>

class CxDbObject;

/// The present stretch of the undo step that is recorded: of what an object records repeatedly in one the first record
/// is enough, unless others of its records lie in between. 0: every record counts, or none is made.
uint64_t undoEpoch(const CxDbObject& object);
