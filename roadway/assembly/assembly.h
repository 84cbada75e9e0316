// An assembly: the cross-section of a road, put together from subassemblies, as an object of a drawing.
//
// Its structure says which subassemblies hang where. Applied at a station, it runs them one after the other; their
// cross-sections end up in the roadway state of the drawing.
//
// Subassemblies are drawing objects of their own and belong to one assembly at most. Edits of the structure take them
// in and let them go; an edit that is refused answers false, nothing or an empty name, and changes nothing.
//
// Where an operation takes the name of a baseline, the empty name means the main one.
#pragma once

#include "platform/entities/entity.h"
#include "platform/framework/marker_tables.h"
#include "platform/framework/name_index.h"
#include "roadway/assembly/structure/assembly_data.h"
#include "roadway/sections/code_switches.h"
#include "roadway/sections/roadway_params.h"
#include "roadway/sections/run_status.h"

#include <algorithm>
#include <memory>
#include <optional>

class AssemblyRun;
class RvcDbAssembly;

/// The kind of road that an assembly is made for. Drawings keep these numbers.
enum class AssemblyType : uint32_t {
    undividedCrowned = 1,
    undividedPlanar = 2,
    dividedCrowned = 3,
    dividedPlanar = 4,
    other = 5,
    railway = 6,
};

enum class AssemblySide { right = 0, left = 1, none = 2, mixed = 3 };

/// Where an assembly is applied, and with what.
struct ApplyRequest {
    /// The targets of a region by subassembly.
    using Targets = std::map<CxDbObjectId, RvcVantrelRoadwayParams>;

    double station = 0;
    CxDbObjectId alignmentId, profileId;
    const Targets& targets;
    std::string baselineName = {}; // of the subassemblies that run
    /// Whether the superelevation of the alignment lifts no groups.
    bool suppressAxisOfRotation = false;
};

/// What was drawn under a graphics marker.
struct AssemblyMarker {
    enum Kind : uint32_t { origin = 0, mainLine = 1, mainPoint = 2, offsetLine = 3, offsetPoint = 4 };
    RvcAssemblyBaseline baseline;
    bool isOffsetBaseline = false;
    Kind kind = origin;
};

/// The data of an assembly, and the work on it.
class RvcImpAssembly : public RvcImpGeo {
public:
    using GS_MARKER_INFO = AssemblyMarker; // the name by which other modules know it

    RvcImpAssembly();
    ~RvcImpAssembly() override;

    // ---- The data
    CxDbObjectId styleId, codeSetStyleId;
    RvcAssemblyData structure;
    AssemblyType type = AssemblyType::other;
    CodeSwitches codeSwitches; // for all its subassemblies
    bool drawable = true;
    bool rotatedForDisplay = false; // not filed
    bool insertionGripMovesBaseline = false;
    MarkerTables<AssemblyMarker> markers{0x5000000}; // not filed
    bool lacksHistory = false; // the structure comes from an old drawing: nobody has noted in it what was replaced

    /// The assembly that has this data; null without one.
    RvcDbAssembly* assembly() const;

    // ---- Applying, see apply.cpp
    Crvx::ErrorStatus applyAtStation(const ApplyRequest& request, RvcSubassemblyRunStatus& status) const;
    /// Closes the subassemblies that were opened to be applied.
    void endRun() const;

    // ---- Framework
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
    void setDatabaseDefaults() override;
    /// Brings back the subassemblies that were erased with the assembly.
    Crvx::ErrorStatus erased(bool erasing) override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;
    void list() const override;
    void dropMarkers(int64_t viewKey) override { markers.drop(viewKey); }
    Crvx::ErrorStatus objectsAt(int64_t marker, const CxRxClass* ofClass, CxDbObjectIdArray& styles) const override;

private:
    mutable std::unique_ptr<AssemblyRun> run_;
};

class RvcDbAssembly : public RvcDbBridgeImpl<RvcDbGeo, RvcImpAssembly> {
public:
    using AttachTo = RvcAssemblyData::AttachTo;

