// Calling the code of a subassembly, of whichever kind.
#pragma once

#include "platform/common/status.h"
#include "roadway/sections/run_status.h"

#include <string_view>

class RvcDbRoadwayState;
class RvcDbSubassembly;

struct CodeAnswer {
    Crvx::ErrorStatus status = Crvx::eOk; // see run_code.h
    RvcSubassemblyRunStatus event = {};   // of a failure
};

/// Calls a method of the subassembly's code, see SubassemblyCode. The subassembly is the current one of the state.
CodeAnswer callCode(const RvcDbSubassembly& subassembly, RvcDbRoadwayState& state, std::string_view method);

/// A macro under the name by which the host runs it, its project loaded from the content folder or from where the
/// drawing says. Projects run from trusted folders only, those that are part of a drawing from trusted drawings.
struct LoadedMacro {
    std::string name;              // empty: it cannot be run
    RvcSubassemblyRunStatus event; // why it cannot be run
};
LoadedMacro loadMacroProject(const RvcDbSubassembly& subassembly, const std::string& macro);
