// An intersection: a main road and the roads that it crosses, as an object of a drawing.
//
// It says what lies where around the junction, and which regions of a corridor it keeps up to date. A region that an
// intersection manages is not the user's to keep: the next update lays it out anew.
//
// Each change is undone as a whole object.
#pragma once

#include "platform/framework/names.h"
#include "platform/land/curb_return.h"
#include "roadway/intersection/imp_intersection.h"

class RvcDbCorridor;

/// One of the objects that others let a user choose from. The flags are theirs.
struct RvcUserParam {
    CxDbObjectId id;
    uint32_t flags = 2048;
};
using RvcUserParamVec = std::vector<RvcUserParam>;

/// Stands for all kinds of intersections; there is one.
class RvcDbIntersectionBase : public RvcDbBridgeImpl<RvcDbEntity, RvcImpIntersectionBase> {
public:
    CxDbObjectId styleId() const override;
    /// 3 and unchanged: there is no such object.
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    QuadrantLayout getQuadrantLayoutCode() const;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;
};

class RvcDbIntersection : public RvcDbBridgeImpl<RvcDbIntersectionBase, RvcImpIntersection> {
public:
    using Road = RvcImpIntersection::ROAD;
    using Quadrant = RvcImpIntersection::QUADRANT;

    RvcDbIntersection() = default;
    /// Of roads that cross, the main one first; of several crossings the one nearest to the place. Who makes one looks
    /// whether it got its roads: those that miss the crossing are left out.
    RvcDbIntersection(IntersectionType type, const CxDbObjectIdArray& alignments, const CxGePoint3d& nearTo);

    // ---- Of a drawing; without one: of the working one
    static CxDbObjectIdArray getIntersectionIds(CxDbDatabase* database = nullptr);
    static NameIndex getIntersectionNames(CxDbDatabase* database = nullptr);
    /// What its commands remember.
    static CxDbObjectId featureSettingsId(CxDbDatabase* database = nullptr);

    // ---- The junction. See RvcImpIntersection
    const std::vector<Road>& getRoads() const { return model().roads; }
    const std::vector<Quadrant>& getQuadrants() const { return model().quadrants; }
    void setQuadrants(std::vector<Quadrant> quadrants);
    void setRoads(std::vector<Road> roads);
    /// Roads have changed, and these run the other way. eNotImplemented: the roads make another kind of junction now;
    /// its quadrants stay.
    Crvx::ErrorStatus updateFromAlignments(const CxDbObjectIdArray& reversed);
    /// The edges that the curb return of a quadrant joins. None: a leg is no road of the intersection.
    struct Edges {
        std::optional<Road::OffsetLine> incoming, outgoing;
    };
    Edges edgesOf(const Quadrant& quadrant) const;
    /// What the curb return of a quadrant is laid from. None: an edge is missing.
    std::optional<CurbReturn> curbReturnOf(const Quadrant& quadrant, const CurbReturnForm& form) const;
    /// Edges that were made for the junction, and not for the whole road, reach a little past its curb returns.
    void fitOffsetAlignments();
    /// After the profile of a road was replaced: the profiles of edges that followed it follow the new one.
    void rebaseOffsetProfiles(CxDbObjectId before, CxDbObjectId now);
    /// After roads have got other edges or profiles: the curb returns join the edges that are there now. The profile
    /// that was made for an edge follows that of its road when the one that it followed is gone.
    void connectLines();
    /// On the main road; the origin without one.
    CxGePoint3d getLocationPoint() const;
    IntersectionType getIntersectionType() const { return model().type; }
    void setIntersectionType(IntersectionType type);
    CrownMode getCrownMode() const { return model().crownMode; }
    void setCrownMode(CrownMode mode);
    const RvcIntersectionGradeRules& getGradeRules() const { return model().gradeRules; }
    void setGradeRules(const RvcIntersectionGradeRules& rules);
    const std::string& getText() const { return model().text; }
    void setText(const std::string& text);
    std::optional<StationSpan> getStationRange(CxDbObjectId alignment) const {
        return model().getStationRange(alignment);
    }
    std::optional<CxDbExtents> getQuadrantExtents(int32_t number) const;
    /// Its roads.
    RvcUserParamVec getUserParams() const;

