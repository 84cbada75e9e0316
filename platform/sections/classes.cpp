// The runtime classes of sample lines and their sections, there before any module is loaded.
#include "platform/sections/section.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbSampleLineGroup", "RvcDbEntity", "RVC_SAMPLE_LINE_GROUP", 25, 0, make<RvcDbSampleLineGroup>},
             {"RvcDbSampleLine", "RvcDbEntity", "RVC_SAMPLE_LINE", 25, 0, make<RvcDbSampleLine>},
             {"RvcDbSection", "RvcDbGeo", "RVC_SECTION", 25, 0, make<RvcDbSection>},
             {"RvcImpSection", "RvcImpGeo"},
         })
        registerClass(record);
    return true;
}();
