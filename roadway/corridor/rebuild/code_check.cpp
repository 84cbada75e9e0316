// Whether the code of all that a corridor applies can be run.
#include "platform/host/db/open.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

bool RvcImpCorridor::checkAssemblyCode(bool report) const {
    bool allRun = true;
    for (const CorridorBaseline& baseline : baselines) {
        for (const CorridorRegion& region : baseline.regions) {
            const auto assembly = open<RvcDbAssembly>(region.assemblyId, Access::read);
            if (assembly && !assembly->refreshSubassemblyLayouts(report)) allRun = false;
        }
    }
    return allRun;
}

bool RvcDbCorridor::checkAssemblyCode(bool report) const {
    assertReadEnabled();
    return imp().checkAssemblyCode(report);
}
