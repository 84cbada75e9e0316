// A longitudinal section on paper: the profiles of an alignment over a grid of stations and elevations.
//
// The view draws frame, grid and title. Profiles draw themselves into every view of their alignment.
#pragma once

#include "platform/views/graph_view.h"

class RvcDbProfileView : public GraphView {
public:
    /// Makes a view whose lower left corner is at the place.
    explicit RvcDbProfileView(CxDbObjectId alignment = {}, const CxGePoint2d& place = {})
        : GraphView(alignment, place) {}

    /// The views of an alignment, in handle order.
    static CxDbObjectIdArray ofAlignment(CxDbObjectId alignment);

    CxDbObjectId alignmentId() const { return subject(); }

    /// The frame, as long as the alignment and as high as the profiles.
    std::optional<GraphFrame> frame() const override;
    /// The elevations that the view shows at a station; none beyond its ends.
    std::optional<ValueRange> elevationRangeAt(double station) const;

    /// The name of the view, else that of its alignment.
    std::string title() const;
    void drawPaper(TesStreamCxGi& out) const;
    /// Draws the elevations that a line has beside the alignment.
    void drawLine(TesStreamCxGi& out, const CurvePath& line, CxDbObjectId markerStyle) const override;

protected:
    const StyleClass* styleClass() const override { return &styles::profileView; }
    /// Lists all profiles of the alignment, and what the corridor module shows beside them.
    CxDbObjectIdArray content() const override;
};
