// Rebuilding all corridors of a drawing.
//
// A corridor may aim at the feature lines or the surfaces of another one, or run along a profile that lies on them. So
// each comes after those that it is built from, and what lies between them follows in time.
#pragma once

#include "platform/common/status.h"
#include "platform/framework/dependency_graph.h"

#include <functional>
#include <string>

class CxDbDatabase;
class RvcDbCorridor;

/// The corridors of the drawing, and the surfaces, profiles and feature lines that follow them.
DependencyGraph buildRebuildDependencyGraph(CxDbDatabase& drawing);

/// What is called while a drawing is rebuilt; any of the functions may be missing.
struct CorridorRebuildObserver {
    /// Whether to go on with a corridor that lacks code; without an answer it is rebuilt.
    std::function<bool(const RvcDbCorridor&)> confirmRebuild;
    std::function<void(RvcDbCorridor&, Crvx::ErrorStatus)> corridorRebuilt;
    std::function<void(size_t count)> rebuildFinished;
    /// Title of the task that shows how many of several corridors are done; without one there is no such task.
    std::string progressLabel = {};
};

/// Builds corridors that are out of date, or all. False, and none is built: they are built from each other in a circle.
bool rebuildCorridorsInDependencyOrder(CxDbDatabase& drawing, bool force, const CorridorRebuildObserver& observer = {});

/// What other parts of the product do before and after each corridor of a drawing is rebuilt. Empty at first.
std::function<void(CxDbObjectId corridor)>& beforeCorridorRebuildHook();
std::function<void(CxDbObjectId corridor)>& afterCorridorRebuildHook();
