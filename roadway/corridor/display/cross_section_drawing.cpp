// The cross-sections of a corridor, in the styles of their codes: in plan their links, in models also their shapes and
// points.
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/display/section_label_drawing.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/styles/element_drawing.h"

namespace {

using Data = RvcDispRepTDataCorridor;

class CrossSectionDrawing : public ElementDrawing {
public:
    explicit CrossSectionDrawing(const Data& data)
        : ElementDrawing(*data.stream, data.codeStyles, data.view),
          data_(data) {}

    void draw(uint32_t baseline, double station, const PlacedSection& section) {
        baseline_ = baseline;
        station_ = station;
        section_ = &section;
        if (data_.view != StyleView::plan) {
            drawShapes(*section.data);
            drawPoints(*section.data);
        }
        drawLinks(*section.data);
    }

protected:
    bool isCodeOn(ElementKind kind, std::string_view code) const override {
        return data_.corridor->isCodeOn(kind, code);
    }
    int64_t addMarker(ElementKind kind, uint32_t index) override { return data_.addMarker({element(kind, index)}); }
    CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const override { return section_->locationOf(point); }
    CxGeVector3d normal() const override { return section_->placement->direction(); }

    /// Only where one cross-section is looked at: in plans and models thousands of them would lie on each other.
    bool hasLabels() const override { return data_.stream->viewKind() == ViewKind::section; }
    void drawLabel(ElementLabel label, CxDbObjectId style) override {
        drawLabelInSection(data_, element(label.kind, label.index), label, style, plane());
    }
    double offsetOf(const CxGePoint3d& place) const override { return plane().offsetOf(place); }

private:
    CorridorMarker::Element element(ElementKind kind, uint32_t index) const {
        return {kind, baseline_, section_->region, station_, section_->subassembly, index};
    }
    SectionPlane plane() const { return {section_->placement->at(0, 0, nullptr), section_->placement->direction()}; }

    const Data& data_;
    uint32_t baseline_ = 0;
    double station_ = 0;
    const PlacedSection* section_ = nullptr;
};

} // namespace

void drawCrossSections(Data& data) {
    CrossSectionDrawing drawing(data);
    const auto& baselines = data.corridor->imp().baselines;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        for (SectionWalk walk(baselines[i]); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection())
                drawing.draw(i, walk.station(), *section);
    data.lacksHatch |= drawing.lacksHatch();
}
