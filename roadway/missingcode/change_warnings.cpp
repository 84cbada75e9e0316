#include "roadway/missingcode/change_warnings.h"

#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/services/event_log.h"
#include "platform/settings/name_templates.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/common/events.h"
#include "roadway/missingcode/subassembly_groups.h"

#include <algorithm>

using namespace RvcZBRSubassemblyPathUtils;

namespace {

std::string namesOf(const std::set<CxDbObjectId>& ids) {
    std::vector<std::string> names;
    for (const CxDbObjectId id : ids)
        names.push_back(nameOf(id));
    std::ranges::sort(names);
    return join(names);
}

std::string subassemblyNames(const CxDbObjectIdArray& ids) {
    std::set<std::string> names;
    for (const CxDbObjectId id : ids)
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read))
            names.insert(subassembly->subassemblyName());
    return join({names.begin(), names.end()});
}

void print(const ResourceText& text) { cxutPrintf("%s\n", resourceText(text).c_str()); }

/// Tells the user which of the subassemblies have code in this state, and who uses them.
void report(const std::set<CxDbObjectId>& ids, CodeFileState state, RvcEvent::Kind kind, const ResourceText& header,
            const ResourceText& item) {
    CxDbObjectIdArray concerned;
    for (const CxDbObjectId id : ids) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (subassembly && subassembly->getCodeFileState() == state) concerned.push_back(id);
    }
    if (concerned.empty()) return;
    print(header);
    for (const SubassembliesAtCallback& group : GroupSubassembliesByCallback(concerned)) {
        const auto users = group.consumingAssembliesAndCorridors();
        postEvent(rebuildEvent(kind, resourceText(item, group.displayText, namesOf(users.assemblies),
                                                  namesOf(users.corridors), subassemblyNames(group.subassemblies),
                                                  group.assemblyFile.text())),
                  group.subassemblies.front().database());
    }
}

} // namespace

CodeWarningScope::CodeWarningScope() { RvcSAChangeTracker::Instance().startTracking(); }
CodeWarningScope::~CodeWarningScope() { RvcSAChangeTracker::Instance().stopTracking(issueWarnings); }

void issueWarnings(const RvcSAChangeTracker& tracker) {
    constexpr ResourceText missingItem{1804}, missing{1805}, upgradedItem{1806}, upgraded{1807}, onNetwork{1808};
    report(tracker.missing(), CodeFileState::missing, RvcEvent::warning, missing, missingItem);
    report(tracker.autoUpgraded(), CodeFileState::asStored, RvcEvent::information, upgraded, upgradedItem);
    if (tracker.isNetworkLocationDetected()) print(onNetwork);
}
