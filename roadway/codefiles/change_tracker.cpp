#include "roadway/codefiles/change_tracker.h"

#include "platform/common/reset.h"

RvcSAChangeTracker& RvcSAChangeTracker::Instance() { return globalState<RvcSAChangeTracker>(); }

void RvcSAChangeTracker::startTracking() {
    if (++depth_ > 1) return;
    missing_.clear();
    upgraded_.clear();
    lostValues_.clear();
}

void RvcSAChangeTracker::stopTracking(const std::function<void(const RvcSAChangeTracker&)>& report) {
    if (depth_ > 0 && --depth_ > 0) return;
    if (!report) return;
    report(*this);
    *this = {};
}
