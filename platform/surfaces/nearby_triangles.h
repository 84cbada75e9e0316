// Cuts through a large surface of which nobody has made all triangles yet.
#pragma once

#include "platform/geometry/plan_grid.h"
#include "platform/surfaces/boundary_effects.h"

#include <optional>

class TinBuilder;

/// Makes only the triangles that a cut passes. Who makes many cuts had better have all triangles made: so this gives up
/// after a few.
///
/// Without it everybody who edits a region of a road of 50 km would wait half a second longer for the section that he
/// looks at; on 10 km nobody would notice.
///
/// The method: a triangle of Delaunay's is there when no other point lies in its circle. The points in a box around the
/// cut tell that of most triangles. The circles of others reach beyond it: where a road bends, they span the ground
/// from one end of the bend to the other. A search through all points finds those that lie in such a circle, and with
/// them the triangles are made again, until no circle has any.
class NearbyTriangles {
public:
    /// The data must live as long. `mostPoints`: how many all cuts together may make triangles of.
    NearbyTriangles(const TinData& data, const RvcSurface::Boundaries& boundaries, size_t mostPoints);

    /// What SurfaceMesh::cutAlong gives when all triangles are there. None: it takes too many triangles to tell.
    std::optional<std::vector<CxGePoint3dArray>> cutAlong(const CxGePoint3d& from, const CxGePoint3d& to);

private:
    struct Cut;
    struct Open;

    /// Calls a function with the number of each point in the blocks that matter.
    template <class Matters, class Visit> void search(const Matters& matters, const Visit& visit) const;
    void take(size_t point);
    /// Takes the points in a box, and the ends of lines through it.
    void takeIn(const PlanBox& box);
    TinBuilder trianglesOfTaken();
    std::vector<Open> openAlong(const Cut& cut, const TriangleMesh& mesh) const;
    /// Takes points that may change something open. False: there are none, so all of it is there.
    bool takeMissing(const std::vector<Open>& open);

    const CxGePoint3dArray& points_;
    BoundaryEffects boundaries_;
    PlanGrid grid_;
    std::vector<bool> isJoined_;  // whether a breakline goes on from a point to the next one
    std::vector<PlanBox> blocks_; // around points that follow each other, and the lines from them
    std::vector<bool> isTaken_;   // of the points, for the present cut
    std::vector<size_t> taken_;
    size_t pointsLeft_; // of those that may be made triangles of
};
