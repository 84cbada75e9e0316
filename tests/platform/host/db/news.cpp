#include "platform/common/command_line.h"
#include "platform/host/db/undo.h"
#include "platform/host/rx/events.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

/// A listener that writes down what it hears, and may react.
class Listener : public CxRxEventReactor {
public:
    Listener() { CxRxEvent::host().add(this); }
    ~Listener() override { CxRxEvent::host().remove(this); }

    std::string heard;
    std::function<void(TestSign&)> react;

    void objectAdded(CxDbObject& object) override { note("added", object); }
    void objectModified(CxDbObject& object) override {
        note("modified", object);
        if (react) react(dynamic_cast<TestSign&>(object));
        heard += ".";
    }
    void objectErased(CxDbObject& object, bool erasing) override { note(erasing ? "erased" : "back", object); }
    void commandEnding(CxDbDatabase&) override { heard += " ending"; }

    void note(const char* event, CxDbObject& object) {
        object.assertReadEnabled();
        heard += std::string(" ") + event + " " + dynamic_cast<TestSign&>(object).text;
        if (object.isUndoing()) heard += " (undo)";
    }
};

class News : public testing::Test {
protected:
    CxDbObjectId addSign(std::string text) {
        auto sign = drawing.add(std::make_unique<TestSign>());
        sign->text = std::move(text);
        return sign->objectId();
    }

    const CxRxClass* registered = TestSign::registerIt();
    CxDbDatabase drawing;
    Listener listener;
};

} // namespace

TEST_F(News, ComeOnceAfterTheLastScopeCloses) {
    const auto id = addSign("a");
    {
        auto outer = open<TestSign>(id, Access::write);
        outer->setText("b");
        open<TestSign>(id, Access::write)->setText("c");
        listener.heard += " |";
    }
    { auto unchanged = open<TestSign>(id, Access::write); }
    open<TestSign>(id, Access::write)->erase();
    EXPECT_EQ(listener.heard, " added a | modified c. erased c");
}

TEST_F(News, WhatListenersChangeIsToldAfterTheyReturn) {
    const auto a = addSign("a"), b = addSign("b");
    listener.heard.clear();
    listener.react = [&](TestSign& sign) {
        if (sign.text == "a1") {
            open<TestSign>(b, Access::write)->setText("b1");
            open<TestSign>(a, Access::write)->setText("a2");
        }
    };
    open<TestSign>(a, Access::write)->setText("a1");
    EXPECT_EQ(listener.heard, " modified a1. modified b1. modified a2.");
}

TEST_F(News, AreToldBetweenOthersWhenAnObjectAsksForIt) {
    const auto a = addSign("a"), b = addSign("b");
    listener.heard.clear();
    listener.react = [&](TestSign& sign) {
        if (sign.text != "a1") return;
        const auto other = open<TestSign>(b, Access::write);
        other->setText("b1");
        other->tellModified();
        listener.heard += " |";
    };
    open<TestSign>(a, Access::write)->setText("a1");
    EXPECT_EQ(listener.heard, " modified a1 modified b1. |.");
}

// What an object keeps open for a scope must go with it, whoever else holds it open just then.
TEST_F(News, ObjectsCloseAfterListenersHaveOpenedThem) {
    const auto a = addSign("a");
    listener.react = [&](TestSign& sign) { open<TestSign>(sign.objectId(), Access::read)->closes = 0; };
    open<TestSign>(a, Access::write)->setText("b");
    EXPECT_EQ(open<TestSign>(a, Access::read)->closes, 1);
}

TEST_F(News, ThatAnObjectIsErasedReachAllBeforeTheChangeIsOver) {
    const auto a = addSign("a"), b = addSign("b");
    struct Follower : CxRxEventReactor {
        CxDbObjectId sign;
        std::string* heard = nullptr;
        void objectErased(CxDbObject&, bool) override { open<TestSign>(sign, Access::write)->setText("b1"); }
        void changeEnded() override { *heard += " over"; }
    } first;
    first.sign = b;
    first.heard = &listener.heard;
    CxRxEvent::host().remove(&listener);
    CxRxEvent::host().add(&first);
    CxRxEvent::host().add(&listener);
    listener.heard.clear();
    open<TestSign>(a, Access::write)->erase();
    CxRxEvent::host().remove(&first);
    EXPECT_EQ(listener.heard, " modified b1. erased a over");
}

TEST_F(News, OfAnUndoComeAtItsEndOnceAnObject) {
    const auto a = addSign("a");
    drawing.undo().clear();
    CxDbObjectId b;
    {
        const CommandScope command(drawing, "edit");
        b = addSign("b");
        open<TestSign>(a, Access::write)->setText("a1");
        auto sign = open<TestSign>(a, Access::write);
        sign->numbers = {1};
        sign->setNumber(0, 2);
    }
    listener.heard.clear();
    listener.react = [&](TestSign&) { EXPECT_TRUE(b.isErased()) << "all is undone before anybody hears"; };
    drawing.undo().undo();
    EXPECT_EQ(listener.heard, " modified a (undo). erased b (undo)");
    listener.heard.clear();
    listener.react = nullptr;
    drawing.undo().redo();
    EXPECT_EQ(listener.heard, " back b (undo) modified a1 (undo).");
}

