#include "roadway/corridor/features/slope_pattern_iterator.h"

#include "platform/geometry/fuzzy.h"

#include <algorithm>

namespace {

using Point = RvcCorridorFeatureLine::Point;

/// The place of a segment at a station; none when the segment does not reach it.
std::optional<CxGePoint3d> placeAt(const Point& a, const Point& b, double station) {
    // Along an alignment that runs the other way the stations fall.
    const auto [first, last] = std::minmax(a.station, b.station);
    if (!StationSpan{first, last}.covers(station)) return {};
    const double length = b.station - a.station;
    const double share = length != 0 ? std::clamp((station - a.station) / length, 0.0, 1.0) : 0;
    return a.location + (b.location - a.location) * share;
}

} // namespace

RvcCorridorSlopePatternIterator::RvcCorridorSlopePatternIterator(const RvcCorridorFeatureLine& upper,
                                                                 const RvcCorridorFeatureLine& lower,
                                                                 const StationSpan& span)
    : upper_(upper.part(span)),
      lower_(lower.points) {}

void RvcCorridorSlopePatternIterator::start() {
    intoSegment_ = 0;
    segment_ = lowerSegment_ = 0;
    isDone_ = upper_.size() < 2;
    if (!isDone_) findLine();
}

void RvcCorridorSlopePatternIterator::next(double spacing) {
    constexpr double atEnd = 0.0001;
    if (isDone_) return;
    intoSegment_ += spacing;
    for (double length = segmentLength(); length <= 0 || intoSegment_ > length + atEnd; length = segmentLength()) {
        intoSegment_ -= length;
        if (++segment_ + 1 < upper_.size()) continue;
        isDone_ = true;
        return;
    }
    findLine();
}

void RvcCorridorSlopePatternIterator::findLine() {
    const Point &start = upper_[segment_], &end = upper_[segment_ + 1];
    const double length = segmentLength(), share = length > 0 ? intoSegment_ / length : 0;
    from_ = to_ = start.location + (end.location - start.location) * share;
    if (start.endsPiece) return;
    const double station = start.station + (end.station - start.station) * share;
    for (size_t tried = 0; tried + 1 < lower_.size(); ++tried) {
        const size_t segment = (lowerSegment_ + tried) % (lower_.size() - 1);
        if (lower_[segment].endsPiece) continue;
        const auto place = placeAt(lower_[segment], lower_[segment + 1], station);
        if (!place) continue;
        to_ = *place;
        lowerSegment_ = segment;
        return;
    }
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
