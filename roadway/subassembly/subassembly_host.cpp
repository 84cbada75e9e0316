// What the host asks of a subassembly as of any entity.
#include "platform/entities/listing.h"
#include "platform/settings/name_templates.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/common/texts.h"
#include "roadway/subassembly/subassembly.h"

Crvx::ErrorStatus RvcDbSubassembly::subGetClassID(Guid& id) const { return automationClassId({1017}, id); }

void RvcImpSubassembly::list() const {
    listLine(listed::name, subassemblyName);
    listLine(listed::localName, localName);
    // The description comes from the entity, so it is left out when there is none.
    if (subassembly()) listLine(listed::description, subassembly()->description());
    // The kind decides what identifies the code: className for macros and .NET classes, classId
    // for COM objects, whose program id is listed. Without code there is no such line.
    switch (codeKind) {
    case SubassemblyCodeKind::none: break;
    case SubassemblyCodeKind::macro: listLine(listed::macro, code.className); break;
    case SubassemblyCodeKind::com: listLine(listed::comObject, RvcDotNetUtils::programId(classId)); break;
    case SubassemblyCodeKind::dotNet: listLine(listed::dotNetClass, code.className); break;
    }
    listLine(listed::codeSetStyle, nameOf(codeSetStyleId));
    // A subassembly that belongs to no assembly gets no line for it.
    if (!assemblyId.isNull()) listLine(listed::assembly, nameOf(assemblyId));
}
