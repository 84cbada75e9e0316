#include "platform/host/db/undo.h"
#include "platform/host/rx/events.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

/// Writes down what it hears, and may react.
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

/// Rebuilds itself, and perhaps others, when the command has ended.
class Deferred : public TestSign {
public:
    std::vector<CxDbObjectId> defersNext;
    bool commandEnded(std::string_view command) override {
        const WriteAccess access(*this);
        assertWriteEnabled();
        text += std::string(command) + ";";
        for (const auto id : defersNext)
            CommandScope::defer(id);
        return true;
    }
};

} // namespace

TEST_F(News, DeferredObjectsAreCalledOnceInsideTheCommandsStep) {
    registerClass({"Deferred", "TestSign", "DEFERRED", 25, 0, make<Deferred>});
    const auto a = drawing.add(std::make_unique<Deferred>())->objectId();
    const auto b = drawing.add(std::make_unique<Deferred>())->objectId();
    const auto c = drawing.add(std::make_unique<Deferred>())->objectId();
    open<Deferred>(a, Access::write)->defersNext = {a, b};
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
    { const CommandScope next(drawing, "next"); }
    EXPECT_EQ(textOf(a), "GRADE;NEXT;") << "it had deferred itself";
}