    // ---- The assemblies of a drawing, by default of the working one
    static CxDbObjectIdArray getAllAssemblyIds(CxDbDatabase* database = nullptr);
    /// Finds an assembly by its name; letter case does not count.
    static CxDbObjectId FindAssemblyByName(std::string_view name, CxDbDatabase* database = nullptr);

    // ---- Applying
    /// Runs the subassemblies of one baseline for the structure that the roadway state of the drawing holds; who calls
    /// has described the place there. Their cross-sections and events stay there too; what they ask of the rebuild is
    /// added to `status`. Always eOk.
    ///
    /// Subassemblies stay open until the assembly closes: keep it open for a whole region.
    virtual Crvx::ErrorStatus applyAtStation(const ApplyRequest& request, RvcSubassemblyRunStatus& status) const;

    // ---- Names. Unique in the drawing: "Road", "Road (2)"
    /// Names the assembly; a name that is taken gets a number. False: it is no valid name, and the old one stays.
    bool setName(std::string_view name);
    /// What `setName` would store; nothing when it would refuse.
    std::optional<std::string> makeUniqueName(std::string_view name) const;

    // ---- Structure: the answers are those of RvcAssemblyData
    const RvcAssemblyData& getAssemblyData() const;
    void setAssemblyData(const RvcAssemblyData& structure);
    const RvcAssemblyBaseline& getMainBaseline() const { return getAssemblyData().getMainBaseline(); }
    const RvcAssemblyBaseline* getOffsetBaseline(std::string_view name) const {
        return getAssemblyData().findOffsetBaseline(name);
    }
    const RvcAssemblyBaseline* getOffsetBaselineByGuid(const Guid& guid) const {
        return getAssemblyData().getOffsetBaselineByGuid(guid);
    }
    std::vector<std::string> getGroupNames(std::string_view baseline = {}) const {
        return getAssemblyData().getGroupNames(baseline);
    }
    CxDbObjectIdArray getGroupSubassemblyIds(std::string_view group, std::string_view baseline = {}) const {
        return getAssemblyData().getGroupSubassemblyIds(group, baseline);
    }
    /// The subassemblies of all baselines, group by group.
    CxDbObjectIdArray getSubassemblyIdsByGroup() const { return getAssemblyData().getSubassemblyIds(); }
    RvcAssemblyData::Place getSubassemblyEntry(CxDbObjectId subassembly) const {
        return getAssemblyData().findSubassembly(subassembly);
    }
    /// The parent, its parent, and so on up to the one that hangs from the baseline.
    CxDbObjectIdArray getParentChain(CxDbObjectId subassembly) const;

    // ---- Editing the structure
    /// Changes where a subassembly hangs.
    bool setSubassemblyEntry(CxDbObjectId subassembly, const RvcAssemblyReferencePair& entry);
    /// Adds a subassembly at the end of a group, hanging from the baseline.
    bool addSubassembly(CxDbObjectId newId, std::string_view group, std::string_view baseline = {});
    /// Adds a subassembly that hangs from an existing one.
    bool attachSubassembly(CxDbObjectId newId, CxDbObjectId existingId, AttachTo at, int32_t pointIndex = 0);
    std::string addGroup(std::string_view baseName, std::string_view baseline = {});
    /// Adds an offset baseline and gives the name that it got.
    std::string addOffsetBaseline(std::string_view name, double offset, double elevation);

    // ---- Layout: the assembly as it lies in the drawing
    /// Gives the way from the cross-section of a subassembly to its place in the layout. Projecting
    /// turns the plane of the cross-section into that of the drawing: the offset becomes x, the
    /// elevation y. None: the assembly does not have the subassembly, or its chain runs in a circle.
    std::optional<CxGeMatrix3d> getSubassemblyPlacement(CxDbObjectId subassembly, bool projecting) const;
    /// Runs the code of all subassemblies anew, by themselves.
    void updateSubassemblyLayouts();
    /// Whether a subassembly has changed since the layouts were made. The end of the command brings
    /// them up to date; outside of commands somebody has to do it.
    bool isLayoutOutOfDate() const { return outdatedFrom_.has_value(); }
    /// Brings parameters and layouts up to date before a corridor is built, when a subassembly has
    /// changed, or the code that it runs. False: there is nothing to do.
    bool refreshSubassemblies();
    /// Finds the code files of all subassemblies and verifies them; `report` tells the user what is missing.
    bool refreshSubassemblyLayouts(bool report) const;
    /// Notes from which points of the layouts subassemblies hang, so that they hang from the same ones along the road.
    void notePoints();

