// In which order objects are built that are built from each other.
#pragma once

#include "platform/host/db/object_id.h"

#include <initializer_list>
#include <optional>
#include <unordered_map>
#include <vector>

class CxRxClass;

/// Objects, and edges from each source to what is built from it. Nodes that do not depend on each other keep the order
/// in which they were added. Classes compare exactly.
class DependencyGraph {
public:
    using Classes = std::initializer_list<const CxRxClass*>;

    void clear();
    /// A node twice is one.
    void addNode(CxDbObjectId id) { indexOf(id); }
    /// Adds missing nodes; nothing when both are the same. The kind is for callers that take single edges away again.
    void addEdge(CxDbObjectId source, CxDbObjectId dependent, int kind = 0);
    /// Of every kind.
    void removeEdges(CxDbObjectId source, CxDbObjectId dependent);

    bool hasCycle() const;
    /// The objects of these classes, sources first, also where the way between two of them leads through objects of
    /// other classes. Empty: there is a cycle. Linear in nodes and edges.
    std::optional<CxDbObjectIdArray> inOrder(Classes classes) const;
    /// What is built from these, however far along the edges, without themselves; sources first unless there is a
    /// cycle.
    CxDbObjectIdArray dependents(const CxDbObjectIdArray& of, Classes classes) const;

private:
    struct Edge {
        size_t dependent;
        int kind;
        bool operator==(const Edge&) const = default;
    };
    struct Node {
        CxDbObjectId id;
        std::vector<Edge> edges;
    };
    size_t indexOf(CxDbObjectId id);
    /// Sources first; shorter than the nodes when there is a cycle.
    std::vector<size_t> sorted(Classes classes) const;

    std::vector<Node> nodes_;
    std::unordered_map<CxDbObjectId, size_t> indices_;
};
