#include "platform/host/db/dxf.h"

#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

TEST(Dxf, TellsTheClassesOfAnObjectAndNeverAFile) {
    const CxRxClass* registered = TestSign::registerIt();
    TestSign sign;
    CxDbDxfFiler written(FilerKind::copy);
    ASSERT_EQ(sign.dxfOutFields(written), Crvx::eOk);
    ASSERT_FALSE(written.groups().empty());
    EXPECT_EQ(written.groups().back(), (DxfGroup{CxDbDxfFiler::subclassMarker, registered->name()}));

    CxDbDxfFiler read(FilerKind::copy, written.groups());
    EXPECT_EQ(sign.dxfInFields(read), Crvx::eOk);
    EXPECT_EQ(sign.dxfInFields(read), Crvx::eBadDxf) << "no marker is left";

    CxDbDxfFiler file(FilerKind::file);
    EXPECT_EQ(sign.dxfOutFields(file), Crvx::eNotImplemented);
    EXPECT_TRUE(file.groups().empty());
    EXPECT_EQ(sign.dxfInFields(file), Crvx::eBadDxf);
    EXPECT_EQ(file.status(), Crvx::eBadDxf);
}
