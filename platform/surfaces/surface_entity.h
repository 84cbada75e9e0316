// Surfaces as objects of a drawing.
#pragma once

#include "platform/entities/elevation_source.h"
#include "platform/entities/land_entity.h"
#include "platform/entities/scalable.h"
#include "platform/framework/derived.h"
#include "platform/hooks/corridor_surface_revision.h"
#include "platform/surfaces/tin.h"

#include <span>
#include <variant>

/// Another surface laid over this one.
struct RvcSurfaceOpPaste {
    static constexpr int32_t type = 12;
    CxDbObjectId pastedSurface;
    bool operator==(const RvcSurfaceOpPaste&) const = default;
};
/// The surface shows one that a corridor defines.
struct RvcSurfaceOpCreatedFromCorridor {
    static constexpr int32_t type = 41;
    CxDbObjectId corridor;
    Guid surfaceKey;
    bool operator==(const RvcSurfaceOpCreatedFromCorridor&) const = default;
};
using SurfaceOperation = std::variant<RvcSurfaceOpPaste, RvcSurfaceOpCreatedFromCorridor>;

/// What surfaces of every kind have. A surface depends on all that its operations name.
class RvcDbSurface : public LandEntity, public ElevationSource {
public:
    /// What the surface is made by, in this order.
    std::span<const SurfaceOperation> operations() const;
    void setOperations(std::vector<SurfaceOperation> operations);
    /// Whether the surface follows its source by itself.
    bool autoRebuild() const;
    void setAutoRebuild(bool rebuilds);
    /// Gives the surface the boundary of this object, see region_reactor.h, as it is at any time from now on.
    void addRegionReactor(CxDbObjectId reactor);

    void collectReferences(ReferenceCollector& references) const override;
    /// Copies the surface under a free name, and those of its boundaries whose curves are copied too.
    Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) override;
    void fields(FieldList& file) override;

protected:
    const StyleClass* styleClass() const override;
    const CxDbObjectIdArray& regionReactors() const { return regionReactors_; }
    virtual void takeRegion(CxDbObjectId /*reactor*/) {}

private:
    std::vector<SurfaceOperation> operations_;
    bool autoRebuild_ = true;
    CxDbObjectIdArray regionReactors_;
};

/// A triangulated surface. It may also live in no drawing, filed by whoever owns it.
///
/// One that shows a surface of a corridor is out of date when that has another revision than it was made from. It
/// follows by itself, unless it may not.
class RvcDbSurfaceTin : public RvcDbSurface, public DerivedObject, public Scalable {
public:
    /// Makes a surface on the layer that surfaces get in the drawing. Without a style it takes the default one. Null:
    /// the name is taken.
    static CxDbObjectId create(CxDbDatabase& drawing, std::string_view name, CxDbObjectId style = {},
                               CxDbObjectId material = {});
    /// Whether a surface has the name, other than the excepted one. Letter case does not count.
    static bool isNameTaken(const CxDbDatabase& drawing, std::string_view name, CxDbObjectId except = {});

    const RvcSurfaceTin& surface() const {
        assertReadEnabled();
        return surface_;
    }
    /// The surface for a change, open for write: others hear of it.
    RvcSurfaceTin& editSurface();
    /// A number that no surface has had before, since the last change of the triangles in this run of the program.
    uint64_t revision() const { return revision_; }
    std::optional<double> elevationAt(const CxGePoint3d& place) const override { return surface().elevationAt(place); }

    /// Makes the surface show that of a corridor, in place of all operations.
    void setCorridorSource(CxDbObjectId corridor, const Guid& surface);
    bool isCorridorSurface() const { return corridorSource() != nullptr; }
    /// The corridor that it shows a surface of; null for others.
    const RvcSurfaceOpCreatedFromCorridor* corridorSource() const;
    bool isOutOfDate() const;
    /// Forgets what the surface was made from, so that it is made again from the same: an earlier release may have made
    /// other triangles of that.
    void forgetSourceRevision();
    /// Takes the surface anew from its corridor. False: it has none, or the corridor does not give it; it stays as it
    /// is.
    bool rebuild();

    void onRelated(const RelatedChange& change) override;
    void followSources() override;
    uint64_t contentSignature() const override { return made_.definition ^ made_.results; }
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    void scaleBy(double factor) override { editSurface().transformBy(CxGeMatrix3d::scaling(factor)); }
    /// The corridor that it shows a surface of.
    CxDbObjectIdArray placedBy() const override;
    void fields(FieldList& file) override;

protected:
    /// Lays the surface elsewhere. Boundaries along curves stay along these.
    Crvx::ErrorStatus transformGeometry(const CxGeMatrix3d& transform) override;
    void takeRegion(CxDbObjectId reactor) override;

private:
    bool updateRevision(CorridorSurfaceRevision& made) const;
    /// Takes all boundaries along curves anew.
    void takeRegions();

    RvcSurfaceTin surface_;
    uint64_t revision_ = 0;
    CorridorSurfaceRevision made_; // when it was last built
};
