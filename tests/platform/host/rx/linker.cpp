/*
 * Loads and unloads a test module through the host's linker and watches its class and its service
 * come and go. Environment variables, which the module tests set before loading, provoke the
 * refusals. The linker is shared by the whole process, so the fixture clears the variables and
 * unloads after each test.
 */
#include "platform/host/rx/linker.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

class Linker : public testing::Test {
protected:
    ~Linker() override {
        unsetenv("SIGN_MODULE_VERSION");
        unsetenv("SIGN_MODULE_FAILS");
        linker.unloadAll();
    }

    std::string path = CODE_FILES "/sign_module.rxm";
    CxRxDynamicLinker& linker = CxRxDynamicLinker::host();
};

/// A drawing with one object of the module's class.
std::string drawingWithSign() {
    CxDbDatabase drawing;
    std::unique_ptr<CxRxObject> made = cxrxFindCxRxClass("ModuleSign")->create();
    // The drawing takes over the object; release and the cast only change the type of the owning
    // pointer.
    drawing.add(std::unique_ptr<CxDbObject>(static_cast<CxDbObject*>(made.release())));
    std::string bytes;
    EXPECT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    return bytes;
}

} // namespace

TEST_F(Linker, AModuleLoadsUnloadsAndLoadsAgain) {
    std::string saved;
    for (int round = 0; round < 3; ++round) {
        ASSERT_EQ(linker.load(path), Crvx::eOk);
        EXPECT_EQ(linker.load(path), Crvx::eOk) << "it is loaded already";
        ASSERT_NE(cxrxFindCxRxClass("ModuleSign"), nullptr);
        // Saved in the first round alone, so later rounds read bytes written under an earlier load
        // of the module.
        if (saved.empty()) saved = drawingWithSign();
        {
            CxDbDatabase drawing;
            ASSERT_EQ(drawing.readBytes(saved), Crvx::eOk);
            EXPECT_EQ(objectsOf(cxrxFindCxRxClass("ModuleSign"), &drawing).size(), 1u);
        }
        const auto* messages = static_cast<CxRxService*>(cxrxServiceDictionary()->at("MessageLog"));
        EXPECT_GE(messages->dependencies(), 3) << "closing of the new drawing, reading, closing";
        linker.unloadAll();
        EXPECT_EQ(cxrxFindCxRxClass("ModuleSign"), nullptr);
        EXPECT_EQ(cxrxServiceDictionary()->at("MessageLog"), nullptr);

        CxDbDatabase withoutModule;
        // Reading must succeed although nobody knows the class of the saved object at this point.
        EXPECT_EQ(withoutModule.readBytes(saved), Crvx::eOk);
    }
}

TEST_F(Linker, AModuleStartsOnceHoweverItsPathIsWritten) {
    // Names the same module through an extra \"./\" and with other upper and lower case.
    const std::string other = CODE_FILES "/./SIGN_module.rxm";
    EXPECT_FALSE(linker.isLoaded(other));
    ASSERT_EQ(linker.load(path), Crvx::eOk);
    EXPECT_TRUE(linker.isLoaded(other));
    ASSERT_EQ(linker.load(other), Crvx::eOk);
    const auto* messages = static_cast<CxRxService*>(cxrxServiceDictionary()->at("MessageLog"));
    { const CxDbDatabase closing; }
    // Closing one drawing counts once. A module started twice under its two paths would have
    // counted it twice.
    EXPECT_EQ(messages->dependencies(), 1);
}

TEST_F(Linker, RefusesWhatIsNoModuleForThisHost) {
    EXPECT_EQ(linker.load(path + ".missing"), Crvx::eCannotRead);
    setenv("SIGN_MODULE_VERSION", "0", 1);
    EXPECT_EQ(linker.load(path), Crvx::eCreationFailed);
    unsetenv("SIGN_MODULE_VERSION");
    setenv("SIGN_MODULE_FAILS", "1", 1);
    EXPECT_EQ(linker.load(path), Crvx::eMissingRecord);
    // The module had started before it failed, so loading has to take back what it had registered.
    EXPECT_EQ(cxrxFindCxRxClass("ModuleSign"), nullptr) << "its classes went again";
    EXPECT_FALSE(linker.isLoaded(path));
    EXPECT_TRUE(linker.isLoaded("RvcLand130")) << "a part of the platform";
}
