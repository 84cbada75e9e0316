/*
 * Checks single attributes, the buckets that hold them sorted by id, and the definitions that say
 * which values a bin takes and which attributes apply. Attributes work without definitions: title
 * and stamps have none and still hold their values. Buckets go to bytes and back through filed(),
 * where one fields() serves both directions. Definitions count only after their initializer has
 * been run by name, so the last test looks up a name before and after that.
 */
#include "platform/attributes/attribute.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/field_list.h"
#include "platform/labels/label_properties.h"

#include <gtest/gtest.h>

#include <bit>

// Ids of a group that nobody else uses
constexpr uint32_t width = 0x02FFF001, count = 0x01FFF002, title = 0x04FFF003, stamps = 0x0CFFF004,
                   anything = 0x20FFF005, shown = 0x03FFF006, mode = 0x0DFFF007, label = 0x0AFFF008, owner = 0x12FFF009;

TEST(Attribute, HoldsOnlyValuesOfItsType) {
    RvcAttribute attribute(width, 3.5);
    EXPECT_EQ(attribute.set("wide"), Crvx::eOtherAttributeType);
    EXPECT_EQ(attribute.set(4), Crvx::eOtherAttributeType);
    EXPECT_EQ(attribute.get<double>(), 3.5);

    // A new id drops the value, which need not fit the new type.
    attribute.changeAttrIdTo(shown);
    EXPECT_FALSE(attribute.hasValue());
    EXPECT_EQ(attribute.set(7), Crvx::eOk); // not 0
    EXPECT_EQ(attribute.get<bool>(), true);
    EXPECT_EQ(attribute.asDouble(), 1);

    // A value of the wrong type leaves the attribute empty.
    EXPECT_EQ(RvcAttribute(owner, 5).hasValue(), false);
    EXPECT_EQ(RvcAttribute(anything, std::string("text")).get<std::string>(), "text");
    EXPECT_FALSE(RvcAttribute(title, "text").asDouble());
}

static RvcAttributeBucket filed(RvcAttributeBucket bucket) {
    std::string bytes;
    FieldList out(bytes, false);
    bucket.fields(out);
    RvcAttributeBucket read;
    FieldList in(bytes, true);
    read.fields(in);
    EXPECT_TRUE(in);
    EXPECT_EQ(in.bytesLeft(), 0u);
    return read;
}

TEST(AttributeBucket, FilesEverythingButAnswersBitForBit) {
    // A NaN is unequal to itself under ==, so the buckets below could not be equal if their
    // doubles were compared that way.
    const double notANumber = std::bit_cast<double>(0x7FF8000000001234);
    RvcAttributeBucket bucket;
    bucket.set({title, "Köln"});
    bucket.set({width, 3.5});
    bucket.set({stamps, std::vector{notANumber, -0.0}});
    bucket.set({label, nameHandle("Lane")});
    bucket.set({mode, 2});
    EXPECT_EQ(bucket.values().front().id(), width); // ascending
    EXPECT_EQ(filed(bucket), bucket);

    bucket.set({anything, 1.0});
    EXPECT_EQ(filed(bucket).find(anything), nullptr);
}

TEST(AttributeBucket, TellsWhetherSomethingChanged) {
    RvcAttributeBucket bucket;
    EXPECT_TRUE(bucket.set({width, 3.5}));
    EXPECT_FALSE(bucket.set({width, 3.5}));
    // An attribute without a value takes the entry out, so remove() finds nothing more.
    EXPECT_TRUE(bucket.set(RvcAttribute(width)));
    EXPECT_FALSE(bucket.remove(width));
}

// A name is filed as text: in another process its number would mean another one.
TEST(AttributeBucket, FilesNamesAsText) {
    RvcAttributeBucket bucket;
    bucket.set({label, nameHandle("Shoulder")});
    std::string bytes;
    FieldList out(bytes, false);
    bucket.fields(out);
    EXPECT_NE(bytes.find("Shoulder"), std::string::npos);
}

// Overrides of all kinds of labels are compared with one template.
TEST(AttributeBucket, LabelsAreEqualWhateverTheirKind) {
    RvcLabel point(attr::pointLabel);
    EXPECT_EQ(point, RvcLabel(attr::linkLabel));
    point.set({attr::labelFlipped, true});
    EXPECT_NE(point, RvcLabel(attr::pointLabel));
}

TEST(AttributeBucket, DamagedBytesFail) {
    RvcAttributeBucket bucket;
    bucket.set({title, "abc"});
    std::string bytes;
    FieldList out(bytes, false);
    bucket.fields(out);
    bytes[7] = 0x7F; // there is no such type
    // Reading does not throw here: the failure stays in the list as its status.
    FieldList in(bytes, true);
    bucket.fields(in);
    EXPECT_EQ(in.status(), Crvx::eDamaged);
}

// Range{0, 10, false} leaves 0 out and lets 10 in. width and title apply only while shown is true,
// and a mode of 2 stops title.
static std::vector<AttributeDefinition> rows() {
    using enum ValueKind;
    return {
        attributeRow(width, "TestWidth", {}, {}, distance, {}, {.range = Range{0, 10, false}}),
        attributeRow(shown, "TestShown", {}, {}, yesNo, {}, {.dependents = {width, title}}),
        attributeRow(mode, "TestMode", {}, {}, choice, {}, {.rules = {{2, {title}}}}),
    };
}
static const RvcAttributeInitializer initializer("AttributeTests", rows());

TEST(AttributeDefinitions, GovernWhatABinTakesAndWhatApplies) {
    // Building the initializer does not yet make its rows known; the id stays 0 until run().
    EXPECT_EQ(attributeId("TestWidth"), 0u);
    RvcAttributeInitializer::run("AttributeTests");
    EXPECT_EQ(attributeId("TestWidth"), width);
    EXPECT_EQ(attributeDefinition(count), nullptr);

    RvcAttributeBin bin;
    EXPECT_FALSE(setValue(bin, width, 0.0));
    EXPECT_TRUE(setValue(bin, width, 10.0));
    EXPECT_FALSE(setValue(bin, width, 10.1));
    EXPECT_EQ(valueOf(bin, width, noValue), 10.0);
    EXPECT_EQ(valueOf(bin, title, "otherwise"), "otherwise");

    EXPECT_FALSE(attributeApplies(width, bin));
    setValue(bin, shown, true);
    EXPECT_TRUE(attributeApplies(width, bin));
    EXPECT_TRUE(attributeApplies(title, bin));
    // title is still shown, but mode 2 rules it out. No row governs mode itself, so it applies.
    setValue(bin, mode, 2);
    EXPECT_FALSE(attributeApplies(title, bin));
    EXPECT_TRUE(attributeApplies(mode, bin));
}
