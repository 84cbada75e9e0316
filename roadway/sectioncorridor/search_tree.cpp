#include "roadway/sectioncorridor/search_tree.h"

#include "roadway/common/station_range.h"

#include <algorithm>

using Node = RvcCorridorRegionSearch::Node;

bool boxCrossesPolyline(PlanBox box, std::span<const CxGePoint2d> line) {
    box.expandBy(corridorTolerance); // a cross-section along an axis has a box without width, beside a rounded line
    for (size_t i = 1; i < line.size(); ++i) {
        const PlanVector along = line[i] - line[i - 1];
        const auto [start, end] = box.stretchOf(line[i - 1], along);
        if (std::max(start, 0.0) <= std::min(end, 1.0)) return true;
    }
    return false;
}

std::vector<const Node*> collectHits(const Node* node, std::span<const CxGePoint2d> line) {
    if (!node || node->box.isEmpty() || !boxCrossesPolyline(PlanBox::around(node->box), line)) return {};
    if (!node->left && !node->right) return {node};
    std::vector<const Node*> leaves = collectHits(node->left.get(), line);
    std::ranges::copy(collectHits(node->right.get(), line), std::back_inserter(leaves));
    return leaves;
}

std::vector<const Node*> collectLeavesAtPoint(const Node* node, const CxGePoint2d& point) {
    if (!node || node->box.isEmpty()) return {};
    if (!PlanBox::around(node->box).contains(point)) return {};
    if (!node->left && !node->right) return {node};
    std::vector<const Node*> leaves = collectLeavesAtPoint(node->left.get(), point);
    std::ranges::copy(collectLeavesAtPoint(node->right.get(), point), std::back_inserter(leaves));
    return leaves;
}

std::vector<double> getIntervalStations(const RvcCorridorRegionSearch::Tree& tree, int32_t leaf) {
    const std::vector<double>& stations = tree.stations;
    if (leaf < 0 || tree.intervalSize <= 0) return {};
    const size_t begin = size_t(leaf) * size_t(tree.intervalSize);
    const size_t first = begin > 0 ? begin - 1 : 0, end = std::min(begin + tree.intervalSize, stations.size());
    if (first >= end) return {};
    return {stations.begin() + first, stations.begin() + end};
}

std::vector<std::vector<double>> stationsNearLine(const RvcCorridorRegionSearch::Tree& tree,
                                                  std::span<const CxGePoint2d> line) {
    std::vector<std::vector<double>> stretches;
    int32_t last = -2;
    for (const Node* leaf : collectHits(tree.root.get(), line)) {
        std::vector<double> covered = getIntervalStations(tree, leaf->index);
        if (covered.empty()) continue;
        if (leaf->index == last + 1)
            stretches.back().insert(stretches.back().end(), covered.begin() + 1, covered.end()); // the first is shared
        else
            stretches.push_back(std::move(covered));
        last = leaf->index;
    }
    return stretches;
}
