/*
 * Checks the order that a dependency graph gives to objects of chosen classes. An edge runs from a
 * source to what is built from it, and paths count even when they lead through objects of other
 * classes. Layers are the objects asked for, and linetypes serve as links between them.
 */
#include "platform/framework/dependency_graph.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <gtest/gtest.h>

class DependencyGraphTest : public testing::Test {
protected:
    CxDbObjectId layer(const char* name) { return add(drawing.layers(), name, std::make_unique<LayerRecord>()); }
    CxDbObjectId linetype(const char* name) {
        return add(drawing.linetypes(), name, std::make_unique<LinetypeRecord>());
    }
    // The record is moved into the dictionary under the same name it carries, and its id stands
    // for it in the graph.
    template <class T> CxDbObjectId add(CxDbObjectId table, const char* name, std::unique_ptr<T> record) {
        record->name = name;
        return open<ObjectDictionary>(table, Access::write)->set(name, std::move(record))->objectId();
    }

    CxDbDatabase drawing;
    const CxRxClass* const layers = desc<LayerRecord>();
    DependencyGraph graph;
};

TEST_F(DependencyGraphTest, SourcesComeFirstAlsoAcrossOtherClasses) {
    const auto a = layer("a"), b = layer("b"), c = layer("c"), d = layer("d"), between = linetype("between");
    for (const auto id : {a, b, c, d})
        graph.addNode(id);
    graph.addEdge(c, between);
    graph.addEdge(between, a);
    graph.addEdge(d, d);
    // a waits for c by way of the linetype, while b is free at once. After c, a comes before d
    // because it was added earlier. The edge from d to itself does not hold it back.
    EXPECT_EQ(graph.inOrder({layers}), (CxDbObjectIdArray{b, c, a, d}));
    // The path through the linetype is followed although only layers are asked for, and c itself
    // is not listed.
    EXPECT_EQ(graph.dependents({c}, {layers}), CxDbObjectIdArray{a});
    EXPECT_EQ(graph.dependents({c}, {layers, desc<LinetypeRecord>()}), (CxDbObjectIdArray{between, a}));
    EXPECT_EQ(graph.dependents({a, CxDbObjectId(5)}, {layers}), CxDbObjectIdArray());
}

// What is built from one object of a circle is built from all of them.
TEST_F(DependencyGraphTest, CirclesOfOtherClassesDoNotMatter) {
    const auto a = layer("a"), b = layer("b"), first = linetype("first"), second = linetype("second");
    graph.addNode(a);
    graph.addEdge(first, second);
    graph.addEdge(second, first);
    graph.addEdge(b, first);
    graph.addEdge(second, a);
    // b was never added as a node; its edge brought it in. It comes before a, since a path leads
    // through the circle of linetypes.
    EXPECT_EQ(graph.inOrder({layers}), (CxDbObjectIdArray{b, a}));
    // Now a depends on itself by way of second, so there is no order and the result is empty.
    graph.addEdge(a, second);
    EXPECT_FALSE(graph.inOrder({layers}));
}
