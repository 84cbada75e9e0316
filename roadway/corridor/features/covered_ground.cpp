#include "roadway/corridor/features/covered_ground.h"

#include "platform/geometry/path_boxes.h"
#include "platform/geometry/polygon.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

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
            if (std::ranges::any_of(places, [&](auto& place) { return RvcGeUtils::isInPolygon(place, ground); }))
                return true;
        }
    }
    return false;
}
