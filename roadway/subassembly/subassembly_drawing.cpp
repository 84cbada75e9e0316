/*
 * Draws the cross-section of a subassembly, or red circles in its place. prepare() puts the
 * subassembly and the view key into the data record, and drawPrepared() then chooses between
 * drawPlace() and drawLayout(), inside a transform that also covers the draw hooks. LayoutDrawing
 * supplies its base class with places, code switches, markers and label styles while the base
 * draws the elements. Markers are filed in the subassembly under the view key, where the picking
 * code looks them up later.
 */
#include "roadway/subassembly/subassembly_drawing.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/labels/label_style.h"
#include "roadway/common/draw_hooks.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_drawing.h"

#include <numbers>

namespace {

using Data = RvcDispRepTDataSubassembly;

// Keeps references to the data and the placement, so it must not outlive either; drawLayout() uses
// it as a temporary within one statement.
class LayoutDrawing : public ElementDrawing {
public:
    LayoutDrawing(const Data& data, const RvcRoadwayStyleSetData& codeStyles, const CxGeMatrix3d& placement)
        : ElementDrawing(*data.stream, codeStyles, styleView(*data.stream)),
          data_(data),
          placement_(placement),
          middle_(data.subassembly->baselineX()),
          scale_(data.subassembly->drawingScale(*data.stream)) {}
    ~LayoutDrawing() override { data_.subassembly->imp().markers.drop(noViewKey); }

    void draw() {
        const RvcSubassemblyData& section = data_.subassembly->subassemblyData();
        drawShapes(section);
        drawPoints(section);
        drawLinks(section);
    }

protected:
    bool isCodeOn(ElementKind kind, std::string_view code) const override {
        return data_.subassembly->isCodeSwitchOn(kind, code);
    }
    int64_t addMarker(ElementKind kind, uint32_t index) override {
        // The cast needs points, links and shapes to have equal values in both enumerations.
        return data_.addMarker(static_cast<Data::Marker::Kind>(kind), index);
    }
    CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const override {
        return placement_ * point.position();
    }
    CxGeVector3d normal() const override { return {0, 0, 1}; }

    bool hasLabels() const override { return true; }
    /// Draws a label and its marker. Without a label style there is nothing that could be picked.
    void drawLabel(ElementLabel label, CxDbObjectId ofCode) override {
        RvcDbSubassembly& subassembly = *data_.subassembly;
        if (subassembly.isLabelledBefore(label)) return;
        // A label style among the label's own or general settings goes before the style that comes
        // with the code; a null id counts as none.
        const RvcAttribute* chosen = subassembly.imp().settingsOf(label).find(attr::labelStyle);
        const CxDbObjectId own = chosen ? chosen->get<CxDbObjectId>().value_or(CxDbObjectId()) : CxDbObjectId();
        const auto style = open<RvcDbLabelStyle>(own.isNull() ? ofCode : own, Access::read);
        if (!style) return;
        // The marker is added even if the stream omits detail and the label itself is not drawn.
        const int64_t marker = subassembly.imp().addLabelMarker(data_.viewKey, std::move(label));
        if (!data_.stream->omitDetail()) style->draw(*data_.stream, subassembly, scale_, marker);
    }
    // Measured from the baseline: with the middle at 10, a place at x = 12.5 has the offset 2.5,
    // and one at 9 has -1.
    double offsetOf(const CxGePoint3d& place) const override { return place.x - middle_; }

private:
    const Data& data_;
    const CxGeMatrix3d& placement_;
    const double middle_, scale_;
};

void drawPlace(const Data& data, bool hasFailed) {
    TesStreamCxGi& out = *data.stream;
    const CxGePoint3d origin = data.subassembly->location();
    const CxGeVector3d diagonal{2, 2, 0};
    const TraitsScope ofPlace(out);
    // The colour comes first because the loop and the circle both take it from the stream.
    out.traits.trueColor = CxCmColor::index(1);
    drawDefaultLoop(data, origin);
    out.traits.marker = data.addMarker(Data::Marker::whole);
    drawSchemeCircle(out, origin);
    if (hasFailed) out.line(origin + diagonal, origin - diagonal);
}

void drawLayout(const Data& data, bool hasScheme) {
    const RvcDbSubassembly& subassembly = *data.subassembly;
    // Static, as LayoutDrawing gets it by reference; without a code set style the layout is still
    // drawn.
    static const RvcRoadwayStyleSetData noStyles;
    const auto codeSet = open<RvcDbRoadwayStyleSet>(subassembly.codeSetStyleId(), Access::read);
    const CxGeMatrix3d placement = sectionPlacement(subassembly.location(), true);
    LayoutDrawing(data, codeSet ? codeSet->styles() : noStyles, placement).draw();
    if (!hasScheme) return;

    // The annotation goes to the last point that is not hidden, or to the location if there is
    // none.
    CxGePoint3d last = subassembly.location();
    for (const auto& point : subassembly.subassemblyData().points())
        if (!point.isHidden()) last = placement * point.position();
    drawLayoutScheme(data, last);
}

} // namespace

int64_t RvcDispRepTDataSubassembly::addMarker(Marker::Kind kind, uint32_t index, bool isDefaultLoop) const {
    return subassembly->imp().addGsMarker(viewKey, kind, index, isDefaultLoop, stream->suppressMarkers());
}

int RvcDbViewSubassembly::prepare(Data& data, RvcDbSubassembly& subassembly) {
    data.subassembly = &subassembly;
    data.viewKey = data.stream->viewKey();
    return subassembly.isDrawable() ? ready : notShown;
}

void RvcDbViewSubassembly::drawPrepared(Data& data, RvcDbSubassembly& subassembly) {
    TesStreamCxGi& stream = *data.stream;
    const TransformScope rotated(stream, subassembly.isRotatedForDisplay() ? rotationForDisplay() : CxGeMatrix3d());
    const RvcSubassemblyRunStatus status = subassembly.getRunStatus();
    const bool hasScheme = status.code == status.layoutScheme;
    // A failed run shows the place even if points are left. Without points, a layout scheme still
    // leads to drawLayout().
    if (status.hasFailed() || (subassembly.pointCount() == 0 && !hasScheme))
        drawPlace(data, status.hasFailed());
    else
        drawLayout(data, hasScheme);
    subassemblyDrawHooks().call(subassembly, stream);
}

CxGeMatrix3d rotationForDisplay() {
    constexpr double quarter = std::numbers::pi / 2;
    // The right factor acts first, so the order matters: the flat x axis ends up near (0.5, 0.5,
    // 0.71) and the flat y axis near (-0.5, -0.5, 0.71).
    return CxGeMatrix3d::rotation(quarter, {1, 1, 0}) * CxGeMatrix3d::rotation(quarter, {0, 0, 1});
}

void drawSchemeCircle(TesStreamCxGi& out, const CxGePoint3d& centre) { out.circle(centre, 0.2, {0, 0, 1}); }

void drawDefaultLoop(const Data& data, const CxGePoint3d& from) {
    const TraitsScope ofLoop(*data.stream);
    // The loop is no point of the layout, hence noIndex; the flag lets pointAtGsMarker() accept it
    // all the same.
    data.stream->traits.marker = data.addMarker(Data::Marker::point, noIndex, true);
    drawSchemeCircle(*data.stream, from + CxGeVector3d{data.subassembly->getDefaultLoop().offset, 0, 0});
}
