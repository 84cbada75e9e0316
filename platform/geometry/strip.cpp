/*
 * Builds the surface between a left and a right edge, section by section in the order of travel.
 * Each edge takes its new point and cuts out the loop when it has folded over itself. Strip::add
 * then drops the pairs of facing points that went with the loop and trims the other edge from the
 * last pair left. These pairs hold the edges together: triangles() fills the space from one to the
 * next, and area() sums those triangles.
 */
#include "platform/geometry/strip.h"

#include "platform/geometry/curves.h"

#include <algorithm>
#include <numbers>
#include <utility>

/// The elevation of a place on the line between two points.
static double elevationAt(const CxGePoint2d& place, const CxGePoint3d& from, const CxGePoint3d& to) {
    // Points in one place in plan have no line to measure along, so the later elevation counts.
    const double length = from.planDistanceTo(to);
    return length > 0 ? std::lerp(from.z, to.z, from.inPlan().distanceTo(place) / length) : to.z;
}

/// A place where the lines a-b and c-d cross in plan, halfway between them.
static CxGePoint3d betweenLines(const CxGePoint2d& place, const CxGePoint3d& a, const CxGePoint3d& b,
                                const CxGePoint3d& c, const CxGePoint3d& d) {
    return {place.x, place.y, (elevationAt(place, a, b) + elevationAt(place, c, d)) / 2};
}

// Returns how many of the earlier points are still in place. Less than the count before the call
// means that a loop was cut out, which is how Strip::add notices it.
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
        // A turn is noted both where the edge starts to run back and where it goes forward again.
        if (runsBack_ != ranBack) turns_.push_back(count - 1);
    }
    const auto fold = findFold(point.inPlan());
    if (fold) {
        // This reads points of the loop, so it must come before the cut.
        const CxGePoint3d meeting =
            betweenLines(fold->at, points_[fold->segment], points_[fold->segment + 1], points_.back(), point);
        cutBehind(fold->segment);
        points_.push_back(meeting);
        headings_.push_back(heading.angle);
    }
    points_.push_back(point);
    headings_.push_back(heading.angle);
    return fold ? fold->segment + 1 : count;
}

void StripEdge::cutOffWithOther(size_t point) {
    // Trying the farthest partner first removes the largest loop. Neighbouring segments share a
    // point and are left out, so fewer than four points from `point` on change nothing.
    for (size_t first = point; first + 3 < points_.size(); ++first)
        for (size_t last = points_.size() - 2; last > first + 1; --last) {
            const CxGePoint3d &a = points_[first], &b = points_[first + 1], &c = points_[last], &d = points_[last + 1];
            const auto at =
                segmentCrossing(a.inPlan(), b.inPlan(), c.inPlan(), d.inPlan(), CxGeContext::gTol.equalPoint);
            if (!at) continue;
            CxGePoint3dArray rest{betweenLines(*at, a, b, c, d)};
            rest.insert(rest.end(), points_.begin() + ptrdiff_t(last) + 1, points_.end());
            // One heading more than the points copied: the one at `last` goes to the meeting
            // point, so both lists stay equally long.
            const std::vector<double> headings(headings_.begin() + ptrdiff_t(last), headings_.end());
            cutBehind(first);
            points_.insert(points_.end(), rest.begin(), rest.end());
            headings_.insert(headings_.end(), headings.begin(), headings.end());
            return;
        }
}

