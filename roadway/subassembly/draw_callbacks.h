// What other modules add to the picture of subassemblies.
#pragma once

#include <functional>
#include <string>

class RvcDbSubassembly;
class TesStreamCxGi;

/// For which set of components of the style the subassembly was drawn.
enum class SubassemblyDrawMode { plan = 1, other = 2 };
using SubassemblyDrawCallback = std::function<void(SubassemblyDrawMode, RvcDbSubassembly&, TesStreamCxGi&)>;

/// In place of the one that had the name; an empty callback only withdraws that.
void registerDrawCallback(const std::string& name, SubassemblyDrawCallback callback);
/// For the display of subassemblies, once one is drawn: calls all by name. Pictures without detail and subassemblies
/// that are in no drawing are left as they are.
void callDrawCallbacks(SubassemblyDrawMode mode, RvcDbSubassembly& subassembly, TesStreamCxGi& out);
