// What the module does when it is loaded, and takes back when it goes; what it does with every drawing.
#pragma once

#include "platform/host/db/object_id.h"

/// Runs all steps in their order. A step that cannot do its work (no content folder is set, say) leaves it out.
void loadModule();
/// Takes the steps back in reverse order; a failure in one does not keep the others from running. The module can be
/// loaded again afterwards.
void unloadModule();

/// Prepares a drawing that was just read. Appends the objects that have to be drawn again.
void prepareDrawing(CxDbDatabase& drawing, CxDbObjectIdArray& touched);
