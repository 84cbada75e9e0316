// The commands of section corridors: corridors as section views show them.
#include "roadway/common/command_group.h"

namespace {

// Lists the names of the commands that deal with the sections of corridors and hands the list to a
// constant CommandGroup, which is constructed with the other statics of this unit, after the table
// that it takes.
const CommandGroup::Command commands[] = {
    {"RvcSectionCorridor"},
    {"RvcBuildSearchTree"},
    {"RvcCreateCorridorSolids"},
    {"RvcCutSections"},
    {"RvcDrawSearchTree"},
    {"RvcEditCorridorSectionCodeSet"},
    {"RvcLoadDbgInfoCorrSection"},
    {"RvcOutputCorridorSectionData"},
    {"RvcOutputCorridorStnData"},
    {"RvcPrintUpdateSecTimer"},
    {"RvcReadSection"},
    {"RvcRunKgmTest"},
    {"RvcSectionCorridorProperties"},
    {"RvcSetNumAssmbPerIntrvl"},
    {"RvcTestSectionIntersect"},
    {"RvcUpdateSections"},
};
const CommandGroup group("RvcCsiSectionCorridor", "RvcSectionCorridor", commands);

} // namespace
