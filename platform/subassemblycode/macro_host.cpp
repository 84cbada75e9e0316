/*
 * Keeps one pointer to the macro host in global state; nothing here deletes it, and it starts
 * null.
 */
#include "platform/subassemblycode/macro_host.h"

#include "platform/common/reset.h"

namespace {

struct CurrentHost {
    MacroHost* host = nullptr;
};

MacroHost*& currentHost() { return globalState<CurrentHost>().host; }

} // namespace

MacroHost* macroHost() { return currentHost(); }

void setMacroHost(MacroHost* host) { currentHost() = host; }
