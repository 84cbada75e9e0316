/*
 * Keeps objects as numbered nodes with edges to what is built from them, and puts them in an order
 * of building. circles groups nodes that reach each other, sorted then releases whole groups once
 * their sources are out, and inOrder and dependents filter that order by class. A result of sorted
 * that is shorter than the list of nodes is the sign of a circle that matters: inOrder gives up
 * then, while dependents falls back on the order of adding.
 */
#include "platform/framework/dependency_graph.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <queue>

size_t DependencyGraph::indexOf(CxDbObjectId id) {
    // The size is the index the node will get if it is new; for a known id emplace keeps the old
    // one. Nodes are never removed, so indices stay valid.
    const auto [place, isNew] = indices_.emplace(id, nodes_.size());
    if (isNew) nodes_.push_back({id, {}});
    return place->second;
}

void DependencyGraph::addEdge(CxDbObjectId source, CxDbObjectId dependent) {
    const size_t from = indexOf(source), to = indexOf(dependent);
    // An edge from an object to itself is dropped, though its node has been added. Repeated edges
    // are kept; sorted counts them up and down equally often.
    if (from != to) nodes_[from].dependents.push_back(to);
}

static bool isOf(DependencyGraph::Classes classes, CxDbObjectId id) {
    return std::ranges::find(classes, id.runtimeClass()) != classes.end();
}

/// Finds the circles by Tarjan's algorithm, without recursion: chains of objects may be long.
std::vector<size_t> DependencyGraph::circles() const {
    constexpr size_t none = -1;
    std::vector<size_t> circle(nodes_.size(), none), number(nodes_.size(), none), lowest(nodes_.size());
    std::vector<size_t> unfinished;
    // Takes the place of the call stack: the last entry is the node at work, and its second number
    // says where to resume.
    std::vector<std::pair<size_t, size_t>> path; // a node, and which of its dependents comes next
    size_t numbers = 0, count = 0;
    const auto enter = [&](size_t node) {
        number[node] = lowest[node] = numbers++;
        unfinished.push_back(node);
        path.emplace_back(node, 0);
    };
    for (size_t start = 0; start < nodes_.size(); ++start) {
        if (number[start] == none) enter(start);
        while (!path.empty()) {
            const size_t node = path.back().first;
            if (path.back().second < nodes_[node].dependents.size()) {
                const size_t next = nodes_[node].dependents[path.back().second++];
                if (number[next] == none)
                    enter(next);
                else if (circle[next] == none)
                    lowest[node] = std::min(lowest[node], number[next]);
                continue;
            }
            path.pop_back();
            // Does what a return from a recursive call would do: the node before it on the path
            // learns how far back this one reaches.
            if (!path.empty()) lowest[path.back().first] = std::min(lowest[path.back().first], lowest[node]);
            // Only the node of a circle that was entered first keeps its own number. With edges 0
            // to 1, 1 to 2 and 2 to 1, node 2 gets lowest 1 and waits; node 1 then takes both off
            // as circle 0, and node 0 becomes circle 1.
            if (lowest[node] != number[node]) continue;
            for (size_t last = none; last != node; unfinished.pop_back()) {
                last = unfinished.back();
                circle[last] = count;
            }
            ++count;
        }
    }
    return circle;
}

std::vector<size_t> DependencyGraph::sorted(Classes classes) const {
    const std::vector<size_t> circle = circles();
    struct Circle {
        std::vector<size_t> nodes;
        size_t sources = 0, waiting = 0;
    };
    // There are at most as many circles as nodes. Surplus entries have no nodes, so pushing them
    // does nothing.
    std::vector<Circle> all(nodes_.size());
    for (size_t i = 0; i < nodes_.size(); ++i) {
        all[circle[i]].nodes.push_back(i);
        for (const size_t dependent : nodes_[i].dependents)
            if (circle[dependent] != circle[i]) ++all[circle[dependent]].sources;
    }
    const auto matters = [&](size_t i) { return isOf(classes, nodes_[i].id); };
    for (Circle& each : all) {
        each.waiting = each.nodes.size();
        // This extra source is never counted down, so the circle and all that is built from it
        // stay out of the order. A circle of other classes gets none and passes as one group.
        if (each.nodes.size() > 1 && std::ranges::any_of(each.nodes, matters)) ++each.sources; // its turn never comes
    }

    // Of all that can be built now, the one that was added first comes next. Objects of other classes go ahead: they
    // only stand between those that are asked for.
    using Turn = std::pair<bool, size_t>;
    // The smallest turn is on top: false sorts before true, so other classes precede those asked
    // for, and then the lower index wins.
    std::priority_queue<Turn, std::vector<Turn>, std::greater<>> ready;
    const auto push = [&](const Circle& next) {
        for (const size_t i : next.nodes)
            ready.emplace(isOf(classes, nodes_[i].id), i);
    };
    for (const Circle& each : all)
        if (each.sources == 0) push(each);
    std::vector<size_t> order;
    while (!ready.empty()) {
        order.push_back(ready.top().second);
        ready.pop();
        Circle& built = all[circle[order.back()]];
        // What is built from a circle must wait until its last node is out.
        if (--built.waiting > 0) continue;
        for (const size_t i : built.nodes)
            for (const size_t dependent : nodes_[i].dependents)
                if (Circle& next = all[circle[dependent]]; &next != &built && --next.sources == 0) push(next);
    }
    return order;
}

std::optional<CxDbObjectIdArray> DependencyGraph::inOrder(Classes classes) const {
    const std::vector<size_t> order = sorted(classes);
    if (order.size() != nodes_.size()) return {};
    CxDbObjectIdArray result;
    for (const size_t i : order)
        if (isOf(classes, nodes_[i].id)) result.push_back(nodes_[i].id);
    return result;
}

CxDbObjectIdArray DependencyGraph::dependents(const CxDbObjectIdArray& of, Classes classes) const {
    // A start is not marked as reached, but may become so through a circle; isStart keeps it out
    // of the result all the same.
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
        for (const size_t dependent : node.dependents)
            if (!reached[dependent]) {
                reached[dependent] = true;
                open.push_back(dependent);
            }
    }

    std::vector<size_t> order = sorted(classes);
    if (order.size() != nodes_.size()) {
        order.resize(nodes_.size());
        std::iota(order.begin(), order.end(), size_t{0});
    }
    CxDbObjectIdArray result;
    // Classes are tested only here, so the walk above passes through objects of other classes.
    for (const size_t i : order)
        if (reached[i] && !isStart[i] && isOf(classes, nodes_[i].id)) result.push_back(nodes_[i].id);
    return result;
}
