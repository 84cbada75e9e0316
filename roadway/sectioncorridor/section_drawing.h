// How the cross-section of a corridor shows itself in the section views of its line.
#pragma once

#include "platform/styles/display.h"
#include "roadway/sectioncorridor/section_corridor.h"

struct RvcDispRepTDataSectionCorridor : TesDispRepTData {};

/// Draws shapes, points and links in the styles of their codes, and their labels, as far as the offsets and elevations
/// of a view reach. A view may show the section in a code set style of its own, or not at all.
class RvcDbDispRepSectionCorridor : public RvcDbDispRepOf<RvcDbSectionCorridor, RvcDispRepTDataSectionCorridor> {
protected:
    void drawPrepared(RvcDispRepTDataSectionCorridor& data, RvcDbSectionCorridor& section) override;
};
