// What drawings remember for the commands of quantities.
#pragma once

#include "platform/sections/earthwork.h"

#include <cstdint>
#include <map>
#include <string>

class CxDbDatabase;

struct RvcCsiQuantityTakeoff {
    /// Sees to it that the drawing has the styles of quantity tables.
    static void ensureTableStyleKind(CxDbDatabase* database);

    // ---- What only other modules call
    /// Tells, by its path, which command's settings hold an attribute of reports and pay items.
    static std::map<uint32_t, std::string> attributeCommandMap();
};

/// How the drawing computes the volumes of its materials.
EarthworkMethod earthworkMethod(CxDbDatabase* drawing);
