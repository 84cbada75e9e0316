// Which corridor the section editor shows.
#pragma once

#include "platform/attributes/name_handle.h"
#include "platform/host/db/object_id.h"

class CxDbDatabase;

/// The corridor in the section editor of a drawing, or null. Follows undo and redo of opening and closing the editor.
CxDbObjectId editedCorridor(CxDbDatabase* drawing);
/// The name under which the data of the section editor hangs below the root of the drawing's tree.
constexpr NameHandle sectionEditorName = 388;
