// Text that entities write beside what they draw: warnings, and notes of users.
#pragma once

#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

#include <string>

class TesStreamCxGi;

/// One text with its place; lines are parted by line feeds.
struct TesTextItem {
    std::string text;
    CxGePoint3d position;        // its lower left corner
    double height = 0;           // 0: 5 mm or 0.2 inches on paper
    CxDbObjectId textStyle = {}; // null: the standard one

    void draw(TesStreamCxGi& out) const;
};
