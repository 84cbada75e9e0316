// Cross-sections for what the sample lines of a group cut: those of corridors, and of the surfaces of corridors.
#pragma once

#include "platform/common/status.h"

class RvcDbSampleLine;
class RvcDbSampleLineGroup;
struct RvcSampledObjectInfo;

/// Makes the sections that a line lacks; sources that do not open are passed over. Gives the last status of all.
Crvx::ErrorStatus createSectionsForSampleLine(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group, bool updateNow);
/// Makes a section. eSectionExists: the line has it. eInvalidInput: the source is no corridor and no surface of one, or
/// does not open.
Crvx::ErrorStatus createSection(RvcDbSampleLine& line, const RvcDbSampleLineGroup& group,
                                const RvcSampledObjectInfo& source);
