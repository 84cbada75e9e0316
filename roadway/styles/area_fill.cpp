#include "roadway/styles/area_fill.h"

#include "platform/host/db/hatch.h"
#include "platform/styles/display.h"
#include "platform/styles/style.h"

Crvx::ErrorStatus fillArea(TesStreamCxGi& out, const RvcDbStyle& style, int view,
                           std::span<const std::vector<CxGePoint3d>> loops, const CxGeMatrix3d& plane) {
    const DisplayStyle* display = shownComponent(out, style, 1, view);
    const HatchStyle* look = style.hatchComponent(0, view);
    const auto toPlane = plane.inverse();
    if (!display || !look || !toPlane) return Crvx::eOk;

    HatchEntity hatch;
    hatch.patternType = look->pattern;
    hatch.patternName = look->pattern == HatchStyle::solid ? "SOLID" : look->name;
    hatch.angle = look->angle;
    hatch.scale = look->scale;
    hatch.spacing = look->spacing;
    hatch.crossed = look->crossed;
    hatch.origin = look->origin;
    for (const auto& loop : loops) {
        auto& flat = hatch.loops.emplace_back(HatchEntity::Loop{.external = &loop == &loops.front()}).points;
        for (const CxGePoint3d& point : loop)
            flat.push_back((*toPlane * point).inPlan());
    }
    if (const auto status = hatch.evaluate()) return status == Crvx::eHatchFailed ? status : Crvx::eOk;
    const TraitsScope ofStyle = out.pushDisplayStyle(*display);
    const TransformScope inPlace(out, plane);
    out.draw(hatch);
    return Crvx::eOk;
}
