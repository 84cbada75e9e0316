// Cross-sections for what the sample lines of a group cut: those of corridors, and of the surfaces of corridors.
#pragma once

#include "platform/framework/relations.h"

#include <string_view>

class CxDbDatabase;
class RvcDbSampleLine;
class RvcDbSampleLineGroup;
struct RvcSampledObjectInfo;

/// Makes the sections that a line lacks; sources that do not open are passed over. Gives the last status of all.
Crvx::ErrorStatus createSectionsForSampleLine(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group, bool updateNow);
/// Makes a section. eSectionExists: the line has it. eInvalidInput: the source is no corridor and no surface of one, or
/// does not open.
Crvx::ErrorStatus createSection(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source);

/// Gives a line of a group that has changed, at the end of the command, the sections that it lacks.
void sectionCorridorModifiedHook(CxDbObject& group, CxDbObject& line, RelatedChange::Kind kind);
/// Makes the sections that wait. The command that makes section views does so by itself.
void createPendingSections(CxDbDatabase& drawing, std::string_view command);
