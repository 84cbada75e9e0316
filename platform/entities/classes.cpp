// The runtime classes that entities derive from, there before any module is loaded.
#include "platform/entities/entity.h"
#include "platform/entities/references.h"

// The variable exists for its initialiser, which registers the classes during static
// initialisation. A class whose parent is in the list too stands after it, as RvcDbGeo after
// RvcDbEntity. Keep that order when adding one.
[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbEntity", "TesDbEntity", "RVC_ENTITY", 25, 0, make<RvcDbEntity>},
             {"RvcImpEnt", "TesImpEnt"},
             {"RvcDbGeo", "RvcDbEntity", "RVC_GEO", 25, 0, make<RvcDbGeo>},
             {"RvcImpGeo", "RvcImpEnt"},
             {"RvcDbRuntimeState", "RvcDbEntity"},
             {"RvcImpRuntimeState", "RvcImpEnt"},
             {"SourceLink", "CxDbObject", "RVC_SOURCE_LINK", 25, 0, make<SourceLink>},
         })
        registerClass(record);
    return true;
}();
