// The drawing in which days are played.
#pragma once

class CxDbDatabase;

/// Fills a drawing with the sample road and all that can be built on a road: its junctions, a few cross-sections on a
/// sheet and their earthworks, solids of its pavement, a path whose corridor runs along an edge of the road, and a wall
/// whose profile lies on the finished road. Everything is up to date.
void fillDrawing(CxDbDatabase& drawing);
/// Opens the section editor, and forgets how the drawing was made.
void beginDay(CxDbDatabase& drawing);
