// What the user should know about the work on a drawing.
#pragma once

#include "platform/geometry/point.h"

#include <optional>
#include <string>
#include <vector>

class CxDbDatabase;

/// Leads the user to what an event is about.
struct EventPlace {
    enum Kind { code = 1, extents = 3, point = 4 } kind = point;
    bool zoom = false;
    std::string text, secondText;
    CxGePoint3d minimum, maximum; // of a point only the first
};

struct RvcEvent {
    enum Kind { information = 1, warning = 2, error = 4 } kind = information;
    std::string source, message;
    std::optional<EventPlace> place = {};
};

/// The log of a drawing; null: the working one, or that of the process without any. Not filed, gone with the drawing.
std::vector<RvcEvent>& eventLog(CxDbDatabase* database = nullptr);
/// Appends an event to the drawing's log, which the host program shows.
void postEvent(RvcEvent event, CxDbDatabase* database = nullptr);
