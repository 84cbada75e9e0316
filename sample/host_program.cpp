#include "sample/host_program.h"

#include "platform/host/rx/linker.h"
#include "platform/windows/environment.h"

std::filesystem::path programFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

void useProgramFolder() {
    const std::string folder = programFolder().string();
    RvcWin32Utils::setEnvironment("INSTALL_DIR", folder);
    if (!RvcWin32Utils::environment("RVCCONTENT_DIR")) RvcWin32Utils::setEnvironment("RVCCONTENT_DIR", folder);
}

LoadedModule::LoadedModule() : status_(CxRxDynamicLinker::host().load((programFolder() / "RvcRoadway.rxm").string())) {}

LoadedModule::~LoadedModule() { CxRxDynamicLinker::host().unloadAll(); }
