// What a corridor answers about a picked label: the point, link or shape that it names.
#pragma once

#include "roadway/corridor/model/markers.h"

class RvcAttribute;
class RvcDbCorridor;
struct RvcAttributeContext;

/// Answers an attribute of a label. False: it means nothing for this kind of element, or the alignment does not open.
bool getAttributeOfLabel(const RvcDbCorridor& corridor, const CorridorMarker::Label& label, RvcAttribute& attribute);

/// Asks the subassembly that has drawn the element, for its parameters too. Where the label stands
/// and how it looks is no matter of the subassembly, whose own labels have their places in the
/// assembly. False also when the alignment does not open.
bool askSubassemblyOfLabel(const RvcDbCorridor& corridor, const CorridorMarker::Label& label, RvcAttribute& attribute,
                           RvcAttributeContext context);
