// What the module tells the user about rebuilds.
#pragma once

#include "platform/services/event_log.h"

/// Makes an event for the event log of the drawing. The user can zoom to the place.
RvcEvent rebuildEvent(RvcEvent::Kind kind, std::string message, const std::optional<CxGePoint3d>& place = {});
