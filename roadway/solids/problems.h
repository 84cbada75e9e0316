// What stands in the way when cross-sections become solids.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/solid/body.h"
#include "roadway/sections/code_list.h"
#include "roadway/sections/shape_boundary.h"

#include <string>
#include <vector>

/// A shape, link or point that is left out at one station: the solid or sheet that it belongs to ends there.
struct SectionProblem {
    CxDbObjectId subassembly;
    CodeList codes;
    uint32_t element = 0;
    double station = 0;
    std::vector<BoundaryDefect> defects;
};

/// A stretch of road that gives no solid.
struct SweepProblem {
    CxDbObjectId subassembly;
    CodeList codes;
    double station = 0; // where the stretch begins
    Kgm::Fault fault = Kgm::Fault::none;
};

struct SolidProblems {
    bool hasNoSections = false;
    std::vector<SectionProblem> sections;
    std::vector<SweepProblem> sweeps;

    bool empty() const { return !hasNoSections && sections.empty() && sweeps.empty(); }
};

/// Says for users what is missing, at which stations, and why: a line for each element.
std::vector<std::string> sentencesOf(const SolidProblems& problems);
/// Says for people who look for a fault what is wrong: a block in "<" and ">" for each problem.
std::string reportOf(const SolidProblems& problems);
