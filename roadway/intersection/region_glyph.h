// Shows which corner of an intersection is meant, while a user chooses or edits it.
#pragma once

#include "platform/services/glyph.h"
#include "roadway/intersection/intersection.h"

/// Draws a circle at the junction, an arrow on each leg of the quadrant, which shows how traffic turns around the
/// corner, a larger one into the corner, and an arc across it. All keep their size on the screen. Nothing is drawn
/// where a quadrant or its roads are gone.
class RvcIntersectionRegionGlyph : public RvcGlyph {
public:
    enum DrawMode : int32_t {
        hidden = 0,
        quadrant = 1,
        quadrantWithLeg = 2, // and the chosen road up to its end
    };
    struct Pen {
        int colour = 1;
        int32_t lineweight = 50;
    };

    int32_t drawMode = hidden;
    CxDbObjectId intersectionId;
    const RvcDbIntersection* intersection = nullptr; // shown while the id names none: it may be in no drawing yet
    int32_t quadrantNumber = 0;
    CxDbObjectId highlightAlignmentId;
    Pen cornerPen, arrowPen, centerPen{5};

    void subViewportDraw(CxGiViewportDraw& out) override;
};
