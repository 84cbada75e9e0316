// What the host asks of a subassembly as of any entity.
#include "platform/base/name_templates.h"
#include "platform/dotnet/loader.h"
#include "platform/framework/texts.h"
#include "platform/host/db/command_line.h"
#include "roadway/frame/app.h"
#include "roadway/subassembly/subassembly.h"

Crvx::ErrorStatus RvcDbSubassembly::subGetClassID(Guid& id) const { return automationClassId(1017, id); }

void RvcImpSubassembly::list() const {
    const auto print = [](int32_t line, const std::string& value) {
        cxutPrintf("%s", formatText(resourceText("RvcLand130", line), value).c_str());
    };
    print(1265, subassemblyName);
    print(1295, localName);
    if (subassembly()) print(1292, subassembly()->description());
    switch (codeKind) {
    case SubassemblyCodeKind::none: break;
    case SubassemblyCodeKind::macro: print(1262, code.className); break;
    case SubassemblyCodeKind::com: print(1268, RvcDotNetUtils::programId(classId)); break;
    case SubassemblyCodeKind::dotNet: print(1293, code.className); break;
    }
    print(1286, nameOf(codeSetStyleId));
    if (!assemblyId.isNull()) print(1255, nameOf(assemblyId));
}
