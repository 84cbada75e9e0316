#include "roadway/roadwaystate/run_reports.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "roadway/roadwaystate/roadway_state.h"

RunReports::RunReports(RvcImpRoadwayState& state) : gathered_(state.reports, this) {}

void RunReports::add(const Subject& subject, CxDbObjectId alignment, double station,
                     const std::function<RvcEvent()>& event) {
    const auto [place, isNew] = places_.try_emplace(subject, reports_.size());
    if (isNew) return void(reports_.push_back({event(), alignment, station}));
    Report& report = reports_[place->second];
    report.alignment = alignment;
    if (std::exchange(report.lastStation, station) != station) ++report.stations;
}

void RunReports::post(CxDbDatabase* drawing) {
    constexpr ResourceText andFurther{1829};
    for (Report& report : reports_) {
        if (report.stations > 1)
            report.event.message =
                resourceText(andFurther, report.event.message,
                             stationText(report.alignment, report.lastStation, drawing), report.stations);
        postEvent(std::move(report.event), drawing);
    }
    reports_.clear();
    places_.clear();
}

std::string stationText(CxDbObjectId id, double station, CxDbDatabase* drawing) {
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    return formatValue(alignment ? alignment->displayStation(station) : station,
                       valueFormat(attr::station, commandSettings(drawing, "", false)));
}
