// Looking for errors in a drawing and mending them.
#pragma once

#include "platform/common/status.h"

#include <string>

class CxDbDatabase;

class CxDbAuditInfo {
public:
    bool fixErrors = false;
    int pass = 1; // the audit goes twice over all objects

    void errorsFound(int count) { found_ += count; }
    void errorsFixed(int count) { fixed_ += count; }
    /// Prints an error on a line of its own on the command line.
    void printError(const std::string& line);
    int found() const { return found_; }
    int fixed() const { return fixed_; }

private:
    int found_ = 0, fixed_ = 0;
};

/// Calls `audit` of every living object, in handle order, once for each of the two passes. eOk: no errors; eAuditFixed:
/// some fixed; eAuditLeft: found, none fixed.
Crvx::ErrorStatus auditDrawing(CxDbDatabase& drawing, CxDbAuditInfo& info);
