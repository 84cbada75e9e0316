#include "roadway/corridor/rebuild/target_parameters.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/land/feature_line.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

using Targets = std::vector<TesObjectReference>;

namespace {

// ---- Objects on layers

using Layers = std::map<CxDbObjectId, CxDbObjectIdArray>; // layer to what lies on it

/// For elevations only what has some of its own.
template <class Usable> Layers candidatesByLayer(CxDbDatabase& drawing, uint32_t kind, const Usable& isUsable) {
    CxDbObjectIdArray candidates = objectsOf<RvcDbFeatureLine>(&drawing);
    std::erase_if(candidates, [&](CxDbObjectId id) { return !isUsable(id); });
    const auto addPolylines = [&]<class Polyline>(std::type_identity<Polyline>) {
        for (const CxDbObjectId id : objectsOf<Polyline>(&drawing))
            if (open<Polyline>(id, Access::read)->ownerId() == drawing.modelSpace()) candidates.push_back(id);
    };
    addPolylines(std::type_identity<CxDb3dPolyline>());
    if (kind == LogicalName::offsetsByLayer) {
        addPolylines(std::type_identity<CxDbPolyline>());
        addPolylines(std::type_identity<CxDb2dPolyline>());
    }
    Layers layers;
    for (const CxDbObjectId id : candidates)
        layers[open<CxDbEntity>(id, Access::read)->layerId()].push_back(id);
    return layers;
}

bool contains(const Targets& targets, CxDbObjectId id) {
    return std::ranges::count(targets, id, &TesObjectReference::id);
}

/// False: nothing has changed.
bool follow(RvcParameterData& row, const Layers& candidates) {
    const Targets* old = row.value.getIf<Targets>();
    if (!old) return false;
    Targets targets = *old;
    std::set<CxDbObjectId> layers = row.layers;
    for (const auto& [layer, objects] : candidates)
        if (layers.contains(layer))
            for (const CxDbObjectId object : objects)
                if (!contains(targets, object)) targets.emplace_back(object);

    if (targets.empty())
        layers.clear();
    else {
        std::erase_if(layers, [&](CxDbObjectId layer) { return !candidates.contains(layer); });
        for (const auto& [layer, objects] : candidates)
            if (std::ranges::all_of(objects, [&](CxDbObjectId object) { return contains(targets, object); }))
                layers.insert(layer);
    }
    if (targets == *old && layers == row.layers) return false;
    row.value.set(std::move(targets));
    row.layers = std::move(layers);
    return true;
}

// ---- Counterparts in another assembly

/// What a subassembly and its counterpart have in common.
struct Likeness {
    std::string group, className;
    RvcFilename codeFile;
    std::optional<int32_t> side;

    explicit Likeness(const RvcParameterData& row) : group(row.groupName) {
        const auto subassembly = open<RvcDbSubassembly>(row.subassemblyId, Access::read);
        if (!subassembly) return;
        const auto code = subassembly->getAssemblyAndClassName();
        codeFile = code.assemblyPath;
        className = code.className;
        if (const auto* value = subassembly->subassemblyData().params().findParam("Side", ParamKind::integer))
            side = value->get<int32_t>();
    }
    /// Higher is better; 0: no counterpart.
    int matches(const Likeness& other, bool isSameName) const {
        if (className.empty() || className != other.className || side != other.side) return 0;
        return 1 + 4 * isSameName + 2 * (group == other.group) + (codeFile == other.codeFile);
    }
};

} // namespace

RvcParameterTable collectTargetParameters(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region) {
    RvcParameterTable rows;
    const auto* record = corridor.imp().regionAt(baseline, region);
    if (!record) return rows;
    collectAssemblyLogicalNames(rows, record->assemblyId,
                                {&corridor, static_cast<int32_t>(baseline), static_cast<int32_t>(region)});
    for (RvcParameterData& row : rows)
        if (const auto* layers = record->layersOf(row.subassemblyId, row.name)) row.layers = *layers;
    return rows;
}

