/*
 * Keeps the objects that speak for shared classes, one for each offered name, and finds them by
 * the class that the object itself reports. The name of an offer serves only to replace or
 * withdraw it; a lookup does not compare it.
 */
#include "platform/services/project_store.h"

#include "platform/common/reset.h"
#include "platform/common/text.h"

#include <algorithm>

RvcFilename RvcPseShareObjectBase::itemFilePath() const {
    RvcFilename path = project.root;
    // With the folders "A", "" and "C" the path is root/A/C.
    for (const std::string& folder : project.folders)
        if (!folder.empty()) path = path / folder;
    return path;
}

void ProjectStore::offer(std::string_view name, const Maker& make) {
    // Dropping the earlier offer first keeps a name from standing in the list twice.
    withdraw(name);
    offered_.emplace_back(name, make());
}

void ProjectStore::withdraw(std::string_view name) {
    std::erase_if(offered_, [&](const auto& each) { return each.first == name; });
}

RvcPseShareObjectBase* ProjectStore::find(std::string_view sharedClass) const {
    const auto found = std::ranges::find_if(
        offered_, [&](const auto& each) { return sameText(each.second->sharedClassName(), sharedClass); });
    return found == offered_.end() ? nullptr : found->second.get();
}

ProjectStore& projectStore() { return globalState<ProjectStore>(); }
