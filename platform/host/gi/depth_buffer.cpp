/*
 * Keeps the greatest z of the added triangles at each pixel and compares faces and points with it.
 * Adding and testing a face use the same pixel walk, so a face meets its own depths again.
 * `isHidden` needs an earlier `add`, which allocates the depths; add the faces first, then ask.
 */
#include "platform/host/gi/depth_buffer.h"

#include "platform/geometry/whole_number.h"

#include <algorithm>
#include <cmath>
#include <limits>

DepthBuffer::DepthBuffer(const CxGePoint2d& size, double slack)
    : width_(std::max(1, int(size.x))),
      height_(std::max(1, int(size.y))),
      slack_(slack) {}

/// Calls `visit` with each pixel whose middle a face covers, and its depth there, until that answers false.
template <class Visit>
void DepthBuffer::forEachPixel(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c, Visit&& visit) const {
    const double area = (b.inPlan() - a.inPlan()).cross(c.inPlan() - a.inPlan());
    // Written as a negation so that NaN is refused along with a face seen edge-on.
    if (!(std::abs(area) > 0)) return;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    const auto pixel = [](double place, int count) { return wholeNumber(place, 0, count); };
    for (int y = pixel(top, height_); y < pixel(bottom + 1, height_); ++y)
        for (int x = pixel(left, width_); x < pixel(right + 1, width_); ++x) {
            const CxGePoint2d at{x + 0.5, y + 0.5};
            // Dividing by the signed area makes the shares positive inside for either winding. For
            // (0,0), (4,0), (0,4) the area is 16 and the pixel middle (0.5,0.5) gets 0.75, 0.125
            // and 0.125.
            const double ofA = (b.inPlan() - at).cross(c.inPlan() - at) / area;
            const double ofB = (c.inPlan() - at).cross(a.inPlan() - at) / area;
            if (ofA < 0 || ofB < 0 || ofA + ofB > 1) continue;
            const double depth = a.z * ofA + b.z * ofB + c.z * (1 - ofA - ofB);
            if (!visit(size_t(y) * size_t(width_) + size_t(x), float(depth))) return;
        }
}

void DepthBuffer::add(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) {
    // Minus infinity lets a pixel without a face hide nothing.
    if (isEmpty()) depths_.resize(size_t(width_) * size_t(height_), -std::numeric_limits<float>::infinity());
    forEachPixel(a, b, c, [&](size_t pixel, float depth) {
        depths_[pixel] = std::max(depths_[pixel], depth);
        return true;
    });
}

bool DepthBuffer::isHidden(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) const {
    constexpr float rounding = 1e-3f;
    bool coversAny = false, isSeen = false;
    forEachPixel(a, b, c, [&](size_t pixel, float depth) {
        coversAny = true;
        isSeen = depth >= depths_[pixel] - rounding;
        // One visible pixel settles it and ends the walk.
        return !isSeen;
    });
    return coversAny && !isSeen;
}

bool DepthBuffer::isSeen(const CxGePoint3d& point) const {
    // Pixels at the rim lack some of the nine neighbours read below.
    if (isEmpty() || !(point.x >= 1 && point.x < width_ - 1 && point.y >= 1 && point.y < height_ - 1)) return true;
    const int x = int(point.x), y = int(point.y);
    for (int row = y - 1; row <= y + 1; ++row)
        for (int column = x - 1; column <= x + 1; ++column)
            if (point.z >= double(depths_[size_t(row) * size_t(width_) + size_t(column)]) - slack_) return true;
    return false;
}