RvcParameterTable refreshLayerTargets(const RvcParameterTable& rows, const RvcDbCorridor& corridor) {
    RvcParameterTable changed;
    CxDbDatabase& drawing = *corridor.database();
    std::optional<CxDbObjectIdArray> builtFromIt;
    const auto isUsable = [&](CxDbObjectId id) {
        const auto line = open<RvcDbFeatureLine>(id, Access::read);
        const auto* follower = line ? dynamic_cast<const CorridorFollower*>(line.get()) : nullptr;
        if (!follower) return true;
        if (!builtFromIt)
            builtFromIt =
                buildRebuildDependencyGraph(drawing).dependents({corridor.objectId()}, {desc<RvcDbCorridor>()});
        const CxDbObjectId followed = follower->getCorridorId();
        return followed != corridor.objectId() && !std::ranges::count(*builtFromIt, followed);
    };
    for (const uint32_t kind : {LogicalName::offsetsByLayer, LogicalName::elevationsByLayer}) {
        std::optional<Layers> candidates; // the drawing is only gone through when somebody needs it
        for (const RvcParameterData& row : rows) {
            const Targets* targets = row.value.getIf<Targets>();
            if (row.targetKind != kind || (row.layers.empty() && (!targets || targets->empty()))) continue;
            if (!candidates) candidates = candidatesByLayer(drawing, kind, isUsable);
            RvcParameterData followed = row;
            if (follow(followed, *candidates)) changed.push_back(std::move(followed));
        }
    }
    return changed;
}

void copyTargetParameters(const RvcParameterTable& from, RvcParameterTable& to) {
    std::vector<Likeness> likenesses(to.begin(), to.end());
    std::vector<bool> isUsed(to.size());
    for (const RvcParameterData& row : from) {
        const Likeness wanted(row);
        std::optional<size_t> best;
        int score = 0;
        for (size_t i = 0; i < to.size(); ++i) {
            if (isUsed[i] || to[i].targetKind != row.targetKind) continue;
            const int match = likenesses[i].matches(wanted, to[i].name == row.name);
            if (match <= score) continue;
            best = i;
            score = match;
        }
        if (!best) continue;
        isUsed[*best] = true;
        to[*best].value = row.value;
        to[*best].target = row.target;
        to[*best].targetText = row.targetText;
    }
}

void carryTargetsToNewAssembly(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, CxDbObjectId oldAssembly,
                               CxDbObjectId newAssembly) {
    if (oldAssembly == newAssembly) return;
    const RegionPlace place{&corridor, static_cast<int32_t>(baseline), static_cast<int32_t>(region)};
    RvcParameterTable from, to;
    collectAssemblyLogicalNames(from, oldAssembly, place);
    collectAssemblyLogicalNames(to, newAssembly, place);
    copyTargetParameters(from, to);
    corridor.applyTargetParameterRecords(to, false);
}

bool purgeMappedTargets(Targets& targets) {
    Targets kept;
    for (const TesObjectReference& target : targets)
        if (target.id().isAlive() && !contains(kept, target.id())) kept.push_back(target);
    if (kept.size() == targets.size()) return false;
    targets = std::move(kept);
    return true;
}

// ---- In the corridor

bool RvcDbCorridor::applyTargetParameterRecords(std::span<const RvcParameterData> rows, bool merge) {
    bool isComplete = true;
    std::set<std::tuple<int32_t, int32_t, CxDbObjectId, ParamKind>> cleared;
    for (const RvcParameterData& row : rows) {
        const auto kind = LogicalName::paramKind(row.targetKind);
        auto* region = imp().regionAt(row.baselineIndex, row.regionIndex);
        isComplete &= kind && region;
        if (!kind || !region) continue;
        const TargetPlace place{static_cast<uint32_t>(row.baselineIndex), static_cast<uint32_t>(row.regionIndex),
                                row.subassemblyId, *kind};
        if (!merge && cleared.emplace(row.baselineIndex, row.regionIndex, row.subassemblyId, *kind).second)
            setRegionTargets(place, RvcVantrelScriptParamMap(*typeOf(*kind)));
        isComplete &= setRegionTarget(place, row.name, row.value);
        if (const auto* layers = region->layersOf(row.subassemblyId, row.name);
            layers ? *layers != row.layers : !row.layers.empty()) {
            region->setLayersOf(row.subassemblyId, row.name, row.layers);
            imp().structureChanged(place.baseline);
        }
    }
    return isComplete;
}

void RvcImpCorridor::refreshLayerTargets(uint32_t baseline) {
    auto* corridor = dynamic_cast<RvcDbCorridor*>(entity());
    if (!corridor || !corridor->database()) return;
    for (uint32_t region = 0; region < baselines[baseline].regions.size(); ++region) {
        const ASSEMBLY_INFO& record = baselines[baseline].regions[region];
        const bool aimsAtLists = std::ranges::any_of(record.subassemblyParams, [](const auto& each) {
            return each.second.primaryParamCount() + each.second.secondaryParamCount() > 0;
        });
        if (!aimsAtLists && record.targetLayers.empty()) continue;
        const RvcParameterTable rows = collectTargetParameters(*corridor, baseline, region);
        corridor->applyTargetParameterRecords(::refreshLayerTargets(rows, *corridor), true);
    }
}
