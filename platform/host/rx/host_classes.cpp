#include "platform/host/rx/host_classes.h"

#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/block_reference.h"
#include "platform/host/db/hatch.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/proxy.h"
#include "platform/host/db/tables.h"
#include "platform/host/db/text.h"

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
        {"AttachedDrawing", "CxDbBlockTableRecord", "XREF_BLOCK_RECORD", 25, 0, make<AttachedDrawing>},

        {"CxDbEntity", "CxDbObject"},
        {"CxDbCurve", "CxDbEntity"},
        {"CxDbLine", "CxDbCurve", "LINE", 25, 0, make<CxDbLine>},
        {"CxDbRay", "CxDbCurve", "RAY", 25, 0, make<CxDbRay>},
        {"CxDbPolyline", "CxDbCurve", "POLYLINE", 25, 0, make<CxDbPolyline>},
        {"CxDb2dPolyline", "CxDbCurve", "POLYLINE_2D", 25, 0, make<CxDb2dPolyline>},
        {"CxDb3dPolyline", "CxDbCurve", "POLYLINE_3D", 25, 0, make<CxDb3dPolyline>},
        {"BlockReference", "CxDbEntity", "INSERT", 25, 0, make<BlockReference>},
        {"CxDbPoint", "CxDbEntity", "POINT", 25, 0, make<CxDbPoint>},
        {"CxDbMText", "CxDbEntity", "TEXT", 25, 0, make<CxDbMText>},
        {"HatchEntity", "CxDbEntity"},
    };
    return classes;
}