namespace {

/// A sign that rebuilds itself, and perhaps others, when the command has ended.
class Deferred : public TestSign {
public:
    std::vector<CxDbObjectId> defersNext;
    bool commandEnded(std::string_view command) override {
        const WriteAccess access(*this);
        assertWriteEnabled();
        text += std::string(command) + ";";
        for (const auto id : defersNext)
            CommandScope::defer(id);
        return !waits;
    }
    bool waits = false;
};

class Failing : public Deferred {
    bool commandEnded(std::string_view) override { throw std::bad_alloc(); }
    Crvx::ErrorStatus subClose() override { throw std::runtime_error("it does not close"); }
    void finished() override { throw 5; }
};

} // namespace

TEST_F(News, DeferredObjectsAreCalledInsideTheCommandsStep) {
    registerClass({"Deferred", "TestSign", "DEFERRED", 25, 0, make<Deferred>});
    const auto a = drawing.add(std::make_unique<Deferred>())->objectId();
    const auto b = drawing.add(std::make_unique<Deferred>())->objectId();
    const auto c = drawing.add(std::make_unique<Deferred>())->objectId();
    open<Deferred>(a, Access::write)->defersNext = {b};
    EXPECT_FALSE(CommandScope::defer(a)) << "no command runs";
    drawing.undo().clear();
    {
        const CommandScope command(drawing, "grade", {c});
        EXPECT_EQ(CommandScope::name(), "GRADE");
        EXPECT_TRUE(CommandScope::worksOn(c));
        EXPECT_FALSE(CommandScope::worksOn(a));
        {
            const CommandScope inner(drawing, "inner");
            EXPECT_TRUE(CommandScope::defer(a));
            EXPECT_TRUE(CommandScope::defer(c));
            EXPECT_TRUE(CommandScope::defer(a));
        }
        EXPECT_EQ(open<Deferred>(a, Access::read)->text, "");
        open<Deferred>(c, Access::write)->erase();
    }
    const auto textOf = [](CxDbObjectId id) { return open<Deferred>(id, Access::read, {.acceptErased = true})->text; };
    EXPECT_EQ(textOf(a), "GRADE;");
    EXPECT_EQ(textOf(b), "GRADE;");
    EXPECT_EQ(textOf(c), "");
    EXPECT_EQ(CommandScope::name(), "");
    EXPECT_EQ(drawing.undo().undoCount(), 1u);

    open<Deferred>(c, Access::write, {.acceptErased = true})->erase(false);
    { const CommandScope next(drawing, "next"); }
    EXPECT_EQ(textOf(c), "NEXT;") << "its work had waited for it";
}

TEST_F(News, DeferredObjectsAreCalledAsLongAsThereIsWorkForThem) {
    registerClass({"Deferred", "TestSign", "DEFERRED", 25, 0, make<Deferred>});
    CxRxEvent::host().remove(&listener); // it knows only signs
    CxDbDatabase other;
    CxDbObjectIdArray ids;
    for (int i = 0; i < 4; ++i)
        ids.push_back(drawing.add(std::make_unique<Deferred>())->objectId());
    const auto runCommand = [&](CxDbDatabase& in, const CxDbObjectIdArray& deferred) {
        for (const CxDbObjectId id : ids)
            open<Deferred>(id, Access::write)->text.clear();
        const CommandScope command(in, "e");
        for (const CxDbObjectId id : deferred)
            CommandScope::defer(id);
    };
    const auto textOf = [](CxDbObjectId id) { return open<Deferred>(id, Access::read)->text; };
    const auto link = [&](size_t from, CxDbObjectIdArray to) {
        open<Deferred>(ids[from], Access::write)->defersNext = std::move(to);
    };

    for (size_t i = 0; i < 3; ++i)
        link(i, {ids[i + 1]});
    runCommand(drawing, {ids[3], ids[2], ids[1], ids[0]});
    EXPECT_EQ(textOf(ids[3]), "E;E;E;E;") << "each of the others came later than what builds on it";

    link(3, {ids[0]}); // a circle
    runCommand(drawing, ids);
    EXPECT_EQ(textOf(ids[0]), "E;E;E;E;");
    link(3, {});

    open<Deferred>(ids[1], Access::write)->waits = true;
    runCommand(drawing, {});
    runCommand(other, {});
    EXPECT_EQ(textOf(ids[1]), "") << "what waits is no business of another drawing";
    runCommand(drawing, {});
    EXPECT_EQ(textOf(ids[1]), "E;");
}

TEST_F(News, ExceptionsEndOnlyTheWorkThatThrowsThem) {
    registerClass({"Deferred", "TestSign", "DEFERRED", 25, 0, make<Deferred>});
    registerClass({"Failing", "Deferred", "FAILING", 25, 0, make<Failing>});
    const PrintCapture printed;
    const auto failing = drawing.add(std::make_unique<Failing>())->objectId();
    const auto sound = drawing.add(std::make_unique<Deferred>())->objectId();
    listener.react = [](TestSign&) { throw std::runtime_error("nor does it listen"); };
    Listener second;
    {
        const CommandScope command(drawing, "e");
        open<Deferred>(failing, Access::write)->setText("changed");
        CommandScope::defer(failing);
        CommandScope::defer(sound);
    }
    EXPECT_EQ(open<Deferred>(sound, Access::read)->text, "E;");
    EXPECT_EQ(second.heard, " modified changed. ending modified E;.");
    EXPECT_NE(printed.text().find("it does not close"), std::string::npos);
    EXPECT_FALSE(CommandScope::isRunning());
    EXPECT_EQ(drawing.undo().undo(), Crvx::eOk);
    EXPECT_EQ(open<Deferred>(sound, Access::read)->text, "");
}
