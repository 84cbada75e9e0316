// The frame in which section and profile views show their content: a grid over a place of the drawing.
//
// Along it run offsets or stations, upwards run elevations, which may be stretched.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/styles/style.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>

class TesStreamCxGi;

/// A lower and an upper value, in this order.
using ValueRange = std::pair<double, double>;

/// A point of the drawing, and whether it lies in the frame that was asked for it.
struct ViewPoint {
    CxGePoint2d point;
    bool inside = false;
};

struct GraphFrame {
    CxGePoint2d place; // of the lower left corner, in the drawing
    ValueRange along, elevations;
    double verticalFactor = 1; // of heights in the drawing

    /// Whether the frame shows this place; edges count as inside.
    bool contains(double at, double elevation) const;
    /// The point at which the frame shows a place. Never fails: what lies outside has its point outside.
    ViewPoint toDrawing(double at, double elevation) const;
    /// What the frame shows at a point of the drawing: (offset or station, elevation).
    CxGePoint2d fromDrawing(const CxGePoint2d& point) const;
    /// The corners in the drawing, counter-clockwise from the place.
    CxGePoint2dArray corners() const;
    /// The frame as a box in the drawing, whose edges count as inside.
    PlanBox box() const;
    /// What is seen of a line of (offset or station, elevation): its pieces in the drawing, in its direction.
    std::vector<CxGePoint3dArray> clip(std::span<const CxGePoint2d> line) const;
};

/// How a view looks. Its components are shown in all kinds of pictures.
class RvcDbGraphViewStyle : public RvcDbStyle {
public:
    enum Component { border, grid, axisTexts, centreLine, title, componentCount };

    /// How many times heights are stretched: attr::verticalFactor.
    double verticalFactor() const;
    /// How many times as large texts and grid steps are as on a cross-section.
    virtual double plotScale() const { return 1; }

    void createDisplayComponents() override;

protected:
    virtual double usualVerticalFactor() const { return 1; }
};
/// How section views look. Cross-sections are plotted undistorted.
class RvcDbSectionViewStyle : public RvcDbGraphViewStyle {};
/// How profile views look: at 1:1000 along the road, at 1:100 upwards.
class RvcDbProfileViewStyle : public RvcDbGraphViewStyle {
public:
    double plotScale() const override { return 10; }

protected:
    double usualVerticalFactor() const override { return 10; }
};

namespace styles {
extern const StyleClass sectionView, profileView;
}

/// What stands around and behind the content of a view.
struct GraphPaper {
    const GraphFrame& frame;
    const RvcDbGraphViewStyle& style;
    std::string title;
    std::optional<double> centre;              // gets an upright line
    std::function<std::string(double)> textAt; // of an offset or station

    void draw(TesStreamCxGi& out) const;
};

/// The elevations from one grid line to another around these, with some air above and below.
ValueRange roundedElevations(const ValueRange& elevations, const RvcDbGraphViewStyle& style);
