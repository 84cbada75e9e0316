// What profile views and section views have in common.
#pragma once

#include "platform/entities/land_entity.h"
#include "platform/framework/derived.h"
#include "platform/views/graph_frame.h"

/// Paper on which an alignment or a sample line, its subject, shows what belongs to it. It is erased with its subject.
class GraphView : public LandEntity, public DerivedObject {
public:
    /// The place of the lower left corner.
    CxGePoint2d place() const;
    void setPlace(const CxGePoint2d& place) { change(place_, place); }

    /// What the view shows, and where. None: the subject is gone or has no place. Ask once and convert many points with
    /// the answer.
    virtual std::optional<GraphFrame> frame() const = 0;
    /// Where the view draws a station or an offset.
    std::optional<ViewPoint> toDrawing(double along, double elevation) const;
    /// What the view shows at a point of the drawing: (station or offset, elevation).
    std::optional<CxGePoint2d> fromDrawing(const CxGePoint2d& point) const;

    /// Draws what the view shows of a line in space that is not among its own content. A marker style counts where the
    /// view sees only a point of the line.
    virtual void drawLine(TesStreamCxGi& out, const CurvePath& line, CxDbObjectId markerStyle) const = 0;

    /// Lists the content of the view and its labels: without their view sections are not seen at all.
    CxDbObjectIdArray drawnTogether() const override;
    /// Lists views with all that is drawn together with them, for what stands in them.
    static CxDbObjectIdArray drawnIn(const CxDbObjectIdArray& views);

    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    bool livesWith(CxDbObjectId id) const override { return id == subject_; }
    void followSources() override { recordGraphicsModified(); }
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

protected:
    GraphView(CxDbObjectId subject, const CxGePoint2d& place) : subject_(subject), place_(place) {}

    CxDbObjectId subject() const;
    /// Lists the entities that draw themselves into the view.
    virtual CxDbObjectIdArray content() const = 0;
    Crvx::ErrorStatus transformGeometry(const CxGeMatrix3d& transform) override;
    template <class V> void change(V& field, std::type_identity_t<V> value) {
        storeField(*this, field, std::move(value), Change::state);
    }

private:
    CxDbObjectId subject_;
    CxGePoint2d place_;
};
