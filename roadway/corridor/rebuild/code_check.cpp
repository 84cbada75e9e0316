// Whether the code of all that a corridor applies can be run.
#include "platform/host/db/open.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/subassembly/run/run_code.h"

#include <algorithm>

bool hasAllCode(const RvcDbAssembly& assembly) {
    return std::ranges::all_of(assembly.getSubassemblyIdsByGroup(), [](CxDbObjectId id) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (!subassembly || subassembly->codeKind() != SubassemblyCodeKind::com)
            return !subassembly || verifyCode(*subassembly, false, true);
        return !RvcDotNetUtils::programId(subassembly->getClassId()).empty();
    });
}

bool hasOwnCode(const RvcDbAssembly& assembly) {
    return hasAllCode(assembly) && std::ranges::none_of(assembly.getSubassemblyIdsByGroup(), [](CxDbObjectId id) {
               const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
               return subassembly && hasStandIn(*subassembly);
           });
}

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
