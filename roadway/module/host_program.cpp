#include "roadway/module/host_program.h"

#include "platform/files/environment.h"
#include "platform/files/library_folder.h"
#include "platform/host/rx/linker.h"

#include <malloc.h>

void useProductFolder() {
    const std::string folder = libraryFolder().string();
    RvcWin32Utils::setEnvironment("INSTALL_DIR", folder);
    if (!RvcWin32Utils::environment("RVCCONTENT_DIR")) RvcWin32Utils::setEnvironment("RVCCONTENT_DIR", folder);
}

/// Sets an option of jemalloc; null: the program has another allocator.
extern "C" [[gnu::weak]] int mallctl(const char* name, void* old, size_t* oldSize, void* value, size_t size);

/// Lets the program keep memory: a rebuild needs much of it again and again, and would fetch it anew each time.
static void keepMemory() {
    if (mallctl) {
        ssize_t never = -1;
        for (const char* delay : {"arena.0.dirty_decay_ms", "arenas.dirty_decay_ms"}) // of this thread and later ones
            mallctl(delay, nullptr, nullptr, &never, sizeof never);
        return;
    }
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    mallopt(M_MMAP_THRESHOLD, 1 << 25); // more is refused
}

LoadedModule::LoadedModule() {
    keepMemory();
    status_ = CxRxDynamicLinker::host().load((libraryFolder() / "RvcRoadway.rxm").string());
}

LoadedModule::~LoadedModule() { CxRxDynamicLinker::host().unloadAll(); }
