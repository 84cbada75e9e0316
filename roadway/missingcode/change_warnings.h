// Telling the user what an operation of another module has found out about the code of subassemblies.
#pragma once

class RvcSAChangeTracker;

/// Says on the command line that code is missing, has changed or lies on a network, and in the event log which code and
/// where it is used. Says nothing of code that was found again meanwhile. Hand it to RvcSAChangeTracker::stopTracking
/// at the end of the operation.
void issueWarnings(const RvcSAChangeTracker& tracker);

/// Tells the user once, at the end of the outermost scope, what all the work in it has found out about code.
class CodeWarningScope {
public:
    CodeWarningScope();
    ~CodeWarningScope();
    CodeWarningScope(const CodeWarningScope&) = delete;
    CodeWarningScope& operator=(const CodeWarningScope&) = delete;
};
