// Keeps exported solids in step with their corridors.
#pragma once

#include "platform/framework/derived.h"
#include "platform/framework/object_reference.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/solids/solid_generation.h"

#include <map>
#include <set>

class IdMap;

/// Numbers that stand for all that the shapes and texts of a region's solids are made from, by the region's GUID.
using SolidBases = std::map<Guid, uint64_t>;

/// Keeps the solids of a drawing, which has one manager at most. When a corridor has been rebuilt its solids get their
/// new shape and stay the same entities, with their layers and property sets; new ones are added. What the corridor
/// gives no more is erased until it gives it again. What could not be made this time stays as it is.
///
/// Undo leaves the solids as the corridor makes them, and brings back what was selected. A solid that a user has erased
/// stays away. When it was the last one its corridor gets no new ones, until one of the old comes back.
class RvcDbCorridorSolidMgr : public CxDbObject, public DerivedObject, public CorridorPlaceKeeper {
public:
    /// Finds the manager of a drawing; null when there is none and `create` is false.
    static CxDbObjectId getManagerId(CxDbDatabase& drawing, bool create);

    /// Lets the solids of an export follow their corridor. This, and what follows, needs write access.
    void keep(CxDbObjectId corridor, const RvcCorridorSolidSettings& settings,
              std::vector<RvcCorridorSolidRecord> solids);
    /// The solids of a corridor that are in the drawing, in the order of making; empty when none is kept.
    std::vector<RvcCorridorSolidRecord> solidsOf(CxDbObjectId corridor) const;
    /// Finds baselines and regions after reading, before anything changes: old files name them by their places only.
    void resolveGuids();
    /// Lets the solids of corridors that were copied with them follow the copies, in whatever drawing these are.
    static void takeOverClones(const IdMap& ids);
    /// Takes away the solids that rebuilds have added to those of a corridor or a manager, when undo takes back the
    /// making of that: it knows nothing of them.
    static void leaveWith(const CxDbObject& undone);

    void followBaselines(const RvcDbCorridor& corridor) override;
    void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) override;

    void collectReferences(ReferenceCollector& references) const;
    void fields(FieldList& file) override;
    /// Is told that a user has erased a solid.
    void solidErased(CxDbObjectId solid);
    /// Keeps all solids of a corridor away of which a user has erased the last one that was there.
    bool commandEnded(std::string_view command) override;
    /// Gives the solids their shapes and texts, as far as their corridors are up to date. Others wait, but come back
    /// with their regions.
    void followSources() override;

    // ---- What only other modules call
    /// Removes the manager. The solids stay, and follow nothing any more.
    static void removeManager(CxDbDatabase& drawing);

private:
    using Solids = std::vector<RvcCorridorSolidRecord>;
    void refreshSelection(const RvcDbCorridor& corridor, RvcCorridorSolidSettings& settings,
                          const std::set<Guid>& asBefore) const;
    void follow(const RvcDbCorridor& corridor, Solids& solids);
    /// Lets solids, and what is selected, go on with the parts that have the places of theirs in each region now.
    void followParts(const RvcDbCorridor& corridor, Solids& solids);
    /// Makes the solids of all regions anew but those `asBefore`.
    void makeAnew(const RvcDbCorridor& corridor, Solids& solids, const std::set<Guid>& shownRegions,
                  const std::set<Guid>& asBefore);

    std::map<RvcObjectReference, RvcCorridorSolidSettings> settingsByCorridor_;
    std::map<RvcObjectReference, Solids> solidsByCorridor_; // with those that are erased
    std::map<CxDbObjectId, SolidBases> madeFrom_;           // of each corridor, as it was then
    std::set<CxDbObjectId> erasedNow_;                      // by the command that runs
    std::map<CxDbObjectId, CxDbObjectId> formerParts_;      // by the subassemblies with which solids went on
    std::map<Guid, CountedLine> solidsAlong_;               // by baselines: of the stations between which solids lie
};

/// Tells on whom the manager depends, and the manager which solids users erase.
class TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr : public TesObjRelGraphNotificationProtocol {
public:
    void notify(CxDbObject* target, const RelatedChange& change) override;
    void collectDependencies(const CxDbObject* target, ReferenceCollector& references) override;
};
