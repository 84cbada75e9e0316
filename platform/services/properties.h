// Property lists: what a panel shows of an object, and what a user may change there.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/services/application_parts.h"

#include <string>
#include <string_view>
#include <vector>

struct PropertyRow {
    ObjectProperty property; // ask or set it with its context
    std::string name, value; // in words
    std::string description; // which part of the object it belongs to, or what it is for
    bool isReadOnly = false;
};
/// The rows that stand under one heading.
struct PropertyGroup {
    std::string heading;
    std::vector<PropertyRow> rows;
};

/// Makes the property lists for the objects of a class, whose extension it is.
class RvcAttrPropertySource : public CxRxObject {
public:
    explicit RvcAttrPropertySource(std::string_view name) : name_(name) {}

    /// The name under which the class has its properties, like "RvcAssembly".
    const std::string& name() const { return name_; }
    /// The properties that the object lists, as far as it answers them and they have a name. They stand under the
    /// heading of their definition, in the order in which the object lists them. What does not apply can only be read.
    virtual std::vector<PropertyGroup> properties(const IRvcAttributeBin& object) const;

private:
    std::string name_;
};

/// Gives a class its property lists as long as an application is announced: a static object of its module.
template <class Extended, class Source> class RvcDynamicPropertiesManagerT : public ApplicationPart {
public:
    RvcDynamicPropertiesManagerT(std::string_view application, std::string_view name)
        : ApplicationPart(application),
          name_(name) {}
    void install() override {
        if (desc<Extended>()) desc<Extended>()->addX(desc<RvcAttrPropertySource>(), std::make_unique<Source>(name_));
    }
    void uninstall() override {
        if (desc<Extended>()) desc<Extended>()->delX(desc<RvcAttrPropertySource>());
    }

private:
    std::string name_;
};

/// The property list of an object, by the source of its class or of the nearest one above it. Empty: nobody offers any.
std::vector<PropertyGroup> propertiesOf(CxDbObjectId object);
