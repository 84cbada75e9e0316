#include "roadway/quantities/criteria.h"

#include "platform/host/db/database.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/assembly/attribute_ids.h"
#include "roadway/module/host_program.h"
#include "roadway/styles/style_classes.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

TEST(CriteriaStyle, HasNoMaterialsWhereItWasOnceAnAssemblyStyle) {
    const LoadedModule module;
    CxDbDatabase drawing;
    const auto old = drawing.add(std::make_unique<RvcDbAssemblyStyle>());
    old->setAttribute(RvcAttribute(attr::markerComponent, 1));
    old->setDescription("Old");
    std::string bytes;
    std::vector<ObjectReference> references;
    {
        const ObjectVersionScope older(583);
        FieldList file(bytes, FilerKind::file, &references);
        ASSERT_EQ(old->dwgOutFields(file), Crvx::eOk);
    }
    RvcDbQuantityTakeoffCriteria read;
    FieldList file(std::string_view(bytes), FilerKind::file, &references);
    EXPECT_EQ(read.dwgInFields(file), Crvx::eOk);
    EXPECT_EQ(read.description(), "Old");
    EXPECT_TRUE(read.data().materials.empty());
}

TEST(CriteriaStyle, IsAnAssemblyStyleAgainWhenAnOldDrawingWasOpened) {
    const LoadedModule module;
    CxDbDatabase drawing;
    const CxDbObjectId collection = styleCollection(styles::assembly, &drawing, true);
    auto filed = std::make_unique<RvcDbQuantityTakeoffCriteria>();
    filed->setName("Old");
    filed->setAttribute(RvcAttribute(attr::markerComponent, 1));
    const CxDbObjectId old = open<RvcDbStyle>(collection, Access::write)->add(std::move(filed));
    const auto read = reopened(drawing);
    const CxDbObjectId style = findStyle(styles::assembly, "Old", read.get());
    EXPECT_EQ(style.handle(), old.handle());
    ASSERT_EQ(style.runtimeClass(), desc<RvcDbAssemblyStyle>());
    EXPECT_EQ(objectsOf<RvcDbAssemblyStyle>(read.get()).back(), style);
    open<RvcDbStyle>(styleCollection(styles::assembly, read.get(), false), Access::write)->erase();
    EXPECT_TRUE(style.isErased());
}
