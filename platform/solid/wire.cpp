/*
 * Builds wires as chains of edges in which neighbours share the same end point, position and tags
 * alike. A wire from points goes through straightEdge and then through the makeWire for edges,
 * which checks and joins them.
 */
#include "platform/solid/body.h"

#include <algorithm>

namespace Kgm {

namespace {

void addMissing(Tags& tags, const Tags& more) {
    for (const int32_t tag : more)
        if (!std::ranges::count(tags, tag)) tags.push_back(tag);
}

} // namespace

bool Wire::isClosed() const {
    return !edges.empty() && edges.back().end.position.isEqualTo(edges.front().start.position, leastLength);
}

void Wire::transform(const CxGeMatrix3d& transform) {
    for (Edge& edge : edges) {
        edge.start.position.transformBy(transform);
        edge.end.position.transformBy(transform);
    }
}

std::optional<Edge> straightEdge(const CxGePoint3d& start, const CxGePoint3d& end) {
    if (start.isEqualTo(end, leastLength)) return {};
    return Edge{{start, {}}, {end, {}}, {}};
}

std::optional<Wire> makeWire(std::vector<Edge> edges) {
    if (edges.empty()) return {};
    // The tags of both ends are united, {1, 2} and {2, 3} becoming {1, 2, 3}, and then the whole
    // end is copied over, so a gap within leastLength vanishes.
    const auto join = [](Edge& edge, Edge& next) {
        addMissing(edge.end.tags, next.start.tags);
        next.start = edge.end;
    };
    for (size_t i = 1; i < edges.size(); ++i) {
        if (!edges[i].start.position.isEqualTo(edges[i - 1].end.position, leastLength)) return {};
        join(edges[i - 1], edges[i]);
    }
    Wire wire{std::move(edges)};
    // Closing joins the last edge to the first; a lone edge is not joined to itself.
    if (wire.edges.size() > 1 && wire.isClosed()) join(wire.edges.back(), wire.edges.front());
    return wire;
}

std::optional<Wire> makeWire(std::span<const CxGePoint3d> points) {
    std::vector<Edge> edges;
    // Points are measured from the last end kept, so short steps add up until they make an edge.
    // Without points the loop does not run and front() is not reached; no edges yield no wire.
    for (const CxGePoint3d& point : points.subspan(std::min<size_t>(1, points.size())))
        if (auto edge = straightEdge(edges.empty() ? points.front() : edges.back().end.position, point))
            edges.push_back(std::move(*edge));
    return makeWire(std::move(edges));
}

} // namespace Kgm
