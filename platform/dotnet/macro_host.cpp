/*
 * Keeps the pointer to the current host in global state; it starts as null and is not owned here.
 */
#include "platform/dotnet/macro_host.h"

#include "platform/host/reset.h"

namespace {

struct CurrentHost {
    MacroHost* host = nullptr;
};

MacroHost*& currentHost() { return globalState<CurrentHost>().host; }

} // namespace

MacroHost* macroHost() { return currentHost(); }

void setMacroHost(MacroHost* host) { currentHost() = host; }
