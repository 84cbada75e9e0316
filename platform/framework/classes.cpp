// The runtime classes of the object framework, there before any module is loaded.
#include "platform/framework/application.h"
#include "platform/framework/display.h"
#include "platform/framework/entity.h"
#include "platform/framework/relations.h"

// The initialiser of this constant does the registering, so it happens during static
// initialisation; the value itself is not needed.
[[maybe_unused]] static const bool registered = [] {
    // Where a class and its base both stand in the list, the base comes first, as TesImpObj does
    // before TesImpEnt. Keep that order when adding records.
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"TesAppDbx", "CxRxService"},
             {"TesDbEntity", "CxDbCurve", "TES_ENTITY"},
             {"TesImpObj", "CxRxObject"},
             {"TesImpEnt", "TesImpObj"},
             {"TesDbDispRep", "CxDbObject", "TES_DISP_REP"},
             {"TesDispRepTData", "CxRxObject", "", 25, 0, make<TesDispRepTData>},
             {"TesObjRelGraphNotificationProtocol", "CxRxObject"},
             {"CxDbAssocActionBody", "CxDbObject"},
             {"RvcDbAssocActionBody", "CxDbAssocActionBody"},
         })
        registerClass(record);
    return true;
}();
