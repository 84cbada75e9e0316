#pragma once

#include "platform/host/db/object_id.h"

#include <string_view>

class RvcDbCorridor;

/// For people who wonder what a cut of the corridor finds: draws into the working drawing which ground the leaves of a
/// region's search tree cover, and what is swept between the stations of each. Of an assembly offset by its name.
void drawSearchTree(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, std::string_view offset = {});
