// What the land library learns about the labels of subassemblies. Each answers for the kinds of their points, links and
// shapes, and does nothing for others.
#pragma once

#include "platform/framework/texts.h"
#include "platform/host/db/object_id.h"

/// A new style of links tells their grade, one of points offset and elevation, one of shapes their code.
void fillSubassemblyLabelStyle(CxDbObjectId style, uint32_t labelKind);
/// The places at which components of such styles can stand.
TesULongList subassemblyLabelAnchors(uint32_t labelKind);
/// Appends what users can set for a single label.
void appendSubassemblyLabelSettings(uint32_t labelKind, TesULongList& ids);
