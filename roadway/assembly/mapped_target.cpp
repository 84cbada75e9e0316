/*
 * Brings the type and the shown name of a target up to date with the object it refers to.
 * refresh() looks up the object's class in a table and then has nameOf() find the name, which
 * depends on the kind of object. The result tells only whether there is a reference: an erased
 * object or an unlisted class still gives true, but keeps the old type and name.
 */
#include "roadway/assembly/mapped_target.h"

#include "platform/entities/entity.h"
#include "platform/hooks/pipe_network.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/services/user_interface.h"
#include "roadway/common/target_tests.h"

#include <algorithm>

namespace {

using Target = RvcLogicalNameMappedTarget;

struct TargetClass {
    std::string_view name;
    Target::Type type;
};
// Class names are compared exactly, so a derived class needs a row of its own. Several classes may
// share a type.
constexpr TargetClass targetClasses[] = {
    {"RvcDbAlignment", Target::alignment},
    {"RvcDbVAlignment", Target::profile},
    {"RvcDbNetwork", Target::pipeNetwork},
    {"RvcDbSvFigure", Target::surveyFigure},
    {"RvcDbFeatureLine", Target::featureLine},
    {"RvcDbElevationLine", Target::featureLine},
    {"RvcDbAutoCorridorFeatureLine", Target::featureLine},
    {"CxDbPolyline", Target::polyline},
    {"CxDb2dPolyline", Target::polyline2d},
    {"CxDb3dPolyline", Target::polyline3d},
};

std::string nameOf(const TesObjectReference& reference, const std::string& old) {
    if (const auto profile = open<RvcDbVAlignment>(reference.id(), Access::read)) {
        const auto alignment = open<RvcDbEntity>(profile->alignmentId(), Access::read);
        if (alignment) return alignment->name() + "-" + profile->name();
        // Without its alignment the full name cannot be put together, so the earlier one is kept
        // if there is one.
        return old.empty() ? profile->name() : old;
    }
    // The hook may be unset; a network is then tried in the ways below.
    if (isPipeNetwork(reference.id()) && pipeNetworkHooks().name)
        return pipeNetworkHooks().name(reference.id()).value_or("");
    if (const auto entity = open<RvcDbEntity>(reference.id(), Access::read)) {
        const std::string name = entity->name();
        // An unnamed object in another drawing is shown by its key.
        return name.empty() && reference.isExternal() ? targetObjectKey(reference) : name;
    }
    const auto* services = service<RvcBaseServices>();
    return services && services->polylineName ? services->polylineName(reference) : "";
}

} // namespace

bool RvcLogicalNameMappedTarget::refresh() {
    if (objectRef.isEmpty()) return false;
    const CxRxClass* type = objectRef.id().runtimeClass();
    const auto known = std::ranges::find(targetClasses, type ? std::string_view(type->name()) : "", &TargetClass::name);
    if (known == std::end(targetClasses) || objectRef.id().isErased()) return true;
    targetType = known->type;
    displayName = nameOf(objectRef, displayName);
    return true;
}
