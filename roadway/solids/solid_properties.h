// What exported solids tell about themselves: where they come from, and what they are paid as.
#pragma once

#include "platform/settings/units.h"
#include "roadway/solids/solid_record.h"

#include <span>

class CxDbDatabase;

/// Makes or completes the property set definitions of corridor solids. What users have added stays.
CxDbObjectIdArray ensureCorridorSolidPropertySetDefs(CxDbDatabase& drawing);
/// Gives the solids their property sets, and writes the present values into them.
void applyCorridorSolidProperties(const RvcDbCorridor& corridor, std::span<const RvcCorridorSolidRecord> records,
                                  CxDbDatabase& drawing);
/// The word for the side of the road on which a subassembly lies.
std::string solidSideText(CxDbObjectId subassembly);
/// How solids write the stations between which they lie.
ValueFormat solidStationFormat(CxDbDatabase& drawing);

// ---- What only other modules call
/// The module's own dictionary for such definitions; made when it is missing.
CxDbObjectId getPropertySetDefsDictionary(CxDbDatabase& drawing);
/// Copies the values of all other property sets from one solid to another.
void copyCorridorSolidPropertyValues(CxDbObjectId source, CxDbObjectId target);