    // ---- All subassemblies at once
    using Elements = std::map<CxDbObjectId, std::vector<uint32_t>>;
    Elements getUncodedPoints() const;
    Elements getUncodedLinks() const;
    Elements getUncodedShapes() const;
    /// The side on which subassemblies lie. Those without a side do not count; `none` when there is no other.
    static AssemblySide getSide(const CxDbObjectIdArray& subassemblies);
    /// Removes the settings that users gave to single labels.
    void clearElementLabelSettings(ElementKind kind);
    bool hasElementLabelSettings(ElementKind kind) const;

    // ---- Display
    CxDbObjectId styleId() const override;
    /// Sets the style. eInvalidInput, and nothing changes: there is no such object.
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    CxDbObjectId getCodeSetStyleId() const;
    Crvx::ErrorStatus setCodeSetStyleId(CxDbObjectId style);
    bool isCodeVisible(ElementKind kind, std::string_view code) const;
    AssemblyType assemblyType() const;
    void setAssemblyType(AssemblyType type);
    bool isDrawable() const;
    void setDrawable(bool drawable);
    bool isRotatedForDisplay() const;
    /// Whether the grip at the insertion point moves the main baseline. While that lies there, one grip serves both.
    bool insertionGripMovesBaseline() const;
    void setInsertionGripMovesBaseline(bool on);

    /// What was drawn under a marker; null: nothing of this assembly.
    const AssemblyMarker* baselineAtGsMarker(int64_t marker) const;

    // ---- Host
    /// A row of what people see of an assembly: something that one of its subassemblies answers.
    struct SubObject {
        CxDbObjectId subassembly;
        uint32_t number;            // of the subassembly in the assembly, from 1
        uint32_t attribute;         // to be asked for
        std::string parameter = {}; // "": the attribute is that of the subassembly itself
        /// The context with which the assembly is asked for this row.
        RvcAttributeContext context() const;
    };
    /// Name, description and parameters of each subassembly. Asks their code which parameters there are.
    std::vector<SubObject> listSubObjects() const;

