#include "platform/host/rx/host_classes.h"

#include "platform/host/db/proxy.h"
#include "platform/host/db/tables.h"

std::span<const ClassRecord> hostClasses() {
    static constexpr ClassRecord classes[]{
        {"CxRxObject", ""},
        {"CxRxService", "CxRxObject"},
        {"CxRxEventReactor", "CxRxObject"},
        {"CxDbPropertyFilterCustomizationPE", "CxRxObject"},
        {"CxGiDrawable", "CxRxObject"},
        {"CxDbObject", "CxGiDrawable"},
        {"ProxyObject", "CxDbObject", "PROXY_OBJECT", 25, 0, make<ProxyObject>},

        {"DrawingSettings", "CxDbObject", "SETTINGS", 25, 0, make<DrawingSettings>},
        {"ObjectDictionary", "CxDbObject", "DICTIONARY", 25, 0, make<ObjectDictionary>},
        {"TableRecord", "CxDbObject"},
        {"LayerRecord", "TableRecord", "LAYER", 25, 0, make<LayerRecord>},
        {"LinetypeRecord", "TableRecord", "LTYPE", 25, 0, make<LinetypeRecord>},
        {"TextStyleRecord", "TableRecord", "STYLE", 25, 0, make<TextStyleRecord>},
        {"CxDbMaterial", "TableRecord", "MATERIAL", 25, 0, make<CxDbMaterial>},
        {"ViewportRecord", "TableRecord", "VPORT", 25, 0, make<ViewportRecord>},
        {"CxDbBlockTableRecord", "TableRecord", "BLOCK_RECORD", 25, 0, make<CxDbBlockTableRecord>},

        {"CxDbEntity", "CxDbObject"},
    };
    return classes;
}
