// The runtime classes of the land library, there before any module is loaded.
#include "platform/land/alignment.h"
#include "platform/land/profile.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbAlignment", "RvcDbEntity", "RVC_ALIGNMENT", 25, 0, make<RvcDbAlignment>},
             {"RvcDbVAlignment", "RvcDbEntity", "RVC_VALIGNMENT", 25, 0, make<RvcDbVAlignment>},
         })
        registerClass(record);
    return true;
}();
