// What kind of code the subassemblies of a drawing have.
#pragma once

#include "platform/host/db/object_id.h"

class CxDbDatabase;

namespace RvcZBRSubassemblyPathUtils {

// An id of anything else than a subassembly gives false.

bool IsVTRStockSubassembly(CxDbObjectId subassembly);
bool IsDotNetSubassembly(CxDbObjectId subassembly);
/// Without code.
bool IsHardCodedSubassembly(CxDbObjectId subassembly);
/// Its code file is a package, whatever runs it.
bool IsLinkToPKTSubassembly(CxDbObjectId subassembly);
/// A class in generated code.
bool IsZBRSubassembly(CxDbObjectId subassembly);
/// In the working drawing when none is given.
CxDbObjectIdArray CollectZBRSubassemblies(CxDbDatabase* drawing = nullptr);

} // namespace RvcZBRSubassemblyPathUtils
