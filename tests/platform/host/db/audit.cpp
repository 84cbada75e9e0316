#include "platform/host/db/audit.h"

#include "platform/common/command_line.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

/// A sign that must have a text; in the second pass of a check it only says that it was there.
class AuditedSign : public TestSign {
public:
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override {
        if (info.pass != 1 || !text.empty()) return Crvx::eOk;
        info.errorsFound(1);
        info.printError("A sign without text: 100%");
        if (info.fixErrors) {
            setText("?");
            info.errorsFixed(1);
        }
        return Crvx::eOk;
    }
};

} // namespace

TEST(Audit, FindsThenFixesThenFindsNothing) {
    TestSign::registerIt();
    registerClass({"AuditedSign", "TestSign"});
    CxDbDatabase drawing;
    drawing.add(std::make_unique<AuditedSign>());
    drawing.add(std::make_unique<AuditedSign>())->text = "Halt";

    const PrintCapture printed;
    CxDbAuditInfo look, fix, again;
    fix.fixErrors = true;
    EXPECT_EQ(auditDrawing(drawing, look), Crvx::eAuditLeft);
    EXPECT_EQ(auditDrawing(drawing, fix), Crvx::eAuditFixed);
    EXPECT_EQ(auditDrawing(drawing, again), Crvx::eOk);
    EXPECT_EQ(look.found() + fix.fixed(), 2);
    EXPECT_EQ(printed.text(), "A sign without text: 100%\nA sign without text: 100%\n");
}
