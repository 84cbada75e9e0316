#include "roadway/corridor/features/line_renewal.h"

#include <algorithm>
#include <cmath>

namespace {

using Line = RvcCorridorFeatureLine;
using Points = std::vector<Line::Point>;

/// The part of a line whose ends are those of a piece that was formed anew.
struct Part {
    Points* points = nullptr;
    size_t first = 0, last = 0;
    std::span<const Line::Point> now;

    bool overlaps(const Part& other) const {
        return points == other.points && first <= other.last && other.first <= last;
    }
};

/// The place of the first point that does not lie before a station.
size_t placeOf(const Points& points, double station) {
    return std::ranges::lower_bound(points, station, {}, &Line::Point::station) - points.begin();
}

bool isSame(const Line::Point& a, const Line::Point& b) {
    return a.station == b.station && a.offset == b.offset && a.location == b.location;
}

/// Finds the part that a piece takes the place of, beside those that others have taken. Lines may lie on each other, as
/// the crown does that both lanes have: then it does not matter which piece belongs to which.
std::optional<Part> partBetweenItsEnds(std::vector<Line>& lines, std::span<const Line::Point> piece,
                                       const FormedStretch& stretch, const std::vector<Part>& taken) {
    const Line::Point &front = piece.front(), &back = piece.back();
    const bool isFirst = front.station <= stretch.span.start + corridorTolerance;
    const bool isLast = back.station >= stretch.span.end - corridorTolerance;
    for (Line& line : lines) {
        Points& points = line.points;
        const size_t first = placeOf(points, front.station), last = placeOf(points, back.station);
        if (last == points.size()) continue;
        const auto hasGap = [](const Line::Point& point) { return point.endsPiece; };
        if (std::any_of(points.begin() + first, points.begin() + last, hasGap)) continue;
        const bool beginsThere = isFirst && !stretch.hasBefore ? first == 0 && points[first].station == front.station
                                                               : isSame(points[first], front);
        const bool endsThere = isLast && !stretch.hasBehind
                                   ? last + 1 == points.size() && points[last].station == back.station
                                   : isSame(points[last], back);
        const bool hasEnded = points[last].endsPiece || last + 1 == points.size();
        if (!beginsThere || !endsThere || (!isLast && !hasEnded)) continue;
        const Part part{&points, first, last, piece};
        const auto other = std::ranges::find_if(taken, [&](const Part& each) { return part.overlaps(each); });
        if (other == taken.end()) return part;
        if (!std::ranges::equal(other->now, piece, isSame)) return {};
    }
    return {};
}

/// Whether a line may go on with another one behind a gap that reaches beyond the stretch. That depends on their sides,
/// and points on the axis change these without being moved.
bool goesOnUnseen(const Line::Point& first, const Line::Point& last, const FormedStretch& stretch) {
    const auto isOnAxis = [&](const Line::Point& point) {
        return std::ranges::any_of(stretch.axes,
                                   [&](double axis) { return std::abs(point.offset - axis) <= corridorTolerance; });
    };
    return (stretch.hasBefore && isOnAxis(first) && first.station > stretch.span.start + corridorTolerance) ||
           (stretch.hasBehind && isOnAxis(last) && last.station < stretch.span.end - corridorTolerance);
}

/// Whether lines that lie on each other part in the stretch: which of them goes where depends on their sides.
bool haveParted(const std::vector<Part>& parts) {
    for (size_t i = 0; i < parts.size(); ++i)
        for (size_t j = 0; j < i; ++j) {
            const auto &a = parts[i].now, &b = parts[j].now;
            const bool doMeet = isSame(a.front(), b.front()) || isSame(a.back(), b.back());
            if (doMeet && !std::ranges::equal(a, b, isSame)) return true;
        }
    return false;
}

} // namespace

bool renewStretch(std::vector<Line>& lines, const std::vector<Line>& now, const FormedStretch& stretch) {
    size_t old = 0, found = 0; // points
    // Where the road begins or ends now it may have gone on before.
    const double start = stretch.hasBefore ? stretch.span.start - corridorTolerance : everywhere.start,
                 end = stretch.hasBehind ? stretch.span.end + corridorTolerance : everywhere.end;
    for (const Line& line : lines)
        old += placeOf(line.points, end) - placeOf(line.points, start);
    std::vector<Part> parts;
    for (const Line& line : now) {
        const std::vector<std::span<const Line::Point>> pieces = line.pieces();
        if (goesOnUnseen(pieces.front().front(), pieces.back().back(), stretch)) return false;
        const size_t known = parts.size();
        for (const std::span<const Line::Point> piece : pieces) {
            const auto part = partBetweenItsEnds(lines, piece, stretch, parts);
            if (!part) return false;
            const auto isOfThisLine = [&](const Part& other) { return other.points == part->points; };
            if (std::any_of(parts.begin(), parts.begin() + known, isOfThisLine) ||
                !std::all_of(parts.begin() + known, parts.end(), isOfThisLine))
                return false; // behind a gap it goes on with another line now
            found += part->last - part->first + 1;
            parts.push_back(*part);
        }
    }
    if (old != found || haveParted(parts)) return false;
    std::ranges::sort(parts, std::greater(), &Part::first); // the places of those before stay good
    for (const Part& part : parts) {
        Points& points = *part.points;
        const bool endsPiece = points[part.last].endsPiece;
        const auto behind = points.erase(points.begin() + part.first, points.begin() + part.last + 1);
        const auto added = points.insert(behind, part.now.begin(), part.now.end());
        added[part.now.size() - 1].endsPiece = endsPiece;
    }
    return true;
}
