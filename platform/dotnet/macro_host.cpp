#include "platform/dotnet/macro_host.h"

namespace {

MacroHost*& currentHost() {
    static MacroHost* host = nullptr;
    return host;
}

} // namespace

MacroHost* macroHost() { return currentHost(); }

void setMacroHost(MacroHost* host) { currentHost() = host; }
