// What users want to know about objects: sets of named values that any object may have.
//
// A definition names the properties and stands in the drawing; each object with such a set has its own values. A set
// belongs to its object: it is filed, copied, undone and erased with it.
#pragma once

#include "platform/host/db/object.h"
#include "platform/host/db/tables.h"

#include <map>
#include <string>
#include <vector>

struct PropertyDefinition {
    std::string name, description;
    /// What the value is read from: "Volume", of a solid, in cubic units of the drawing. Empty: it is a text that is
    /// set.
    std::string automatic;
    void fields(FieldList& file);
};

class PropertySetDefinition : public CxDbObject {
public:
    std::vector<std::string> appliesTo; // names of classes
    std::vector<PropertyDefinition> properties;

    const PropertyDefinition* find(std::string_view name) const;
    void fields(FieldList& file) override;
};

class PropertySet : public CxDbObject {
public:
    explicit PropertySet(CxDbObjectId definition = {}) : definition_(definition) {}

    CxDbObjectId definition() const { return definition_; }
    /// The text of a property; empty when it was never set, also for one that the definition gained later.
    std::string text(std::string_view name) const;
    /// Sets the text of a property. False: the definition has no such property, or that is automatic.
    bool setText(std::string_view name, std::string text);

    void fields(FieldList& file) override;

private:
    CxDbObjectId definition_;
    std::map<std::string, std::string, std::less<>> texts_;
};

/// All definitions of the drawing by name, made when it has none yet.
Opened<ObjectDictionary> propertySetDefinitions(CxDbDatabase& drawing);

/// Gives the object a set, unless it has it. eNotApplicable: the definition is not for its class. Needs write access.
Crvx::ErrorStatus addPropertySet(CxDbObject& object, CxDbObjectId definition);
/// The object's set of this definition; null: it has none.
CxDbObjectId propertySet(const CxDbObject& object, CxDbObjectId definition);
CxDbObjectIdArray propertySets(const CxDbObject& object);
