// What feature lines draw, and what they write to LandXML.
#include "platform/common/text.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/database.h"
#include "platform/styles/display.h"
#include "platform/views/graph_view.h"
#include "platform/xml/document.h"

namespace {

constexpr int lineComponent = 1;

/// A place as LandXML has it: north first.
std::string placeText(const CxGePoint3d& point) { return formatText("%f %f %f", point.y, point.x, point.z); }

void writeSegment(const XmlNode& geometry, const FeatureVertex& from, const FeatureVertex& to) {
    const bool isCurve = from.bulge != 0 && from.point.inPlan() != to.point.inPlan();
    const XmlNode segment = geometry.add(isCurve ? "Curve" : "Line");
    segment.add("Start", placeText(from.point));
    if (isCurve) {
        const CxGeCircArc3d arc =
            CxGeCircArc3d::withBulge({from.point.x, from.point.y, 0}, {to.point.x, to.point.y, 0}, from.bulge);
        segment.setAttribute("rot", from.bulge > 0 ? "ccw" : "cw");
        segment.setAttribute("radius", formatText("%f", arc.radius));
        segment.add("Center", formatText("%f %f", arc.centre.y, arc.centre.x));
    }
    segment.add("End", placeText(to.point));
}

} // namespace

int RvcImpFeatureLine::prepareDraw(TesStreamCxGi& stream) {
    const bool isSeen = vertices_.size() > 1 && (!entity() || stream.isLayerVisible(*entity()));
    return isSeen ? 2 : 0;
}

/// The view whose components of styles count.
static int styleViewOf(ViewKind kind) {
    switch (kind) {
    case ViewKind::plan: return StyleView::plan;
    case ViewKind::section: return StyleView::section;
    case ViewKind::profile: return StyleView::profile;
    }
    return StyleView::plan;
}

void RvcImpFeatureLine::draw(TesStreamCxGi& stream, ViewKind kind) const {
    if (!entity()) return;
    const CurvePath path = entity()->geometry();
    const auto style = open<RvcDbStyle>(styleId(), Access::read);
    const DisplayStyle* component = style ? style->displayComponent(lineComponent, styleViewOf(kind)) : nullptr;
    if (!component && kind == ViewKind::plan) return stream.path(path);
    if (!component || !stream.isDisplayStyleVisible(*component)) return;
    const auto styled = stream.pushDisplayStyle(*component);
    if (kind == ViewKind::plan) return stream.path(path);
    const auto view = open<CxDbObject>(stream.viewObject(), Access::read);
    if (const auto* graph = view ? dynamic_cast<const GraphView*>(&*view) : nullptr)
        graph->drawLine(stream, path, component->markerStyle);
}

void drawFeatureLinesInView(TesStreamCxGi& out, const CxDbEntity& view, ViewKind kind) {
    TesStreamCxGi inView(&out);
    inView.setViewObject(view.objectId(), kind);
    for (const CxDbObjectId id : objectsOf<RvcDbFeatureLine>(view.database())) {
        const auto line = open<RvcDbFeatureLine>(id, Access::read);
        const auto style = open<RvcDbStyle>(line ? line->imp().styleId() : CxDbObjectId(), Access::read);
        if (style && style->displayComponent(lineComponent, styleViewOf(kind))) drawRepresentation(*line, inView);
    }
}

bool RvcImpFeatureLine::landXmlOut(XmlNode& element) const {
    if (vertices_.size() < 2) return false;
    if (const auto* line = dynamic_cast<const RvcDbFeatureLine*>(entity())) element.setAttribute("name", line->name());
    const XmlNode geometry = element.add("CoordGeom");
    for (size_t i = 0; i + 1 < vertices_.size(); ++i)
        writeSegment(geometry, vertices_[i], vertices_[i + 1]);
    return true;
}

void RvcFeatureLineOptionRecord::landXmlOut(XmlNode& element) const {
    for (const auto& [name, value] : {std::pair("optionA", a), {"optionB", b}, {"optionC", c}})
        element.setAttribute(name, value ? "true" : "false");
    for (const auto& [name, value] :
         {std::pair("option0", d0), {"option1", d1}, {"option2", d2}, {"option3", d3}, {"option4", d4}})
        element.setAttribute(name, formatText("%f", value));
}

/// Draws all feature lines that have no representation of their own.
class RvcDbDispRepFeatureLine : public RvcDbDispRepOf<RvcDbFeatureLine> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbFeatureLine& line) override {
        if (line.imp().prepareDraw(*data.stream) >= 2) line.imp().draw(*data.stream, viewKind());
    }
};
[[maybe_unused]] static const bool registered = registerClass(
    {"RvcDbDispRepFeatureLine", "RvcDbDispRep", "RVC_DISP_REP_FEATURE_LINE", 25, 0, make<RvcDbDispRepFeatureLine>});
