// Grips of picked pieces, while the section editor works on the corridor.

#include "platform/framework/subentity_services.h"
#include "platform/host/rx/services.h"
#include "roadway/common/edited_corridor.h"
#include "roadway/corridor/model/accessors.h"

bool RvcDbCorridor::isCurrentEditCorridor() const {
    return database() && !objectId().isNull() && editedCorridor(database()) == objectId();
}

Crvx::ErrorStatus RvcDbCorridor::subGetGripPointsAtSubentPath(const CxDbFullSubentPath& path,
                                                              const GripRequest& request,
                                                              std::vector<Grip>& grips) const {
    assertReadEnabled();
    if (!isCurrentEditCorridor()) return Crvx::eOk;
    auto* services = service<RvcSubEntServices>();
    if (services) services->selection(objectId(), true)->insert(path.marker);
    const Crvx::ErrorStatus status = subGetGripPoints(request, grips);
    if (services) services->endGripQuery(objectId());
    return status;
}

Crvx::ErrorStatus RvcDbCorridor::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    if (offset.isZero()) return Crvx::eOk;
    assertWriteEnabled();
    return RvcDbBridgeImpl::subMoveGripPointsAt(grips, offset);
}

void RvcDbCorridor::subGripStatus(int status) {
    constexpr int done = 1;
    RvcDbBridgeImpl::subGripStatus(status);
    if (auto* services = service<RvcSubEntServices>(); services && status == done) services->dropSelection(objectId());
}
