/*
 * Fills in an event under the module's caption; without a place it gets neither a zoom target nor
 * a text for one.
 */
#include "roadway/common/events.h"

#include "platform/framework/resource_texts.h"

RvcEvent rebuildEvent(RvcEvent::Kind kind, std::string message, const std::optional<CxGePoint3d>& place) {
    constexpr ResourceText corridorModeling{1366}, zoomTo{1467};
    RvcEvent event{kind, resourceText(corridorModeling), std::move(message)};
    if (place) event.place = {.zoom = true, .text = resourceText(zoomTo), .minimum = *place};
    return event;
}
