// What the user is told while assemblies are applied at one station after the other.
#pragma once

#include "platform/common/scope.h"
#include "platform/host/db/object_id.h"
#include "platform/services/event_log.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

class RvcImpRoadwayState;

/// Gathers reports as long as it lives: what is said at many stations becomes one event, which has
/// the place where it was said first, and says how far it holds.
class RunReports {
public:
    explicit RunReports(RvcImpRoadwayState& state);
    /// Posts the events to the event log, in the order of the first stations. What is not posted is forgotten.
    void post(CxDbDatabase* drawing);

    /// What a report is about: two reports with the same subject say the same.
    struct Subject {
        CxDbObjectId subassembly;
        uint32_t number = 0; // of the text or the status
        std::string details;
        auto operator<=>(const Subject&) const = default;
    };
    /// Adds a report for one station. The event is asked for only once for each subject.
    void add(const Subject& subject, CxDbObjectId alignment, double station, const std::function<RvcEvent()>& event);

private:
    struct Report {
        RvcEvent event;
        CxDbObjectId alignment; // of the last station
        double lastStation = 0;
        uint32_t stations = 1;
    };
    std::vector<Report> reports_;
    std::map<Subject, size_t> places_; // in `reports_`
    const ValueScope<RunReports*> gathered_;
};

/// Writes a station as people read it.
std::string stationText(CxDbObjectId alignment, double station, CxDbDatabase* drawing);
