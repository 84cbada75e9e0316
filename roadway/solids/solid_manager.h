// Keeps exported solids in step with their corridors.
#pragma once

#include "platform/framework/derived.h"
#include "platform/framework/object_reference.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/solids/solid_generation.h"

#include <map>

/// Keeps the solids of a drawing, which has one manager at most. When a corridor has been rebuilt its solids get their
/// new shape and stay the same entities, with their layers and property sets; those that it gives no more are erased,
/// new ones are added. What could not be made this time stays as it is.
class RvcDbCorridorSolidMgr : public CxDbObject, public DerivedObject, public CorridorPlaceKeeper {
public:
    /// Finds the manager of a drawing; null when there is none and `create` is false.
    static CxDbObjectId getManagerId(CxDbDatabase& drawing, bool create);

    /// Lets the solids of an export follow their corridor. This, and what follows, needs write access.
    void keep(CxDbObjectId corridor, const RvcCorridorSolidSettings& settings,
              std::vector<RvcCorridorSolidRecord> solids);
    /// The solids of a corridor in the order of making; empty when none is kept.
    const std::vector<RvcCorridorSolidRecord>& solidsOf(CxDbObjectId corridor) const;

    /// Whether the solids of a corridor that has changed get another shape now. While it is out of date they wait for
    /// its rebuild, but not after undo: that leaves the cross-sections as they are, and moves the lines along which
    /// they lie. Solids that came back with the same undo are right already.
    bool hasToFollow(const RvcDbCorridor& corridor) const;
    void corridorChanged(CxDbObjectId corridor);
    /// Forgets a solid that was erased; with the last one of a corridor also what had been selected.
    void solidErased(CxDbObjectId solid);
    /// Finds baselines and regions after reading, before anything changes: files name them by their places only.
    void resolveGuids();

    void moveStations(CxDbObjectId corridor, const Guid& baseline, const StationMove& move) override;
    void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) override;

    void collectReferences(ReferenceCollector& references) const;
    void fields(FieldList& file) override;
    void followSources() override { isRestored_ = false; }

    // ---- What only other modules call
    /// Removes the manager. The solids stay, and follow nothing any more.
    static void removeManager(CxDbDatabase& drawing);

private:
    void refreshSelection(const RvcDbCorridor& corridor, RvcCorridorSolidSettings& settings) const;

    std::map<RvcObjectReference, RvcCorridorSolidSettings> settingsByCorridor_;
    std::map<RvcObjectReference, std::vector<RvcCorridorSolidRecord>> solidsByCorridor_;
    bool isRestored_ = false; // by the undo that is playing
};

/// Tells the manager what becomes of its corridors and solids.
class TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange& change) override;
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override;
};
