// What a sample line sees of one source.
#pragma once

#include "platform/framework/derived.h"
#include "platform/hooks/corridor_surface_revision.h"
#include "platform/sections/sample_line.h"

/// The data of a section. Offsets count from the alignment of the sample line, positive to the right.
class RvcImpSection : public RvcImpGeo {
public:
    CxDbObjectId sampleLineId, styleId;
    RvcSampledObjectRef source;
    Guid surfaceKey;
    int32_t offsetMode = 0;   // 0: within the limits that were stored, else within the present widths of the line
    int32_t limitsFrozen = 0; // not 0: the limits are neither refreshed nor told
    int32_t state = 0;

    /// Whether the section may be updated; false: an update does nothing.
    virtual bool isUpdateAllowed() const { return true; }
    /// Forgets the last cut if the source or the line has changed since; needs write access. 3: there is no line. A
    /// source that does not open gives its status, and the section is empty.
    virtual Crvx::ErrorStatus update(RvcDbSampleLine* line);
    /// Whether the piece that was drawn under a marker can be labelled.
    virtual bool hasLabelItem(int64_t /*marker*/) const { return false; }

    /// Stretches of the surface as (offset, elevation) from left to right. The first question after a change cuts them.
    const std::vector<CxGePoint2dArray>& lines() const;

    /// The class of the styles that the section can be drawn in.
    virtual const StyleClass& styleClass() const;
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;
    Crvx::ErrorStatus audit(CxDbAuditInfo& info) override;

private:
    /// What a cut was made from: while that is the same, another cut would give the same again.
    struct Basis {
        CxDbObjectId source;
        Guid surfaceKey;
        CorridorSurfaceRevision revision; // of other surfaces the results alone
        CxGePoint3d left, right;
        double start = 0;
        bool operator==(const Basis&) const = default;
    };

    mutable std::vector<CxGePoint2dArray> lines_;
    mutable bool isCut_ = true;
    mutable std::optional<Basis> basis_; // of the last cut, or of the one to be made; not filed
};

struct SectionContext;

/// The section of a surface. Sections of corridors derive from it.
///
/// A section draws itself into every section view of its line.
class RvcDbSection : public RvcDbBridgeImpl<RvcDbGeo, RvcImpSection>, public DerivedObject {
public:
    /// Takes over source, key, style and mode, as the line's group has them.
    void take(const RvcSampledObjectInfo& source, const RvcDbSampleLine& line);

    CxDbObjectId styleId() const override;
    Crvx::ErrorStatus setStyleId(CxDbObjectId style) override;
    /// The elevation at an offset; none where the surface has a gap.
    virtual std::optional<double> elevationAt(double offset) const;
    /// The direction at an offset, in the section: offsets are x, elevations y.
    virtual std::optional<CxGeVector3d> directionAt(double offset) const;

    /// The lowest and the highest elevation that the section shows. None: it is empty.
    virtual std::optional<std::pair<double, double>> elevationRange() const;
    /// Whether it is the section of a corridor: then it fills in what it shows of that. See section_view.h.
    virtual bool describeCorridor(SectionContext&) const { return false; }

    /// Answers its station, mode and elevations too.
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override;
    /// Changes an attribute. Of the attributes that only sections have, the mode alone can be set.
    bool setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context = {}) override;
    bool livesWith(CxDbObjectId id) const override { return id == imp().sampleLineId; }
    /// Lists the views of the line, and so all that they show: when one section reaches higher or lower the others
    /// move, and labels keep clear of each other.
    CxDbObjectIdArray drawnTogether() const override;
    CxDbObjectIdArray placedBy() const override { return {imp().sampleLineId}; }
    /// A corridor lets the sections of its surfaces follow when these are others.
    bool isBuiltFrom(CxDbObjectId id) const override {
        return id != imp().source.objectId() || imp().surfaceKey.isNull();
    }
    void followSources() override;
    /// Copies the section together with its line only: alone, its copy would be the same section of that line again.
    Opened<CxDbObject> subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) override;
};
