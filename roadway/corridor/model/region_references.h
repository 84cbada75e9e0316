// What a region of a corridor refers to.
//
// A long road has thousands of regions, and whoever follows what it is built from asks each of them at every change. So
// a region finds its references once, and again when something may have changed from which they follow.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/framework/object_reference.h"
#include "platform/host/db/object_group.h"
#include "roadway/assembly/structure/assembly_data.h"
#include "roadway/sections/roadway_params.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct CorridorBaseline;
struct CorridorRegion;
class ReferenceCollector;

/// Names the layers whose objects are all aimed at by a parameter of a subassembly.
struct TargetLayers {
    CxDbObjectId subassembly;
    std::string parameter;
    std::set<CxDbObjectId> layers;
    bool operator==(const TargetLayers&) const = default;
    void fields(FieldList& file);
};

using ParamsBySubassembly = std::map<CxDbObjectId, RvcVantrelRoadwayParams>;
using SharedTargets = CopyOnWrite<std::vector<TesObjectReference>>;

class RegionReferences {
public:
    explicit RegionReferences(const CorridorRegion& region);
    /// Whether nothing has changed from which this follows.
    bool isOf(const CorridorRegion& region) const;

    /// All objects that the region names but those of `longLists`, each once and in handle order.
    const CxDbObjectIdArray& ids() const { return *ids_; }
    /// Long lists of what its subassemblies aim at. Many regions share one.
    const std::vector<SharedTargets>& longLists() const { return longLists_; }

    /// Whether a subassembly aims at something in an attached drawing.
    bool reachAttachedDrawings() const { return reachAttachedDrawings_; }
    /// Whether a subassembly aims at layers, or at several lines, which may be all of a layer.
    bool mayAimAtLayers() const { return mayAimAtLayers_; }

private:
    friend class CorridorReferences;
    void lookAtTargets(const ParamsBySubassembly& params);

    // What all else follows from
    CxDbObjectId assembly_;
    std::optional<uint64_t> assemblies_; // how often any had changed; none: that of the region was being changed
    RvcAssemblyData structure_;
    CopyOnWrite<ParamsBySubassembly> params_, lost_;
    CopyOnWrite<std::vector<TargetLayers>> layers_;
    uint64_t results_ = 0;
    CxDbObjectIdArray offsetLines_;

    CopyOnWrite<CxDbObjectIdArray> ids_; // many regions have the same
    std::set<CxDbObjectId> ofStations_;
    std::vector<SharedTargets> longLists_;
    bool areAllRun_ = true; // the region has targets for no subassembly that it does not apply
    bool reachAttachedDrawings_ = false, mayAimAtLayers_ = false;
};

/// What baselines and regions refer to together, and whether any is to be built, see SummedList. Most who ask this need
/// no look at any of them.
class CorridorReferences {
public:
    /// An assembly, and its structure as regions have read it.
    struct Applied {
        CxDbObjectId assembly;
        RvcAssemblyData structure;
    };

    CorridorReferences();
    void add(const CorridorBaseline& baseline);
    void add(const CorridorRegion& region);
    void collect(ReferenceCollector& references) const;
    /// Whether one of them may refer to an object.
    bool mayReferTo(CxDbObjectId id) const;
    /// Whether subassemblies may aim at one of the erased objects that the corridor names, or did so before.
    bool mayMissTargets(const CxDbObjectIdArray& erased) const;
    /// Adds the erased objects to which they refer, without those that stand only in long lists of targets.
    void addErased(std::set<CxDbObjectId>& erased) const;
    /// What the regions apply, each assembly once for each structure.
    const std::vector<Applied>& applied() const { return applied_; }
    /// The subassemblies that users have inserted at single stations.
    const std::set<CxDbObjectId>& ofStations() const { return ofStations_; }
    /// Whether one of the baselines runs along a feature line.
    bool followLines() const { return followLines_; }
    /// Whether there is anything to build of one of the baselines.
    bool areOutOfDate() const { return areOutOfDate_; }
    /// Whether users have hidden a baseline or a region.
    bool areSomeHidden() const { return areSomeHidden_; }

    // Whether one of the regions says so
    bool reachAttachedDrawings() const { return reachAttachedDrawings_; }
    bool aimAtLayers() const { return aimAtLayers_; }
    bool mayAimAtLayers() const { return mayAimAtLayers_; }
    bool haveOffsetBaselines() const { return haveOffsetBaselines_; }
    /// Whether they may have to follow objects that are not among the sources.
    bool mayFollowOthers() const { return aimAtLayers_ || haveOffsetBaselines_; }

    /// Whether this stays true until a baseline, a region or an assembly changes.
    bool isLasting() const;
    /// A number that stands for the lines and the derived targets as they are now; 0: one is in the middle of a change.
    uint64_t sources() const;

private:
    void add(const CorridorReferences& others); // of regions
    void add(CxDbObjectId assembly, const RvcAssemblyData& structure);

    ObjectGroup ofBaselines_, ofRegions_; // all to which they refer but long lists
    ObjectGroup sourcesOfRegions_;        // among these: lines and derived targets
    CopyOnWrite<CxDbObjectIdArray> last_; // what the last region refers to: neighbours mostly share it
    std::vector<SharedTargets> longLists_;
    std::vector<Applied> applied_;
    std::set<CxDbObjectId> ofStations_;
    std::optional<uint64_t> assemblies_; // see RegionReferences
    bool haveLostTargets_ = false, reachAttachedDrawings_ = false, aimAtLayers_ = false, haveOffsetBaselines_ = false;
    bool mayAimAtLayers_ = false, followLines_ = false, areOutOfDate_ = false, areSomeHidden_ = false;
};

/// Tells regions that refer to an object from all others. Lists that many regions share are searched once.
class RefersTo {
public:
    explicit RefersTo(CxDbObjectId id) : id_(id) {}
    bool operator()(const CorridorRegion& region);

private:
    CxDbObjectId id_;
    std::map<std::shared_ptr<void>, bool> lists_;
};
