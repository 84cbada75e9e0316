// Telling the user what an operation has found out about the code of subassemblies.
#pragma once

class RvcSAChangeTracker;

/// Says on the command line that code is missing, has changed or lies on a network, and in the event log which code and
/// where it is used. RvcSAChangeTracker::stopTracking calls it at the end of an operation. Code that was found again
/// meanwhile is not worth a word.
void issueWarnings(const RvcSAChangeTracker& tracker);
