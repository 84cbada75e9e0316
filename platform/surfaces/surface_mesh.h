// Triangles that answer: elevations, and hits of a ray.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/surfaces/triangle_mesh.h"

#include <optional>

/// A mesh under a tree of boxes: an elevation and a hit are found in logarithmic time. Deleted triangles answer
/// nothing.
class SurfaceMesh {
public:
    explicit SurfaceMesh(TriangleMesh mesh = {});

    const TriangleMesh& mesh() const { return mesh_; }
    /// Whether there is no triangle, or none that is not deleted.
    bool isEmpty() const { return there_.empty(); }

    std::optional<double> elevationAt(const CxGePoint3d& place) const;
    /// The elevation at one of many places that follow each other, in a few steps: the search goes from a triangle to
    /// that of the place, where the next one can begin. The first may begin at 0.
    std::optional<double> elevationNear(const CxGePoint3d& place, uint32_t& triangle) const;
    /// The first place where a ray meets the surface: from above, from below or along it. The start counts.
    std::optional<CxGePoint3d> firstHit(const CxGePoint3d& start, const CxGeVector3d& along) const;
    /// What an upright plane between two places cuts out of the surface: a line for each stretch without a gap, with a
    /// corner at each edge of a triangle. The elevations of the places are not looked at.
    std::vector<CxGePoint3dArray> cutAlong(const CxGePoint3d& from, const CxGePoint3d& to) const;

private:
    using Corners = std::array<CxGePoint3d, 3>;
    struct Box {
        PlanBox plan;
        double low = PlanBox::nowhere, high = -PlanBox::nowhere;

        void add(const Box& other);
    };

    TriangleMesh mesh_;
    std::vector<Corners> there_; // the triangles that are not deleted or needles, in the order of the tree
    BoxTree<Box> tree_;
};
