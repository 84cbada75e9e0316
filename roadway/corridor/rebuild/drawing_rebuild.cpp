#include "roadway/corridor/rebuild/drawing_rebuild.h"

#include "platform/common/progress.h"
#include "platform/common/reset.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/derived.h"
#include "platform/framework/relations.h"
#include "platform/profiles/profile.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/missingcode/change_warnings.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

namespace {

struct RebuildHooks {
    std::function<void(CxDbObjectId)> before, after;
};

/// Rebuilds one corridor. False: the user did not want it, or it cannot be changed.
bool rebuildOne(CxDbObjectId id, bool force, const CorridorRebuildObserver& observer) {
    const auto corridor = open<RvcDbCorridor>(id, Access::write);
    if (!corridor) return false;
    if (!corridor->checkAssemblyCode(true) && observer.confirmRebuild && !observer.confirmRebuild(*corridor)) {
        corridor->declineRebuild();
        return false;
    }
    const auto status = corridor->rebuildAll(force);
    if (observer.corridorRebuilt) observer.corridorRebuilt(*corridor, status);
    return true;
}

} // namespace

std::function<void(CxDbObjectId)>& beforeCorridorRebuildHook() { return globalState<RebuildHooks>().before; }
std::function<void(CxDbObjectId)>& afterCorridorRebuildHook() { return globalState<RebuildHooks>().after; }

namespace {

/// Whether an object is built from the source again when that changes, and may lie between two corridors.
bool isBuiltFrom(CxDbObjectId source, CxDbObjectId dependent) {
    const auto is = [](CxDbObjectId id, const CxRxClass* type) {
        return id.isValid() && id.runtimeClass()->derivesFrom(type); // what was erased is in no file
    };
    if (is(dependent, desc<RvcDbVAlignment>()) && is(source, desc<RvcDbSurface>())) {
        const auto profile = open<RvcDbVAlignment>(dependent, Access::read);
        return profile && profile->flags() & RvcDbVAlignment::followsSurface; // others only name where they come from
    }
    if (is(dependent, desc<RvcDbCorridor>()))
        // Corridors name what is made from them: their surfaces, feature lines along which they run, and alignments.
        return !std::ranges::count(dependentsOf(dependent), source) && !madeLinesOf(dependent).contains(source);
    return is(dependent, desc<RvcDbVAlignment>()) || is(dependent, desc<RvcDbSurface>()) ||
           is(dependent, desc<RvcDbFeatureLine>());
}

} // namespace

DependencyGraph buildRebuildDependencyGraph(CxDbDatabase& drawing) {
    DependencyGraph graph;
    CxDbObjectIdArray waiting = RvcDbCorridor::getAllCorridorIds(&drawing);
    std::unordered_set<CxDbObjectId> known(waiting.begin(), waiting.end());
    for (const CxDbObjectId corridor : waiting)
        graph.addNode(corridor);
    for (size_t next = 0; next < waiting.size(); ++next) {
        const CxDbObjectId source = waiting[next];
        const auto add = [&](CxDbObjectId dependent) {
            graph.addEdge(source, dependent);
            if (known.insert(dependent).second) waiting.push_back(dependent);
        };
        for (const CxDbObjectId dependent : dependentsOf(source))
            if (isBuiltFrom(source, dependent)) add(dependent);
        for (const auto& [made, line] : madeLinesOf(source))
            add(made);
    }
    return graph;
}

bool rebuildCorridorsInDependencyOrder(CxDbDatabase& drawing, bool force, const CorridorRebuildObserver& observer) {
    const DependencyGraph graph = buildRebuildDependencyGraph(drawing);
    const auto corridors = graph.inOrder({desc<RvcDbCorridor>()});
    if (!corridors) return false;

    const CodeWarningScope warnings;
    const CommandScope command(drawing); // no other rebuild begins meanwhile
    std::optional<RvcProgress> progress;
    if (corridors->size() > 1 && !observer.progressLabel.empty())
        progress.emplace(observer.progressLabel, corridors->size());
    size_t count = 0, done = 0;
    for (const CxDbObjectId id : *corridors) {
        if (progress) RvcProgress::setProgressStatus(++done);
        const auto isWanted = [&] {
            const auto corridor = open<RvcDbCorridor>(id, Access::write);
            if (!corridor || force) return static_cast<bool>(corridor);
            corridor->imp().refreshRegionAssemblies(); // their code may have been replaced
            return corridor->isOutOfDate();
        };
        if (!isWanted()) continue;
        // Others open the corridor in the hooks.
        if (beforeCorridorRebuildHook()) beforeCorridorRebuildHook()(id);
        if (rebuildOne(id, force, observer)) ++count;
        for (const CxDbObjectId surface : graph.dependents({id}, {desc<RvcDbSurfaceTin>()}))
            if (const auto shown = open<RvcDbSurfaceTin>(surface, Access::write);
                shown && !shown->autoRebuild() && shown->isOutOfDate())
                shown->rebuild();
        followChanges(); // surfaces that follow by themselves do so here, and others may be built on them
        if (afterCorridorRebuildHook()) afterCorridorRebuildHook()(id);
    }
    if (observer.rebuildFinished) observer.rebuildFinished(count);
    return true;
}
