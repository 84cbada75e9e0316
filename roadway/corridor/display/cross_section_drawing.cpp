// The cross-sections of a corridor, in the styles of their codes: in plan their links, in models also their shapes and
// points.
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/styles/element_drawing.h"

namespace {

using Data = RvcDispRepTDataCorridor;

// Adapts the general drawing of elements to a corridor: the base class goes through the shapes,
// points and links, and asks the overrides here whether a code is on, where a point lies and which
// marker a piece gets.
class CrossSectionDrawing : public ElementDrawing {
public:
    explicit CrossSectionDrawing(const Data& data)
        : ElementDrawing(*data.stream, data.codeStyles, data.view),
          data_(data) {}

    // The three members must be set before anything is drawn, because the overrides called
    // meanwhile read the current section from them.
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
    int64_t addMarker(ElementKind kind, uint32_t index) override {
        // The marker records the full path to the element, from baseline and region through
        // station and subassembly to its index, so that a pick can be traced back.
        return data_.addMarker(
            {CorridorMarker::Element{kind, baseline_, section_->region, station_, section_->subassembly, index}});
    }
    CxGePoint3d locationOf(const RvcSubassemblyPointData& point) const override { return section_->locationOf(point); }
    CxGeVector3d normal() const override { return section_->placement->direction(); }

private:
    const Data& data_;
    uint32_t baseline_ = 0;
    double station_ = 0;
    // Valid only during draw; the walk owns the section.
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
    // Added to the flag and not assigned, since link areas drawn earlier may already have set it.
    data.lacksHatch |= drawing.lacksHatch();
}
