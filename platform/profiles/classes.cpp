// The runtime classes of profiles, there before any module is loaded.
#include "platform/profiles/profile.h"
#include "platform/profiles/pvi_locking.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbVAlignment", "RvcDbEntity", "RVC_VALIGNMENT", 25, 0, make<RvcDbVAlignment>},
             {"RvcDbAssocPviLocking", "RvcDbAssocActionBody", "RVC_ASSOC_PVI_LOCKING", 25, 0,
              make<RvcDbAssocPviLocking>},
         })
        registerClass(record);
    return true;
}();
