#include "platform/host/db/object_group.h"

#include "platform/host/db/undo.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

/// A group, and what somebody has noted who looks at all its objects himself.
struct Watched {
    CxDbObjectIdArray objects;
    ObjectGroup group;
    uint64_t content = 0;
    std::vector<uint64_t> changes;

    void check() {
        CxDbObjectIdArray erased;
        std::vector<uint64_t> now;
        bool isBeingChanged = false;
        for (const CxDbObjectId id : objects) {
            const auto object = open<CxDbObject>(id, Access::read, {.acceptErased = true});
            if (object->isErased()) erased.push_back(id);
            now.push_back(object->lastChange());
            isBeingChanged |= object->isOpenForWrite();
        }
        ASSERT_EQ(group.erased(), erased);
        ASSERT_EQ(group.content() == content, now == changes && !isBeingChanged);
        content = group.content();
        changes = std::move(now);
        if (isBeingChanged) changes.clear();
    }
    void replace(CxDbObjectIdArray now) {
        CxDbObjectIdArray added;
        std::ranges::set_difference(now, objects, std::back_inserter(added));
        group.replace(now, added);
        objects = std::move(now);
        content = ~uint64_t{};
        changes.clear();
    }
};

} // namespace

TEST(ObjectGroup, KnowsWhatBecomesOfItsObjects) {
    TestSign::registerIt();
    CxDbDatabase drawing;
    CxDbObjectIdArray signs;
    for (int i = 0; i < 700; ++i)
        signs.push_back(drawing.add(std::make_unique<TestSign>())->objectId());
    std::minstd_rand dice(1);
    std::vector<Watched> groups(5); // each is asked at its own times
    for (Watched& each : groups) {
        std::ranges::sample(signs, std::back_inserter(each.objects), 30, dice);
        for (const CxDbObjectId id : each.objects)
            each.group.add({id, {}, each.objects.front()});
        EXPECT_EQ(each.group.ids(), each.objects);
        each.check();
    }
    for (int step = 0; step < 3000; ++step) {
        const CxDbObjectId id = signs[dice() % signs.size()];
        const auto act = dice() % 8;
        if (act == 0)
            drawing.undo().undo();
        else if (act == 1)
            drawing.undo().redo();
        else {
            const CommandScope command(drawing, "EDIT");
            const auto sign = open<TestSign>(id, Access::write, {.acceptErased = true});
            if (act < 4)
                sign->erase(!sign->isErased());
            else
                sign->setText(std::to_string(step));
            if (act == 7) groups[dice() % groups.size()].check(); // in the middle of it
        }
        if (step % 1000 == 999) // more than anybody keeps in mind
            for (const CxDbObjectId each : signs)
                open<TestSign>(each, Access::write, {.acceptErased = true})->setText("All");
        Watched& asked = groups[dice() % groups.size()];
        if (step % 20 == 19) {
            CxDbObjectIdArray others;
            std::ranges::sample(signs, std::back_inserter(others), 5, dice);
            CxDbObjectIdArray now;
            std::ranges::set_union(asked.objects, others, std::back_inserter(now));
            std::erase_if(now, [&](CxDbObjectId) { return dice() % 8 == 0; });
            asked.replace(std::move(now));
        }
        ASSERT_NO_FATAL_FAILURE(asked.check()) << step;
    }
}
