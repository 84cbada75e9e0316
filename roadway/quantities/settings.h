// What drawings remember for the commands of quantities.
#pragma once

#include <cstdint>
#include <map>
#include <string>

class CxDbDatabase;

struct RvcCsiQuantityTakeoff {
    /// Which command's settings hold an attribute of reports and pay items, by its path.
    static std::map<uint32_t, std::string> attributeCommandMap();
    /// The drawing has the styles of quantity tables afterwards.
    static void ensureTableStyleKind(CxDbDatabase* database);
};
