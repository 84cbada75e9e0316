// What the module offers to the product's other modules.
#pragma once

#include "platform/host/rx/services.h"
#include "roadway/module/event_reactor.h"

#include <vector>

class CxDbDatabase;
class RvcEdInputContextReactor;
class TesAppDbx;
struct LandRecord;

/// Stands in the host's service dictionary as long as it lives.
class RvcRoadwayServices : public CxRxService {
public:
    explicit RvcRoadwayServices(const TesAppDbx& application);
    ~RvcRoadwayServices() override;
    RvcRoadwayServices(const RvcRoadwayServices&) = delete;
    RvcRoadwayServices& operator=(const RvcRoadwayServices&) = delete;

    /// The record of what has to be caught up on once a drawing is read.
    LandRecord& landDatabaseRecord(CxDbDatabase& database) const;
    /// Appends the reactor of the module, when it has one.
    void collectInputContextReactors(std::vector<RvcEdInputContextReactor*>& reactors) const;

private:
    const TesAppDbx& application_;
    RvcRoadwayEventReactor events_;
};

/// The module's services; null while they are not started.
RvcRoadwayServices* getRoadwayServices();
