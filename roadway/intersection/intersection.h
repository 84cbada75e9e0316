// An intersection: a main road and the roads that it crosses, as an object of a drawing.
//
// It says what lies where around the junction, and which regions of a corridor it keeps up to date. A region that an
// intersection manages is not the user's to keep: the next update lays it out anew.
//
// Each change is undone as a whole object.
#pragma once

#include "platform/alignments/curb_return.h"
#include "platform/framework/name_index.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/intersection/imp_intersection.h"

class GivenLines;
class RvcDbCorridor;

/// One of the objects that other modules let a user choose from; the flags belong to them.
struct RvcUserParam {
    CxDbObjectId id;
    uint32_t flags = 2048;
};
using RvcUserParamVec = std::vector<RvcUserParam>;

/// Why a corner has no curb return, when the junction is created and later on.
inline constexpr ResourceText noRoomForCurbReturn{2083};

/// Stands for all kinds of intersections; there is one.
class RvcDbIntersectionBase : public RvcDbBridgeImpl<RvcDbEntity, RvcImpIntersectionBase> {
public:
    CxDbObjectId styleId() const override;
    /// Gives the intersection a style. eInvalidInput, and nothing changes: there is no such object.
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    QuadrantLayout getQuadrantLayoutCode() const;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;
};

class RvcDbIntersection : public RvcDbBridgeImpl<RvcDbIntersectionBase, RvcImpIntersection>,
                          public CorridorPlaceKeeper {
public:
    RvcDbIntersection() = default;
    /// Makes the junction of roads that cross, the main one first; of several crossings the one nearest to the place.
    /// Roads that miss the crossing are left out: the caller looks whether all are there.
    RvcDbIntersection(IntersectionType type, const CxDbObjectIdArray& alignments, const CxGePoint3d& nearTo);

    // ---- The intersections of a drawing; without one, of the working drawing
    static CxDbObjectIdArray getIntersectionIds(CxDbDatabase* database = nullptr);

    // ---- The junction. See RvcImpIntersection
    const std::vector<IntersectionRoad>& getRoads() const { return model().roads; }
    const std::vector<IntersectionQuadrant>& getQuadrants() const { return model().quadrants; }
    void setQuadrants(std::vector<IntersectionQuadrant> quadrants);
    void setRoads(std::vector<IntersectionRoad> roads);
    /// Brings the junction up to date with its roads. eNotImplemented: the roads make another kind of junction than
    /// before; its quadrants stay.
    Crvx::ErrorStatus updateFromAlignments();
    /// Follows roads that have changed since the command began, before somebody builds on how they run.
    void followRoads();
    RvcImpIntersection::Edges edgesOf(const IntersectionQuadrant& quadrant) const { return model().edgesOf(quadrant); }
    /// Finds out how the legs of quadrants run, where the drawing did not say so.
    void completeDirections();
    /// The lines that the curb return of a quadrant is laid from; none when an edge is missing.
    std::optional<CurbReturn> curbReturnOf(const IntersectionQuadrant& quadrant, const CurbReturnForm& form) const;
    /// Lets edges that were made for the junction, and not for the whole road, reach a little past its curb returns.
    void fitOffsetAlignments();
    /// Gives each road that turns about one of its edges the profile of its crown: the road lies higher or lower than
    /// its own one. The profiles of its edges follow that.
    void provideCrowns();
    /// Lets roads have other edges and profiles, and quadrants other curb returns. All that was laid along the old
    /// lines follows the new ones: edges, curb returns, the lock of the side road, and the regions of the corridor.
    void exchangeLines(std::vector<IntersectionRoad> roads, std::vector<IntersectionQuadrant> quadrants);
    /// The place of the junction on the main road; the origin without a main road.
    CxGePoint3d getLocationPoint() const;
    IntersectionType getIntersectionType() const { return model().type; }
    CrownMode getCrownMode() const { return model().crownMode; }
    /// Sets whose crown goes on. The regions of a junction that has a corridor need other assemblies then: give these
    /// to `assignCorridor`.
    void setCrownMode(CrownMode mode);
    const RvcIntersectionGradeRules& getGradeRules() const { return model().gradeRules; }
    void setGradeRules(const RvcIntersectionGradeRules& rules);
    void setText(const std::string& text);
    std::optional<StationSpan> getStationRange(CxDbObjectId alignment) const {
        return model().getStationRange(alignment);
    }

    // ---- The corridor whose regions it manages
    /// The corridor whose regions the intersection manages; null when it manages none.
    CxDbObjectId corridorId() const { return model().corridorId; }
    const RvcIxCorridorRegionData& getCorridorRegionData() const { return model().corridorRegions; }
    /// Whether the regions follow every change of the junction, not only when the corridor is to be rebuilt.
    bool getRegionUpdate() const { return model().updatesRegions; }
    void setRegionUpdate(bool always);
    /// Whether the regions are being laid out, or wait for a rebuild of the corridor as they do not follow every
    /// change.
    bool isRegionUpdateInProgress() const { return model().isRegionUpdateInProgress; }
    void setRegionUpdateInProgress(bool isInProgress);
    /// Has the regions laid out anew with the next update. Those that users have deleted before come back then, and
    /// those that they delete while the update waits stay away.
    void beginRegionUpdate();
    using RegionAssemblies = std::vector<RvcImpIntersection::REGION_ASSEMBLY>;
    /// Makes the regions in a corridor, with the assemblies for them; subassemblies that want a surface aim at the
    /// given one. When the intersection manages regions in another corridor these go; in this one they stay, with what
    /// users have changed in them, and without a surface also with the one that they have. On failure nothing has
    /// changed. A frozen corridor stays as it is, and takes all this up when it is thawed.
    Crvx::ErrorStatus assignCorridor(CxDbObjectId corridor, CxDbObjectId surface, RegionAssemblies assemblies);
    /// Lays the regions out anew. What a user has changed in them stays, but for their ends. eNotApplicable: it is not
    /// forced, and the regions do not follow every change.
    Crvx::ErrorStatus updateCorridorRegions(bool force);
    void renamePlace(CxDbObjectId corridor, const Guid& old, const Guid& now) override;

    /// Lets the intersection hear of all that it is made from. Needed after its records name other objects.
    void provideActions();

    /// Gives an attribute: of the road whose alignment the context names, of an edge by road and side, of a quadrant.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Lists the name, the style and the two roads that make the intersection.
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// Lists the edges too, each as a part of a road.
    void listProperties(std::vector<ObjectProperty>& properties) const override;
    /// Whether an attribute only tells: that is so for all that the intersection says about its roads.
    bool isReadOnly(uint32_t id, const RvcAttributeContext& context = {}) const override;
    void listTemplateFields(uint32_t nameTemplate, std::vector<uint32_t>& fields,
                            const RvcAttributeContext& context = {}) const override;
    void listLabelFields(uint32_t labelKind, std::vector<uint32_t>& fields) const override;
    /// Marks attributes that do not apply: the edge while it is made for the junction, its distance while assigned.
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context = {}) const override;
    /// Changes a property. Other edges and profiles are connected at once; an edge to be made again is made, or found.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;

    /// Places an anchor at the junction.
    std::optional<AnchorPlacement> getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const override;

    // ---- Host
    CxDbObjectIdArray placedBy() const override;
    int counterGroup() const override;
    bool livesWith(CxDbObjectId id) const override { return imp().roadAlong(id) != nullptr; }
    /// The corridor is built from the junction, not the other way round.
    bool isBuiltFrom(CxDbObjectId id) const override { return id != imp().corridorId; }
    /// The intersection follows its lines and its corridor again when the command ends in which one of them comes back.
    void onRelated(const RelatedChange& change) override;
    bool commandEnded(std::string_view command) override;
    /// Takes back what another module has recorded of the two switches for region updates. In here the whole object is
    /// recorded.
    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override;
    /// Copies the intersection under a free name: "Market Square (1)".
    Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) override;
    /// The box around all curb returns.
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;

    // ---- What only other modules call
    static NameIndex getIntersectionNames(CxDbDatabase* database = nullptr);
    /// The settings that the commands of intersections remember.
    static CxDbObjectId featureSettingsId(CxDbDatabase* database = nullptr);
    /// Sets to which side traffic keeps. Curb returns then run the other way, and the regions of a junction that has a
    /// corridor need other assemblies: give these to `assignCorridor`.
    void setIntersectionType(IntersectionType type);
    Crvx::ErrorStatus createCorridorRegions(CxDbObjectId corridor, CxDbObjectId surface, RegionAssemblies assemblies) {
        return assignCorridor(corridor, surface, std::move(assemblies));
    }
    const std::string& getText() const { return model().text; }
    std::optional<CxDbExtents> getQuadrantExtents(int32_t number) const;
    /// The roads, as objects that a user may choose.
    RvcUserParamVec getUserParams() const;

