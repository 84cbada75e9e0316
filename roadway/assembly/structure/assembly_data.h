// The structure of an assembly: which subassemblies hang where.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/geometry/point.h"
#include "roadway/assembly/structure/baseline.h"

#include <functional>
#include <map>
#include <optional>

/// The main baseline, by which the assembly is inserted, and the named offset baselines beside it.
///
/// Every result of a corridor keeps the structure that was applied. So copies share it until one of them is changed,
/// and changes go through the operations below; pointers that they give are good until the next change.
///
/// Where an operation takes the name of a baseline, the empty name means the main one. Searches go through the main
/// baseline, then the further ones, each group by group; the first hit counts.
class RvcAssemblyData {
public:
    /// Makes an empty structure. Its main baseline has a GUID of its own: so it is no default value, which all empty
    /// ones would share.
    RvcAssemblyData() : structure_(Structure()) {}

    // Baselines
    const RvcAssemblyBaseline& getMainBaseline() const { return structure_->main; }
    void setMainBaseline(const RvcAssemblyBaseline& baseline) { structure_.write().main = baseline; }
    const std::vector<RvcAssemblyBaseline>& offsetBaselines() const { return structure_->offsets; }
    uint32_t offsetBaselineCount() const { return offsetBaselines().size(); }
    /// The offset baseline at this place; null out of range.
    const RvcAssemblyBaseline* offsetBaselineAt(uint32_t index) const;
    bool setOffsetBaselineAt(uint32_t index, const RvcAssemblyBaseline& baseline);
    const RvcAssemblyBaseline* findOffsetBaseline(std::string_view name) const;
    const RvcAssemblyBaseline* getOffsetBaselineByGuid(const Guid& guid) const;
    /// Finds a baseline by name: the main one for an empty name, null when no further one has the name.
    const RvcAssemblyBaseline* findBaseline(std::string_view name) const;
    std::vector<std::string> getOffsetBaselineNames() const;
    /// Adds an offset baseline and gives its name: a taken one is numbered, "Offset", "Offset.2", "Offset.3".
    std::string addOffsetBaseline(std::string_view name, double offset, double elevation);
    /// Renames an offset baseline. Does not test whether the new name is free.
    bool renameOffsetBaseline(std::string_view oldName, std::string_view newName);
    /// Removes an offset baseline with its groups.
    bool removeOffsetBaseline(std::string_view name);

    // Groups of one baseline; the answers are those of RvcAssemblyBaseline. Without such a baseline: none, false, 0,
    // `notMoved`, an empty name.
    uint32_t groupCount(std::string_view baseline = {}) const;
    std::vector<std::string> getGroupNames(std::string_view baseline = {}) const;
    CxDbObjectIdArray getGroupSubassemblyIds(std::string_view groupName, std::string_view baseline = {}) const;
    std::string makeUniqueGroupName(std::string_view baseName, std::string_view baseline = {}) const;
    std::string addGroup(std::string_view baseName, std::string_view baseline = {});
    bool renameGroup(std::string_view oldName, std::string_view newName, std::string_view baseline = {});
    bool removeGroup(std::string_view groupName, std::string_view baseline = {});
    uint32_t moveGroupDown(std::string_view groupName, std::string_view baseline = {});
    uint32_t moveGroupUp(std::string_view groupName, std::string_view baseline = {});

    // Subassemblies
    struct Place {
        const RvcAssemblyReferencePair* entry = nullptr; // null: the structure does not have it
        const RvcAssemblySAGroup* group = nullptr;
        const RvcAssemblyBaseline* baseline = nullptr;
        bool isOnOffsetBaseline = false;
        explicit operator bool() const { return entry; }
    };
    Place findSubassembly(CxDbObjectId id) const;
    const RvcAssemblyReferencePair* findSubassemblyEntry(CxDbObjectId id) const { return findSubassembly(id).entry; }
    /// The point of a subassembly at which another one hangs, as (offset, elevation) from its own place; zero without
    /// such a point. The second argument is the entry of the one that hangs there.
    using AttachmentPoint = std::function<PlanVector(CxDbObjectId parent, const RvcAssemblyReferencePair& entry)>;
    /// The way from where a subassembly is drawn to its place in the assembly, as (offset, elevation): what its entry
    /// says, then the point at which it hangs, up the chain to the baseline. One on an offset baseline is measured from
    /// there, unless that is to be included. None when the structure does not have it or its chain runs in a circle.
    std::optional<PlanVector> shiftOf(CxDbObjectId id, bool includeOffsetBaselines,
                                      const AttachmentPoint& attachmentPoint) const;
    bool setSubassemblyEntry(CxDbObjectId id, const RvcAssemblyReferencePair& entry);
    bool addSubassembly(CxDbObjectId id, std::string_view groupName, std::string_view baseline = {},
                        bool allowNull = false);
    enum class AttachTo { lastPoint = 0, firstPoint = 1, givenPoint = 2 };
    /// Adds a subassembly at the end of the group of an existing one, hanging from it.
    bool attachSubassembly(CxDbObjectId newId, CxDbObjectId existingId, AttachTo at, int32_t pointIndex = 0);
    /// Inserts a subassembly between an existing one and the first one that hangs from it.
    bool insertSubassemblyAfter(CxDbObjectId newId, CxDbObjectId existingId);
    /// An erased subassembly, and the one that has its place now.
    struct Replacement {
        CxDbObjectId old, now;
    };
    /// Lists the subassemblies that were replaced, however often. Of several at one place the last one comes first.
    std::vector<Replacement> getReplacements() const;
    /// Removes a subassembly. What hung from it stays in place, see RvcAssemblySAGroup.
    bool removeSubassembly(CxDbObjectId id, const RvcSubassemblyData* layout = nullptr);
    /// Adds the subassemblies that only another structure of the same assembly has, where they hang there.
    void addMissing(const RvcAssemblyData& other);
    // Edits in the group of the existing subassembly; see RvcAssemblySAGroup.
    bool replaceSubassembly(CxDbObjectId oldId, CxDbObjectId newId);
    bool insertSubassembly(CxDbObjectId existingId, CxDbObjectId newId, bool below, int32_t pointIndex);

    /// The subassemblies of the main baseline, then of each further one; null ids too.
    CxDbObjectIdArray getSubassemblyIds() const;
    CxDbObjectIdArray getBaselineSubassemblyIds(std::string_view baseline) const;
    /// The subassemblies by the name of their baseline; the main one has the empty name.
    std::map<std::string, CxDbObjectIdArray> getSubassemblyIdsByBaseline() const;

    // The codes in the layouts of all subassemblies, each once
    std::vector<std::string> getPointCodes() const;
    std::vector<std::string> getLinkCodes() const;
    std::vector<std::string> getShapeCodes() const;

    bool operator==(const RvcAssemblyData&) const = default;
    /// Whether both are copies of one structure, unchanged since. False doesn't say that they differ.
    bool isSharedWith(const RvcAssemblyData& other) const { return structure_.isSharedWith(other.structure_); }
    void fields(FieldList& file);

private:
    struct Structure {
        RvcAssemblyBaseline main;
        std::vector<RvcAssemblyBaseline> offsets;
        bool operator==(const Structure&) const = default;
        void fields(FieldList& file);
    };
    RvcAssemblyBaseline* changeBaseline(std::string_view name);
    RvcAssemblyBaseline& changeBaseline(const Place& place);
    RvcAssemblySAGroup& changeGroup(const Place& place);

    CopyOnWrite<Structure> structure_;
};
