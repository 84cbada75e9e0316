#include "roadway/sectioncorridor/search_tree.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

#include <cmath>

using SearchTrees = RebuildTest;
using Search = RvcCorridorRegionSearch;

TEST_F(SearchTrees, CoverGroupsOfStations) {
    addRoad({addAssembly()});
    corridor->rebuildAll(false);
    EXPECT_EQ(Search::setIntervalSize(2), 2);
    EXPECT_EQ(Search::setIntervalSize(0), 2);
    const Search::Tree* tree = model.searchTree(0, 0);
    Search::setIntervalSize(10);
    ASSERT_TRUE(tree && tree->root->left);
    EXPECT_EQ(tree->intervalSize, 2);
    EXPECT_EQ(tree->root->left->box, CxDbExtents({0, -4, 0}, {10, 0, 0}));
    EXPECT_EQ(tree->root->right->index, 1);
    EXPECT_EQ(tree->root->right->box, CxDbExtents({10, -4, 0}, {20, 0, 0})) << "begins one station early";

    const auto leavesAt = [&](double x, double y) {
        std::vector<int32_t> found;
        for (const Search::Node* leaf : collectLeavesAtPoint(tree->root.get(), {x, y}))
            found.push_back(leaf->index);
        return found;
    };
    EXPECT_EQ(leavesAt(10, -4), (std::vector<int32_t>{0, 1})) << "on the edge of both";
    EXPECT_EQ(leavesAt(0, -2), std::vector<int32_t>{0}) << "on the outer edge";
    EXPECT_TRUE(leavesAt(5, 1).empty());
    EXPECT_TRUE(leavesAt(std::nan(""), -2).empty());
    EXPECT_TRUE(collectLeavesAtPoint(nullptr, {}).empty());

    region(0, 0).removeDataAtStation(20);
    EXPECT_EQ(model.searchTree(0, 0)->root->box, CxDbExtents({0, -4, 0}, {10, 0, 0}));
    EXPECT_FALSE(model.searchTree(0, 1));
    EXPECT_FALSE(corridor->getRegionRecord(0, 0, "Ditch"));
}
