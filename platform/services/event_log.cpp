/*
 * Finds the event list of a drawing, kept as drawing data, and appends to it; postEvent goes
 * through eventLog, so both treat a null drawing alike.
 */
#include "platform/services/event_log.h"

#include "platform/framework/drawing_data.h"
#include "platform/host/db/database.h"

namespace {
struct EventLog {
    std::vector<RvcEvent> events;
};
} // namespace

std::vector<RvcEvent>& eventLog(CxDbDatabase* database) {
    static EventLog withoutDrawing;
    if (!database) database = CxDbDatabase::working();
    return (database ? drawingData<EventLog>(*database) : withoutDrawing).events;
}

void postEvent(RvcEvent event, CxDbDatabase* database) { eventLog(database).push_back(std::move(event)); }
