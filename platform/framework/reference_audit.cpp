#include "platform/framework/reference_audit.h"

#include "platform/framework/application.h"
#include "platform/host/db/audit.h"
#include "platform/host/rx/object.h"

Crvx::ErrorStatus checkReference(CxDbObjectId id, const CxRxClass* required) {
    if (!id.isAlive()) return Crvx::eNullId;
    return id.runtimeClass()->derivesFrom(required) ? Crvx::eOk : Crvx::eWrongClass;
}

void ReferenceAudit::check(CxDbObjectId id, const CxRxClass* required, const std::function<bool()>& repair) {
    const Crvx::ErrorStatus status = checkReference(id, required);
    if (status == Crvx::eOk || info_.pass > 1) return; // the first pass has counted it
    ++found_;
    info_.errorsFound(1);
    info_.printError(displayName(required) + ": " + Crvx::errorStatusText(status));
    if (info_.fixErrors && repair && repair()) {
        ++fixed_;
        info_.errorsFixed(1);
    }
}

Crvx::ErrorStatus ReferenceAudit::result() const {
    if (found_ == 0) return baseStatus_;
    return fixed_ > 0 ? Crvx::eAuditFixed : Crvx::eAuditLeft;
}
