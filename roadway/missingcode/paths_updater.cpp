#include "roadway/missingcode/paths_updater.h"

#include "platform/common/text.h"
#include "platform/files/files.h"
#include "platform/host/db/database.h"
#include "platform/services/user_interface.h"
#include "roadway/assembly/assembly.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/codefiles/file_info_cache.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

using namespace RvcZBRSubassemblyPathUtils;
using Item = RvcZBRSubassemblyPathsUpdater::Item;

namespace {

bool isMissing(CxDbObjectId id) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    return subassembly && subassembly->codeKind() == SubassemblyCodeKind::dotNet &&
           subassembly->getCodeFileState() == CodeFileState::missing;
}

/// Whether the package holds the class and, for a code pair, the very library of the pair.
bool hasCode(const PackagedSubassembly& package, const RvcFilename& file, const std::string& className) {
    return package && className == package.className && IsZBRSubassemblyFilePattern(file) &&
           (!isCodePair(file) || sameText(file.title(), RvcFilename(package.assembly).title()));
}

/// The hash of the code that the subassemblies of a group ran last; none when it differs between them.
std::optional<std::string> commonHash(const Item& item) {
    std::set<std::string> hashes;
    for (const CxDbObjectId id : item.subassemblies)
        if (const auto subassembly = open<RvcDbSubassembly>(id, Access::read))
            hashes.insert(subassembly->storedCodeFileHash());
    return hashes.size() == 1 ? std::optional(*hashes.begin()) : std::nullopt;
}

/// Visits packages below a folder until one visit answers false. A folder that cannot be read has none.
bool walkPackages(const RvcFilename& folder, const std::function<bool(const RvcFilename&)>& visit) {
    return std::ranges::all_of(RvcWin32Utils::entries(folder, "*"), [&](const RvcWin32Utils::FolderEntry& entry) {
        return entry.isFolder ? walkPackages(entry.path, visit) : !IsPKTFile(entry.path) || visit(entry.path);
    });
}

int ask(std::string_view dialog, const std::vector<std::pair<std::string, std::string>>& texts = {}) {
    const auto* services = service<RvcBaseServices>();
    return services && services->taskDialog ? services->taskDialog(dialog, texts) : 0;
}

/// Lets the subassembly run its class from the package; false when the subassembly cannot be written to.
bool runFrom(CxDbObjectId id, const RvcFilename& package) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::write);
    if (!subassembly) return false;
    const bool isSameCode = subassembly->storedCodeFileHash() == RvcSAFileInfoCache::Instance().getHashForFile(package);
    subassembly->setAssemblyAndClassName({package, subassembly->getAssemblyAndClassName().className});
    subassembly->runInLayout();
    if (isSameCode) subassembly->changed(Change::drawnAnew); // roads that are built with it stay as they are
    return true;
}

} // namespace

void RvcZBRSubassemblyPathsUpdater::initialize(CxDbDatabase* drawing, const CxDbObjectIdArray& chosen) {
    drawing_ = drawing ? drawing : CxDbDatabase::working();
    items_.clear();
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();

    CxDbObjectIdArray missing = RvcDbSubassembly::getAllSubassemblyIds(drawing_);
    std::erase_if(missing, std::not_fn(isMissing));
    const std::set<CxDbObjectId> selection = subassembliesOf(chosen);
    for (SubassembliesAtCallback& group : GroupSubassembliesByCallback(missing)) {
        Item item{std::move(group)};
        item.inSelection = selection.empty() || std::ranges::any_of(item.subassemblies, [&](CxDbObjectId id) {
                               return selection.contains(id);
                           });
        item.isZbrGroup = IsZBRSubassemblyFilePattern(item.assemblyFile);
        items_.push_back(std::move(item));
    }
    std::ranges::stable_sort(items_, std::greater(),
                             [](const Item& item) { return std::pair(item.isZbrGroup, item.inSelection); });
}

