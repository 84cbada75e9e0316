// The runtime classes of entities and of what modules derive from, there before any module is loaded.
#include "platform/entities/entity.h"
#include "platform/services/application_parts.h"
#include "platform/styles/display.h"
#include "platform/styles/viewport_editor.h"

[[maybe_unused]] static const bool registered = [] {
    for (const ClassRecord& record : std::initializer_list<ClassRecord>{
             {"RvcDbEntity", "TesDbEntity", "RVC_ENTITY", 25, 0, make<RvcDbEntity>},
             {"RvcImpEnt", "TesImpEnt"},
             {"RvcDbGeo", "RvcDbEntity", "RVC_GEO", 25, 0, make<RvcDbGeo>},
             {"RvcImpGeo", "RvcImpEnt"},
             {"RvcDbRuntimeState", "RvcDbEntity"},
             {"RvcImpRuntimeState", "RvcImpEnt"},
             {"RvcDbDispRep", "TesDbDispRep"},
             {"CxDbAssocActionBody", "CxDbObject"},
             {"RvcDbAssocActionBody", "CxDbAssocActionBody"},
             {"RvcViewportEditorData", "RvcDbTreeNode"},
             {"RvcDbViewportConfig", "RvcDbStyle", "RVC_VIEWPORT_CONFIG", 25, 0, make<RvcDbViewportConfig>},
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
