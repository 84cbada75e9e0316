#include "roadway/common/events.h"

#include "roadway/common/texts.h"

RvcEvent rebuildEvent(RvcEvent::Kind kind, std::string message, const std::optional<CxGePoint3d>& place) {
    constexpr int32_t corridorModeling = 1366, zoomTo = 1467;
    RvcEvent event{kind, roadwayText(corridorModeling), std::move(message)};
    if (place) event.place = {.zoom = true, .text = roadwayText(zoomTo), .minimum = *place};
    return event;
}
