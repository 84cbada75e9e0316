/*
 * Checks when actions that depend on objects of a drawing are evaluated: once for each command, by
 * rank, and only for changes that matter to them. Each evaluation appends the action's kind to a
 * shared string and changes the owner, so one action can make another due. Since the string
 * outlives a test, each test clears it first.
 */
#include "platform/framework/association.h"

#include "platform/entities/entity.h"
#include "platform/host/db/database.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

std::string evaluated;

/// An action that notes its evaluation, and renames the object that it works for.
class NotingAction : public RvcDbAssocActionBody {
public:
    Crvx::ErrorStatus onEvaluate() override {
        evaluated += std::to_string(kind()) + " ";
        // This write is itself a change of the owner, which makes actions that depend on the owner
        // due.
        open<RvcDbEntity>(ownerId(), Access::write)->setDescription(evaluated);
        return Crvx::eOk;
    }
    Crvx::ErrorStatus onDependencyErased(CxDbObjectId) override {
        // Once its source is gone the action has nothing left to wait for, so it lets go of its
        // dependencies and reports itself done.
        removeAllDependencies();
        setStatus(done);
        return Crvx::eOk;
    }
    bool isRelevantObjectChange(const RelatedChange& change) override {
        return !hasChange(change.what, Change::drawnAnew);
    }
};

} // namespace

TEST(Association, DueActionsRunByRankAtTheEndOfTheCommand) {
    registerClass({"NotingAction", "RvcDbAssocActionBody", "NOTING_ACTION", 25, 0, make<NotingAction>});
    evaluated.clear();
    CxDbDatabase drawing;
    const CxDbObjectId source = drawing.add(std::make_unique<RvcDbEntity>())->objectId(),
                       owner = drawing.add(std::make_unique<RvcDbEntity>())->objectId();
    CxDbObjectIdArray actions;
    // The ranks are 3 - kind, so kinds 1, 2 and 3 get ranks 2, 1 and 0 and run in the order 3, 2,
    // 1, against the order in which they were made.
    for (const int32_t kind : {1, 2, 3}) {
        actions.push_back(RvcDbAssocActionBody::create(desc<NotingAction>(), owner, kind));
        const auto action = open<RvcDbAssocActionBody>(actions.back(), Access::write);
        // The first action hears only of what the others do to their owner
        action->dependOn(kind == 1 ? owner : source, 3 - static_cast<uint32_t>(kind));
    }
    EXPECT_EQ(RvcDbAssocActionBody::find(owner, desc<NotingAction>(), 2), actions[1]);
    EXPECT_TRUE(RvcDbAssocActionBody::find(source, desc<NotingAction>(), 2).isNull());
    const auto rename = [&](const char* name) { open<RvcDbEntity>(source, Access::write)->setName(name); };

    {
        // The actions run when this scope ends, so two renames lead to one evaluation, and nothing
        // is noted while the command is open.
        const CommandScope command(drawing, "EDIT");
        rename("a");
        rename("b");
        EXPECT_EQ(evaluated, "");
    }
    // Kind 1 is due only because 3 and 2 wrote to the owner. Its own write to the owner does not
    // make it due again, which would never end.
    EXPECT_EQ(evaluated, "3 2 1 ") << "its own change does not count";

    evaluated.clear();
    open<RvcDbEntity>(source, Access::write)->changed(Change::drawnAnew);
    EXPECT_EQ(evaluated, "") << "not relevant";
    // Undo brings back the results of the actions together with their sources, so running them
    // again would only add new changes.
    drawing.undo().undo();
    EXPECT_EQ(evaluated, "") << "undone as it was";

    open<RvcDbEntity>(source, Access::write)->erase();
    EXPECT_EQ(open<RvcDbAssocActionBody>(actions[1], Access::read)->status(), CxDbAssocActionBody::done);
    open<RvcDbEntity>(owner, Access::write)->erase();
    // Actions go with the object they work for, even those that are already done.
    EXPECT_TRUE(actions[2].isErased());
}

TEST(Association, AllDueActionsRunHoweverMany) {
    registerClass({"NotingAction", "RvcDbAssocActionBody", "NOTING_ACTION", 25, 0, make<NotingAction>});
    evaluated.clear();
    CxDbDatabase drawing;
    const CxDbObjectId source = drawing.add(std::make_unique<RvcDbEntity>())->objectId(),
                       owner = drawing.add(std::make_unique<RvcDbEntity>())->objectId();
    // Every action notes "1 ", so the number of spaces is the number of evaluations. They depend
    // on the source alone, and their writes to the owner make none of them due again.
    constexpr int count = 1500;
    for (int action = 0; action < count; ++action)
        open<RvcDbAssocActionBody>(RvcDbAssocActionBody::create(desc<NotingAction>(), owner, 1), Access::write)
            ->dependOn(source, 0);
    // No command is open here, yet the actions have run by the next line.
    open<RvcDbEntity>(source, Access::write)->setName("a");
    EXPECT_EQ(std::ranges::count(evaluated, ' '), count);
}
