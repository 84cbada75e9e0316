#pragma once

#include "platform/services/properties.h"

#include <map>

/// What the property list of an object shows, by the names of the properties.
inline std::map<std::string, std::string> propertyValues(CxDbObjectId id) {
    std::map<std::string, std::string> values;
    for (const PropertyGroup& group : propertiesOf(id))
        for (const PropertyRow& row : group.rows)
            values[row.name] = row.value;
    return values;
}
