// Which subassemblies go on across the boundary of two regions, by what they have drawn there.
#pragma once

#include "platform/geometry/path_boxes.h"
#include "roadway/assembly/side_lists.h"
#include "roadway/corridor/model/feature_lines.h"

/// Follows a picked subassembly through the results of a baseline. One of the next region continues it when it has the
/// same name, and feature lines lead from at least two points of the one to two points of the other. Where both regions
/// apply it, it continues itself.
class RvcSubassemblyMatcher {
public:
    RvcSubassemblyMatcher(const CorridorBaseline& baseline, SubassemblyKey key)
        : baseline_(baseline),
          key_(std::move(key)) {}

    /// What continues some subassemblies of one region in another. None: the regions do not meet, or one of the
    /// subassemblies ends there.
    std::optional<CxDbObjectIdArray> findContinuingSubassemblies(uint32_t from, const CxDbObjectIdArray& subassemblies,
                                                                 uint32_t to);

private:
    /// The points of a subassembly by their codes. One without any may lie on a line of its neighbour: it stands under
    /// all codes of the subassembly.
    using CodePoints = std::multimap<std::string, CxGePoint3d>;
    const CodePoints& codePointsAt(uint32_t region, CxDbObjectId subassembly);
    bool continues(const CodePoints& here, const CodePoints& there);
    bool areJoined(const std::string& code, const CxGePoint3d& here, const CxGePoint3d& there);
    /// Whether one line begins on the other behind its vertex, or ends there before it: lines may diverge and converge.
    bool runsInto(const RvcCorridorFeatureLine& line, const RvcCorridorFeatureLine& other, size_t vertex);
    /// The index of a line's first vertex at a place; the count of its vertices when there is none.
    size_t vertexAt(const RvcCorridorFeatureLine& line, const CxGePoint3d& place);

    const CorridorBaseline& baseline_;
    const SubassemblyKey key_;
    std::map<std::pair<uint32_t, CxDbObjectId>, CodePoints> points_;
    std::map<const RvcCorridorFeatureLine*, PlanBoxTree> vertices_; // of the lines that were looked at
};

/// Finds what a subassembly of one region is there and in the regions on both sides, by the places of the regions. The
/// map reaches as far as something is found: where regions meet that are built, and the subassembly goes on.
std::map<uint32_t, CxDbObjectIdArray> propagateAcrossRegions(const CorridorBaseline& baseline, uint32_t region,
                                                             CxDbObjectId subassembly, bool byCode);
