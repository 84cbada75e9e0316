#include "platform/solid/journal.h"
#include "platform/solid/skin.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace Kgm {

namespace {

/// A corner of an outline in the cutting plane, and the tags of the edge that leaves it.
struct Corner {
    CxGePoint3d position;
    uint32_t tags = 0, edgeTags = 0;
    bool isOnSectionEdge = false;
};
struct Outline {
    std::vector<Corner> corners;
    bool isClosed = false;
};

/// Walks through the faces that an upright plane crosses. Where it meets an edge is found once for both faces, so the
/// outlines of a solid always close.
class PlaneCut {
public:
    PlaneCut(const Skin& skin, const CxGePoint2d& from, const PlanVector& direction, bool withStart) : skin_(skin) {
        double largest = 0;
        for (const CxGePoint3d& point : skin.points) {
            distances_.push_back(direction.cross(point.inPlan() - from));
            largest = std::max({largest, std::abs(point.x), std::abs(point.y)});
        }
        const double tolerance = pointTolerance(largest, leastLength);
        for (double& distance : distances_)
            if (std::abs(distance) <= tolerance) distance = 0;
        if (std::ranges::count(distances_, 0.0)) settleSections(withStart);
    }

    std::vector<Outline> outlines() {
        // What lies in the plane and is no section counts as one side of it; if the body then lies on the same side, it
        // counts as the other.
        for (const bool zeroIsLeft : {true, false}) {
            zeroIsLeft_ = zeroIsLeft;
            findSegments();
            if (!next_.empty()) break;
        }
        std::vector<Outline> result;
        std::map<uint32_t, bool> hasBefore;
        for (const auto& [line, segment] : next_)
            hasBefore[segment.end] = true;
        while (!next_.empty()) {
            auto first = std::ranges::find_if(next_, [&](const auto& each) { return !hasBefore[each.first]; });
            result.push_back(follow(first == next_.end() ? next_.begin() : first));
        }
        return result;
    }

private:
    struct Segment {
        uint32_t end; // line
        uint32_t tags;
        double advance; // along the sections: 1 from their first to their last side
    };
    using Segments = std::map<uint32_t, Segment>; // by the line where it starts

    bool isLeft(uint32_t point) const {
        if (distances_[point] != 0) return distances_[point] > 0;
        return ahead_[point] == 0 ? zeroIsLeft_ : ahead_[point] > 0;
    }

    /// Lets each section in the plane count as the side to which the body goes on from there: then it is cut once,
    /// where what comes before it ends. With the start the first section counts as the other side, and is cut as well.
    void settleSections(bool withStart) {
        ahead_.resize(distances_.size());
        std::vector<bool> hasBefore(distances_.size());
        for (const Skin::Line& line : skin_.lines)
            if (line.joinsSections) {
                hasBefore[line.end] = true;
                if (distances_[line.start] == 0) ahead_[line.start] = distances_[line.end];
            }
        for (const Skin::Line& line : skin_.lines)
            if (line.joinsSections && distances_[line.end] == 0 && ahead_[line.end] == 0)
                ahead_[line.end] = -distances_[line.start];
        settlePivots();
        if (!withStart) return;
        const auto spread = [&](const Skin::Line& line) { // to points that only divide an edge for the next section
            if (!line.joinsSections && (hasBefore[line.start] || hasBefore[line.end]))
                hasBefore[line.start] = hasBefore[line.end] = true;
        };
        std::ranges::for_each(skin_.lines, spread);
        std::for_each(skin_.lines.rbegin(), skin_.lines.rend(), spread);
        for (size_t i = 0; i < ahead_.size(); ++i)
            if (!hasBefore[i] && !isOfSectionBeside_[i]) ahead_[i] = -ahead_[i];
    }

