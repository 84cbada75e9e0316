#include "roadway/sectioncorridor/section_drawing.h"

#include "platform/land/section_view.h"
#include "roadway/sectioncorridor/label_drawing.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_drawing.h"
#include "roadway/subassembly/subassembly.h"

namespace {

/// Draws a cross-section in one section view.
class ViewDrawing : public ElementDrawing {
public:
    ViewDrawing(TesStreamCxGi& out, const RvcRoadwayStyleSetData& codeStyles, const GraphFrame& frame,
                SectionLabelDrawing& labels)
        : ElementDrawing(out, codeStyles, StyleView::section, frame.box()),
          frame_(frame),
          labels_(labels) {}

    void draw(uint32_t baseline, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records()) {
            labels_.enterSubassembly(baseline, subassembly, section);
            // What is cut out of solids has points of its own.
            subassembly_ = section.has(RvcRoadwayStateData::sectionCut) ? CxDbObjectId() : subassembly.id();
            drawShapes(data);
            drawPoints(data);
            drawLinks(data);
        }
    }

protected:
    bool isCodeOn(ElementKind, std::string_view) const override { return true; }
    int64_t addMarker(ElementKind, uint32_t) override { return 0; }
    CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const override {
        const CxGePoint2d place = frame_.toDrawing(point.y, point.z).point;
        return {place.x, place.y, 0};
    }
    CxGeVector3d normal() const override { return {0, 0, 1}; }
    bool hasLabels() const override { return true; }
    void drawLabel(ElementLabel label, CxDbObjectId style) override { labels_.add(std::move(label), style); }
    double offsetOf(const CxGePoint3d& place) const override { return frame_.fromDrawing(place.inPlan()).x; }
    bool isOrigin(uint32_t index) const override {
        const auto subassembly = open<RvcDbSubassembly>(subassembly_, Access::read);
        return subassembly && subassembly->getPointOffset(index) == 0.0;
    }

private:
    const GraphFrame& frame_;
    SectionLabelDrawing& labels_;
    CxDbObjectId subassembly_;
};

} // namespace

void RvcDbDispRepSectionCorridor::drawPrepared(RvcDispRepTDataSectionCorridor& data, RvcDbSectionCorridor& section) {
    const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
    const auto ownStyle = open<RvcDbRoadwayStyleSet>(section.styleId(), Access::read);
    if (!line || !ownStyle) return;
    SectionLabelDrawing labels(*data.stream, section);
    for (const CxDbObjectId id : line->sectionViews()) {
        const auto view = open<RvcDbSectionView>(id, Access::read);
        const SectionDisplay display = view->displayOf(section.objectId());
        if (!display.draw || !data.stream->isLayerVisible(*view)) continue;
        const auto frame = section.frameIn(*view);
        if (!frame) continue;
        const auto viewStyle =
            open<RvcDbRoadwayStyleSet>(display.overrideStyle ? display.style : CxDbObjectId(), Access::read);
        ViewDrawing drawing(*data.stream, (viewStyle ? viewStyle : ownStyle)->styles(), *frame, labels);
        labels.enterView(*view, *frame);
        section.forEachSection(
            [&](const auto& key, const RvcRoadwayStateData& cut) { drawing.draw(key.baselineIndex, cut); });
    }
    labels.draw();
}
