/*
 * Keeps one set of named hooks for each of three kinds of entities in global state, and runs a set
 * in the order of the names.
 */
#include "roadway/common/draw_hooks.h"

#include "platform/common/reset.h"
#include "platform/framework/display.h"

void DrawHooks::set(const std::string& name, Hook hook) {
    if (hook)
        hooks_[name] = std::move(hook);
    else
        hooks_.erase(name);
}

void DrawHooks::call(CxDbEntity& entity, TesStreamCxGi& out) const {
    if (hooks_.empty() || out.omitDetail() || entity.objectId().isNull()) return;
    // The loop runs over a copy, as `set` would change the map during it. Hooks set or withdrawn
    // meanwhile count from the next call.
    for (const auto& [name, hook] : std::map(hooks_)) // they may register others
        hook(entity, out);
}

namespace {

struct HooksByClass {
    DrawHooks ofSubassemblies, ofAssemblies, ofCorridors;
};

} // namespace

DrawHooks& subassemblyDrawHooks() { return globalState<HooksByClass>().ofSubassemblies; }
DrawHooks& assemblyDrawHooks() { return globalState<HooksByClass>().ofAssemblies; }
DrawHooks& corridorDrawHooks() { return globalState<HooksByClass>().ofCorridors; }
