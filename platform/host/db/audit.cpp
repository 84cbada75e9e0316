/*
 * Audits a drawing by calling each object in both passes, with the pass number in the shared info,
 * and derives the result from the error counts that the objects leave there.
 */
#include "platform/host/db/audit.h"

#include "platform/common/command_line.h"
#include "platform/host/db/database.h"

void CxDbAuditInfo::printError(const std::string& line) { cxutPrintf("%s\n", line.c_str()); }

Crvx::ErrorStatus auditDrawing(CxDbDatabase& drawing, CxDbAuditInfo& info) {
    for (info.pass = 1; info.pass <= 2; ++info.pass)
        for (const CxDbObjectId id : objectsOf<CxDbObject>(&drawing))
            if (auto object = open<CxDbObject>(id, info.fixErrors ? Access::write : Access::read)) object->audit(info);
    // The loop leaves the pass at 3, so it goes back to the last one that ran.
    info.pass = 2;
    if (info.found() == 0) return Crvx::eOk;
    return info.fixed() ? Crvx::eAuditFixed : Crvx::eAuditLeft;
}
