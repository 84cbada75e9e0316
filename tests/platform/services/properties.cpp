/*
 * Builds the property list of an object from what its class lists, answers and defines. Fence
 * names its attributes in listProperties; getAttribute then gives the values,
 * getAttributeDefinition the heading and label, and isReadOnly tells whether a value may be
 * changed. The list is there just between the announcement and the withdrawal of the application
 * that the manager was constructed with.
 */
#include "platform/services/properties.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/entity.h"
#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

/// A fence with two posts.
class Fence : public RvcDbEntity {
public:
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override {
        // Without a post number in the context the offset has no answer; with it the value is 1.5
        // for post 1 and 3 for post 2.
        if (attribute.id() == attr::offset) return context.first && attribute.set(*context.first * 1.5) == Crvx::eOk;
        return RvcDbEntity::getAttribute(attribute, context);
    }
    void listProperties(std::vector<ObjectProperty>& properties) const override {
        RvcDbEntity::listProperties(properties);
        // The same attribute is listed twice, told apart by its context, and so gives two rows.
        for (const int64_t post : {1, 2})
            properties.push_back({attr::offset, {.first = post}});
        properties.push_back({attr::station}); // not answered
        properties.push_back({attr::nextNumber});
    }
    bool isReadOnly(uint32_t id, const RvcAttributeContext&) const override { return id == attr::offset; }
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context) const override {
        auto definition = RvcDbEntity::getAttributeDefinition(id, context);
        // The context must carry a post number here, because it is dereferenced for the label.
        if (id == attr::offset) {
            definition->heading = headings::nameTemplates;
            definition->displayText = "Post " + std::to_string(*context.first);
        }
        return definition;
    }
};

// Writes "is" before a read-only value and an equals sign before one that can be changed, so one
// string comparison covers both.
std::string inWords(const std::vector<PropertyGroup>& groups) {
    std::string text;
    for (const PropertyGroup& group : groups) {
        text += group.heading + ":";
        for (const PropertyRow& row : group.rows)
            text += " " + row.name + (row.isReadOnly ? " is " : " = ") + row.value + ";";
        text += "\n";
    }
    return text;
}

} // namespace

TEST(Properties, AClassHasAListWhileItsApplicationIsAnnounced) {
    registerClass({.name = "Fence", .parent = "RvcDbEntity", .create = make<Fence>});
    const RvcDynamicPropertiesManagerT<Fence, RvcAttrPropertySource> manager("Fences", "RvcFence");
    CxDbDatabase drawing;
    const CxDbObjectId fence = drawing.add(std::make_unique<Fence>())->objectId();
    open<Fence>(fence, Access::write)->setName("North");
    EXPECT_TRUE(propertiesOf(fence).empty());
    announceApplication("Fences");
    EXPECT_EQ(inWords(propertiesOf(fence)),
              "General: Name = North; Description = ;\nName Templates: Post 1 is 1.500; Post 2 is 3.000;\n");
    withdrawApplication("Fences");
    EXPECT_TRUE(propertiesOf(fence).empty());
}
