// Checks the references of one object while a drawing is audited.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/host/status.h"

#include <functional>

class CxDbAuditInfo;
class CxRxClass;

/// 0, or 16 for an id that is null, erased or gone, or 46 for an object of another class.
Crvx::ErrorStatus checkReference(CxDbObjectId id, const CxRxClass* required);

class ReferenceAudit {
public:
    /// baseStatus: what the base class's audit answered.
    ReferenceAudit(CxDbAuditInfo& info, Crvx::ErrorStatus baseStatus) : info_(info), baseStatus_(baseStatus) {}

    /// A bad id counts as found and is printed. When the audit fixes errors `repair` is called; true counts as fixed.
    void check(CxDbObjectId id, const CxRxClass* required, const std::function<bool()>& repair = {});
    /// The base class's status while all is well; 120 when something was fixed, 122 when nothing was.
    Crvx::ErrorStatus result() const;

private:
    CxDbAuditInfo& info_;
    Crvx::ErrorStatus baseStatus_;
    int found_ = 0, fixed_ = 0;
};
