// What the user should know about the work on a drawing.
#pragma once

#include "platform/host/ge/point.h"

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

/// Of a drawing; null: the working one. Not filed, and gone with the drawing. Without any drawing the process has one.
std::vector<RvcEvent>& eventLog(CxDbDatabase* database = nullptr);
/// Appends; the host program shows the log.
void postEvent(RvcEvent event, CxDbDatabase* database = nullptr);
