// How a corridor recognises feature lines that follow one of its own.
#pragma once

#include "platform/alignments/station_places.h"
#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"

#include <functional>
#include <optional>

/// A feature line that takes its vertices from a baseline of a corridor, as long as it is linked.
class CorridorFollower {
public:
    virtual ~CorridorFollower() = default;
    virtual CxDbObjectId getCorridorId() const = 0;
    virtual uint32_t getBaselineIndex() const = 0;
    virtual bool isLinked() const { return true; }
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
