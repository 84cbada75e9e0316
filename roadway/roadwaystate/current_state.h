// What is being worked on while subassembly code runs.
#pragma once

#include "platform/common/guid.h"
#include "platform/host/db/object_id.h"
#include "roadway/common/target_points.h"
#include "roadway/sections/roadway_params.h"

#include <map>
#include <string>

/// How a subassembly leans with the superelevation of its road, as its code tells.
struct AxisOfRotationRecord {
    bool isSet = false;    // false: it does not lean
    bool hasPivot = false; // the road can turn about the subassembly
    double value = 0;      // only the code understands value and mask
    uint32_t mask = 4095;
    bool flag = false;
    bool hasOffsets = false; // false: the subassembly leans from its inner to its outer end
    double firstOffset = 0, secondOffset = 0;
    int32_t pivotIndex = -1; // the point that the subassembly turns about itself; -1: none
};

/// Where subassembly code runs. Who applies an assembly describes the station, the assembly itself each subassembly.
struct RvcCurrentRoadwayState {
    // The station
    CxDbObjectId corridorId;
    std::string corridorName; // for messages when there is no corridor
    double station = 0;
    double regionStart = 0, regionEnd = 0;
    CxDbObjectId baselineAlignmentId;
    CxDbObjectId alignmentId;        // from which offsets are measured
    bool isOnOffsetBaseline = false; // then the alignment is that of the offset baseline
    Guid identifier;                 // of the offset baseline that is applied, for code of other modules
    CxDbObjectId profileId;
    RoadStretch road; // along the alignment, whatever region it belongs to
    /// Where the cross-section stands that is being drawn.
    RoadStation place() const { return {alignmentId.isNull() ? baselineAlignmentId : alignmentId, station, road}; }

    // The assembly
    CxDbObjectId assemblyId;
    std::string assemblyName;
    double baselineFirstOffset = 0, baselineSecondOffset = 0;          // of the assembly's main baseline
    using ParamSets = std::map<CxDbObjectId, RvcVantrelRoadwayParams>; // by subassembly
    /// The values that overrule the parameters of the subassemblies at this station.
    ParamSets paramSets;
    bool useParamSets = false;
    /// The parameters with which the subassemblies before this one have run, for references to parameters.
    ParamSets savedParamSets;
    /// Finds the value that a reference names among the saved parameters; null when there is no such value.
    const RvcVantrelParamValue* savedParam(const ParamReference& reference, ParamKind kind) const;

    // The subassembly
    std::string baselineName; // of the offset baseline from which the subassembly hangs
    std::string groupName;
    CxDbObjectId subassemblyId;
    std::string subassemblyName;
    double offset = 0, elevation = 0;           // of the point where it hangs
    double entryOffset = 0, entryElevation = 0; // how far the subassembly is moved from there
    AxisOfRotationRecord axisOfRotation;
    std::string codeVersionText; // as the code that runs tells it
};
