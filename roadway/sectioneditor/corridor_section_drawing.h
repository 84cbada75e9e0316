// How a corridor shows itself where a section view is looked at in space: in the windows of the section editor.
//
// On paper the cross-sections of corridors are objects of their own, see RvcDbSectionCorridor.
#pragma once

#include "platform/sections/section_view.h"
#include "roadway/corridor/display/corridor_drawing.h"

struct RvcDispRepTDataCorridorSection : RvcDispRepTDataCorridor {
    /// The section that the view shows. None: the view shows another corridor, and this one is drawn as a whole.
    std::optional<SectionContext> section;
};

/// Draws the cross-section at the station of the view and its labels, where it stands in the drawing, in the code set
/// style that the view shows it in; slope patterns; and a marker for each feature line that passes there. A corridor
/// that has no region there has a circle at the level of its profile.
///
/// While the editor watches an assembly, that one is shown in place of those of the regions.
class RvcDbViewCorridorSection : public RvcDbViewCorridor {
public:
    ViewKind viewKind() const override { return ViewKind::section; }
    CxRxClass* dataClass() const override { return desc<RvcDispRepTDataCorridorSection>(); }

protected:
    int prepare(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) override;
    void drawPrepared(RvcDispRepTDataCorridor& data, RvcDbCorridor& corridor) override;
    void drawPieces(RvcDispRepTDataCorridor& data) override;
};