    /// Lets a place in the plane where sections meet count as the side on which its neighbours in each of them lie.
    /// Where the body runs along the plane from one section to the next, neither of these counts as lying in it.
    void settlePivots() {
        std::vector<bool> isPivot(distances_.size());
        for (const Skin::Line& line : skin_.lines) {
            if (!line.joinsSections || distances_[line.start] != 0 || distances_[line.end] != 0) continue;
            if (skin_.points[line.start].planDistanceTo(skin_.points[line.end]) <= leastLength)
                isPivot[line.start] = isPivot[line.end] = true;
            else
                ahead_[line.start] = ahead_[line.end] = 0;
        }
        isOfSectionBeside_.resize(distances_.size());
        const auto follow = [&](uint32_t point, uint32_t neighbour) {
            if (!isPivot[point] || ahead_[point] != 0) return;
            isOfSectionBeside_[point] = distances_[neighbour] != 0 || isOfSectionBeside_[neighbour];
            ahead_[point] = distances_[neighbour] != 0 ? distances_[neighbour] : ahead_[neighbour];
        };
        const auto followBothWays = [&](const Skin::Line& line) {
            if (line.joinsSections) return;
            follow(line.start, line.end);
            follow(line.end, line.start);
        };
        std::ranges::for_each(skin_.lines, followBothWays);
        std::for_each(skin_.lines.rbegin(), skin_.lines.rend(), followBothWays);
    }

    /// Finds the segments. Each runs over a face from the edge where its loop comes to the left side to one where it
    /// leaves it: neighbours use an edge in opposite directions, so there the next one goes on.
    void findSegments() {
        next_.clear();
        forEachPatch(skin_, [&](const Skin::Patch& patch, std::span<const std::span<const Skin::Use>> loops) {
            std::vector<uint32_t> comes, leaves;
            bool leavesFirst = false;
            for (const auto loop : loops)
                for (const Skin::Use use : loop) {
                    const bool starts = isLeft(skin_.startOf(use)), ends = isLeft(skin_.endOf(use));
                    if (starts == ends) continue;
                    if (comes.empty() && leaves.empty()) leavesFirst = starts;
                    (ends ? comes : leaves).push_back(use.line());
                }
            if (comes.empty()) return;
            if (!patch.isRuled) {
                sortAlongCut(comes, leaves);
                leavesFirst = false;
            } else if (comes.size() > 1 && leavesFirst != isSaddleLeft(patch))
                std::ranges::rotate(leaves, leaves.begin() + 1);
            for (size_t i = 0; i < comes.size(); ++i)
                next_[comes[i]] = {leaves[i], patch.tags,
                                   patch.isRuled ? placeAcross(patch, leaves[i]) - placeAcross(patch, comes[i]) : 0};
        });
    }

    /// Sorts the edges that a flat face is cut at along the cut, on which both kinds alternate.
    void sortAlongCut(std::vector<uint32_t>& comes, std::vector<uint32_t>& leaves) const {
        if (comes.size() < 2) return;
        const CxGePoint3d origin = crossing(comes.front()).position;
        CxGeVector3d along;
        for (const auto* lines : {&comes, &leaves})
            for (const uint32_t line : *lines)
                if (const CxGeVector3d offset = crossing(line).position - origin; offset.length() > along.length())
                    along = offset;
        const auto place = [&](uint32_t line) { return along.dot(crossing(line).position - origin); };
        std::ranges::sort(comes, {}, place);
        std::ranges::sort(leaves, {}, place);
    }

    /// Whether the saddle lies left: the plane cuts off two corners on one side, and joins the other two across it.
    bool isSaddleLeft(const Skin::Patch& patch) const {
        const auto at = [&](size_t corner) { return distances_[patch.corners[corner]]; };
        const double divisor = at(0) + at(2) - at(1) - at(3);
        return divisor == 0 || (at(0) * at(2) - at(1) * at(3)) / divisor >= 0;
    }

    /// Where on a ruled face a line is crossed: 0 on the side of its sections' first vertex, 1 on the other.
    double placeAcross(const Skin::Patch& patch, uint32_t line) const {
        const auto [a, b, c, d] = patch.corners;
        const CxGePoint3d place = crossing(line).position;
        const auto share = [&](uint32_t from, uint32_t to) {
            const double length = skin_.points[from].distanceTo(skin_.points[to]);
            return length > 0 ? skin_.points[from].distanceTo(place) / length : 0.5;
        };
        const Skin::Line& crossed = skin_.lines[line];
        if (!crossed.joinsSections) {
            const bool isFirst = std::abs(share(a, b) + share(b, a) - 1) < std::abs(share(d, c) + share(c, d) - 1);
            return isFirst ? share(a, b) : share(d, c);
        }
        return crossed.start == a || crossed.end == a || crossed.start == d || crossed.end == d ? 0 : 1;
    }

