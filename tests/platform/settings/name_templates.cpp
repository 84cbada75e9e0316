/*
 * Covers the text side of names: filling template fields from an object's attributes, finding
 * objects by name, checking names, formatting values and numbering. A field is an attribute id in
 * eight hex digits between ${ and }, and its answer comes from the object passed along. Counters
 * are kept in the drawing, apart from its undo history.
 */
#include "platform/settings/name_templates.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/styles/style.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

constexpr uint32_t width = 0x02FFD001, title = 0x04FFD002;

TEST(NameTemplates, FieldsAreAskedOfTheObject) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    RvcAttributeBin road;
    setValue(road, width, 3.5);
    setValue(road, title, "Köln ${04FFD001}"); // an answer is no template
    EXPECT_EQ(fieldText(width), "${02FFD001}");

    const std::string text = "${04FFD002}: ${02FFD001}, ${04FFD003}";
    EXPECT_EQ(expandTemplate(text, road), "Köln ${04FFD001}: 3.500, ???");
    // Rest decides what becomes of a field the object cannot answer: question marks by default, or
    // here the field itself.
    EXPECT_EQ(expandTemplate(text, road, {}, Rest::keep), "Köln ${04FFD001}: 3.500, ${04FFD003}");
    // Text that is not a complete field comes back unchanged: an open brace, a digit that is not
    // hexadecimal, a doubled brace or a missing dollar sign.
    for (const char* plain : {"", "Road", "${", "${04FFD002", "${xyzFD002}", "$${}", "{04FFD002}"})
        EXPECT_EQ(expandTemplate(plain, road), plain);
}

TEST(NameTemplates, ObjectsAreFoundByName) {
    CxDbDatabase drawing;
    const CxDbObjectId first = findStyle(styles::surface, "Ground", &drawing, true);
    findStyle(styles::alignment, "Ground", &drawing, true);
    EXPECT_EQ(nameOf(first), "Ground");
    EXPECT_EQ(nameOf(drawing.currentLayer()), "0");
    EXPECT_EQ(nameOf({}), "");
    EXPECT_EQ(findByName("GROUND", desc<RvcDbStyle>(), &drawing), first);
    EXPECT_TRUE(findByName("Ground", desc<RvcDbTableStyle>(), &drawing).isNull());
}

TEST(NameTemplates, ValidNames) {
    EXPECT_TRUE(isValidName("Straße (1)"));
    EXPECT_FALSE(isValidName(""));
    EXPECT_FALSE(isValidName("a\tb"));
    EXPECT_FALSE(isValidName("Road ${0400101E}"));
}

TEST(NameTemplates, ValuesReadAsPeopleKnowThem) {
    CxDbDatabase drawing;
    EXPECT_EQ(textOf({attr::side, 2}, &drawing), "Right");
    EXPECT_EQ(textOf({attr::station, 1234.5}, &drawing), "1+234.50");
    EXPECT_EQ(textOf({attr::labelVisible, true}, &drawing), "True");
    EXPECT_EQ(textOf({attr::linkStart, CxGePoint3d{1, 2, 3}}, &drawing), "1.000, 2.000, 3.000");
    EXPECT_EQ(textOf({attr::layer, "0"}, &drawing), "0");
    EXPECT_EQ(textOf(RvcAttribute(attr::station), &drawing), "");
}

TEST(NameTemplates, CountersGoOnWhateverIsUndone) {
    CxDbDatabase drawing;
    const std::string corridor = "Corridor - (${0400101E})";
    {
        const CommandScope create(drawing, "CREATE");
        EXPECT_EQ(nextCounter(&drawing, CounterGroup::corridors, corridor), 1);
        EXPECT_EQ(nextCounter(&drawing, CounterGroup::corridors, corridor), 2);
    }
    drawing.undo().undo();
    // Numbers 1 and 2 were handed out before the undo and are not given again.
    EXPECT_EQ(nextCounter(&drawing, CounterGroup::corridors, corridor), 3);
    // A different group or template starts its own count at 1.
    EXPECT_EQ(nextCounter(&drawing, CounterGroup::regions, corridor), 1);
    EXPECT_EQ(nextCounter(&drawing, CounterGroup::corridors, "Road"), 1);
    // The count is saved with the drawing, so after 3 the reopened one goes on with 4.
    const auto read = reopened(drawing);
    EXPECT_EQ(nextCounter(read.get(), CounterGroup::corridors, corridor), 4);
}
