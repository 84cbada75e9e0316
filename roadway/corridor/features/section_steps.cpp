#include "roadway/corridor/features/section_steps.h"

#include <algorithm>
#include <optional>

namespace {

constexpr double step = 0.001;
constexpr double sameElevation = 1e-6;

struct Node {
    CxGePoint3d* point = nullptr;
    CxGePoint3d place; // before anything moves
    double order = 0;  // along a slanting line, where cross-sections seldom lie
    CxGeVector3d way;  // along its link, 1 long in plan; nothing: it has only upright ones
    bool isThrough = false;

    void addLink(const CxGeVector3d& link) {
        if (way.x * link.x + way.y * link.y < 0) isThrough = true;
        if (way.x == 0 && way.y == 0) way = link;
    }
};

/// Whether no two points are near each other. So it is in most cross-sections, which go on in one direction.
bool isWithoutSteps(const CxGePoint3dArray& line) {
    if (line.size() < 2) return true;
    const PlanVector along = (line.back().inPlan() - line.front().inPlan()).normalized();
    const auto isNear = [&](const CxGePoint3d& a, const CxGePoint3d& b) {
        return along.dot(b.inPlan() - a.inPlan()) <= step;
    };
    return std::ranges::adjacent_find(line, isNear) == line.end();
}

std::vector<Node> nodesOf(std::span<CxGePoint3dArray> lines) {
    std::vector<Node> nodes;
    for (CxGePoint3dArray& line : lines)
        for (size_t i = 0; i < line.size(); ++i) {
            const CxGePoint3d& place = line[i];
            Node& node = nodes.emplace_back(Node{&line[i], place, place.x + 0.6180339887 * place.y});
            const auto addLinkTo = [&](const CxGePoint3d& other) {
                const double length = place.planDistanceTo(other);
                if (length > 2 * step) node.addLink((other - place) * (1 / length));
            };
            if (i > 0) addLinkTo(line[i - 1]);
            if (i + 1 < line.size()) addLinkTo(line[i + 1]);
        }
    std::ranges::sort(nodes, {}, &Node::order);
    return nodes;
}

/// Where a point goes that lies above or below others.
std::optional<CxGePoint3d> besideStep(const Node& node, std::span<const Node> near) {
    Node all = node; // with the links of other lines that end in the same point
    bool isOnStep = false;
    for (const Node& other : near) {
        if (other.point == node.point || other.place.planDistanceTo(node.place) > step) continue;
        if (std::abs(other.place.z - node.place.z) > sameElevation)
            isOnStep = true;
        else if (other.isThrough)
            all.isThrough = true;
        else
            all.addLink(other.way);
    }
    if (!isOnStep || all.isThrough) return {};
    return node.place + all.way * (step / 2);
}

} // namespace

void spreadSteps(std::span<CxGePoint3dArray> lines) {
    if (lines.size() == 1 && isWithoutSteps(lines[0])) return;
    constexpr double reach = 1.2 * step; // within which the order of near points lies
    const std::vector<Node> nodes = nodesOf(lines);
    size_t first = 0, end = 0;
    for (const Node& node : nodes) {
        while (nodes[first].order < node.order - reach)
            ++first;
        while (end < nodes.size() && nodes[end].order <= node.order + reach)
            ++end;
        if (end - first > 1)
            if (const auto place = besideStep(node, std::span(nodes).subspan(first, end - first))) *node.point = *place;
    }
}
