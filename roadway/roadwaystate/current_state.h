// What is being worked on while subassembly code runs.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/windows/guid.h"
#include "roadway/sections/roadway_params.h"

#include <map>
#include <string>

/// How a subassembly leans with the superelevation of its road, as its code tells.
struct AxisOfRotationRecord {
    bool isSet = false;    // false: it does not lean
    bool hasPivot = false; // the road can turn about it
    double value = 0;      // these two only the code understands
    uint32_t mask = 4095;
    bool flag = false;
    bool hasOffsets = false; // false: it leans from its inner to its outer end
    double firstOffset = 0, secondOffset = 0;
    int32_t pivotIndex = -1; // the point that it turns about itself; -1: none
};

/// Who applies an assembly describes corridor and station, the assembly itself each subassembly before it runs.
struct RvcCurrentRoadwayState {
    // The station
    CxDbObjectId corridorId;
    std::string corridorName; // for messages when there is no corridor
    double station = 0;
    double regionStart = 0, regionEnd = 0;
    CxDbObjectId baselineAlignmentId;
    CxDbObjectId alignmentId;        // from which offsets are measured
    bool isOnOffsetBaseline = false; // it is the own one of an assembly offset
    CxDbObjectId profileId;

    // The assembly
    CxDbObjectId assemblyId;
    std::string assemblyName;
    double baselineFirstOffset = 0, baselineSecondOffset = 0;          // of its main baseline
    using ParamSets = std::map<CxDbObjectId, RvcVantrelRoadwayParams>; // by subassembly
    /// What overrules the parameters of the subassemblies at this station.
    ParamSets paramSets;
    bool useParamSets = false;
    /// All that those have run with that were drawn before, for references to parameters.
    ParamSets savedParamSets;
    /// Out of them; null when there is no such value.
    const RvcVantrelParamValue* savedParam(const ParamReference& reference, ParamKind kind) const;

    // The subassembly
    std::string baselineName; // of the assembly offset from which it hangs
    std::string groupName;
    CxDbObjectId subassemblyId;
    std::string subassemblyName;
    double offset = 0, elevation = 0;           // of the point where it hangs
    double entryOffset = 0, entryElevation = 0; // how far it is moved from there
    AxisOfRotationRecord axisOfRotation;
    std::string codeVersionText; // from the code
    Guid identifier;             // from the code
};
