// The runtime classes that modules derive their services and protocols from, there before any module is loaded.
#include "platform/host/rx/object.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcAppDbx", "TesAppDbx"},
             {"CxDbPropertyFilterCustomizationPERvc", "CxDbPropertyFilterCustomizationPE"},
             {"RvcAttrPropertySource", "CxRxObject"},
             {"RvcBaseProtocols", "CxRxObject"},
             {"RvcBaseProtocolsCxRxObject", "RvcBaseProtocols"},
             {"RvcBaseProtocolsRvcDbLabeling", "RvcBaseProtocolsCxRxObject"},
             {"RvcProtExtCreatePointsBase", "CxRxObject"},
             {"RvcProtExtCreatePointsSelectable", "RvcProtExtCreatePointsBase"},
         })
        registerClass(record);
    return true;
}();
