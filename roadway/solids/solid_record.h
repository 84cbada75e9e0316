// What the drawing remembers of a solid that was made from a corridor.
#pragma once

#include "platform/solid/body.h"
#include "roadway/common/station_range.h"
#include "roadway/sections/code_list.h"

#include <span>
#include <unordered_map>

class RvcDbCorridor;

/// The places of a corridor's regions, by their GUIDs: each that of its baseline, and its own on that.
using RegionPlaces = std::unordered_map<Guid, std::pair<uint32_t, uint32_t>>;
RegionPlaces regionPlaces(const RvcDbCorridor& corridor);

struct RvcCorridorSolidRecord {
    CodeList codes;
    uint32_t baselineIndex = 0, regionIndex = 0;
    /// The number of the solid among those of one assembly baseline in its region that have the same codes; shapes and
    /// links count by themselves.
    uint32_t occurrenceIndex = 0;
    bool onMainBaseline = false;
    // What an offset baseline is known by: its alignment, if it has one, and its own GUID
    CxDbObjectId keyObjectId;
    Guid keyGuid;
    bool isLink = false; // false: made from a shape
    CxDbObjectId assemblyId, subassemblyId, solidId;
    CxDbObjectId corridorId;
    Guid baselineGuid, regionGuid; // null after reading an old drawing, until `resolveGuids`
    /// Whether a rebuild has added the solid, not an export. Undo does not know of its making.
    bool isAddition = false;

    /// What the corridor gives the solid. It is neither filed nor undone.
    struct Making {
        bool isMade = true; // the entity is erased while it is not, or while its region is away
        StationSpan span;
        Kgm::Body body;
    } making;

    /// Whether a user has erased the solid, or its export is undone.
    bool isRemoved() const;
    /// Whether the solid is erased because its corridor does not give it. No file and no copy has it.
    bool isAway() const { return !solidId.isAlive() && !isRemoved(); }
    /// Whether two solids are made from the same thing; which entity shows it, between which stations, does not count.
    bool sameSolid(const RvcCorridorSolidRecord& other) const;
    /// Takes from the indices which baseline and region the solid belongs to, unless that is known.
    void resolveGuids(const RvcDbCorridor& corridor);
    /// Finds the baseline and region again after a change. When one of them is gone the indices stay.
    void resolveIndices(const RegionPlaces& places);

    void fields(FieldList& file);
};

/// Whether a user has erased all solids of a corridor. Those that no drawing has any more do not tell.
bool areUnwanted(std::span<const RvcCorridorSolidRecord> solids);
