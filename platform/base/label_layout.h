// Labels that stand beside each other in one picture.
#pragma once

#include "platform/base/label_style.h"
#include "platform/host/db/open.h"

#include <vector>

struct WaitingLabel {
    Opened<RvcDbLabelStyle> style;
    const IRvcAttributeBin* labelled = nullptr;
    int64_t marker = 0;
};

/// Which way labels give way to each other.
enum class GiveWay { sideways, upwards };

/// Draws the labels so that none lies on another. Those that would say the same at the same place are drawn once. Where
/// a user has dragged a label it stays.
void drawApart(TesStreamCxGi& out, const std::vector<WaitingLabel>& labels, double scale, GiveWay way);
