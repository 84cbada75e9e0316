/*
 * Turns the attributes that an object lists into rows of text, grouped by heading. The entry is
 * propertiesOf, which opens the object, takes the source that its runtime class carries as an
 * extension and lets that source build the groups. An object without attributes, or a class
 * without a source, gives an empty list.
 */
#include "platform/services/properties.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/open.h"
#include "platform/settings/name_templates.h"

#include <algorithm>

static std::string headingOf(const AttributeDefinition& definition) {
    constexpr ResourceText general{60200, "RvcvBase130"};
    const std::string heading = resourceText(definition.heading);
    return heading.empty() ? resourceText(general) : heading;
}

std::vector<PropertyGroup> RvcAttrPropertySource::properties(const IRvcAttributeBin& object) const {
    std::vector<ObjectProperty> listed;
    object.listProperties(listed);
    std::vector<PropertyGroup> groups;
    for (const ObjectProperty& property : listed) {
        if (property.id == attr::nextNumber) continue; // it counts on with every question
        const auto definition = object.getAttributeDefinition(property.id, property.context);
        std::string name = definition ? displayTextOf(*definition) : "";
        RvcAttribute value(property.id);
        // A missing definition leaves the name empty, so past this line the definition can be used
        // without another test.
        if (name.empty() || !object.getAttribute(value, property.context)) continue;

        const std::string heading = headingOf(*definition);
        auto group = std::ranges::find(groups, heading, &PropertyGroup::heading);
        // Groups stand in the order in which their headings first turn up. Inserting may move the
        // vector's memory, so the iterator is taken anew from the result.
        if (group == groups.end()) group = groups.insert(group, {heading, {}});
        group->rows.push_back({property, std::move(name), textOf(value, object.attributeDatabase()),
                               descriptionOf(*definition),
                               !definition->applies || object.isReadOnly(property.id, property.context)});
    }
    return groups;
}

std::vector<PropertyGroup> propertiesOf(CxDbObjectId id) {
    // The object must stay open until the rows are built, because the attribute interface below
    // points into it.
    const auto object = open<CxDbObject>(id, Access::read);
    const auto* bin = dynamic_cast<const IRvcAttributeBin*>(object.get());
    const auto* source =
        bin ? dynamic_cast<RvcAttrPropertySource*>(id.runtimeClass()->extension(desc<RvcAttrPropertySource>()))
            : nullptr;
    return source ? source->properties(*bin) : std::vector<PropertyGroup>();
}
