/*
 * provideLayer finds a layer or makes it, taking the colour from a model layer if one is named.
 */
#include "platform/settings/layers.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"

#include <gtest/gtest.h>

TEST(Layers, AreMadeLikeAnotherOne) {
    CxDbDatabase drawing;
    {
        const auto road = open<LayerRecord>(provideLayer("Road", &drawing), Access::write);
        road->assertWriteEnabled();
        road->colour = CxCmColor::index(3);
    }
    const CxDbObjectId id = provideLayer("Road/Edge*", &drawing, "Road");
    const auto edge = open<LayerRecord>(id, Access::read);
    ASSERT_TRUE(edge);
    // Slash and star are replaced by underscores.
    EXPECT_EQ(edge->name, "Road_Edge_");
    EXPECT_EQ(edge->colour, CxCmColor::index(3));
    // The lookup replaces the same characters and ignores case, so no second layer is made.
    EXPECT_EQ(provideLayer("ROAD/EDGE*", &drawing), id);
    EXPECT_EQ(provideLayer("", &drawing), provideLayer("0", &drawing));
    EXPECT_TRUE(provideLayer("Road").isNull()); // no working drawing
}
