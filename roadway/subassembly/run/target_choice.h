// What a subassembly finds when it reaches for an object, and which one it takes when several were chosen for it.
#pragma once

#include "platform/framework/object_reference.h"
#include "roadway/common/target_points.h"
#include "roadway/roadwaystate/current_state.h"
#include "roadway/subassembly/subassembly.h"

#include <vector>

/// A number, or the status that says why there is none.
struct TargetValue {
    Crvx::ErrorStatus status = Crvx::eInvalidInput;
    double value = 0;
};

/// How far a target lies from a place beside the baseline, measured as offsets are.
TargetValue targetClosestPointDistance(const TesObjectReference& target, const RoadStation& at, double offset,
                                       AlignmentSide side = AlignmentSide::bothSides);
/// The station that the target, an alignment, has where it lies closest to a place beside the baseline.
TargetValue targetAlignmentStation(const TesObjectReference& target, const RoadStation& at, double offset,
                                   AlignmentSide side = AlignmentSide::bothSides);
/// The elevation of a target straight across from a station; a profile has that of its own alignment
/// there. What does not lie on the side that is asked for is looked for on the other one.
TargetValue targetElevationAtStation(const TesObjectReference& target, const RoadStation& at,
                                     AlignmentSide side = AlignmentSide::bothSides);

using TargetList = std::vector<TesObjectReference>;

/// How one of several targets is chosen. Drawings keep these numbers with each list.
enum class TargetSelection : uint32_t {
    standard = 0, // for an offset the nearest; for an elevation the one with the flattest way there
    nearest = 1,
    farthest = 2,
    flattest = 3,
    steepest = 4,
};

/// Chooses the target for an offset: the one that lies nearest to where the subassembly hangs, or farthest from it.
/// When its side counts, only that side is searched. The first one when none is met. Of several pipe networks none.
TargetList chooseTargetByDistance(const TargetList& targets, const RvcCurrentRoadwayState& context,
                                  SubassemblySide side, bool bySide, TargetSelection selection);
/// Chooses the target for an elevation: by distance, or by the slope that leads there. Only those on
/// the side of the subassembly count. None when no elevation is found.
TargetList chooseTargetAtStation(const TargetList& targets, const RvcCurrentRoadwayState& context, SubassemblySide side,
                                 TargetSelection selection);

// ---- What only other modules call
/// Finds where a pipe network lies closest; eInvalidInput unless the target is one that is met there.
TargetPoint pipeNetworkClosestPoint(CxDbObjectId target, const RoadStation& at, double offset = 0,
                                    AlignmentSide side = AlignmentSide::bothSides);