    Corner crossing(uint32_t line) const {
        const auto& [start, end, tags, joinsSections] = skin_.lines[line];
        // An edge of a section in the plane is crossed where the body leaves it to both sides.
        const bool isInPlane =
            !joinsSections && distances_[start] == 0 && distances_[end] == 0 && ahead_[start] * ahead_[end] < 0;
        if (!isInPlane) {
            const bool isEnd = distances_[end] == 0 && (distances_[start] != 0 || isOfSectionBeside_[start]);
            const uint32_t point = isEnd ? end : start;
            if (distances_[point] == 0) return {skin_.points[point], skin_.pointTags[point]};
        }
        const std::vector<double>& sides = isInPlane ? ahead_ : distances_;
        const double share = sides[start] / (sides[start] - sides[end]);
        const CxGePoint3d place = skin_.points[start] + (skin_.points[end] - skin_.points[start]) * share;
        return {place, joinsSections ? tags : 0, 0, !joinsSections && skin_.kind != Skin::Kind::wires};
    }

    Outline follow(Segments::iterator segment) {
        Outline outline;
        const uint32_t first = segment->first;
        uint32_t end = first;
        double advance = 0;
        while (segment != next_.end()) {
            Corner corner = crossing(segment->first);
            corner.edgeTags = segment->second.tags;
            outline.corners.push_back(corner);
            advance += segment->second.advance;
            end = segment->second.end;
            next_.erase(segment);
            segment = next_.find(end);
        }
        outline.isClosed = end == first;
        if (!outline.isClosed) {
            outline.corners.push_back(crossing(end));
            if (advance < 0) turn(outline.corners);
        }
        tidy(outline);
        return outline;
    }

    static void turn(std::vector<Corner>& corners) {
        std::ranges::reverse(corners);
        for (size_t i = 0; i + 1 < corners.size(); ++i)
            corners[i].edgeTags = corners[i + 1].edgeTags;
        corners.back().edgeTags = 0;
    }

    /// Drops edges without length, and corners on an edge of a section where the outline goes straight on.
    static void tidy(Outline& outline) {
        auto& corners = outline.corners;
        for (size_t i = 0; i < corners.size() && corners.size() > 1;) {
            if (!outline.isClosed && i + 1 == corners.size()) break;
            Corner& next = corners[(i + 1) % corners.size()];
            if (!corners[i].position.isEqualTo(next.position, leastLength)) {
                ++i;
                continue;
            }
            if (!next.tags) next.tags = corners[i].tags;
            next.isOnSectionEdge &= corners[i].isOnSectionEdge;
            corners.erase(corners.begin() + long(i));
        }
        for (size_t i = 0; i < corners.size() && corners.size() > 2;) {
            const size_t before = (i + corners.size() - 1) % corners.size(), after = (i + 1) % corners.size();
            const bool isEnd = !outline.isClosed && (i == 0 || after == 0);
            if (isEnd || !corners[i].isOnSectionEdge || corners[before].edgeTags != corners[i].edgeTags ||
                !isStraight(corners[before].position, corners[i].position, corners[after].position))
                ++i;
            else
                corners.erase(corners.begin() + long(i));
        }
    }
    static bool isStraight(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) {
        const CxGeVector3d chord = c - a;
        return chord.dot(b - a) > 0 && chord.dot(c - b) > 0 &&
               chord.cross(b - a).length() <= chord.length() * leastLength;
    }

    const Skin& skin_;
    std::vector<double> distances_; // of the points from the plane, to the left
    std::vector<double> ahead_;     // of points in the plane: on which side of it the body goes on; 0: nobody knows
    std::vector<bool> isOfSectionBeside_; // of places where several sections end: that one lies elsewhere
    bool zeroIsLeft_ = true;
    Segments next_;
};

using Measure = std::function<double(const CxGePoint3d&)>;

/// The parts of an outline where `inside` is not negative. Those of a closed one begin and end on the border.
std::vector<std::vector<Corner>> partsInside(Outline outline, const Measure& inside) {
    auto& corners = outline.corners;
    const auto isIn = [&](const Corner& corner) { return inside(corner.position) >= 0; };
    if (outline.isClosed) { // from outside round to outside
        std::ranges::rotate(corners, std::ranges::find_if_not(corners, isIn));
        corners.push_back(corners.front());
    }
    std::vector<std::vector<Corner>> parts;
    std::vector<Corner> part;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Corner& corner = corners[i];
        if (isIn(corner)) part.push_back(corner);
        if (i + 1 == corners.size() || isIn(corner) == isIn(corners[i + 1])) continue;
        const CxGePoint3d &here = corner.position, &there = corners[i + 1].position;
        const CxGePoint3d onBorder = here + (there - here) * (inside(here) / (inside(here) - inside(there)));
        part.push_back({onBorder, 0, isIn(corner) ? 0 : corner.edgeTags});
        if (isIn(corner)) parts.push_back(std::exchange(part, {}));
    }
    if (!part.empty()) parts.push_back(std::move(part));
    return parts;
}

