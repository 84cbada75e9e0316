/*
 * Asks the dynamic linker which library holds this function, and returns that library's folder.
 */
#include "platform/files/library_folder.h"

#include <dlfcn.h>

std::filesystem::path libraryFolder() {
    Dl_info library;
    if (!dladdr(reinterpret_cast<const void*>(&libraryFolder), &library)) return {};
    return std::filesystem::path(library.dli_fname).parent_path();
}
