#include "platform/host/db/open.h"

#include "platform/common/command_line.h"
#include "platform/host/db/tables.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Open, SaysWhyAnObjectDoesNotOpen) {
    TestSign::registerIt();
    CxDbDatabase drawing;
    const CxDbObjectId sign = drawing.add(std::make_unique<TestSign>())->objectId();
    const CxDbObjectId erased = drawing.add(std::make_unique<TestSign>())->objectId();
    open<TestSign>(erased, Access::write)->erase();
    CxDbObjectId gone;
    {
        CxDbDatabase other;
        gone = other.modelSpace();
        EXPECT_TRUE(gone.isValid());
    }

    EXPECT_TRUE(open<CxDbEntity>(sign, Access::write));
    EXPECT_EQ(open<TestSign>({}, Access::read).status(), Crvx::eNullId);
    EXPECT_EQ(open<TestSign>(gone, Access::read).status(), Crvx::eNoDrawing);
    EXPECT_EQ(open<TestSign>(CxDbObjectId(sign.value() + 1000), Access::read).status(), Crvx::eNoDrawing);
    EXPECT_EQ(open<LayerRecord>(sign, Access::read).status(), Crvx::eWrongClass);
    EXPECT_EQ(open<LayerRecord>(sign, Access::read, {.otherClass = Crvx::eOtherClass}).status(), Crvx::eOtherClass);
    EXPECT_EQ(open<TestSign>(erased, Access::read).status(), Crvx::eErased);
    EXPECT_TRUE(open<TestSign>(erased, Access::read, {.acceptErased = true}));
    EXPECT_EQ(gone.runtimeClass(), nullptr);
    EXPECT_EQ(sign.runtimeClass(), desc<TestSign>());
}

TEST(Open, WritingAnObjectThatIsNotOpenForWriteAborts) {
    TestSign::registerIt();
    setAbortHandler([](const std::string& text) { throw std::logic_error(text); });
    CxDbDatabase drawing;
    const CxDbObjectId id = drawing.add(std::make_unique<TestSign>())->objectId();
    auto sign = open<TestSign>(id, Access::read);
    EXPECT_THROW(sign->setText("Halt"), std::logic_error);
    {
        const WriteAccess access(*sign);
        EXPECT_EQ(access.status(), Crvx::eOk);
        EXPECT_EQ(WriteAccess(*sign).status(), Crvx::eAlreadyWritable);
        sign->setText("Halt");
    }
    EXPECT_THROW(sign->setText("Stop"), std::logic_error);
    TestSign* closed = sign.get();
    sign.close();
    EXPECT_THROW(closed->assertReadEnabled(), std::logic_error);
    EXPECT_EQ(closed->text, "Halt");
}
