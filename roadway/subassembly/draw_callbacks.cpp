/*
 * Keeps callbacks by name in one map for the whole process and calls them in the order of their
 * names.
 */
#include "roadway/subassembly/draw_callbacks.h"

#include "platform/framework/display.h"
#include "roadway/subassembly/subassembly.h"

static std::map<std::string, SubassemblyDrawCallback>& callbacks() {
    // Built at the first call, so other modules can register while their own static objects are
    // still being set up.
    static std::map<std::string, SubassemblyDrawCallback> all;
    return all;
}

void registerDrawCallback(const std::string& name, SubassemblyDrawCallback callback) {
    if (callback)
        callbacks()[name] = std::move(callback);
    else
        callbacks().erase(name);
}

void callDrawCallbacks(SubassemblyDrawMode mode, RvcDbSubassembly& subassembly, TesStreamCxGi& out) {
    if (out.omitDetail() || subassembly.objectId().isNull()) return;
    // A callback that is withdrawn during the loop is still called this time.
    for (const auto& [name, callback] : std::map(callbacks())) // they may register others
        callback(mode, subassembly, out);
}
