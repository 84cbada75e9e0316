/*
 * Turns what the change tracker has gathered about the code of subassemblies into messages.
 * Missing and upgraded code takes one path: subassemblies whose state still fits are grouped by
 * file and class, a header goes to the command line, and each group becomes one event. Lost values
 * are posted for each subassembly, and the network notice is only printed. The scope class starts
 * the tracking and hands `issueWarnings` over when it stops.
 */
#include "roadway/missingcode/change_warnings.h"

#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "platform/services/event_log.h"
#include "platform/settings/name_templates.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/common/events.h"
#include "roadway/missingcode/subassembly_groups.h"
#include "roadway/subassembly/run/run_code.h"

#include <set>
#include <utility>

using namespace RvcZBRSubassemblyPathUtils;

namespace {

/// Lists names; "none" when there are none.
std::string listed(const std::set<std::string>& names) {
    // The set has already sorted the names and dropped repeated ones, so two objects of one name
    // are listed once.
    constexpr ResourceText none{1891};
    std::vector<std::string> quoted;
    for (const std::string& name : names)
        quoted.push_back("\"" + name + "\"");
    return quoted.empty() ? resourceText(none) : join(quoted);
}

std::string namesOf(const std::set<CxDbObjectId>& ids) {
    std::set<std::string> names;
    for (const CxDbObjectId id : ids)
        names.insert(nameOf(id));
    return listed(names);
}

std::string subassemblyNames(const CxDbObjectIdArray& ids) {
    std::set<std::string> names;
    for (const CxDbObjectId id : ids)
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read))
            names.insert(subassembly->subassemblyName());
    return listed(names);
}

void print(const ResourceText& text) { cxutPrintf("%s\n", resourceText(text).c_str()); }

/// Tells the user which of the subassemblies have code in this state, and who uses them. Why code cannot be loaded is
/// said once for all classes of a file: `further` says the rest.
void report(const std::set<CxDbObjectId>& ids, CodeFileState state, RvcEvent::Kind kind, const ResourceText& header,
            const ResourceText& item, const ResourceText& further) {
    // The state is asked again now, since the tracker's ids tell only what was seen during the
    // operation. If none is left, not even the header appears.
    CxDbObjectIdArray concerned;
    for (const CxDbObjectId id : ids) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        if (subassembly && subassembly->getCodeFileState() == state) concerned.push_back(id);
    }
    if (concerned.empty()) return;
    print(header);
    std::string said;
    for (const SubassembliesAtCallback& group : GroupSubassembliesByCallback(concerned)) {
        const auto users = group.consumingAssembliesAndCorridors();
        // The first subassembly speaks for its group, as all in it share file and class.
        const std::string reason = whyCodeCannotRun(*open<RvcDbSubassembly>(group.subassemblies.front(), Access::read));
        // `exchange` stores the new reason and answers the one before, so only neighbouring groups
        // are compared. That is enough because groups come sorted by file, then class. Reasons R,
        // R, S give item, further, item; an empty reason leaves `said` as it was.
        const bool isSaid = !reason.empty() && std::exchange(said, reason) == reason;
        // Both texts get the same arguments in the same order, so a change here concerns each
        // resource text that is passed in.
        postEvent(rebuildEvent(kind, resourceText(isSaid ? further : item, group.displayText, namesOf(users.assemblies),
                                                  namesOf(users.corridors), subassemblyNames(group.subassemblies),
                                                  group.className, reason)),
                  group.subassemblies.front().database());
    }
}

} // namespace

CodeWarningScope::CodeWarningScope() { RvcSAChangeTracker::Instance().startTracking(); }
CodeWarningScope::~CodeWarningScope() { RvcSAChangeTracker::Instance().stopTracking(issueWarnings); }

void issueWarnings(const RvcSAChangeTracker& tracker) {
    constexpr ResourceText missingItem{1804}, missing{1805}, upgradedItem{1806}, upgraded{1807}, onNetwork{1808},
        furtherMissing{1893};
    report(tracker.missing(), CodeFileState::missing, RvcEvent::warning, missing, missingItem, furtherMissing);
    // The same text serves twice, so upgraded code reads alike whether or not a reason was said
    // before.
    report(tracker.autoUpgraded(), CodeFileState::asStored, RvcEvent::information, upgraded, upgradedItem,
           upgradedItem);
    // Values belong to a single subassembly, so there is no grouping here and no check of the
    // code's state.
    for (const auto& [id, values] : tracker.lostValues())
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read)) {
            constexpr ResourceText valuesAreLost{1899};
            const std::string text = resourceText(valuesAreLost, subassembly->subassemblyName(), values);
            postEvent(rebuildEvent(RvcEvent::warning, text), subassembly->database());
        }
    if (tracker.isNetworkLocationDetected()) print(onNetwork);
}
