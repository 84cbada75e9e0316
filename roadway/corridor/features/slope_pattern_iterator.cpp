#include "roadway/corridor/features/slope_pattern_iterator.h"

#include "platform/geometry/fuzzy.h"

#include <algorithm>

namespace {

constexpr double sameStation = 0.001;

/// Where a segment meets an upright plane.
std::optional<CxGePoint3d> crossing(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& origin,
                                    const PlanVector& normal) {
    constexpr double atEnds = 0.0001;
    const double before = (a.inPlan() - origin.inPlan()).dot(normal),
                 after = (b.inPlan() - origin.inPlan()).dot(normal);
    const double length = a.planDistanceTo(b);
    if (length <= CxGeContext::gTol.equalPoint || before == after) return {};
    const double share = before / (before - after), tolerance = atEnds / length;
    if (share < -tolerance || share > 1 + tolerance) return {};
    return a + (b - a) * share;
}

} // namespace

RvcCorridorSlopePatternIterator::RvcCorridorSlopePatternIterator(const RvcCorridorFeatureLine& upper,
                                                                 const RvcCorridorFeatureLine& lower,
                                                                 const StationSpan& span,
                                                                 const RvcDbAlignment& alignment)
    : upper_(upper.points),
      lower_(lower.points),
      span_(span),
      alignment_(alignment) {
    for (size_t i = 1; i < upper_.size(); ++i)
        length_ += upper_[i - 1].location.planDistanceTo(upper_[i].location);
}

bool RvcCorridorSlopePatternIterator::isSegmentInRange() const {
    return span_.covers({upper_[segment_].station, upper_[segment_ + 1].station}, CxGeContext::gTol.equalPoint);
}

void RvcCorridorSlopePatternIterator::start() {
    isDone_ = true;
    travelled_ = intoSegment_ = 0;
    lowerSegment_ = 0;
    for (segment_ = 0; isDone_ && segment_ + 1 < upper_.size(); ++segment_)
        if (isSegmentInRange() && findLine()) {
            isDone_ = false;
            return;
        }
}

void RvcCorridorSlopePatternIterator::next(double spacing) {
    constexpr double atEnd = 0.0001;
    if (isDone_) return;
    travelled_ += spacing;
    intoSegment_ += spacing;
    for (double length = segmentLength(); length <= 0 || intoSegment_ > length + atEnd; length = segmentLength()) {
        intoSegment_ -= length;
        if (++segment_ + 1 < upper_.size()) continue;
        isDone_ = true;
        return;
    }
    isDone_ = !isSegmentInRange();
    if (!isDone_) findLine();
}

bool RvcCorridorSlopePatternIterator::findLine() {
    const auto &start = upper_[segment_], &end = upper_[segment_ + 1];
    const double length = segmentLength();
    from_ = to_ =
        length > 0 ? start.location + (end.location - start.location) * (intoSegment_ / length) : start.location;
    const auto place = alignment_.stationOffsetOf(from_);
    const auto axis = place ? alignment_.frameAt(place->station) : std::nullopt;
    if (!axis) return false;
    if (start.endsPiece) return true;
    // At a corner the cross-section goes through the corner, whatever the directions beside it.
    const PlanVector toAxis = axis->point.inPlan() - from_.inPlan();
    const PlanVector normal =
        toAxis.length() > CxGeContext::gTol.equalPoint ? toAxis.normalized().perpendicular() : axis->direction.inPlan();
    for (size_t i = lowerSegment_; i + 1 < lower_.size(); ++i) {
        const auto found = crossing(lower_[i].location, lower_[i + 1].location, from_, normal);
        if (!found) continue;
        if (lower_[i].endsPiece) break;
        const auto beside = alignment_.stationOffsetOf(*found);
        if (!beside || !RvcGeUtils::fuzzyEqual(beside->station, place->station, sameStation)) continue;
        to_ = *found;
        lowerSegment_ = i;
        break;
    }
    return true;
}

bool RvcCorridorSlopePatternIterator::getCurrentLine(CxGePoint3d& upper, CxGePoint3d& lower) const {
    if (isDone_) return false;
    upper = from_;
    lower = to_;
    return true;
}

bool RvcCorridorSlopePatternIterator::getPatternGlyph(std::vector<CxGePoint3d>& points, const CxGePoint3d& at,
                                                      double length, double width) const {
    const bool isAtLowerEnd = at.isEqualTo(to_);
    const CxGeVector3d along = isAtLowerEnd ? from_ - to_ : to_ - from_;
    if (isDone_ || along.isZero(0)) return false;
    const CxGeVector3d across = along.perpVector().normalized(0) * (width / 2);
    points.push_back((isAtLowerEnd ? to_ : from_) + along.normalized(0) * length);
    points.push_back(at + across);
    points.push_back(at - across);
    return true;
}
