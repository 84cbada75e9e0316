// How one part of an object is drawn.
#pragma once

#include "platform/host/db/object_id.h"

#include <cstdint>

class FieldList;

/// One component of a style. A null layer or linetype leaves the one in force.
struct DisplayStyle {
    bool visible = true;
    CxDbObjectId layer, linetype;
    uint16_t colour = 256;   // index; 256: by layer
    int32_t lineweight = -1; // hundredths of a millimetre; -1: by layer
    double linetypeScale = 1.0;
    CxDbObjectId markerStyle; // drawn where a line crosses a section

    bool operator==(const DisplayStyle&) const = default;
    void fields(FieldList& file);
};
