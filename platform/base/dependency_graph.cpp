#include "platform/base/dependency_graph.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <queue>

void DependencyGraph::clear() {
    nodes_.clear();
    indices_.clear();
}

size_t DependencyGraph::indexOf(CxDbObjectId id) {
    const auto [place, isNew] = indices_.emplace(id, nodes_.size());
    if (isNew) nodes_.push_back({id, {}});
    return place->second;
}

void DependencyGraph::addEdge(CxDbObjectId source, CxDbObjectId dependent, int kind) {
    const size_t from = indexOf(source), to = indexOf(dependent);
    auto& edges = nodes_[from].edges;
    if (const Edge edge{to, kind}; from != to && std::ranges::find(edges, edge) == edges.end()) edges.push_back(edge);
}

void DependencyGraph::removeEdges(CxDbObjectId source, CxDbObjectId dependent) {
    const auto from = indices_.find(source), to = indices_.find(dependent);
    if (from == indices_.end() || to == indices_.end()) return;
    std::erase_if(nodes_[from->second].edges, [&](const Edge& edge) { return edge.dependent == to->second; });
}

static bool isOf(DependencyGraph::Classes classes, CxDbObjectId id) {
    return std::ranges::find(classes, id.runtimeClass()) != classes.end();
}

std::vector<size_t> DependencyGraph::sorted(Classes classes) const {
    std::vector<size_t> sources(nodes_.size());
    for (const Node& node : nodes_)
        for (const Edge& edge : node.edges)
            ++sources[edge.dependent];

    // Of all that can be built now, the one that was added first comes next. Objects of other classes go ahead: they
    // only stand between those that are asked for.
    using Turn = std::pair<bool, size_t>;
    std::priority_queue<Turn, std::vector<Turn>, std::greater<>> ready;
    const auto push = [&](size_t i) { ready.emplace(isOf(classes, nodes_[i].id), i); };
    for (size_t i = 0; i < nodes_.size(); ++i)
        if (sources[i] == 0) push(i);
    std::vector<size_t> order;
    while (!ready.empty()) {
        order.push_back(ready.top().second);
        ready.pop();
        for (const Edge& edge : nodes_[order.back()].edges)
            if (--sources[edge.dependent] == 0) push(edge.dependent);
    }
    return order;
}

bool DependencyGraph::hasCycle() const { return sorted({}).size() != nodes_.size(); }

std::optional<CxDbObjectIdArray> DependencyGraph::inOrder(Classes classes) const {
    const std::vector<size_t> order = sorted(classes);
    if (order.size() != nodes_.size()) return {};
    CxDbObjectIdArray result;
    for (const size_t i : order)
        if (isOf(classes, nodes_[i].id)) result.push_back(nodes_[i].id);
    return result;
}

CxDbObjectIdArray DependencyGraph::dependents(const CxDbObjectIdArray& of, Classes classes) const {
    std::vector<bool> reached(nodes_.size()), isStart(nodes_.size());
    std::vector<size_t> open;
    for (const CxDbObjectId id : of)
        if (const auto known = indices_.find(id); known != indices_.end()) {
            isStart[known->second] = true;
            open.push_back(known->second);
        }
    while (!open.empty()) {
        const Node& node = nodes_[open.back()];
        open.pop_back();
        for (const Edge& edge : node.edges)
            if (!reached[edge.dependent]) {
                reached[edge.dependent] = true;
                open.push_back(edge.dependent);
            }
    }

    std::vector<size_t> order = sorted(classes);
    if (order.size() != nodes_.size()) {
        order.resize(nodes_.size());
        std::iota(order.begin(), order.end(), size_t{0});
    }
    CxDbObjectIdArray result;
    for (const size_t i : order)
        if (reached[i] && !isStart[i] && isOf(classes, nodes_[i].id)) result.push_back(nodes_[i].id);
    return result;
}
