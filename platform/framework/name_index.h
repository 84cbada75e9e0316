// Objects by name.
#pragma once

#include "platform/host/db/object_id.h"

#include <string>
#include <string_view>
#include <unordered_map>

/// Finds objects by name; case does not count. Of several objects with one name the first added is found.
class NameIndex {
public:
    void add(std::string_view name, CxDbObjectId id);
    void clear() { ids_.clear(); }
    /// The object of this name; null when absent.
    CxDbObjectId find(std::string_view name) const;

private:
    std::unordered_map<std::string, CxDbObjectId> ids_;
};
