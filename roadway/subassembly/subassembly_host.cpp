// What the host asks of a subassembly as of any entity.
#include "platform/entities/land_entity.h"
#include "platform/settings/name_templates.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/common/texts.h"
#include "roadway/subassembly/subassembly.h"

Crvx::ErrorStatus RvcDbSubassembly::subGetClassID(Guid& id) const { return automationClassId(1017, id); }

void RvcImpSubassembly::list() const {
    listLine(1265, subassemblyName);
    listLine(1295, localName);
    if (subassembly()) listLine(1292, subassembly()->description());
    switch (codeKind) {
    case SubassemblyCodeKind::none: break;
    case SubassemblyCodeKind::macro: listLine(1262, code.className); break;
    case SubassemblyCodeKind::com: listLine(1268, RvcDotNetUtils::programId(classId)); break;
    case SubassemblyCodeKind::dotNet: listLine(1293, code.className); break;
    }
    listLine(1286, nameOf(codeSetStyleId));
    if (!assemblyId.isNull()) listLine(1255, nameOf(assemblyId));
}
