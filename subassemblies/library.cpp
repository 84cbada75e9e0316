/*
 * Gives callers one table of subassembly classes, with the overlays appended to the listed ones.
 */
#include "subassemblies/stock.h"

extern "C" const SubassemblyLibrary* subassemblyLibrary() {
    // Built on the first call and kept, so later calls return the same library.
    static const std::vector<SubassemblyClass> classes = [] {
        std::vector<SubassemblyClass> all{
            conditionalCutOrFill, crownedLane, curbAndGutter,    daylightRockCut, daylightSlope, ditch,           lane,
            linkToMarkedPoint,    markPoint,   shoulderWidening, sidewalk,        trenchPipe,    trenchPipeInRock};
        all.insert(all.end(), std::begin(overlays), std::end(overlays));
        return all;
    }();
    static const SubassemblyLibrary library{.classes = classes};
    return &library;
}