/// Puts boxes around a segment whose predecessors have them.
void StripEdge::addBoxes(size_t segment) {
    PlanBox box;
    box.add(points_[segment].inPlan());
    box.add(points_[segment + 1].inPlan());
    for (size_t level = 0;; ++level) {
        // Each box covers two of the level below, and segments must come in order. Segment 2 gets
        // its own box on level 0, opens a second one on level 1, and starts level 2 from the box
        // of segments 0 and 1.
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
    // Turns are in rising order, so those in the part cut off are at the back.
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
    // Boxes are made up only when a search needs them, continuing after the last segment that has
    // one.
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
    // Only segments before the latest turn count, and not the one that leads here. With points 0
    // to 9, none repeated, and a turn at 6, this is min(6, 8) = 6, so segments 0 to 5 are
    // searched.
    const size_t end = std::min(turns_.back(), here > 0 ? here - 1 : 0);
    const auto search = [&](const auto& self, size_t level, size_t place) -> std::optional<Fold> {
        // The comparison with `end` must come first: it also keeps out places for which no box
        // exists.
        if (place << level >= end || !levels_[level][place].touches(reach)) return {};
        if (level > 0) {
            // The earlier half goes first, so the first fold along the edge is the one found.
            const auto found = self(self, level - 1, 2 * place);
            return found ? found : self(self, level - 1, 2 * place + 1);
        }
        const auto at = segmentCrossing(points_[place].inPlan(), points_[place + 1].inPlan(), from, to, tolerance);
        if (!at) return {};
        // Where the headings since the crossing spread over half a turn or more, the way itself
        // goes round, and the loop stays. The search then goes on with later segments.
        const auto [rightmost, leftmost] = std::minmax_element(headings_.begin() + ptrdiff_t(place), headings_.end());
        const Fold fold{place, *at};
        return *leftmost - *rightmost < std::numbers::pi && isCoveredTwice(fold) ? std::optional(fold) : std::nullopt;
    };
    return search(search, levels_.size() - 1, 0);
}

/// Whether the surface covers a loop once more than the ground around it. One that runs the other way round encloses
/// what lies beside the surface, like the ground between the legs of a hairpin.
bool StripEdge::isCoveredTwice(const Fold& loop) const {
    double twiceArea = 0; // counter-clockwise
    // Measured from the crossing, the loop's first and last stretches add nothing and can be left
    // out. Points (1, 0), (1, 1) and (0, 1) around a crossing at (0, 0) give 2: a fold on the
    // right edge, none on the left.
    for (size_t i = loop.segment + 1; i + 1 < points_.size(); ++i)
        twiceArea += (points_[i].inPlan() - loop.at).cross(points_[i + 1].inPlan() - loop.at);
    return isLeft_ ? twiceArea < 0 : twiceArea > 0;
}

void Strip::add(const CxGePoint3d& left, const CxGePoint3d& right, const PlanVector& way) {
    heading_.turnTo(way);
    const size_t leftCount = this->left().size(), rightCount = this->right().size();
    const size_t leftBefore = left_.add(left, heading_), rightBefore = right_.add(right, heading_);
    // If the left edge had 8 points and 5 remain, pairs with left points 5 and up go. The last
    // pair left is where both edges are still whole, and trimming the other edge from there keeps
    // the earlier pairs valid.
    while (!across_.empty() && (across_.back().left >= leftBefore || across_.back().right >= rightBefore))
        across_.pop_back();
    const Across whole = across_.empty() ? Across{0, 0} : across_.back();
    if (leftBefore < leftCount) right_.cutOffWithOther(whole.right);
    if (rightBefore < rightCount) left_.cutOffWithOther(whole.left);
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
    // Corners count the left points and then the right ones, both in the order of travel;
    // outline() runs the right edge backwards, so its numbers differ.
    const auto onRight = static_cast<int32_t>(left().size());
    for (size_t next = 1; next < across_.size(); ++next) {
        const Across& end = across_[next];
        for (auto [i, j] = across_[next - 1]; i < end.left || j < end.right;) {
            // The shorter of the two possible diagonals wins until one side has reached its end.
            // Two steps on the left and one on the right give three triangles.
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
        // Left, right, ahead is counter-clockwise from above, so this normal points down on an
        // ordinary triangle. Its length is twice the area.
        const CxGeVector3d normal = (at(a) - at(b)).cross(at(c) - at(b));
        const double size = normal.length();
        if (inPlan)
            twice += normal.z;
        else if (std::abs(normal.z) <= noise * size)
            upright += size;
        else
            twice += std::copysign(size, normal.z); // a triangle that faces the other way lies over its neighbour
    }
    // The sign only tells the side that most of the surface faces. Sizes 4 and 4 facing down and 2
    // facing up give |-8 + 2| / 2 = 3.
    return (std::abs(twice) + upright) / 2;
}
