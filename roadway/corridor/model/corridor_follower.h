// How a corridor recognises feature lines that follow one of its own.
#pragma once

#include "platform/alignments/station_places.h"
#include "platform/common/copy_on_write.h"
#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"

#include <functional>
#include <optional>

class RvcDbCorridor;

/// A feature line that takes its vertices from a baseline of a corridor, as long as it is linked.
class CorridorFollower {
public:
    virtual ~CorridorFollower() = default;
    virtual CxDbObjectId getCorridorId() const = 0;
    virtual uint32_t getBaselineIndex() const = 0;
    virtual bool isLinked() const { return true; }
};

/// The line along which stations count that somebody keeps beside a baseline. Undo brings both back together. Lines
/// that are made from others may have moved by then: the stations follow them from there.
class CountedLine {
public:
    /// Moves the stations to where the baseline runs now. New ones count along it with the numbers that they have, and
    /// so do all when it has got another alignment.
    void follow(const RvcDbCorridor& corridor, uint32_t baseline,
                const std::function<void(const StationMove&)>& moveAll);
    /// Files the line for undo. Drawings only name the alignment: stations count along it as it runs there.
    void fields(FieldList& file);

private:
    CxDbObjectId alignment_;
    CopyOnWrite<StationPlaces> places_;
};

/// What keeps places in a corridor that it names: regions by their GUIDs, and stations. The corridor tells it of
/// changes. Undo tells nobody, since it brings all of them back by itself; whoever keeps stations compares then.
class CorridorPlaceKeeper {
public:
    virtual ~CorridorPlaceKeeper() = default;
    /// Moves the stations that it keeps to where the baselines run now.
    virtual void followBaselines(const RvcDbCorridor& /*corridor*/) {}
    /// Goes on with a baseline or a region that has another GUID now.
    virtual void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) = 0;
};
/// Tells all objects that keep places in the corridor.
void tellPlaceKeepers(CxDbObjectId corridor, const std::function<void(CorridorPlaceKeeper&)>& tell);

/// The baseline that a feature line follows; none when it follows no baseline of this corridor.
std::optional<uint32_t> baselineFollowedBy(CxDbObjectId line, CxDbObjectId corridor);
