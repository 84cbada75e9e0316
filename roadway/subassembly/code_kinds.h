// What kind of code the subassemblies of a drawing have. Only other modules ask this.
#pragma once

#include "platform/host/db/object_id.h"

class CxDbDatabase;

namespace RvcZBRSubassemblyPathUtils {

// Whether the code of a subassembly is of one kind; false for the id of anything else.

bool IsVTRStockSubassembly(CxDbObjectId subassembly);
bool IsDotNetSubassembly(CxDbObjectId subassembly);
/// Whether a subassembly has no code.
bool IsHardCodedSubassembly(CxDbObjectId subassembly);
/// Whether the code file of a subassembly is a package, whatever runs it.
bool IsLinkToPKTSubassembly(CxDbObjectId subassembly);
/// Whether the code of a subassembly is a class in generated code.
bool IsZBRSubassembly(CxDbObjectId subassembly);
/// Lists the subassemblies with generated code in a drawing, by default in the working one.
CxDbObjectIdArray CollectZBRSubassemblies(CxDbDatabase* drawing = nullptr);

} // namespace RvcZBRSubassemblyPathUtils
