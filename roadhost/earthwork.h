// How much a road takes and gives.
#pragma once

class CxDbDatabase;

/// Prints how much of each material lies between the sample lines of a drawing; by station also how it grows from line
/// to line.
void printEarthwork(CxDbDatabase& drawing, bool byStation);
