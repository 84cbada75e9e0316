// Looking for styles and materials that are gone.

#include "platform/framework/reference_audit.h"
#include "platform/host/db/tables.h"
#include "platform/styles/style.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/styles/style_classes.h"

Crvx::ErrorStatus RvcImpCorridor::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpEnt::audit(info));
    RvcDbCorridor* owner = owningCorridor();
    if (!owner) return Crvx::eOk;
    audit.check(codeSetStyleId, descriptorNamed(styles::codeSet.className),
                [&] { return owner->setCodeSetStyleId(defaultStyle(styles::codeSet, database(), true)) == Crvx::eOk; });
    for (const auto& [code, line] : featureLineCodes)
        audit.check(line.styleId, desc<RvcDbFeatureLineStyle>(), [&] {
            return owner->setFeatureLineCodeStyle(code, defaultStyle(styles::featureLine, database(), true));
        });
    const auto defaultLook = [&] {
        CorridorSurface surface;
        provideLook(surface);
        return surface;
    };
    for (uint32_t i = 0; i < surfaceDefinitions.size(); ++i) {
        audit.check(surfaceDefinitions[i].styleId, desc<RvcDbSurfaceStyle>(),
                    [&] { return owner->setSurfaceStyle(i, defaultLook().styleId); });
        if (!surfaceDefinitions[i].secondId.isNull()) // most have none
            audit.check(surfaceDefinitions[i].secondId, desc<CxDbObject>(),
                        [&] { return owner->setSurfaceSecondId(i, {}); });
        audit.check(surfaceDefinitions[i].renderMaterialId, desc<CxDbMaterial>(), [&] {
            const CxDbObjectId material = defaultLook().renderMaterialId;
            return material.isAlive() && owner->setSurfaceMaterial(i, material);
        });
    }
    return audit.result();
}
