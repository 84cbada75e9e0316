#include "platform/labels/label_room.h"

namespace {

/// Whether one of the sides of a has all of b beyond it, or lies beside all of b.
bool isParted(std::span<const CxGePoint2d> a, std::span<const CxGePoint2d> b) {
    const auto across = [](std::span<const CxGePoint2d> corners, const PlanVector& axis) {
        double low = PlanBox::nowhere, high = -PlanBox::nowhere;
        for (const CxGePoint2d& corner : corners) {
            const double at = PlanVector{corner.x, corner.y}.dot(axis);
            low = std::min(low, at);
            high = std::max(high, at);
        }
        return std::pair(low, high);
    };
    for (size_t i = 0; i < a.size(); ++i) {
        const PlanVector axis = (a[(i + 1) % a.size()] - a[i]).perpendicular();
        const auto [lowA, highA] = across(a, axis);
        const auto [lowB, highB] = across(b, axis);
        if (highA <= lowB || highB <= lowA) return true;
    }
    return false;
}

/// Whether two convex outlines, or lines, have more in common than an edge.
bool overlap(std::span<const CxGePoint2d> a, std::span<const CxGePoint2d> b) {
    return !isParted(a, b) && !isParted(b, a);
}

} // namespace

TextBox TextBox::widened(double beside, double above) const {
    const PlanVector right = width.normalized(0) * beside, up = height.normalized(0) * above;
    return {corner - right - up, width + right * 2, height + up * 2};
}

void LabelRoom::addLine(std::span<const CxGePoint3d> line) {
    for (size_t i = 1; i < line.size(); ++i) {
        const std::vector<CxGePoint2d> ends{line[i - 1].inPlan(), line[i].inPlan()};
        if (!ends[0].isEqualTo(ends[1])) taken_.push_back({PlanBox::around(ends), ends});
    }
}

void LabelRoom::addText(const TextBox& text) {
    const auto corners = text.corners();
    taken_.push_back({PlanBox::around(corners), {corners.begin(), corners.end()}});
}

bool LabelRoom::isFree(const TextBox& text) const {
    const auto corners = text.corners();
    const PlanBox box = PlanBox::around(corners);
    return limits_.contains(box.low) && limits_.contains(box.high) &&
           std::ranges::none_of(
               taken_, [&](const Taken& each) { return each.box.touches(box) && overlap(each.corners, corners); });
}

bool LabelRoom::crossesText(const CxGePoint2d& from, const CxGePoint2d& to) const {
    const CxGePoint2d line[]{from, to};
    return std::ranges::any_of(
        taken_, [&](const Taken& each) { return each.corners.size() > 2 && overlap(each.corners, line); });
}
