/*
 * Sets up the display and hatch components of the styles for subassemblies, corridors, links and
 * shapes, and draws single links and shapes with them. When a stored link or shape style of an
 * older file version is read, fields adds the section views that it lacks and copies their look
 * from the plan. Both draw functions look up the component shown in the asked view and draw with
 * its traits.
 */
#include "roadway/styles/element_styles.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/box_clip.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/styles/display.h"
#include "roadway/styles/area_fill.h"

namespace {

constexpr int plan = StyleView::plan, model = StyleView::model, section = StyleView::section;
constexpr int sectionFilled = 2; // sections in which shapes show their area alone

constexpr uint16_t linkColour = 153, outlineColour = 53, fillColour = 252, byLayer = 256;

// Attributes of corridor styles that only other modules use.
constexpr uint32_t useSwathWidth = 0x0304B000, leftSwathWidth = 0x0204B001, rightSwathWidth = 0x0204B002;
std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(useSwathWidth, "CorridorStyleUseSwathWidth", {1090}, {}, trueFalse),
        attributeRow(leftSwathWidth, "CorridorStyleLeftSwathWidth", {1088}, {}, distance),
        attributeRow(rightSwathWidth, "CorridorStyleRightSwathWidth", {1089}, {}, distance),
    };
}
// Runs during static initialisation, so definitions() should use constants only and no objects
// that other source files set up.
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

CxDbObjectId dashedLinetype(CxDbDatabase* database) {
    // Without a database, or when the table cannot be opened, the result is null and the link
    // keeps the linetype of its style.
    const auto linetypes = open<ObjectDictionary>(database ? database->linetypes() : CxDbObjectId(), Access::read);
    return linetypes ? linetypes->find("DASHED") : CxDbObjectId();
}

void drawArrowhead(TesStreamCxGi& out, const CxGePoint3d& start, const CxGePoint3d& end) {
    constexpr double length = 0.4, halfWidth = 0.1;
    const CxGeVector3d along = end - start;
    // A segment without length gets a zero direction instead of a division by zero; all corners
    // then fall on its end.
    const CxGeVector3d direction = along.length() > 0 ? along / along.length() : CxGeVector3d{};
    const CxGePoint3d base = end - direction * length;
    const CxGeVector3d side = CxGeVector3d{direction.y, -direction.x, 0} * halfWidth;
    // The first corner is repeated to close the outline. For a segment along x that ends at
    // (10,0,0) the corners are (10,0,0), (9.6,-0.1,0) and (9.6,0.1,0). The size is fixed, however
    // short the segment is.
    const CxGePoint3d outline[] = {end, base + side, base - side, end};
    out.polyline(outline);
}

} // namespace

void RvcDbSubAssemblyStyle::createDisplayComponents() {
    constexpr uint16_t colours[] = {6, 3, 6, 3, 6, 3};
    for (const int view : {plan, model})
        for (int component = 0; component < 6; ++component)
            addComponents({{component, view, colours[component]}});
}

void RvcDbCorridorStyle::createDisplayComponents() {
    for (const int view : {plan, model})
        for (const int component : {regionOutline, allStations, changedStations, problemStations})
            addComponents({{component, view, byLayer, false}});
}

std::string RvcDbCorridorStyle::displayComponentName(int component) const {
    // Ordered by the values of Component, not by resource number: problemStations is 2 and takes
    // 1378. Other numbers give an empty text.
    constexpr ResourceText names[] = {{1377}, {1379}, {1378}, {1376}};
    return component >= 0 && component < std::ssize(names) ? resourceText(names[component]) : std::string();
}

// ---- Links

void RvcDbRoadwayLinkStyle::createDisplayComponents() {
    addComponents({{0, plan, linkColour}, {0, model, linkColour}, {0, section, linkColour}});
}

std::string RvcDbRoadwayLinkStyle::displayComponentName(int component) const {
    constexpr ResourceText link{60110};
    return component == 0 ? resourceText(link) : std::string();
}

void RvcDbRoadwayLinkStyle::fields(FieldList& file) {
    RvcRoadwayStyle::fields(file);
    if (!file.reading() || !file || file.version() >= 628 || displayComponent(0, section)) return;
    // The standard colour comes first and remains when the style has no plan component to copy.
    addComponents({{0, section, linkColour}});
    if (const DisplayStyle* inPlan = displayComponent(0, plan)) addDisplayComponent(0, section) = *inPlan;
}

