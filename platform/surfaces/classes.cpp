// The runtime classes of surfaces, there before any module is loaded.
#include "platform/surfaces/surface_entity.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbSurface", "RvcDbEntity"},
             {"RvcDbSurfaceTin", "RvcDbSurface", "RVC_SURFACE_TIN", 25, 0, make<RvcDbSurfaceTin>},
         })
        registerClass(record);
    return true;
}();
