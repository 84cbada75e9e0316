// One baseline of an assembly: named groups of subassemblies that hang from it or from each other.
#pragma once

#include "platform/common/guid.h"
#include "platform/framework/object_reference.h"
#include "roadway/sections/point_identity.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class FieldList;
class RvcSubassemblyData;

/// One subassembly and the place where it hangs.
struct RvcAssemblyReferencePair {
    static constexpr int32_t lastPoint = PointIdentity::lastPoint, firstPoint = PointIdentity::firstPoint;

    double offset = 0, elevation = 0; // from the attachment point
    RvcObjectReference subassembly;
    RvcObjectReference parent; // empty: it hangs from the baseline
    int32_t pointIndex = 0;    // the point of the parent, as its layout numbers it; or one of those above
    PointIdentity point;       // the same point along the road, where it may have another number
    /// The erased subassemblies whose place it took, the last one first. What others say about these is for it.
    CxDbObjectIdArray replaced;

    bool operator==(const RvcAssemblyReferencePair&) const = default;
    void fields(FieldList& file);
};

/// Subassemblies in the order in which they run: parents stand before what hangs from them.
struct RvcAssemblySAGroup {
    std::string name;
    std::string secondText; // kept and filed only
    std::vector<RvcAssemblyReferencePair> entries;

    /// Adds a subassembly at the end, hanging from the baseline. False for an invalid id, unless null ids are allowed.
    bool addSubassembly(CxDbObjectId id, bool allowNull = false);
    /// Inserts a subassembly between an existing one and the first that hangs from it. False when it is there already.
    bool insertSubassemblyAfter(CxDbObjectId newId, CxDbObjectId existingId);
    /// Removes a subassembly. What hung from it then hangs from its parent, at the same place as far
    /// as the layout tells. Without a layout only the entry's own offsets are made up for.
    bool removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout = nullptr);

    // Edits of a chain. What hung from one subassembly hangs from the new one then, at the end that its side asks for.
    // False, and nothing changes, when the new one is there already or the old one is not.
    bool replaceSubassembly(CxDbObjectId oldId, CxDbObjectId newId);
    /// Inserts a subassembly. Above: between an existing one and what it hangs from; where that is the baseline, the
    /// new one becomes the first of the group. Below: between it and what hangs from exactly this point.
    bool insertSubassembly(CxDbObjectId existingId, CxDbObjectId newId, bool below, int32_t pointIndex);
    /// Hands over the listed subassemblies of the old parent. Nothing changes when the new parent does not open.
    void reattachSubassemblies(CxDbObjectId oldParentId, CxDbObjectId newParentId, const CxDbObjectIdArray& ids);

    /// The entry of a subassembly; null when the group does not have it.
    const RvcAssemblyReferencePair* findSubassemblyEntry(CxDbObjectId id) const;
    RvcAssemblyReferencePair* findSubassemblyEntry(CxDbObjectId id);
    bool setSubassemblyEntry(CxDbObjectId id, const RvcAssemblyReferencePair& entry);
    /// The subassemblies of the group, null ids too.
    CxDbObjectIdArray getSubassemblyIds() const;

    bool operator==(const RvcAssemblySAGroup&) const = default;
    void fields(FieldList& file);
};

/// A baseline with its groups. Their names compare exactly, and are unique as long as `addGroup` makes the groups.
struct RvcAssemblyBaseline {
    static constexpr uint32_t notMoved = 0xFFFFFFFF;

    double offset = 0, elevation = 0; // of an offset baseline: from the main one
    Guid guid = Guid::create();       // corridors know offset baselines by it; copies keep it
    std::string name;                 // the main baseline has none
    std::vector<RvcAssemblySAGroup> groups;

    const RvcAssemblySAGroup* findGroup(std::string_view groupName) const;
    RvcAssemblySAGroup* findGroup(std::string_view groupName);
    std::vector<std::string> getGroupNames() const;
    /// Gives a free name for a group: the name itself while it is free, else numbered: "Lane", "Lane (2)", "Lane (3)".
    std::string makeUniqueGroupName(std::string_view baseName) const;
    /// Adds a group and gives the name that it got.
    std::string addGroup(std::string_view baseName);
    /// Renames a group. False when there is no such group or the new name is taken.
    bool renameGroup(std::string_view oldName, std::string_view newName);
    bool removeGroup(std::string_view groupName);
    /// Moves a group by one place. Gives the new one; `notMoved`: there is no such group, or it stands at that end.
    uint32_t moveGroupDown(std::string_view groupName);
    uint32_t moveGroupUp(std::string_view groupName);

    /// Removes a subassembly. A group that loses its last one goes too.
    bool removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout = nullptr);
    /// The subassemblies group by group, null ids too.
    CxDbObjectIdArray getSubassemblyIds() const;

    bool operator==(const RvcAssemblyBaseline&) const = default;
    void fields(FieldList& file);

private:
    uint32_t moveGroup(std::string_view groupName, int by);
};
