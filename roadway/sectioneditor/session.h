// Opening and closing the section editor.
//
// The editor steps along a corridor and shows one cross-section at a time. While it is open its data, its grid and its
// station slider stand in the drawing. Opening and closing belong to the command in which they happen, and undo takes
// them back.
#pragma once

#include "platform/host/db/object_id.h"

#include <optional>

class CxDbDatabase;

/// Closes the editor. Only what its user has hidden from its windows stays in the drawing.
void closeSectionEditor(CxDbDatabase& drawing);

// ---- What only other modules call
/// Opens the editor at the first section of the first baseline, and leaves the corridor that was edited before. Shows
/// the grid in the window of the host with this number. Gives the data of the editor; null: this is no corridor.
CxDbObjectId openSectionEditor(CxDbObjectId corridor, std::optional<int32_t> window = {});
