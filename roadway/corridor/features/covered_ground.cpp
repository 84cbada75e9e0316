#include "roadway/corridor/features/covered_ground.h"

#include "platform/geometry/path_boxes.h"
#include "platform/geometry/polygon.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

/// Whether the line between the first two corners of an area has the rest of it on one side and all places on the
/// other. Most cross-sections stand behind each other: this spares them a closer look.
static bool isBetween(const std::array<CxGePoint2d, 4>& area, std::span<const CxGePoint2d> places) {
    const PlanVector line = area[1] - area[0];
    const auto sideOf = [&](const CxGePoint2d& place) { return line.cross(place - area[0]); };
    const double third = sideOf(area[2]), fourth = sideOf(area[3]), clear = 1e-5 * line.length();
    if (std::min(third, fourth) >= 0)
        return std::ranges::all_of(places, [&](auto& place) { return sideOf(place) < -clear; });
    return std::max(third, fourth) <= 0 &&
           std::ranges::all_of(places, [&](auto& place) { return sideOf(place) > clear; });
}

void CoveredGround::endSection(const CxGePoint2d& left, const CxGePoint2d& right) {
    sections_.push_back({left, right, places_.size(), !std::exchange(goesOn_, true)});
}

void CoveredGround::append(const CoveredGround& next) {
    for (const Section& section : next.sections_)
        sections_.push_back(
            {section.left, section.right, places_.size() + section.placesEnd, !std::exchange(goesOn_, true)});
    places_.insert(places_.end(), next.places_.begin(), next.places_.end());
}

bool CoveredGround::isAnyTwice() const {
    // The ground of a section reaches back to the one before it.
    const auto groundOf = [&](size_t section) {
        const Section &now = sections_[section], &last = now.isFirst ? now : sections_[section - 1];
        return std::array{last.left, last.right, now.right, now.left};
    };
    std::vector<PlanBox> boxes;
    boxes.reserve(sections_.size());
    for (size_t i = 0; i < sections_.size(); ++i)
        boxes.push_back(PlanBox::around(groundOf(i)));
    const PlanBoxTree tree(boxes);
    size_t first = 0;
    for (size_t i = 0; i < sections_.size(); ++i) {
        const std::span places = std::span(places_).subspan(first, sections_[i].placesEnd - first);
        first = sections_[i].placesEnd;
        for (const size_t other : boxesTouching(tree, PlanBox::around(places))) {
            if (other == i || other == i + 1) continue; // its own ground
            const std::array ground = groundOf(other);
            if (isBetween(ground, places) || isBetween({ground[2], ground[3], ground[0], ground[1]}, places)) continue;
            if (std::ranges::any_of(places, [&](auto& place) { return RvcGeUtils::isInPolygon(place, ground); }))
                return true;
        }
    }
    return false;
}
