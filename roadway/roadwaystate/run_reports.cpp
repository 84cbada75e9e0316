#include "roadway/roadwaystate/run_reports.h"

#include "platform/framework/texts.h"
#include "roadway/frame/texts.h"
#include "roadway/roadwaystate/roadway_state.h"

RunReports::RunReports(RvcImpRoadwayState& state) : gathered_(state.reports, this) {}

void RunReports::add(const Subject& subject, const std::string& station, const std::function<RvcEvent()>& event) {
    const auto [place, isNew] = places_.try_emplace(subject, reports_.size());
    if (isNew) return void(reports_.push_back({event(), station}));
    Report& report = reports_[place->second];
    if (std::exchange(report.lastStation, station) != station) ++report.stations;
}

void RunReports::post(CxDbDatabase* drawing) {
    for (Report& report : reports_) {
        if (report.stations > 1)
            report.event.message =
                formatText(roadwayText(1829), report.event.message, report.lastStation, report.stations);
        postEvent(std::move(report.event), drawing);
    }
    reports_.clear();
    places_.clear();
}
