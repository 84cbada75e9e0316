// How a corridor recognises feature lines that follow one of its own.
#pragma once

#include "platform/alignments/station_places.h"
#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"

#include <map>
#include <optional>

class RvcDbCorridor;

/// A feature line that takes its vertices from a baseline of a corridor.
class CorridorFollower {
public:
    virtual ~CorridorFollower() = default;
    virtual CxDbObjectId getCorridorId() const = 0;
    virtual uint32_t getBaselineIndex() const = 0;
};

/// What keeps places in a corridor that it names: regions by their GUIDs, and stations. The corridor tells it of
/// changes. Undo tells nobody, since it brings all of them back by itself.
class CorridorPlaceKeeper {
public:
    virtual ~CorridorPlaceKeeper() = default;
    /// Moves the stations that it keeps along a baseline.
    virtual void moveStations(CxDbObjectId /*corridor*/, const Guid& /*baseline*/, const StationMove&) {}
    /// Goes on with a baseline or a region that has another GUID now.
    virtual void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) = 0;
};
/// Tells all objects that keep places in the corridor.
void tellPlaceKeepers(CxDbObjectId corridor, const std::function<void(CorridorPlaceKeeper&)>& tell);

/// The baseline that a feature line follows; none when it follows no baseline of this corridor.
std::optional<uint32_t> baselineFollowedBy(CxDbObjectId line, CxDbObjectId corridor);

/// The alignments and profiles that a corridor makes from the feature lines along which it runs, each with its line.
using MadeLines = std::map<CxDbObjectId, CxDbObjectId>;
MadeLines madeLinesOf(CxDbObjectId corridor);
/// Whether an object is made from another one, like a profile from a corridor on whose surface it lies, also by way of
/// others that are built from it. The source cannot be built from the object then: it would change with each rebuild.
bool isMadeFrom(CxDbObjectId object, CxDbObjectId source);
/// Whether a corridor can run along a line, an alignment or a profile. One that is made from the corridor is refused
/// with a message.
bool canRunAlong(const RvcDbCorridor& corridor, CxDbObjectId line);
