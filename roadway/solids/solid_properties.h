// What exported solids tell about themselves: where they come from, and what they are paid as.
#pragma once

#include "roadway/solids/solid_record.h"

#include <span>

class CxDbDatabase;

/// The property set definitions of corridor solids, made or completed. What users have added stays.
CxDbObjectIdArray ensureCorridorSolidPropertySetDefs(CxDbDatabase& drawing);
/// A dictionary of the module's own for such definitions; made when it is missing.
CxDbObjectId getPropertySetDefsDictionary(CxDbDatabase& drawing);
/// Gives the solids their property sets, and writes what is true of them now.
void applyCorridorSolidProperties(const RvcDbCorridor& corridor, std::span<const RvcCorridorSolidRecord> records,
                                  CxDbDatabase& drawing);
/// The values of all other property sets.
void copyCorridorSolidPropertyValues(CxDbObjectId source, CxDbObjectId target);