    /// Answers its own attributes, or those of the subassembly that the context names.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// Lists its properties with all that `listSubObjects` gives; each is called after its subassembly.
    void listProperties(std::vector<ObjectProperty>& properties) const override;
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context = {}) const override;
    /// Results of code can only be read.
    bool isReadOnly(uint32_t id, const RvcAttributeContext& context = {}) const override;
    void onRelated(const RelatedChange& change) override;
    bool commandEnded(std::string_view command) override;
    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override;
    Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) override;
    Crvx::ErrorStatus subClose() override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    /// Gives grips for the insertion point and each baseline; see assembly_grips.cpp.
    Crvx::ErrorStatus subGetGripPoints(const GripRequest& request, std::vector<Grip>& grips) const override;
    Crvx::ErrorStatus subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;

    // ---- What only other modules call
    /// Makes an assembly, named and styled as the settings of the command say; null without a
    /// drawing. Without a location it lies below what is there.
    static CxDbObjectId create(CxDbDatabase* database, const std::optional<CxGePoint3d>& location = {});
    static NameIndex fillAssemblyNameMap(CxDbDatabase* database = nullptr);
    struct InDrawing {
        CxDbObjectId assembly;
        CxDbObjectId block; // by which its drawing is attached; null: it lies in the given one
    };
    /// Lists the assemblies of the drawing and of those that are attached to it.
    static std::vector<InDrawing> collectAssembliesOfDatabases(CxDbDatabase& database);
    /// The settings that the commands for assemblies remember.
    static CxDbObjectId featureSettingsId(CxDbDatabase* database = nullptr);
    std::string getName() const { return name(); }

    std::vector<std::string> getOffsetBaselineNames() const { return getAssemblyData().getOffsetBaselineNames(); }
    uint32_t groupCount(std::string_view baseline = {}) const { return getAssemblyData().groupCount(baseline); }
    /// The baseline from which a subassembly hangs; null: the assembly does not have it.
    const RvcAssemblyBaseline* getBaselineOfSubassembly(CxDbObjectId subassembly) const {
        return getSubassemblyEntry(subassembly).baseline;
    }
    /// The point at which a subassembly hangs.
    struct Attachment {
        CxDbObjectId parent; // null: it hangs from its baseline
        uint32_t pointIndex = 0;
    };
    std::optional<Attachment> getAttachment(CxDbObjectId subassembly) const;
    /// The subassemblies that hang from this one.
    CxDbObjectIdArray getAttachedSubassemblies(CxDbObjectId subassembly) const;
    /// Whether one of the assembly's subassemblies aims at the object.
    bool refersToObject(CxDbObjectId object) const;

    /// Inserts a subassembly between an existing one and its parent or, below it, what hangs from it at that point.
    bool insertSubassembly(CxDbObjectId existingId, CxDbObjectId newId, bool below, int32_t pointIndex);
    /// Replaces a subassembly; the old one is erased.
    bool replaceSubassembly(CxDbObjectId oldId, CxDbObjectId newId);
    /// Erases a subassembly; what hung from it stays where it is.
    bool removeSubassembly(CxDbObjectId subassembly);
    /// The name that a new group gets; empty for a name that is not valid or without such a baseline.
    std::string makeUniqueGroupName(std::string_view baseName, std::string_view baseline = {}) const;
    bool renameGroup(std::string_view oldName, std::string_view newName, std::string_view baseline = {});
    /// Moves a group by one place. Gives the new position, or RvcAssemblyBaseline::notMoved.
    uint32_t moveGroupUp(std::string_view group, std::string_view baseline = {});
    uint32_t moveGroupDown(std::string_view group, std::string_view baseline = {});
    bool removeGroupWithSubassemblies(std::string_view group, std::string_view baseline = {});
    bool renameOffsetBaseline(std::string_view oldName, std::string_view newName);
    /// Removes a baseline. Its subassemblies are erased, or stay in the drawing as they lie, each by itself.
    bool removeOffsetBaseline(std::string_view name, bool eraseSubassemblies);

    bool hasUncodedPoints() const { return !getUncodedPoints().empty(); }
    bool hasUncodedLinks() const { return !getUncodedLinks().empty(); }
    bool hasUncodedShapes() const { return !getUncodedShapes().empty(); }
    /// Lists the codes of the points of all subassemblies, each once.
    std::vector<std::string> getPointCodes() const { return getAssemblyData().getPointCodes(); }
    std::vector<std::string> getLinkCodes() const { return getAssemblyData().getLinkCodes(); }
    std::vector<std::string> getShapeCodes() const { return getAssemblyData().getShapeCodes(); }
    AssemblySide getGroupSide(std::string_view group, std::string_view baseline = {}) const;

    void clearAllElementLabelSettings();
    bool hasAnyElementLabelSettings() const;
    void setCodeVisible(ElementKind kind, std::string_view code, bool visible);
    void setRotatedForDisplay(bool rotated);
    void clearMarkerTables() { imp().markers.clear(); }

private:
    bool getSubassemblyAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const;
    bool setSubassemblyAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context);
    /// The name with its fields filled in; empty when it is no valid one.
    std::string acceptedName(std::string_view name) const;
    /// Copies the subassemblies that a copied assembly shares with its source, unless they are being copied with it.
    void copySharedSubassemblies(IdMap& copies);

    /// Takes subassemblies that were erased by themselves out of the structure. False: there are none.
    bool dropErasedSubassemblies();

    /// Notes that layouts are out of date from a place on, in the order in which the subassemblies run: code looks at
    /// what was drawn before it.
    void outdateLayouts(size_t first) { outdatedFrom_ = std::min(first, outdatedFrom_.value_or(first)); }
    void updateLayoutsFrom(size_t first);

    std::optional<size_t> outdatedFrom_; // none: all layouts are up to date
};
