#include "platform/math/plan_box.h"

#include <bit>

PlanBoxTree::PlanBoxTree(std::span<const PlanBox> boxes) : count_(boxes.size()) {
    if (boxes.empty()) return;
    nodes_.resize(2 * std::bit_ceil(boxes.size()));
    build(1, 0, boxes.size(), boxes);
}

void PlanBoxTree::build(size_t node, size_t first, size_t end, std::span<const PlanBox> boxes) {
    if (end - first == 1) {
        nodes_[node] = boxes[first];
        return;
    }
    const size_t middle = first + (end - first) / 2;
    build(2 * node, first, middle, boxes);
    build(2 * node + 1, middle, end, boxes);
    nodes_[node] = nodes_[2 * node];
    nodes_[node].add(nodes_[2 * node + 1]);
}
