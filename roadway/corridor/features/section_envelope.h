// Which of the links of a cross-section are seen from above, or from below.
#pragma once

#include "platform/geometry/point.h"

#include <vector>

/// The upper and lower outline of a section: a surface that took pavement and subbase alike would fold over itself.
class SectionEnvelope {
public:
    enum class Side { upper, lower };

    /// Measures offsets from the origin along a direction in plan.
    SectionEnvelope(const CxGePoint3d& origin, const CxGeVector3d& across) : origin_(origin), across_(across) {}

    /// Adds a link. Those with the same number stand in one upright plane.
    void addLink(const CxGePoint3d& from, const CxGePoint3d& to, uint32_t plane = 0);

    /// The outline from the largest offset to the smallest, straight over gaps, and upright where it steps. A new line
    /// begins with another plane: what joined the two would run along the road, and over the sections beside it.
    std::vector<CxGePoint3dArray> outline(Side side) const;

private:
    struct Node {
        double offset = 0;
        CxGePoint3d place;
    };
    /// A link that runs from the larger offset to the smaller.
    struct Link {
        Node right, left;
        uint32_t plane = 0;
        CxGePoint3d at(double offset) const;
    };
    Node nodeAt(const CxGePoint3d& place) const;
    std::vector<double> breaks() const;

    CxGePoint3d origin_;
    CxGeVector3d across_;
    std::vector<Link> sloped_, upright_;
};