/// Joins parts of closed outlines along the border. All have the body on the same side, so in order along the border
/// their ends and their starts alternate.
std::vector<Outline> closeAlongBorder(const std::vector<std::vector<Corner>>& parts, const Measure& along) {
    std::vector<size_t> byStart(parts.size());
    std::iota(byStart.begin(), byStart.end(), 0);
    std::vector<size_t> byEnd = byStart, next(parts.size());
    std::ranges::sort(byStart, {}, [&](size_t part) { return along(parts[part].front().position); });
    std::ranges::sort(byEnd, {}, [&](size_t part) { return along(parts[part].back().position); });
    for (size_t i = 0; i < parts.size(); ++i)
        next[byEnd[i]] = byStart[i];
    std::vector<Outline> outlines;
    std::vector<bool> isUsed(parts.size());
    for (size_t first = 0; first < parts.size(); ++first) {
        if (isUsed[first]) continue;
        Outline& outline = outlines.emplace_back(Outline{{}, true});
        for (size_t part = first; !isUsed[part]; part = next[part]) {
            isUsed[part] = true;
            outline.corners.insert(outline.corners.end(), parts[part].begin(), parts[part].end());
        }
    }
    return outlines;
}

std::vector<Outline> clip(std::vector<Outline> outlines, const Measure& inside, const Measure& along) {
    std::vector<Outline> result;
    std::vector<std::vector<Corner>> closedParts;
    for (Outline& outline : outlines) {
        if (std::ranges::all_of(outline.corners, [&](const Corner& each) { return inside(each.position) >= 0; })) {
            result.push_back(std::move(outline));
            continue;
        }
        const bool wasClosed = outline.isClosed;
        for (auto& part : partsInside(std::move(outline), inside))
            if (wasClosed)
                closedParts.push_back(std::move(part));
            else
                result.push_back({std::move(part), false});
    }
    std::ranges::move(closeAlongBorder(closedParts, along), std::back_inserter(result));
    return result;
}

std::optional<Wire> wireOf(const Outline& outline, const std::vector<Tags>& tagLists) {
    const auto& corners = outline.corners;
    Wire wire;
    const auto vertex = [&](const Corner& corner) { return Vertex{corner.position, tagLists[corner.tags]}; };
    for (size_t i = 0; i + !outline.isClosed < corners.size(); ++i) {
        const Corner& next = corners[(i + 1) % corners.size()];
        const Vertex start = wire.edges.empty() ? vertex(corners[i]) : wire.edges.back().end;
        if (!start.position.isEqualTo(next.position, leastLength))
            wire.edges.push_back({start, vertex(next), tagLists[corners[i].edgeTags]});
    }
    if (wire.edges.size() < (outline.isClosed ? 3 : 1)) return {};
    if (outline.isClosed) wire.edges.back().end = wire.edges.front().start;
    return wire;
}

} // namespace

std::vector<Wire> slice(const Body& body, const CxGePoint2d& from, const CxGePoint2d& to, double low, double high,
                        bool withStart) {
    const double length = from.distanceTo(to);
    if (!body || length <= leastLength || low >= high) return {};
    noteInJournal("slice", std::array{body});
    const PlanVector direction = (to - from) * (1 / length);
    const Measure offset = [&](const CxGePoint3d& point) { return direction.dot(point.inPlan() - from); };
    const Measure height = [](const CxGePoint3d& point) { return point.z; };
    std::vector<Outline> outlines = PlaneCut(body.skin(), from, direction, withStart).outlines();
    outlines = clip(std::move(outlines), offset, height);
    outlines = clip(
        std::move(outlines), [&](const CxGePoint3d& point) { return length - offset(point); }, height);
    outlines = clip(
        std::move(outlines), [&](const CxGePoint3d& point) { return point.z - low; }, offset);
    outlines = clip(
        std::move(outlines), [&](const CxGePoint3d& point) { return high - point.z; }, offset);
    std::vector<Wire> wires;
    for (const Outline& outline : outlines)
        if (auto wire = wireOf(outline, body.skin().tagLists)) wires.push_back(std::move(*wire));
    return wires;
}

} // namespace Kgm
