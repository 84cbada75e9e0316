#include "subassemblies/stock.h"

extern "C" const SubassemblyLibrary* subassemblyLibrary() {
    static const SubassemblyClass classes[] = {crownedLane, curbAndGutter,    daylightSlope, ditch,
                                               lane,        shoulderWidening, sidewalk};
    static const SubassemblyLibrary library{.classes = classes};
    return &library;
}
