// What the drawing remembers of a solid that was made from a corridor.
#pragma once

#include "platform/host/db/entity.h"
#include "platform/solid/body.h"
#include "roadway/common/piece_reach.h"
#include "roadway/sections/code_list.h"

#include <optional>
#include <span>
#include <unordered_map>

class RvcDbCorridor;

/// The places of a corridor's regions, by their GUIDs: each that of its baseline, and its own on that.
using RegionPlaces = std::unordered_map<Guid, std::pair<uint32_t, uint32_t>>;
RegionPlaces regionPlaces(const RvcDbCorridor& corridor);

/// What users change of a solid that they see.
struct SolidLook {
    CxDbObjectId layerId;
    CxCmColor colour;
    bool isSolid = false; // shown by a CxDb3dSolid, else by a CxDbBody
    bool operator==(const SolidLook&) const = default;
    void fields(FieldList& file);
};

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
    /// The look that the solid got when it was made: what is different now was changed by a user. None: nobody knows.
    std::optional<SolidLook> givenLook;
    /// In files and copies, the look of a solid that is away: neither has its erased entity.
    std::optional<SolidLook> lookAway;

    /// What the corridor gives the solid. Undo leaves it as it is.
    struct Making {
        bool isMade = true;              // the entity is erased while it is not, or while its region is away
        std::optional<PieceReach> reach; // none: the solid is out of an old drawing, and its occurrence tells it
        uint32_t rank = 0;               // among those made from the same thing that lie beside it
        Kgm::Body body;
        void fields(FieldList& file);
    } making;

    /// Whether a user has erased the solid, or its export is undone.
    bool isRemoved() const;
    /// Whether the solid is erased because its corridor does not give it.
    bool isAway() const { return !solidId.isAlive() && !isRemoved(); }
    /// Prepares a solid that is away for a file or a copy.
    void leaveEntity();
    /// Gives a solid that came without its entity one that waits until the solid is back.
    void restoreEntity(CxDbDatabase& drawing);
    /// How the entity looks, also while it is erased.
    std::optional<SolidLook> look() const;
    /// Gives the entity what a user has changed in the look of another solid.
    void takeOverLook(const RvcCorridorSolidRecord& other) const;
    /// How much of the road the solid shares with one that is made now; 0: that is made from another thing, or lies
    /// elsewhere. It may have come to another region since.
    double sharedWith(const RvcCorridorSolidRecord& now) const;
    /// Takes from the indices which baseline and region the solid belongs to, unless that is known.
    void resolveGuids(const RvcDbCorridor& corridor);
    /// Finds the baseline and region again after a change. When one of them is gone the indices stay.
    void resolveIndices(const RegionPlaces& places);

    void fields(FieldList& file);
};

/// Whether a user has erased all solids of a corridor. Those that no drawing has any more do not tell.
bool areUnwanted(std::span<const RvcCorridorSolidRecord> solids);