private:
    const RvcImpIntersection& model() const {
        assertReadEnabled();
        return imp();
    }
    Crvx::ErrorStatus refreshQuadrants();
    /// Lets profiles of edges that followed the old profile of a road follow the new one.
    void rebaseOffsetProfiles(CxDbObjectId before, CxDbObjectId now);
    void connectLines();
    /// Leads the profiles of the side roads through the places of the main road that its crown asks for. The lock stays
    /// as it was while the roads do not meet, or have no profiles.
    void lockByCrown();
    /// Lets the regions and the actions follow the lines that the intersection names now.
    void connect(const GivenLines& ofRegions);
    void reportLostCurbReturns() const;
    /// Lays out the regions, with the assemblies and the surface that were given since the last time. Those of a frozen
    /// corridor wait until it is thawed.
    void layOutCorridorRegions(RvcDbCorridor& corridor);
};

// ---- Asked by corridors and by the platform. These open the intersections of the drawing

/// The intersection that manages a region; of several the first by handle. Null: the region is the user's own.
CxDbObjectId findIntersectionOfRegion(CxDbObjectId corridor, const Guid& baseline, const Guid& region);
/// The intersection that has laid out a region, or one that a user has split into this and others. Null: the region was
/// laid by a user, or left to him by an intersection that is erased.
CxDbObjectId findIntersectionThatLaidOut(CxDbObjectId corridor, const Guid& baseline, const Guid& region);
/// Lays out those regions of a corridor that did not follow the latest changes of their intersection.
void updateRegionsOfIntersections(CxDbObjectId corridor);
/// Whether there are such regions.
bool hasWaitingRegions(CxDbObjectId corridor);
/// Tells the intersection that has laid out a region that a user has split it, and made another one from its end. Both
/// are the user's own from now on, and stay in its place.
void noteSplitOfRegion(CxDbObjectId corridor, const Guid& baseline, const Guid& region, const Guid& made);
/// Has the regions along a baseline laid out anew with the next rebuild: a user has led it along another line.
void updateRegionsAlong(CxDbObjectId corridor, const Guid& baseline);
bool IsIntersectionOfCorridor(CxDbObjectId intersection, CxDbObjectId corridor);
/// Whether a region is managed, and follows every change of its intersection.
bool IsRegionUpdateOnForCorridorRegion(const Guid& baseline, const Guid& region, CxDbObjectId corridor);
/// Whether an alignment that is made from another would close a circle: junctions already let a side road follow the
/// main road, and the edges of the main road when only that one keeps its crown.
bool IsIntersectionDependencyCyclic(CxDbObjectId from, CxDbObjectId to);
