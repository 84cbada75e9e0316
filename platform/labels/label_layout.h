// Labels that stand beside each other in one picture.
#pragma once

#include "platform/host/db/open.h"
#include "platform/labels/label_room.h"
#include "platform/labels/label_style.h"

#include <vector>

struct WaitingLabel {
    Opened<RvcDbLabelStyle> style;
    const IRvcAttributeBin* labelled = nullptr;
    int64_t marker = 0;
    CxGePoint2dArray area = {}; // of a label that names an area: it leaves that only when there is no room
};

/// How labels give way to each other and to what stands in the picture.
enum class GiveWay {
    sideways, // all of them in one row, in their order
    around,   // each to the nearest room, and with a line to what it names when that is far
};

/// A label that has its place in the picture.
struct PlacedLabel {
    WaitingLabel label;
    CxGeVector3d aside; // from its own place

    void draw(TesStreamCxGi& out, double scale) const {
        label.style->draw(out, *label.labelled, scale, label.marker, aside, label.area.empty());
    }
};

/// Finds places for labels so that none lies on another one or on a line of the picture, and notes in the room what
/// they take. Of labels that would say the same at the same place one is left. A label without room, or of a short
/// link, is left out where another one says the same beside it on a straight line, or in another area. Where a user has
/// dragged a label it stays. Labels in a row need no room; null: nothing else keeps clear of them either.
std::vector<PlacedLabel> placeLabels(const TesStreamCxGi& out, std::vector<WaitingLabel> labels, double scale,
                                     GiveWay way, LabelRoom* room);