    // ---- The corridor whose regions it manages
    /// Null: it manages none.
    CxDbObjectId corridorId() const { return model().corridorId; }
    const RvcIxCorridorRegionData& getCorridorRegionData() const { return model().corridorRegions; }
    /// With every change of the junction, not only when the corridor is to be rebuilt.
    bool getRegionUpdate() const { return model().updatesRegions; }
    void setRegionUpdate(bool always);
    bool isRegionUpdateInProgress() const { return model().isRegionUpdateInProgress; }
    void setRegionUpdateInProgress(bool isInProgress);
    using RegionAssemblies = std::vector<RvcImpIntersection::REGION_ASSEMBLY>;
    /// Makes the regions in a corridor, with the assemblies for them; subassemblies that want a surface aim at the
    /// given one. When the intersection manages regions already these go. On failure nothing has changed.
    Crvx::ErrorStatus createCorridorRegions(CxDbObjectId corridor, CxDbObjectId surface, RegionAssemblies assemblies);
    Crvx::ErrorStatus assignCorridor(CxDbObjectId corridor, CxDbObjectId surface, RegionAssemblies assemblies);
    /// Lays the regions out anew. What a user has changed in them stays, but for their ends. eNotApplicable: it is not
    /// forced, and the regions do not follow every change.
    Crvx::ErrorStatus updateCorridorRegions(bool force);

    /// Lets the intersection hear of all that it is made from: after its records name other objects.
    void provideActions();

    /// Of a road the context names the alignment, of an edge road and side, of a quadrant its number.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Its name and style, and the two roads that make it.
    void listAttributeIds(std::vector<uint32_t>& ids) const override;
    /// Also its edges, each as a part of a road.
    void listProperties(std::vector<ObjectProperty>& properties) const override;
    /// What it says about its roads.
    bool isReadOnly(uint32_t id, const RvcAttributeContext& context = {}) const override;
    void listTemplateFields(uint32_t nameTemplate, std::vector<uint32_t>& fields,
                            const RvcAttributeContext& context = {}) const override;
    void listLabelFields(uint32_t labelKind, std::vector<uint32_t>& fields) const override;
    /// Marks what does not apply: the edge itself while it is made for the junction, its distance while it is assigned.
    std::optional<AttributeDefinition> getAttributeDefinition(uint32_t id,
                                                              const RvcAttributeContext& context = {}) const override;
    /// Other edges and profiles are connected at once; an edge that is to be made again is made, or found.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;

    /// The junction.
    std::optional<AnchorPlacement> getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const override;

    // ---- Host
    int counterGroup() const override;
    Crvx::ErrorStatus applyPartialUndo(FieldList& file, CxRxClass* addressee) override;
    /// The copy gets a free name: "Market Square (1)".
    Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) override;
    /// Of its curb returns.
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subGetClassID(Guid& id) const override;

private:
    const RvcImpIntersection& model() const {
        assertReadEnabled();
        return imp();
    }
    Crvx::ErrorStatus refreshQuadrants();
    void reportLostCurbReturns() const;
    Crvx::ErrorStatus layOutCorridorRegions(RvcDbCorridor& corridor, CxDbObjectId surface);
};

// ---- Asked by corridors and by the land library. These open the intersections of the drawing

/// The one that manages the region of a corridor; of several the first by handle. Null: the region is the user's own.
CxDbObjectId findIntersectionOfRegion(CxDbObjectId corridor, const Guid& baseline, const Guid& region);
bool IsIntersectionOfCorridor(CxDbObjectId intersection, CxDbObjectId corridor);
/// It is managed, and follows every change of its intersection.
bool IsRegionUpdateOnForCorridorRegion(const Guid& baseline, const Guid& region, CxDbObjectId corridor);
/// One alignment must not be made from another when the junctions already let that one follow it: a side road follows
/// the main road, and the edges of that when only the main road keeps its crown.
bool IsIntersectionDependencyCyclic(CxDbObjectId from, CxDbObjectId to);
