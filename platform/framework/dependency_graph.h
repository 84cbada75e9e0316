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

    /// Adds an object, unless it is there already.
    void addNode(CxDbObjectId id) { indexOf(id); }
    /// Adds an edge and missing nodes; nothing when both objects are the same.
    void addEdge(CxDbObjectId source, CxDbObjectId dependent);
    bool contains(CxDbObjectId id) const { return indices_.contains(id); }

    /// The objects of these classes, sources first, also where the way between two of them leads through objects of
    /// other classes. Empty: one of them is built from itself that way. Circles of other objects alone do not matter.
    /// Linear in nodes and edges.
    std::optional<CxDbObjectIdArray> inOrder(Classes classes) const;
    /// What is built from the given objects, however far along the edges, without themselves; sources first unless
    /// there is a cycle.
    CxDbObjectIdArray dependents(const CxDbObjectIdArray& of, Classes classes) const;

private:
    struct Node {
        CxDbObjectId id;
        std::vector<size_t> dependents;
    };
    size_t indexOf(CxDbObjectId id);
    /// For each node the number of its circle: all that are built from each other have the same one.
    std::vector<size_t> circles() const;
    /// The nodes, sources first. Left out are those that stand on circles with objects of these classes, and what
    /// is built from those.
    std::vector<size_t> sorted(Classes classes) const;

    std::vector<Node> nodes_;
    std::unordered_map<CxDbObjectId, size_t> indices_;
};
