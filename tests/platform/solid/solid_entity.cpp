/*
 * Files a solid with a property set, reads the drawing back into a second database and compares,
 * then draws a body in two visual styles. cube() gives both tests a body whose volume is known
 * beforehand.
 */
#include "platform/solid/solid_entity.h"

#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"
#include "platform/settings/property_sets.h"

#include <gtest/gtest.h>

namespace {

// The base is 1 by 1, so the volume equals the height.
Kgm::Body cube(double height = 1) {
    std::vector<Kgm::Wire> sections;
    for (const double z : {0.0, height})
        sections.push_back(*Kgm::makeWire(CxGePoint3dArray{{0, 0, z}, {1, 0, z}, {1, 1, z}, {0, 1, z}, {0, 0, z}}));
    return ruledLoft(sections, Kgm::Loft::solid);
}

} // namespace

TEST(SolidEntity, IsFiledWithItsPropertySets) {
    CxDbDatabase drawing;
    CxDbObjectId definition, solid;
    {
        // The objects opened in this block are released at its end, before the drawing is written.
        auto made = propertySetDefinitions(drawing)->set("Layers", std::make_unique<PropertySetDefinition>());
        made->appliesTo = {"CxDb3dSolid"};
        // Code has an empty third entry and takes text. Volume names a source there, so its value
        // comes from the solid and setText refuses it.
        made->properties = {{"Code", "", ""}, {"Volume", "", "Volume"}};
        definition = made->objectId();
        auto entity = drawing.add(std::make_unique<CxDb3dSolid>());
        solid = entity->objectId();
        EXPECT_EQ(entity->setBody(Kgm::Body()), Crvx::eInvalidInput);
        EXPECT_EQ(entity->setBody(cube(2)), Crvx::eOk);
        EXPECT_EQ(addPropertySet(*entity, definition), Crvx::eOk);
        // Adding the same definition again succeeds without making a second set.
        EXPECT_EQ(addPropertySet(*entity, definition), Crvx::eOk);
        EXPECT_EQ(propertySets(*entity).size(), 1u);
        const auto set = open<PropertySet>(propertySet(*entity, definition), Access::write);
        EXPECT_TRUE(set->setText("Code", "Base"));
        EXPECT_FALSE(set->setText("Volume", "3"));
        EXPECT_FALSE(set->setText("Unknown", "3"));
    }
    std::string bytes;
    ASSERT_EQ(drawing.writeBytes(bytes), Crvx::eOk);
    CxDbDatabase again;
    ASSERT_EQ(again.readBytes(bytes), Crvx::eOk);
    // An id belongs to one database, so the solid is found again by its handle.
    const auto entity = open<CxDb3dSolid>(again.getCxDbObjectId(solid.handle()), Access::read);
    ASSERT_TRUE(entity);
    EXPECT_DOUBLE_EQ(entity->body().volume(), 2);
    const auto set = open<PropertySet>(propertySets(*entity)[0], Access::read);
    EXPECT_EQ(set->text("Code"), "Base");
    EXPECT_EQ(set->text("Volume"), "2.000 m³");
}

TEST(SolidEntity, ShowsFacesWhereTheViewIsShaded) {
    CxDbBody entity;
    entity.setBody(cube());
    View view;
    // A cube has 4 edges below, 4 above and 4 upright, drawn one by one.
    EXPECT_EQ(drawOne(entity, view).size(), 12u);
    view.visualStyle = View::shaded;
    const Picture picture = drawOne(entity, view);
    ASSERT_EQ(picture.size(), 1u);
    EXPECT_EQ(picture[0].kind, Primitive::Kind::shell);
    // Mirroring turns a body inside out unless its faces are reversed too. The volume has to stay
    // 1 and not become -1.
    EXPECT_EQ(entity.subTransformBy(CxGeMatrix3d::mirroring({{0, 0, 0}, {1, 0, 0}})), Crvx::eOk);
    EXPECT_DOUBLE_EQ(entity.body().volume(), 1);
}
