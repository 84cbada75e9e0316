// What a corridor answers about a picked label: the point, link or shape that it names.
#pragma once

#include "roadway/corridor/model/markers.h"

class RvcAttribute;
class RvcDbCorridor;

/// False: the attribute means nothing for this kind of element, or its alignment does not open.
bool getAttributeOfLabel(const RvcDbCorridor& corridor, const CorridorMarker::Label& label, RvcAttribute& attribute);
