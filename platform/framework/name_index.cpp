#include "platform/framework/name_index.h"

#include "platform/common/text.h"

void NameIndex::add(std::string_view name, CxDbObjectId id) { ids_.try_emplace(lowerCase(name), id); }

CxDbObjectId NameIndex::find(std::string_view name) const {
    auto found = ids_.find(lowerCase(name));
    return found == ids_.end() ? CxDbObjectId() : found->second;
}
