// What exported solids tell about themselves: where they come from, and what they are paid as.
#pragma once

#include "platform/framework/resource_texts.h"
#include "platform/settings/units.h"
#include "roadway/solids/solid_record.h"

#include <span>

class CxDbDatabase;

/// The properties that solids have in their property sets, by the texts that name them there.
namespace solidProperty {
inline constexpr ResourceText corridorName{1709}, corridorDescription{1710}, baselineName{1711}, alignmentName{1712},
    profileName{1713}, regionName{1714}, codes{1715}, payItems{1716}, codeDescriptions{1717}, assemblyName{1718},
    regionStart{1719}, regionEnd{1720}, side{1721}, corridorHandle{1776}, assemblyHandle{1777}, subassemblyHandle{1778},
    alignmentHandle{1779}, profileHandle{1780}, baselineGuid{1781}, regionGuid{1782}, shapeGuid{1783}, occurrence{1784},
    startStation{1785}, endStation{1786}, subassemblyName{1787};
} // namespace solidProperty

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
