#include "roadway/corridor/rebuild/drawing_rebuild.h"

#include "platform/common/progress.h"
#include "platform/common/reset.h"
#include "platform/framework/derived.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/made_from.h"
#include "roadway/missingcode/change_warnings.h"

#include <optional>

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

/// Rebuilds the surfaces made from a corridor that wait for their user: others may be built on them. False: none did.
bool rebuildWaitingSurfaces(const DependencyGraph& graph, CxDbObjectId corridor) {
    bool isAnyBuilt = false;
    for (const CxDbObjectId id : graph.dependents({corridor}, {desc<RvcDbSurfaceTin>()})) {
        const auto surface = open<RvcDbSurfaceTin>(id, Access::write);
        if (!surface || surface->autoRebuild() || !surface->isOutOfDate()) continue;
        surface->rebuild();
        isAnyBuilt = true;
    }
    return isAnyBuilt;
}

} // namespace

std::function<void(CxDbObjectId)>& beforeCorridorRebuildHook() { return globalState<RebuildHooks>().before; }
std::function<void(CxDbObjectId)>& afterCorridorRebuildHook() { return globalState<RebuildHooks>().after; }

DependencyGraph buildRebuildDependencyGraph(CxDbDatabase& drawing) {
    return allMadeFrom(RvcDbCorridor::getAllCorridorIds(&drawing));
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
        if (!isWanted()) {
            if (rebuildWaitingSurfaces(graph, id)) followChanges(drawing);
            continue;
        }
        // Others open the corridor in the hooks.
        if (beforeCorridorRebuildHook()) beforeCorridorRebuildHook()(id);
        if (rebuildOne(id, force, observer)) ++count;
        rebuildWaitingSurfaces(graph, id);
        followChanges(drawing); // surfaces that follow by themselves do so here
        if (afterCorridorRebuildHook()) afterCorridorRebuildHook()(id);
    }
    if (observer.rebuildFinished) observer.rebuildFinished(count);
    return true;
}
