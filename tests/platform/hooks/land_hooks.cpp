#include "platform/hooks/land_hooks.h"

#include <gtest/gtest.h>

TEST(Hooks, TheLatestAnswersAndEntriesWithdraw) {
    LandHooks& hooks = landHooks();
    EXPECT_EQ(hooks.isSectionOf({}, {}), Crvx::eInvalidInput);
    EXPECT_EQ(hooks.classOf(1), nullptr);
    HookEntry first = hooks.isSectionOf.set([](CxDbObjectId, CxDbObjectId) { return Crvx::eOk; });
    {
        const HookEntry second = hooks.isSectionOf.set([](CxDbObjectId, CxDbObjectId) { return Crvx::eNullId; });
        EXPECT_EQ(hooks.isSectionOf({}, {}), Crvx::eNullId);
    }
    EXPECT_EQ(hooks.isSectionOf({}, {}), Crvx::eOk);
    first = {};
    EXPECT_EQ(hooks.isSectionOf({}, {}), Crvx::eInvalidInput);
}

TEST(Hooks, ListsAskEverybodyInOrder) {
    LandHooks& hooks = landHooks();
    const HookEntry entries[]{hooks.labelAnchors.add([](uint32_t kind) {
                                  return TesULongList{kind, 1};
                              }),
                              hooks.labelAnchors.add([](uint32_t) { return TesULongList{2}; }),
                              hooks.labelAttributes.add([](uint32_t, TesULongList& ids) { ids.push_back(3); }),
                              hooks.labelAttributes.add([](uint32_t, TesULongList& ids) { ids.push_back(4); })};
    EXPECT_EQ(hooks.labelAnchors(7), (TesULongList{7, 1, 2}));
    TesULongList ids;
    hooks.labelAttributes(7, ids);
    EXPECT_EQ(ids, (TesULongList{3, 4}));
}
