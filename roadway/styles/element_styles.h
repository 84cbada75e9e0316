// The styles of links, of shapes, of subassemblies and of what corridors draw themselves.
#pragma once

#include "platform/geometry/plan_box.h"
#include "roadway/sections/elements.h"
#include "roadway/styles/roadway_style.h"

#include <functional>

class TesStreamCxGi;

/// The style of subassemblies. Their points, links and shapes look as their code set says; what the components of this
/// style are for only other modules know.
class RvcDbSubAssemblyStyle : public RvcRoadwayStyle {
public:
    RvcDbSubAssemblyStyle() : RvcRoadwayStyle({1437}, {1018}) {}
    void createDisplayComponents() override;
};

/// The style of corridors. A new one shows nothing: codes have styles of their own, until users switch on more.
class RvcDbCorridorStyle : public RvcRoadwayStyle {
public:
    enum Component { regionOutline = 0, changedStations = 1, problemStations = 2, allStations = 3 };

    RvcDbCorridorStyle() : RvcRoadwayStyle({1414}, {1007}) {}
    void createDisplayComponents() override;
    std::string displayComponentName(int component) const override;
};

class RvcDbRoadwayLinkStyle : public RvcRoadwayStyle {
public:
    RvcDbRoadwayLinkStyle() : RvcRoadwayStyle({1432}, {60121}) {}
    void createDisplayComponents() override;
    std::string displayComponentName(int component) const override;
    void fields(FieldList& file) override;
};

class RvcDbRoadwayShapeStyle : public RvcRoadwayStyle {
public:
    enum Component { outline = 0, fill = 1 };

    RvcDbRoadwayShapeStyle() : RvcRoadwayStyle({1433}, {60122}) {}
    void createDisplayComponents() override;
    void createHatchComponents() override;
    std::string displayComponentName(int component) const override;
    std::string hatchComponentName(int component) const override;
    void fields(FieldList& file) override;

private:
    /// Adds a view that older styles do not have; it looks like the plan.
    void addView(int view);
};

/// Gives the place of the point with an index; none when there is no such point.
using PointLookup = std::function<std::optional<CxGePoint3d>(uint32_t)>;
// Drawing single elements. A style that hides them in the view draws nothing
/// Draws a link; where there is a window, only what lies in it.
void drawLinkWithStyle(TesStreamCxGi& out, const RvcSubassemblyLinkData& link, const PointLookup& pointAt,
                       const RvcDbRoadwayLinkStyle& style, int view, const PlanBox* window = nullptr);
/// Draws a shape. The first loop is the boundary, the others are holes. The shape lies level, or stands upright and is
/// seen along the normal. Only the boundary has an outline, as far as its points go. For the status see `fillArea`.
Crvx::ErrorStatus drawShapeWithStyle(TesStreamCxGi& out, std::span<const CxGePoint3dArray> loops,
                                     const CxGeVector3d& normal, const RvcDbRoadwayShapeStyle& style, int view);
