// A longitudinal section on paper: the profiles of an alignment over a grid of stations and elevations.
//
// The view draws frame, grid and title. Profiles draw themselves into every view of their alignment.
#pragma once

#include "platform/land/entity.h"
#include "platform/land/graph_frame.h"

class RvcDbProfileView : public LandEntity {
public:
    /// Makes a view whose lower left corner is at the place.
    explicit RvcDbProfileView(CxDbObjectId alignment = {}, const CxGePoint2d& place = {})
        : alignment_(alignment),
          place_(place) {}

    /// The views of an alignment, in handle order.
    static CxDbObjectIdArray ofAlignment(CxDbObjectId alignment);

    CxDbObjectId alignmentId() const;
    CxGePoint2d place() const;
    void setPlace(const CxGePoint2d& place);

    /// The frame, as long as the alignment and as high as the profiles. None: there is no alignment. Ask once and
    /// convert many points with the answer.
    std::optional<GraphFrame> frame() const;
    /// The elevations that the view shows at a station; none beyond its ends.
    std::optional<ValueRange> elevationRangeAt(double station) const;
    std::optional<ViewPoint> toDrawing(double station, double elevation) const;
    /// What the view shows at a point of the drawing: (station, elevation).
    std::optional<CxGePoint2d> fromDrawing(const CxGePoint2d& point) const;

    /// The name of the view, else that of its alignment.
    std::string title() const;
    void drawPaper(TesStreamCxGi& out) const;

    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;
    Crvx::ErrorStatus subTransformBy(const CxGeMatrix3d& transform) override;
    /// Draws the view anew when its alignment changes, and erases it with that.
    void onRelated(const RelatedChange& change) override;
    void collectReferences(ReferenceCollector& references) const override;
    void fields(FieldList& file) override;

protected:
    const StyleClass* styleClass() const override { return &styles::profileView; }

private:
    CxDbObjectId alignment_;
    CxGePoint2d place_;
};
