// The drawing in which days are played.
#pragma once

#include "platform/geometry/matrix.h"

class CxDbDatabase;

/// What is different about the drawing in some projects. It is set before one is made.
struct Site {
    bool isFarAway = false; // in the coordinates of a country, with a road to the north-east
    bool isInFeet = false;
    bool hasLeftTraffic = false;

    /// Takes points beside a road that runs to the east from the origin to the same places beside that of the drawing.
    CxGeMatrix3d placement() const;
};
extern Site site;

/// Fills a drawing with the sample road and all that can be built on a road: its junctions, a few cross-sections on a
/// sheet and their earthworks, solids of its pavement, a path whose corridor runs along an edge of the road, and a wall
/// whose profile lies on the finished road. On the main road is set what users can set: targets of each kind, values
/// and edits at single cross-sections, masks, a slope pattern, settings of codes, labels. Everything is up to date.
void fillDrawing(CxDbDatabase& drawing);
/// Opens the section editor, and forgets how the drawing was made.
void beginDay(CxDbDatabase& drawing);
