#include "roadway/corridor/features/line_former.h"

#include <algorithm>
#include <tuple>

namespace {

bool isLess(double a, double b) { return RvcGeUtils::fuzzyLessThan(a, b, CxGeContext::gTol.equalPoint); }

using LinePoints = std::vector<RvcCorridorFeatureLine::Point>;

/// The last section that both lines have: how many points each has up to there. None: both are 0.
std::pair<size_t, size_t> lastCommon(const LinePoints& a, const LinePoints& b) {
    const auto upTo = [](const LinePoints& points, size_t end, double station) {
        const auto found = std::ranges::upper_bound(std::span(points).first(end), station, {},
                                                    &RvcCorridorFeatureLine::Point::station);
        return static_cast<size_t>(found - std::span(points).begin());
    };
    size_t i = a.size(), j = b.size();
    while (i > 0 && j > 0 && a[i - 1].station != b[j - 1].station)
        if (a[i - 1].station > b[j - 1].station)
            i = upTo(a, i, b[j - 1].station);
        else
            j = upTo(b, j, a[i - 1].station);
    return i > 0 && j > 0 ? std::pair(i, j) : std::pair<size_t, size_t>();
}

/// Calls `run(first, last)` for each run of points with the same key.
template <class Points, class Key, class Run> void forRuns(Points points, Key key, Run run) {
    while (!points.empty()) {
        size_t length = 1;
        while (length < points.size() && key(points[length]) == key(points[0]))
            ++length;
        run(points.first(length));
        points = points.subspan(length);
    }
}

/// The part of sorted points that has this key.
template <class Points, class Key, class Value> Points having(Points points, Key key, const Value& value) {
    while (!points.empty() && key(points.front()) < value)
        points = points.subspan(1);
    size_t length = 0;
    while (length < points.size() && key(points[length]) == value)
        ++length;
    return points.first(length);
}

bool isCentreLine(std::span<const CodedPoint> from, std::span<const CodedPoint> to) {
    return from.size() == 1 && to.size() == 1 && from[0].isCentred && to[0].isCentred;
}

bool isLeft(const CodedPoint& point) { return point.isLeft; }
CxDbObjectId subassembly(const CodedPoint& point) { return point.subassembly; }

} // namespace

void LineFormer::addSection(double station, std::vector<CodedPoint>& points, const LineRules& rules) {
    rules_ = rules;
    ++sectionNumber_;
    to_.station = station;
    to_.points.swap(points);
    if (!to_.points.empty()) to_.assembly = to_.points.front().assembly;
    for (uint32_t i = 0; i < to_.points.size(); ++i)
        to_.points[i].number = i;
    if (!from_.points.empty()) connect();
    std::swap(from_, to_);
    to_.points.clear();
    points.swap(to_.points);
}

void LineFormer::addBehindBorder(double station, std::vector<CodedPoint>& points, const LineRules& rules) {
    if (from_.points.empty()) return addSection(station, points, rules);
    if (points.empty() || isCentreLine(from_.points, points)) return points.clear();
    rules_ = rules;
    sameAssembly_ = from_.assembly == points[0].assembly;
    rank(from_.points);
    rank(points);
    const size_t earlier = from_.points.size();
    for (CodedPoint& point : points) {
        const auto standsForIt = [&](const CodedPoint& other) {
            return other.rank == point.rank && isOnOneSide(other, point);
        };
        if (std::ranges::any_of(std::span(from_.points).first(earlier), standsForIt)) continue;
        point.number = static_cast<uint32_t>(from_.points.size());
        from_.points.push_back(point);
    }
    points.clear();
}

void LineFormer::rank(std::vector<CodedPoint>& points) const {
    sort(points);
    for (size_t i = 1; i < points.size(); ++i)
        points[i].rank = isOnOneSide(points[i - 1], points[i]) ? points[i - 1].rank + 1 : 0;
}

/// Whether two points are partners of the same points.
bool LineFormer::isOnOneSide(const CodedPoint& a, const CodedPoint& b) const {
    return groupOf(a) == groupOf(b) && (bySubassembly() ? a.subassembly == b.subassembly : a.isLeft == b.isLeft);
}

void LineFormer::connect() {
    if (to_.points.empty()) return endLinesAt(from_.points);
    sameAssembly_ = from_.assembly == to_.assembly;
    sort(from_.points);
    sort(to_.points);
    if (isAlike()) {
        for (size_t i = 0; i < from_.points.size(); ++i)
            addSegment(from_.points[i], &to_.points[i], !bySubassembly());
        return;
    }
    const auto group = [this](const CodedPoint& point) { return groupOf(point); };
    Points rest = to_.points;
    forRuns(Points(from_.points), group, [&](Points from) {
        const Points to = having(rest, group, group(from[0]));
        if (to.empty()) return endLinesAt(from);
        rest = rest.subspan(to.data() + to.size() - rest.data());
        connectGroup(from, to);
    });
}

/// Whether each point has its partner, as in nearly all sections.
bool LineFormer::isAlike() const {
    return std::ranges::equal(from_.points, to_.points,
                              [&](const CodedPoint& a, const CodedPoint& b) { return isOnOneSide(a, b); });
}

void LineFormer::connectGroup(Points from, Points to) {
    if (!bySubassembly()) return connectSides(from, to);
    forRuns(from, subassembly, [&](Points ofOne) {
        const Points partners = having(to, subassembly, ofOne[0].subassembly);
        if (!partners.empty()) connectLists(ofOne, partners, false);
    });
}

