// One applied assembly, with the places of its points in the drawing.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"

/// Answers what draws, labels and measures cross-sections: codes and topology are those of the result, positions
/// those of the drawing once `place` was called. It keeps copies, so the corridor may be built anew meanwhile.
///
/// Elements are named by subassembly and position; what does not exist gives null, none or an empty list.
class RvcRoadwayStateDataReader {
public:
    explicit RvcRoadwayStateDataReader(RvcRoadwayStateData result) : result_(std::move(result)), placed_(result_) {}
    /// Takes the positions from another result of the same assembly, as far as that has the subassemblies.
    RvcRoadwayStateDataReader(RvcRoadwayStateData result, RvcRoadwayStateData placed)
        : result_(std::move(result)),
          placed_(std::move(placed)) {}

    /// A baseline of the assembly and the lines along which it runs. The main one has no name.
    struct Baseline {
        std::string name;
        CxDbObjectId alignment, profile;
        bool isBeside = false; // the alignment is that of the main baseline
    };
    /// Puts the points of these baselines into the drawing. Upright links can be tilted a little first, for surfaces.
    /// Sections that their alignment does not reach any more have no places.
    void place(const std::vector<Baseline>& baselines, bool tiltUprightLinks);

    const RvcRoadwayStateData& stateData() const { return result_; }
    /// The subassemblies of all baselines, in the order of the assembly.
    CxDbObjectIdArray subassemblyDataListOf() const { return result_.getSubassemblyIds(); }
    /// The cross-section of a subassembly at its place in the drawing.
    const RvcSubassemblyData* placedGeometry(CxDbObjectId id) const;

    std::optional<CxGePoint3d> pointPositionAt(CxDbObjectId id, uint32_t index) const;

    // ---- What only other modules call
    const RvcSubassemblyData* findIdInMapById(CxDbObjectId id) const { return result_.getSubassemblyData(id); }
    /// The four low bits of the flags of a cross-section.
    uint32_t flagsOf(CxDbObjectId id) const;
    const RvcSubassemblyPointData* pointAt(CxDbObjectId id, uint32_t index) const {
        return result_.getPoint(id, index);
    }
    const RvcSubassemblyShapeData* shapeAt(CxDbObjectId id, uint32_t index) const {
        return result_.getShape(id, index);
    }
    /// The points along some links of a subassembly, see RvcSubassemblyData::linkChainToPoints.
    CxGePoint3dArray collectLinkChainGeometry(CxDbObjectId id, std::span<const uint32_t> links,
                                              bool keepRepeats = false) const;

private:
    RvcRoadwayStateData result_, placed_;
};
