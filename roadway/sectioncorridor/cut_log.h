// A trace of what is cut out of corridors, for people who look for a fault.
#pragma once

#include "roadway/sectioncorridor/region_intersections.h"

#include <memory>
#include <string_view>

class CxCStdioFile;
struct SolidProblems;

/// Appends to the trace file that the user's settings name, when they switch the trace on; else nothing is written.
class RvcSectionCutLog {
public:
    /// Begins an entry with a line of stars and the text.
    explicit RvcSectionCutLog(std::string_view text);
    ~RvcSectionCutLog();

    void writeIntersection(const RvcDbCorridor& corridor, const RvcSectionHitRecord& hit);
    /// Writes what was wrong with the solids that a section was cut out of.
    void writeProblems(const SolidProblems& problems);

private:
    std::unique_ptr<CxCStdioFile> file_;
};