void LineFormer::connectSides(Points from, Points to) {
    if (isCentreLine(from, to)) return connectLists(from, to, true);
    forRuns(from, isLeft, [&](Points side) { connectLists(side, having(to, isLeft, side[0].isLeft), true); });
}

void LineFormer::connectLists(Points from, Points to, bool reusesLines) {
    const bool runsOn = rules_.convergeAndDiverge && !to.empty();
    for (size_t i = 0; i < from.size(); ++i)
        addSegment(from[i], i < to.size() ? &to[i] : runsOn ? &to.back() : nullptr, reusesLines);
    if (!runsOn) return;
    for (size_t i = from.size(); i < to.size(); ++i)
        addSegment(from.back(), &to[i], true, true);
}

void LineFormer::addSegment(const CodedPoint& from, const CodedPoint* to, bool reusesLines, bool afterGap) {
    Line* line = lineFrom(from, reusesLines);
    if (!line) line = &newLine();
    const bool goesOn =
        line->isOpen && line->lastSection == sectionNumber_ - 1 && line->lastPoint == from.number && !afterGap;
    if (!goesOn) {
        if (auto& points = line->line.points; !points.empty()) points.back().endsPiece = true;
        append(*line, from_, sectionNumber_ - 1, from);
    }
    if (to)
        append(*line, to_, sectionNumber_, *to);
    else
        line->isOpen = false;
}

/// The line that ends in the point; else, if that may be, one on its side that has ended earlier.
LineFormer::Line* LineFormer::lineFrom(const CodedPoint& point, bool reusesLines) {
    const auto first = [this](auto admits) {
        Line* found = nullptr;
        for (Line& line : lines_)
            if (admits(line) && (!found || comesFirst(line, *found))) found = &line;
        return found;
    };
    const uint32_t section = sectionNumber_ - 1, group = groupOf(point);
    Line* line = first([&](const Line& each) { return each.lastPoint == point.number && each.lastSection == section; });
    if (line || !reusesLines) return line;
    return first([&](const Line& each) {
        return each.lastSection < section && each.isLeft == point.isLeft &&
               (!sameAssembly_ || each.group == group || each.group == anyGroup);
    });
}

LineFormer::Line& LineFormer::newLine() {
    Line& line = lines_.emplace_back();
    if (!old_ || old_->empty()) return line;
    line.line.points = std::move(old_->back());
    line.line.points.clear();
    old_->pop_back();
    return line;
}

void LineFormer::append(Line& line, const Section& section, uint32_t number, const CodedPoint& point) const {
    constexpr size_t growth = 7; // most lines run to the end
    auto& points = line.line.points;
    if (points.size() == points.capacity())
        points.reserve(points.size() + std::min(growth * points.size(), sections_ + 1 - number));
    points.push_back({section.station, point.location, false, point.isLeft, point.offset});
    line.lastSection = number;
    line.lastPoint = point.number;
    line.group = groupOf(point);
    line.isLeft = point.isLeft;
    line.isOpen = true;
}

/// Sorts points by group, then by subassembly where lines stay with that and as it has them, else by side and from the
/// inside out, or the other way round. Few points, nearly always in order already.
void LineFormer::sort(std::vector<CodedPoint>& points) const {
    const auto isBefore = [&](const CodedPoint& a, const CodedPoint& b) {
        if (groupOf(a) != groupOf(b)) return groupOf(a) < groupOf(b);
        if (bySubassembly()) return std::tie(a.subassembly, a.number) < std::tie(b.subassembly, b.number);
        if (a.isLeft != b.isLeft) return b.isLeft;
        if (a.rank != b.rank) return a.rank < b.rank;
        return isLess(outwards(a.offset, a.isLeft), outwards(b.offset, b.isLeft));
    };
    for (size_t i = 1; i < points.size(); ++i)
        for (size_t j = i; j > 0 && isBefore(points[j], points[j - 1]); --j)
            std::swap(points[j], points[j - 1]);
}

/// Whether a line comes before another on its side, as they left their last common section or where they last differed.
bool LineFormer::comesFirst(const Line& a, const Line& b) const {
    const auto key = [&](const Line& line, size_t i) { return outwards(line.line.points[i].offset, a.isLeft); };
    auto [i, j] = lastCommon(a.line.points, b.line.points);
    if (i == 0) return isLess(key(a, a.line.points.size() - 1), key(b, b.line.points.size() - 1));
    while (i > 0 && j > 0) {
        const double first = key(a, --i), second = key(b, --j);
        if (isLess(first, second)) return true;
        if (isLess(second, first)) return false;
    }
    return false;
}

/// Ends the lines that have come to these points of the last section.
void LineFormer::endLinesAt(Points from) {
    for (Line& line : lines_)
        if (line.lastSection + 1 == sectionNumber_ &&
            std::ranges::find(from, line.lastPoint, &CodedPoint::number) != from.end())
            line.isOpen = false;
}

std::vector<RvcCorridorFeatureLine> LineFormer::takeLines() {
    std::vector<RvcCorridorFeatureLine> lines;
    for (Line& line : lines_) {
        auto& points = line.line.points;
        if (points.size() < points.capacity() / 2) points.shrink_to_fit();
        if (points.size() > 1) lines.push_back(std::move(line.line));
    }
    lines_.clear();
    return lines;
}
