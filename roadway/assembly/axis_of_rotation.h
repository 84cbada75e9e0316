// Turning a road about another axis than its baseline.
//
// In a curve the lanes lean, each about the point where it hangs, so the baseline keeps the level of the profile. When
// the alignment says that the road turns about its inner edge, say, whole groups of subassemblies are lifted until that
// edge lies there instead.
#pragma once

#include "platform/alignments/superelevation.h"
#include "roadway/assembly/assembly.h"
#include "roadway/roadwaystate/current_state.h"

#include <map>
#include <string>
#include <vector>

class RvcDbAlignment;
class RvcRoadwayStateData;

class AxisOfRotationPass {
public:
    AxisOfRotationPass(const RvcDbAlignment& alignment, double station, AssemblyType type, size_t groupCount,
                       bool suppress);

    /// Takes in what a subassembly has drawn, and what its code says about it. Call it after each run.
    void add(CxDbObjectId subassembly, const std::string& groupName, const RvcSubassemblyData& section,
             const AxisOfRotationRecord& record);
    /// Begins anew, because all subassemblies run again.
    void restart();
    /// How far each group is to be lifted when all subassemblies have run. Groups that stay are left out.
    using Lifts = std::map<std::string, double>;
    Lifts lifts(const RvcRoadwayStateData& results);

    struct Problems {
        bool unsuitedType = false; // the superelevation is that of another kind of road
        bool oneGroup = false;     // each side of a divided road needs one
        bool suppressed = false;
        bool noPivot = false;                        // no subassembly lets the road turn about it
        std::vector<std::string> groupsWithoutPivot; // although something in there leans
        std::vector<CxDbObjectId> unsupported;       // between a pivot and the baseline
    };
    const Problems& problems() const { return problems_; }

private:
    /// How one subassembly leans: from its first offset to its second one it leaves the level by this much.
    struct Lean {
        std::string groupName;
        double first = 0, second = 0, adjustment = 0;
        bool hasPivot = false;
        int32_t pivotIndex = -1;
        double adjustmentAt(double offset) const;
    };
    /// A place on a subassembly, in its own offsets.
    struct Pivot {
        CxDbObjectId subassembly;
        double offset = 0;
    };
    /// The pivot of one group, or of all groups for null.
    std::optional<Pivot> pivotOf(const std::string* groupName, const RvcRoadwayStateData& results) const;
    double liftAt(const Pivot& pivot, const RvcRoadwayStateData& results);

    const RvcDbAlignment& alignment_;
    double station_;
    AxisOfRotation axis_;
    bool isOn_ = false;
    std::map<CxDbObjectId, Lean> leans_;
    Problems problems_;
};
