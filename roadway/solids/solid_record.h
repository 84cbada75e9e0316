// What the drawing remembers of a solid that was made from a corridor.
#pragma once

#include "roadway/common/station_range.h"
#include "roadway/sections/code_list.h"

class RvcDbCorridor;

struct RvcCorridorSolidRecord {
    CodeList codes;
    uint32_t baselineIndex = 0, regionIndex = 0;
    /// Counts the solids of one assembly baseline in its region that have the same codes; shapes and links by
    /// themselves.
    uint32_t occurrenceIndex = 0;
    bool onMainBaseline = false;
    // Of an assembly offset its alignment, if it has one, and its own GUID
    CxDbObjectId keyObjectId;
    Guid keyGuid;
    bool isLink = false; // else it is made from a shape
    CxDbObjectId assemblyId, subassemblyId, solidId;
    CxDbObjectId corridorId;
    Guid baselineGuid, regionGuid; // null after reading a drawing, until `resolveGuids`
    StationSpan span;              // not filed

    /// Made from the same thing: which entity shows it, and between which stations, does not count.
    bool sameSolid(const RvcCorridorSolidRecord& other) const;
    /// Takes from the indices which baseline and region it belongs to, unless that is known.
    void resolveGuids(const RvcDbCorridor& corridor);
    /// Finds these again after a change. When one of them is gone the indices stay.
    void resolveIndices(const RvcDbCorridor& corridor);

    void fields(FieldList& file);
};
