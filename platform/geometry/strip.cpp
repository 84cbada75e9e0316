#include "platform/geometry/strip.h"

#include "platform/geometry/curves.h"

#include <algorithm>
#include <numbers>
#include <utility>

/// The elevation of a place on the line between two points.
static double elevationAt(const CxGePoint2d& place, const CxGePoint3d& from, const CxGePoint3d& to) {
    const double length = from.planDistanceTo(to);
    return length > 0 ? std::lerp(from.z, to.z, from.inPlan().distanceTo(place) / length) : to.z;
}

size_t StripEdge::add(const CxGePoint3d& point, const RoadHeading& heading) {
    const size_t count = points_.size();
    const PlanVector ahead = std::exchange(ahead_, heading.way);
    if (count > 0 && points_.back().isEqualTo(point)) {
        headings_.back() = heading.angle;
        return count;
    }
    if (count > 0) {
        constexpr double rounding = 1e-6; // so far sections may differ that end in one place
        const double way = ahead.dot(point.inPlan() - points_.back().inPlan());
        const bool ranBack = std::exchange(runsBack_, way < -rounding);
        if (runsBack_ != ranBack) turns_.push_back(count - 1);
    }
    const auto fold = findFold(point.inPlan());
    if (fold) {
        const CxGePoint3d &from = points_[fold->segment], &to = points_[fold->segment + 1];
        const double elevation = (elevationAt(fold->at, from, to) + elevationAt(fold->at, points_.back(), point)) / 2;
        cutBehind(fold->segment);
        points_.emplace_back(fold->at.x, fold->at.y, elevation);
        headings_.push_back(heading.angle);
    }
    points_.push_back(point);
    headings_.push_back(heading.angle);
    return fold ? fold->segment + 1 : count;
}

/// Puts boxes around a segment whose predecessors have them.
void StripEdge::addBoxes(size_t segment) {
    PlanBox box;
    box.add(points_[segment].inPlan());
    box.add(points_[segment + 1].inPlan());
    for (size_t level = 0;; ++level) {
        if (level == levels_.size()) levels_.emplace_back(level > 0 ? 1 : 0, level > 0 ? levels_[level - 1][0] : box);
        auto& boxes = levels_[level];
        if (segment >> level == boxes.size()) boxes.emplace_back();
        boxes.back().add(box);
        if (boxes.size() == 1) return;
    }
}

/// Cuts the edge off behind a segment. Boxes may stay larger than what is left in them.
void StripEdge::cutBehind(size_t segment) {
    points_.resize(segment + 1);
    headings_.resize(segment + 1);
    while (!turns_.empty() && turns_.back() > segment)
        turns_.pop_back();
    size_t left = segment;
    for (size_t level = 0; level < levels_.size(); ++level, left = (left + 1) / 2) {
        levels_[level].resize(left);
        if (left < 2) levels_.resize(left == 0 ? level : level + 1);
    }
}

/// The first segment that the next one crosses, if the edge has turned back since.
std::optional<StripEdge::Fold> StripEdge::findFold(const CxGePoint2d& to) {
    if (turns_.empty() || points_.size() < 2) return {};
    for (size_t segment = levels_.empty() ? 0 : levels_[0].size(); segment + 1 < points_.size(); ++segment)
        addBoxes(segment);
    const CxGePoint2d from = points_.back().inPlan();
    PlanBox reach;
    reach.add(from);
    reach.add(to);
    const double tolerance = CxGeContext::gTol.equalPoint;
    reach.expandBy(tolerance);
    // The segment that ends here always touches it. At a corner several sections may end in one place, each at its own
    // elevation.
    size_t here = points_.size() - 1;
    while (here > 0 && points_[here - 1].inPlan().isEqualTo(from, tolerance))
        --here;
    const size_t end = std::min(turns_.back(), here > 0 ? here - 1 : 0);
    const auto search = [&](const auto& self, size_t level, size_t place) -> std::optional<Fold> {
        if (place << level >= end || !levels_[level][place].touches(reach)) return {};
        if (level > 0) {
            const auto found = self(self, level - 1, 2 * place);
            return found ? found : self(self, level - 1, 2 * place + 1);
        }
        const auto at = segmentCrossing(points_[place].inPlan(), points_[place + 1].inPlan(), from, to, tolerance);
        if (!at) return {};
        const auto [rightmost, leftmost] = std::minmax_element(headings_.begin() + ptrdiff_t(place), headings_.end());
        return *leftmost - *rightmost < std::numbers::pi ? std::optional(Fold{place, *at}) : std::nullopt;
    };
    return search(search, levels_.size() - 1, 0);
}

void Strip::add(const CxGePoint3d& left, const CxGePoint3d& right, const PlanVector& way) {
    heading_.turnTo(way);
    const size_t leftBefore = left_.add(left, heading_), rightBefore = right_.add(right, heading_);
    while (!across_.empty() && (across_.back().left >= leftBefore || across_.back().right >= rightBefore))
        across_.pop_back();
    across_.push_back({this->left().size() - 1, this->right().size() - 1});
}

CxGePoint3dArray Strip::outline() const {
    CxGePoint3dArray outline = left();
    outline.insert(outline.end(), right().rbegin(), right().rend());
    if (!outline.empty()) outline.push_back(outline.front());
    return outline;
}

std::vector<std::array<int32_t, 3>> Strip::triangles() const {
    std::vector<std::array<int32_t, 3>> triangles;
    const auto onRight = static_cast<int32_t>(left().size());
    for (size_t next = 1; next < across_.size(); ++next) {
        const Across& end = across_[next];
        for (auto [i, j] = across_[next - 1]; i < end.left || j < end.right;) {
            const bool alongLeft = j == end.right || (i < end.left && left()[i + 1].distanceTo(right()[j]) <=
                                                                          left()[i].distanceTo(right()[j + 1]));
            const auto a = static_cast<int32_t>(i), b = onRight + static_cast<int32_t>(j);
            triangles.push_back({a, b, (alongLeft ? a : b) + 1});
            ++(alongLeft ? i : j);
        }
    }
    return triangles;
}

double Strip::area(bool inPlan) const {
    const auto at = [&](int32_t corner) {
        const auto place = static_cast<size_t>(corner);
        return place < left().size() ? left()[place] : right()[place - left().size()];
    };
    constexpr double noise = 1e-6;
    double twice = 0, upright = 0;
    for (const auto& [a, b, c] : triangles()) {
        const CxGeVector3d normal = (at(a) - at(b)).cross(at(c) - at(b));
        const double size = normal.length();
        if (inPlan)
            twice += normal.z;
        else if (std::abs(normal.z) <= noise * size)
            upright += size;
        else
            twice += std::copysign(size, normal.z); // a triangle that faces the other way lies over its neighbour
    }
    return (std::abs(twice) + upright) / 2;
}
