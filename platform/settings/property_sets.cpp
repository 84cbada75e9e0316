/*
 * Holds texts for the properties of an object, with the definition deciding which names can be set
 * and which are worked out from the object at each request. A set is owned by its object and
 * points to its definition; it is found again by going through what the object owns. The
 * definitions stand in a dictionary under the drawing's named objects.
 */
#include "platform/settings/property_sets.h"

#include "platform/host/db/database.h"
#include "platform/settings/units.h"
#include "platform/solid/solid_entity.h"

#include <algorithm>

void PropertyDefinition::fields(FieldList& file) {
    file.value(name);
    file.value(description);
    file.value(automatic);
}

const PropertyDefinition* PropertySetDefinition::find(std::string_view name) const {
    // Letter case counts, and the first of equal names wins. The pointer leads into `properties`,
    // so it is good only until that list changes.
    const auto found = std::ranges::find(properties, name, &PropertyDefinition::name);
    return found == properties.end() ? nullptr : &*found;
}

void PropertySetDefinition::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.list(appliesTo);
    file.list(properties);
}

[[maybe_unused]] static const CxRxClass* const registered[]{
    registerClass({"PropertySetDefinition", "CxDbObject", "TES_PROPERTY_SET_DEF", 25, 0, make<PropertySetDefinition>}),
    registerClass({"PropertySet", "CxDbObject", "TES_PROPERTY_SET", 25, 0, make<PropertySet>}),
};

namespace {

std::string automaticText(const std::string& source, CxDbObjectId object) {
    // An unknown source, an object without a body and a body that is not solid all give "", not an
    // error.
    const auto solid = open<BodyEntity>(object, Access::read);
    if (source != "Volume" || !solid || !solid->body().isSolid()) return {};
    return formatValue(solid->body().volume(), {}) + " " + unitSign(linearUnit(object.database())) + "³";
}

} // namespace

std::string PropertySet::text(std::string_view name) const {
    assertReadEnabled();
    const auto definition = open<PropertySetDefinition>(definition_, Access::read);
    const PropertyDefinition* property = definition ? definition->find(name) : nullptr;
    // A text stored before the property became automatic stays in texts_ but is hidden here. If
    // the definition cannot be opened or lacks the name, a stored text is still given.
    if (property && !property->automatic.empty()) return automaticText(property->automatic, ownerId());
    const auto found = texts_.find(name);
    return found == texts_.end() ? std::string() : found->second;
}

bool PropertySet::setText(std::string_view name, std::string text) {
    const auto definition = open<PropertySetDefinition>(definition_, Access::read);
    const PropertyDefinition* property = definition ? definition->find(name) : nullptr;
    if (!property || !property->automatic.empty()) return false;
    const auto found = texts_.find(name);
    // Setting the same text again succeeds before write access is demanded, so it does not count
    // as a change.
    if (found != texts_.end() && found->second == text) return true;
    assertWriteEnabled();
    texts_.insert_or_assign(std::string(name), std::move(text));
    return true;
}

void PropertySet::fields(FieldList& file) {
    CxDbObject::fields(file);
    file.hardPointer(definition_);
    file.map(texts_);
}

Opened<ObjectDictionary> propertySetDefinitions(CxDbDatabase& drawing) {
    constexpr std::string_view name = "TES_PROPERTY_SET_DEFS";
    auto root = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    if (!root) return root.status();
    const CxDbObjectId known = root->find(name);
    // The dictionary is made on the first request, which is why the root is opened for write even
    // when only a lookup follows.
    return known.isNull() ? root->set(name, std::make_unique<ObjectDictionary>())
                          : open<ObjectDictionary>(known, Access::write);
}

CxDbObjectIdArray propertySets(const CxDbObject& object) {
    CxDbObjectIdArray sets = livingOf(object.ownedObjects());
    // Compares the exact class: a set of a derived class would be left out.
    std::erase_if(sets, [](CxDbObjectId id) { return id.runtimeClass() != desc<PropertySet>(); });
    return sets;
}

CxDbObjectId propertySet(const CxDbObject& object, CxDbObjectId definition) {
    for (const CxDbObjectId id : propertySets(object))
        if (open<PropertySet>(id, Access::read)->definition() == definition) return id;
    return {};
}

Crvx::ErrorStatus addPropertySet(CxDbObject& object, CxDbObjectId definition) {
    // Comes before the class check, so a set that is there already gives eOk even if the
    // definition no longer lists the class. It also keeps an object to one set for each
    // definition.
    if (!propertySet(object, definition).isNull()) return Crvx::eOk;
    const auto opened = open<PropertySetDefinition>(definition, Access::read);
    if (!opened) return opened.status();
    // The object's own class name must be listed; naming a parent class does not cover the classes
    // below it.
    if (!std::ranges::count(opened->appliesTo, object.isA()->name())) return Crvx::eNotApplicable;
    // The object becomes the owner, which is where propertySets() looks and what text() measures
    // through ownerId().
    return object.database()->add(std::make_unique<PropertySet>(definition), object.objectId()).status();
}
