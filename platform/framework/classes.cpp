// The runtime classes of the object framework, there before any module is loaded.
#include "platform/framework/application.h"
#include "platform/framework/entity.h"
#include "platform/framework/relations.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"TesAppDbx", "CxRxService"},
             {"TesDbEntity", "CxDbEntity", "TES_ENTITY"},
             {"TesImpObj", "CxRxObject"},
             {"TesImpEnt", "TesImpObj"},
             {"TesObjRelGraphNotificationProtocol", "CxRxObject"},
         })
        registerClass(record);
    return true;
}();
