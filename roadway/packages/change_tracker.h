// What a user should hear about subassembly code at the end of an operation, not at each of its thousands of runs.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>
#include <functional>
#include <set>

/// Collects between `startTracking` and `stopTracking`, which nest.
class RvcSAChangeTracker {
public:
    /// The one of the process.
    static RvcSAChangeTracker& Instance();

    void startTracking();
    /// The outermost stop hands over what was collected and forgets it. Without anybody to take it, it stays for a
    /// later stop.
    void stopTracking(const std::function<void(const RvcSAChangeTracker&)>& report);
    bool isTracking() const { return depth_ > 0; }

    // Nothing while nobody tracks
    void addMissingSA(CxDbObjectId subassembly) { add(missing_, subassembly); }
    void addAutoUpgradedSA(CxDbObjectId subassembly) { add(upgraded_, subassembly); }
    /// Counts at any time.
    void markNetworkLocationDetected() { isOnNetwork_ = true; }

    /// Their code file was not found.
    const std::set<CxDbObjectId>& missing() const { return missing_; }
    /// Their code file was another one than at the last run.
    const std::set<CxDbObjectId>& autoUpgraded() const { return upgraded_; }
    bool isNetworkLocationDetected() const { return isOnNetwork_; }

private:
    void add(std::set<CxDbObjectId>& ids, CxDbObjectId id) {
        if (isTracking() && !id.isNull()) ids.insert(id);
    }

    uint64_t depth_ = 0;
    std::set<CxDbObjectId> missing_, upgraded_;
    bool isOnNetwork_ = false;
};
