// What the platform learns about the labels of subassemblies. Each function answers for the labels of their points,
// links and shapes, and does nothing for others.
#pragma once

#include "platform/common/text.h"
#include "platform/host/db/object_id.h"

/// Gives a new label style its text: for links their grade, for points offset and elevation, for shapes their code.
void fillSubassemblyLabelStyle(CxDbObjectId style, uint32_t labelKind);
/// The places at which components of a label style can stand.
TesULongList subassemblyLabelAnchors(uint32_t labelKind);
/// Appends what users can set for a single label.
void appendSubassemblyLabelSettings(uint32_t labelKind, TesULongList& ids);
