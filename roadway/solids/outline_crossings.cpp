#include "roadway/solids/outline_crossings.h"

#include "platform/geometry/polygon.h"
#include "roadway/common/station_range.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

/// A corner of an outline in the cross-section and in the drawing, and the tags of the edge that leaves it.
struct Corner {
    CxGePoint2d seen;
    Kgm::Vertex vertex;
    Kgm::Tags edgeTags;

    /// The place at a share of the way to another corner. In between it has the tags that both have.
    Corner towards(const Corner& other, double share) const {
        Corner place = share < 1 ? *this : other;
        if (share == 0 || share == 1) return place;
        place.seen = seen + (other.seen - seen) * share;
        place.vertex.position = vertex.position + (other.vertex.position - vertex.position) * share;
        std::erase_if(place.vertex.tags, [&](int32_t tag) { return !std::ranges::count(other.vertex.tags, tag); });
        return place;
    }
};
using Ring = std::vector<Corner>;

const Corner& endOf(const Ring& ring, size_t edge) { return ring[edge + 1 < ring.size() ? edge + 1 : 0]; }

/// The corners of an outline. Edges are halved, first to last and round after round, until there are so many.
Ring ringOf(const Outline& outline, size_t count) {
    Ring ring;
    for (size_t i = 0; i < outline.corners.size(); ++i)
        ring.push_back({outline.corners[i], outline.wire.edges[i].start, outline.wire.edges[i].tags});
    for (size_t i = 0; ring.size() < count; i = i + 2 < ring.size() ? i + 2 : 0)
        ring.insert(ring.begin() + long(i) + 1, ring[i].towards(endOf(ring, i), 0.5));
    return ring;
}

Ring between(Ring ring, const Ring& next, double share) {
    for (size_t i = 0; i < ring.size(); ++i)
        ring[i] = ring[i].towards(next[i], share);
    return ring;
}

/// Where two edges of a ring meet: in a corner, or where they cross. A ring passes each crossing twice.
struct Place {
    size_t edge, other;
    double share;   // of the first edge
    double passage; // the number of the edge on which the ring passes, and the share of that

    bool operator==(const Place& place) const { return edge == place.edge && other == place.other; }
    Corner in(const Ring& ring) const { return ring[edge].towards(endOf(ring, edge), share); }
    /// The edge that leads to a neighbouring place.
    size_t edgeTo(const Place& next) const { return edge == next.edge || edge == next.other ? edge : other; }
};

double areaOf(const CxGePoint2dArray& corners) { return RvcGeUtils::polygonArea(RvcGeUtils::inSpace(corners), false); }

/// Where an edge passes the line along another one, as a share of its length.
std::optional<double> passes(const Ring& ring, size_t edge, size_t other) {
    const CxGePoint2d& start = ring[other].seen;
    const PlanVector along = endOf(ring, other).seen - start;
    const double margin = Kgm::leastLength * along.length(); // rounding does not decide about edges that only touch
    const double from = along.cross(ring[edge].seen - start) - margin,
                 to = along.cross(endOf(ring, edge).seen - start) - margin;
    return (from > 0) == (to > 0) ? std::nullopt : std::optional(from / (from - to));
}

/// The order of all places in which a ring runs counter-clockwise around what it encloses, and crosses itself nowhere.
std::vector<Place> orderOf(const Ring& ring) {
    std::vector<Place> order, crossings;
    for (size_t i = 0; i < ring.size(); ++i) {
        order.push_back({i, (i + ring.size() - 1) % ring.size(), 0, double(i)});
        for (size_t k = i + 2; k < ring.size() - (i == 0); ++k)
            if (const auto here = passes(ring, i, k), there = passes(ring, k, i); here && there) {
                crossings.push_back({i, k, *here, double(i) + *here});
                order.insert(order.end(), {crossings.back(), {i, k, *here, double(k) + *there}});
            }
    }
    std::ranges::stable_sort(order, {}, &Place::passage);
    // Where the way between both passages of a crossing is turned around, they only touch.
    for (const Place& crossing : crossings) {
        const auto first = std::ranges::find(order, crossing) + 1;
        std::reverse(first, std::find(first, order.end(), crossing));
    }
    CxGePoint2dArray corners;
    for (const Place& place : order)
        corners.push_back(place.in(ring).seen);
    if (areaOf(corners) < -Kgm::leastLength) std::ranges::reverse(order);
    return order;
}

/// Adds what a ring encloses, with its places in their order.
void add(OutlineRun& run, double station, const Ring& ring) {
    if (!run.stations.empty() && station - run.stations.back() <= corridorTolerance) return;
    const std::vector<Place> order = orderOf(ring);
    std::vector<Kgm::Edge>& edges = run.outlines.emplace_back().wire.edges;
    for (size_t i = 0; i < order.size(); ++i) {
        const Place &place = order[i], &next = order[(i + 1) % order.size()];
        edges.push_back({place.in(ring).vertex, next.in(ring).vertex, ring[place.edgeTo(next)].edgeTags});
    }
    run.stations.push_back(station);
}

/// Whether no outline crosses itself, and all run the same way round. Those with holes count as plain.
bool isPlain(const std::vector<Outline>& outlines) {
    double least = 0, most = 0;
    for (const Outline& outline : outlines) {
        if (!outline.holes.empty()) return true;
        const double area = areaOf(outline.corners);
        least = std::min(least, area);
        most = std::max(most, area);
    }
    return (least > -Kgm::leastLength || most < Kgm::leastLength) &&
           std::ranges::all_of(outlines, [](const Outline& each) { return RvcGeUtils::isSimplePolygon(each.corners); });
}

} // namespace

std::vector<OutlineRun> partAtCrossings(OutlineRun&& run) {
    std::vector<OutlineRun> parts(1);
    if (run.outlines.size() < 2 || isPlain(run.outlines)) {
        parts[0] = std::move(run);
        return parts;
    }
    size_t most = 0;
    for (const Outline& outline : run.outlines)
        most = std::max(most, outline.corners.size());
    for (size_t i = 1; i < run.outlines.size(); ++i) {
        const Ring before = ringOf(run.outlines[i - 1], most), behind = ringOf(run.outlines[i], most);
        const auto addAt = [&](double share) {
            add(parts.back(), std::lerp(run.stations[i - 1], run.stations[i], share), between(before, behind, share));
        };
        addAt(0);
        for (double end = 0; end < 1;) {
            const std::vector<Place> order = orderOf(between(before, behind, end));
            if (order == orderOf(behind)) break;
            double next = 1;
            while (next - end > 1e-9) {
                const double middle = (end + next) / 2;
                (orderOf(between(before, behind, middle)) == order ? end : next) = middle;
            }
            addAt(end);
            parts.emplace_back();
            addAt(end = next);
        }
        addAt(1);
    }
    std::erase_if(parts, [](const OutlineRun& part) { return part.outlines.size() < 2; });
    return parts;
}
