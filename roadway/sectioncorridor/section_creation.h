// Cross-sections for what the sample lines of a group cut: those of corridors, and of the surfaces of corridors.
#pragma once

#include "platform/framework/relations.h"

#include <string_view>

class CxDbDatabase;
class RvcDbSampleLine;
class RvcDbSampleLineGroup;
struct RvcSampledObjectInfo;

/// Those that a line lacks. Sources that do not open are passed over. Gives the last status that any of them had.
Crvx::ErrorStatus createSectionsForSampleLine(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group, bool updateNow);
/// 260: the line has it already; 3: the source is no corridor and no surface of one, or does not open.
Crvx::ErrorStatus createSection(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source);

/// A line of a group has changed: at the end of the command it gets what it lacks.
void sectionCorridorModifiedHook(CxDbObject& group, CxDbObject& line, RelatedChange::Kind kind);
/// The command that makes section views does so by itself.
void createPendingSections(CxDbDatabase& drawing, std::string_view command);
