// Taking a corridor over into another one, as it was built. Only other modules do this.
#pragma once

#include "platform/host/db/object_id.h"

#include <functional>

class RvcDbCorridor;

/// Gives the alignment or profile that stands for one of the source; null: none does.
using ObjectMapper = std::function<CxDbObjectId(CxDbObjectId)>;

/// Adds the baselines of one corridor to another one, which may lie in another drawing: with their regions, results and
/// feature lines, but without assemblies. Where an assembly was, each of its baselines has one subassembly now, whose
/// cross-sections hold those of all. The target is static from then on, and is not rebuilt.
///
/// The target either lies in no drawing or leaves assemblies out (see RvcImpCorridor::isAttributeOptionSet). False: an
/// object has no counterpart, or the target takes no such regions; it keeps what was copied before.
bool copyCorridorDefinition(const RvcDbCorridor& source, RvcDbCorridor& target, const ObjectMapper& counterpart);
