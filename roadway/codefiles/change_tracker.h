// What a user should hear about subassembly code at the end of an operation, not at each of its thousands of runs.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>
#include <functional>
#include <map>
#include <set>
#include <string>

/// Collects what happens to subassembly code between `startTracking` and `stopTracking`, which nest.
class RvcSAChangeTracker {
public:
    /// The tracker of the process.
    static RvcSAChangeTracker& Instance();

    bool isTracking() const { return depth_ > 0; }

    // Subassemblies are only noted while somebody tracks
    void addMissingSA(CxDbObjectId subassembly) { add(missing_, subassembly); }
    void addAutoUpgradedSA(CxDbObjectId subassembly) { add(upgraded_, subassembly); }
    /// Notes values that a subassembly has lost, since its code does not have the parameters any more.
    void addLostValues(CxDbObjectId subassembly, std::string values) {
        if (isTracking()) lostValues_.emplace(subassembly, std::move(values));
    }
    /// Notes, also while nobody tracks, that code lies on a network.
    void markNetworkLocationDetected() { isOnNetwork_ = true; }

    /// The subassemblies whose code file was not found.
    const std::set<CxDbObjectId>& missing() const { return missing_; }
    /// The subassemblies whose code file was another one than at their last run.
    const std::set<CxDbObjectId>& autoUpgraded() const { return upgraded_; }
    /// What subassemblies have lost, as in "Width = 3.5, Slope = 0.02".
    const std::map<CxDbObjectId, std::string>& lostValues() const { return lostValues_; }
    bool isNetworkLocationDetected() const { return isOnNetwork_; }

    // ---- What only other modules call
    void startTracking();
    /// Ends tracking: the outermost stop hands over what was collected and forgets it. Without anybody to take it, it
    /// stays for a later stop.
    void stopTracking(const std::function<void(const RvcSAChangeTracker&)>& report);

private:
    void add(std::set<CxDbObjectId>& ids, CxDbObjectId id) {
        if (isTracking() && !id.isNull()) ids.insert(id);
    }

    uint64_t depth_ = 0;
    std::set<CxDbObjectId> missing_, upgraded_;
    std::map<CxDbObjectId, std::string> lostValues_;
    bool isOnNetwork_ = false;
};