void drawLinkWithStyle(TesStreamCxGi& out, const RvcSubassemblyLinkData& link, const PointLookup& pointAt,
                       const RvcDbRoadwayLinkStyle& style, int view, const PlanBox* window) {
    const DisplayStyle* display = shownComponent(out, style, 0, view);
    if (!display) return;

    const TraitsScope ofStyle = out.pushDisplayStyle(*display);
    // Looked up once for the link, not again at each segment.
    const CxDbObjectId dashed = link.has(link.dashed) ? dashedLinetype(style.database()) : CxDbObjectId();
    forEachSegment(link, pointAt, [&](const CxGePoint3d& from, const CxGePoint3d& to, uint32_t) {
        const auto seen = RvcGeUtils::clipSegment(window, from, to);
        // A segment that only touches the window is cut down to one point and left out. Without a
        // window even segments without length are drawn.
        if (!seen || (window && seen->first.isEqualTo(seen->second))) return;
        {
            // This scope ends before the arrowhead, which therefore does not take the dashed
            // linetype.
            const TraitsScope ofSegment(out);
            if (!dashed.isNull()) out.traits.linetype = dashed;
            out.line(seen->first, seen->second);
        }
        // Each segment gets a head of its own, but only where its end has not been cut off. The
        // direction comes from the whole segment.
        if (link.has(link.direction) && seen->second == to) drawArrowhead(out, from, to);
    });
}

// ---- Shapes

void RvcDbRoadwayShapeStyle::createDisplayComponents() {
    for (const int view : {plan, model, section, sectionFilled})
        addComponents({{outline, view, outlineColour, view != sectionFilled}, {fill, view, fillColour}});
}

void RvcDbRoadwayShapeStyle::createHatchComponents() {
    for (const int view : {plan, model, section, sectionFilled})
        addHatchComponent(0, view).pattern = HatchStyle::solid;
}

std::string RvcDbRoadwayShapeStyle::displayComponentName(int component) const {
    constexpr ResourceText border{60111}, areaFill{60112};
    return component == outline ? resourceText(border) : component == fill ? resourceText(areaFill) : std::string();
}

std::string RvcDbRoadwayShapeStyle::hatchComponentName(int component) const {
    // The only hatch component belongs to the display component fill, so it goes by the same name
    // although their numbers differ.
    return component == 0 ? displayComponentName(fill) : std::string();
}

void RvcDbRoadwayShapeStyle::addView(int view) {
    const ComponentLook looks[] = {{outline, view, outlineColour}, {fill, view, fillColour}};
    for (const ComponentLook& look : looks) {
        // Each component is checked by itself: one that the style already has keeps its look.
        if (displayComponent(look.component, view)) continue;
        addComponents({look});
        if (const DisplayStyle* inPlan = displayComponent(look.component, plan))
            addDisplayComponent(look.component, view) = *inPlan;
        // Must follow the copy, which would otherwise bring the plan's visibility back.
        if (view == sectionFilled && look.component == outline) addDisplayComponent(outline, view).visible = false;
    }
    if (hatchComponent(0, view)) return;
    // Solid is what remains when the plan has no hatch either.
    addHatchComponent(0, view).pattern = HatchStyle::solid;
    if (const HatchStyle* inPlan = hatchComponent(0, plan)) addHatchComponent(0, view) = *inPlan;
}

Crvx::ErrorStatus drawShapeWithStyle(TesStreamCxGi& out, std::span<const CxGePoint3dArray> loops,
                                     const CxGeVector3d& normal, const RvcDbRoadwayShapeStyle& style, int view) {
    if (loops.empty() || loops.front().empty()) return Crvx::eOk;
    const CxGeVector3d up{0, 0, 1};
    CxGeMatrix3d::CoordSystem plane{loops.front().front(), {1, 0, 0}, {0, 1, 0}, up};
    // A vertical normal makes the cross product vanish and the level plane stays. Normal (0,-1,0)
    // gives across (1,0,0), and the plane's third axis is across x up = (0,-1,0), the normal
    // again. Of a slanting normal only the level part counts, so such a plane is upright too.
    if (const CxGeVector3d across = up.cross(normal); across.length() > CxGeContext::gTol.equalVector)
        plane = {plane.origin, across.normalized(), up, across.normalized().cross(up)};
    // The area is filled first so that the outline lies on top. The outline is drawn even if the
    // filling failed, and the status tells only of the filling.
    const auto status = fillArea(out, style, view, loops, CxGeMatrix3d::fromCoordSystem(plane));
    if (const DisplayStyle* display = shownComponent(out, style, RvcDbRoadwayShapeStyle::outline, view)) {
        const TraitsScope ofStyle = out.pushDisplayStyle(*display);
        out.polyline(loops.front());
    }
    return status;
}

void RvcDbRoadwayShapeStyle::fields(FieldList& file) {
    RvcRoadwayStyle::fields(file);
    if (!file.reading() || !file) return;
    // A file of version 600 gets both views, one of version 700 only sectionFilled.
    if (file.version() < 628) addView(section);
    if (file.version() < 753) addView(sectionFilled);
}
