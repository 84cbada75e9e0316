// Checks the references of one object while a drawing is audited.
#pragma once

#include "platform/common/status.h"
#include "platform/host/db/object_id.h"

#include <functional>

class CxDbAuditInfo;
class CxRxClass;

/// Checks an id: eNullId when it is null, erased or gone, eWrongClass for an object of another class.
Crvx::ErrorStatus checkReference(CxDbObjectId id, const CxRxClass* required);

class ReferenceAudit {
public:
    /// Begins an audit. baseStatus: what the base class's audit answered.
    ReferenceAudit(CxDbAuditInfo& info, Crvx::ErrorStatus baseStatus) : info_(info), baseStatus_(baseStatus) {}

    /// Checks an id; a bad one is counted and printed. An audit that fixes errors calls `repair`; true: it is fixed.
    void check(CxDbObjectId id, const CxRxClass* required, const std::function<bool()>& repair = {});
    /// The answer of the audit: that of the base class while all is well, eAuditFixed when errors were fixed,
    /// eAuditLeft when none was.
    Crvx::ErrorStatus result() const;

private:
    CxDbAuditInfo& info_;
    Crvx::ErrorStatus baseStatus_;
    int found_ = 0, fixed_ = 0;
};
