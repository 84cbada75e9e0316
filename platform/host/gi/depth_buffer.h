#pragma once

#include "platform/geometry/point.h"

#include <vector>

/// The depth of the nearest face at each pixel of a window: x to the right, y down, z towards the eye.
class DepthBuffer {
public:
    /// `slack`: how far behind a face something may lie and still be seen, as what lies on it does.
    DepthBuffer(const CxGePoint2d& size, double slack);

    void add(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c);
    bool isEmpty() const { return depths_.empty(); }
    /// Whether other faces hide all of a face that was added. False for a face too small to be sure.
    bool isHidden(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) const;
    /// Whether the point can be seen: true on the outline of what hides it, and outside the window.
    bool isSeen(const CxGePoint3d& point) const;

private:
    template <class Visit>
    void forEachPixel(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c, Visit&& visit) const;

    int width_, height_;
    double slack_;
    std::vector<float> depths_;
};
