#include "tests/support/host_program.h"

#include "platform/host/rx/linker.h"

std::filesystem::path programFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }

LoadedModule::LoadedModule() : status_(CxRxDynamicLinker::host().load((programFolder() / "RvcRoadway.rxm").string())) {}

LoadedModule::~LoadedModule() { CxRxDynamicLinker::host().unloadAll(); }
