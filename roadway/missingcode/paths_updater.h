// Finding the code of subassemblies again whose files have moved. Only other modules do this, for their users.
#pragma once

#include "roadway/missingcode/subassembly_groups.h"

#include <functional>

/// Lists the groups of a drawing whose code is missing. The user leads one of them to a package; others whose package
/// lies in that folder or below it follow by themselves. Nothing in the drawing changes before `finalize`, and what is
/// still missing then can be led to its code later.
class RvcZBRSubassemblyPathsUpdater {
public:
    struct Item : RvcZBRSubassemblyPathUtils::SubassembliesAtCallback {
        bool inSelection = false; // one of them belongs to what the user has chosen
        bool isZbrGroup = false;  // generated code; only that can be replaced
        bool replaced = false;    // `assemblyFile` is the new package
    };

    void setItemsChangedCb(std::function<void()> changed) { itemsChanged_ = std::move(changed); }
    /// Looks at the disk again and lists the groups. Without ids of subassemblies, assemblies or corridors everything
    /// counts as chosen; a null drawing means the working one.
    void initialize(CxDbDatabase* drawing, const CxDbObjectIdArray& chosen);
    /// The listed groups: generated code first, and in each kind what the user has chosen first.
    const std::vector<Item>& items() const { return items_; }
    /// Leads an item to a package. Tells the user when that lacks the code, and asks when it holds another version.
    void replacePath(size_t item, const RvcFilename& package);
    /// Stores the new paths and lays the subassemblies out anew. Gives the number of items that are done; they leave
    /// the list. One with a subassembly that cannot be written to stays.
    int finalize();

private:
    void lead(Item& item, const RvcFilename& package, const std::string& version);
    void followInto(const RvcFilename& folder);

    CxDbDatabase* drawing_ = nullptr;
    std::vector<Item> items_;
    std::function<void()> itemsChanged_;
};
