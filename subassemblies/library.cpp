#include "subassemblies/stock.h"

extern "C" const SubassemblyLibrary* subassemblyLibrary() {
    static const SubassemblyClass classes[] = {crownedLane, shoulderWidening, ditch, daylightSlope};
    static const SubassemblyLibrary library{.classes = classes};
    return &library;
}
