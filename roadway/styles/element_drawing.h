// The points, links and shapes of cross-sections, in the styles of their codes.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/host/db/open.h"
#include "roadway/styles/code_set_style_data.h"
#include "roadway/styles/element_label.h"

#include <optional>
#include <unordered_map>

class RvcDbMarkerStyle;
class RvcDbRoadwayLinkStyle;
class RvcDbRoadwayShapeStyle;
class RvcSubassemblyData;
class TesStreamCxGi;

/// Draws cross-sections; derived classes say where these lie and what can be picked. Few lists of codes are different,
/// and each is looked up once, so one of these should draw all cross-sections of an entity.
class ElementDrawing {
public:
    ElementDrawing(const ElementDrawing&) = delete;
    ElementDrawing& operator=(const ElementDrawing&) = delete;
    virtual ~ElementDrawing();

    /// Whether one of the shapes needed a hatch that cannot be drawn.
    bool lacksHatch() const { return lacksHatch_; }

protected:
    /// Prepares the drawing. The code styles stay the caller's. view: whose components of styles count. window: only
    /// what lies in it is drawn, and labelled where it is seen; cross-sections lie level then.
    ElementDrawing(TesStreamCxGi& out, const RvcRoadwayStyleSetData& codeStyles, int view,
                   std::optional<PlanBox> window = {});

    // Functions that draw each element under a marker of its own, once for each style of its codes. An element without
    // a style has no marker
    void drawShapes(const RvcSubassemblyData& section);
    void drawPoints(const RvcSubassemblyData& section);
    void drawLinks(const RvcSubassemblyData& section);

    /// Whether elements with a code are shown; "" stands for elements without codes.
    virtual bool isCodeOn(ElementKind kind, std::string_view code) const = 0;
    /// Registers an element that can be picked, and gives its marker; 0 when it cannot be picked.
    virtual int64_t addMarker(ElementKind kind, uint32_t index) = 0;
    virtual CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const = 0;
    /// The direction at right angles to the plane of the cross-section.
    virtual CxGeVector3d normal() const = 0;

    // ---- Labels; by default there are none
    virtual bool hasLabels() const { return false; }
    /// Draws a label in the style of its code, or null. Comes after the element, also when no style shows that.
    virtual void drawLabel(ElementLabel, CxDbObjectId /*style*/) {}
    /// The distance to the right from the middle of the road to a place that `locationOf` has given.
    virtual double offsetOf(const CxGePoint3d&) const { return 0; }
    /// Whether the subassembly hangs at this point of it: links across the middle of the road are read from there.
    virtual bool isOrigin(uint32_t /*point*/) const { return false; }

private:
    struct CodeLabel {
        std::string code;
        CxDbObjectId style;
    };
    /// The styles and labels that elements with the same codes have in common.
    template <class Style> struct Look {
        std::vector<const Style*> styles;
        std::vector<CodeLabel> labels;
    };
    template <class Style> struct Looks {
        std::unordered_map<CodeList, Look<Style>> byCodes;
        std::unordered_map<CxDbObjectId, Opened<Style>> styles;
    };
    template <class Style> const Look<Style>& lookOf(const CodeList& codes, ElementKind kind, Looks<Style>& looks);
    template <class Element, class Style, class Draw, class Labels>
    void drawAll(ElementKind kind, const std::vector<Element>& elements, Looks<Style>& looks, Draw draw,
                 Labels labelsOf);
    double sizeOf(const RvcDbMarkerStyle& style);
    CxGePoint3dArray located(CxGePoint3dArray loop) const;
    CxGePoint3dArray seenOf(CxGePoint3dArray loop) const;

    TesStreamCxGi& out_;
    const RvcRoadwayStyleSetData& codeStyles_;
    const int view_;
    const std::optional<PlanBox> window_;
    Looks<RvcDbMarkerStyle> points_;
    std::unordered_map<const RvcDbMarkerStyle*, double> markerSizes_;
    Looks<RvcDbRoadwayLinkStyle> links_;
    Looks<RvcDbRoadwayShapeStyle> shapes_;
    bool lacksHatch_ = false;
};