void RvcZBRSubassemblyPathsUpdater::replacePath(size_t index, const RvcFilename& package) {
    if (index >= items_.size()) return;
    Item& item = items_[index];
    const auto held = IsPKTFile(package) ? GetSAInfoFromPKTFile(package) : PackagedSubassembly();
    if (!hasCode(held, item.assemblyFile, item.className)) {
        ask("Subassembly.ReplaceSubassemblyPath_IncompatiblePKTFile");
        return;
    }
    const std::string hash = CalculateMD5Hash(package);
    const bool isOther = std::ranges::any_of(item.subassemblies, [&](CxDbObjectId id) {
        const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
        const std::string old = subassembly ? subassembly->storedCodeFileHash() : "";
        return !old.empty() && old != hash;
    });
    constexpr int confirmed = 1;
    if (isOther && ask("Subassembly.ReplaceSubassemblyPath_DifferentPKTFile",
                       {{"OldFileName", item.assemblyFile.text()}, {"NewFileName", package.text()}}) != confirmed)
        return;
    lead(item, package, held.version);
    followInto(package.folder());
    if (itemsChanged_) itemsChanged_();
}

void RvcZBRSubassemblyPathsUpdater::lead(Item& item, const RvcFilename& package, const std::string& version) {
    item.assemblyFile = package;
    item.updatePktFileAndVersion(version);
    item.replaced = true;
}

/// Leads the items that are still missing to their packages: to that of their name in the folder, else to the very one
/// that they ran last, under whatever name it lies there or further down.
void RvcZBRSubassemblyPathsUpdater::followInto(const RvcFilename& folder) {
    struct Candidate {
        Item* item;
        std::string hash; // empty: never run
    };
    std::vector<Candidate> candidates;
    for (Item& item : items_) {
        const auto hash = item.replaced || !item.isZbrGroup ? std::nullopt : commonHash(item);
        // A code pair that ran has the hash of its library, which no package has: users would wait for a vain search
        if (hash && (IsPKTFile(item.assemblyFile) || hash->empty())) candidates.push_back({&item, *hash});
    }
    const auto take = [&](const Candidate& candidate, const RvcFilename& package) {
        const PackagedSubassembly held = GetSAInfoFromPKTFile(package);
        if (!hasCode(held, candidate.item->assemblyFile, candidate.item->className)) return false;
        lead(*candidate.item, package, held.version);
        return true;
    };

    std::erase_if(candidates, [&](const Candidate& candidate) {
        const RvcFilename package = folder / candidate.item->packageFile;
        return RvcWin32Utils::fileExists(package) &&
               (candidate.hash.empty() || candidate.hash == CalculateMD5Hash(package)) && take(candidate, package);
    });
    std::erase_if(candidates, [](const Candidate& candidate) { return candidate.hash.empty(); });
    if (candidates.empty()) return;
    walkPackages(folder, [&](const RvcFilename& package) {
        const std::string hash = CalculateMD5Hash(package);
        std::erase_if(candidates,
                      [&](const Candidate& candidate) { return candidate.hash == hash && take(candidate, package); });
        return !candidates.empty();
    });
}

int RvcZBRSubassemblyPathsUpdater::finalize() {
    // A file that came back while the user was choosing is there from now on
    RvcSAFileInfoCache::Instance().clearCacheToSyncManualChanges();
    std::set<CxDbObjectId> assemblies;
    const auto isDone = [&](const Item& item) {
        if (!item.replaced) return false;
        bool all = true;
        for (const CxDbObjectId id : item.subassemblies) {
            if (runFrom(id, item.assemblyFile))
                assemblies.insert(open<RvcDbSubassembly>(id, Access::read)->assemblyId());
            else
                all = false;
        }
        return all;
    };
    const size_t done = std::erase_if(items_, isDone);
    for (const CxDbObjectId id : assemblies)
        if (const auto assembly = open<RvcDbAssembly>(id, Access::write)) assembly->updateSubassemblyLayouts();
    return static_cast<int>(done);
}
