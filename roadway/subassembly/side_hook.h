// What a subassembly asks those who aim it at lines beside the road.
#pragma once

#include "platform/hooks/land_hooks.h"

/// Hears of a subassembly that is about to go to the other side of its road. What it answers is called as soon as the
/// subassembly is there.
Hook<std::function<void()>(CxDbObjectId subassembly)>& sideHook();
