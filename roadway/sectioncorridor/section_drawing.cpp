/*
 * Draws a corridor's cross-section into the section views of its sample line, then its labels in
 * one go at the end. Views are worked through section by section: the section asked for goes to
 * the real stream, other corridor sections go to a stream built on null just so that their labels
 * are reckoned with, and other sections only give lines that labels keep clear of. One label
 * collector serves the whole pass, so a view, a section and a subassembly must be entered, in this
 * order, before labels of theirs are added.
 */
#include "roadway/sectioncorridor/section_drawing.h"

#include "platform/sections/section_view.h"
#include "roadway/sectioncorridor/label_drawing.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_drawing.h"
#include "roadway/subassembly/subassembly.h"

namespace {

/// Joins what a reader sees as one link. A cut out of solids has a new link and a new point wherever the line passes a
/// cross-section of the corridor; there no code begins or ends.
void joinStraightLinks(RvcSubassemblyData& cut) {
    // With from (0, 0), to (10, 0) and seam (4, 0.0005), the cross product with the unit vector is
    // 0.0005, the distance from the line, which is below 0.001. A seam at (12, 0) gives a dot
    // product of -20 and is refused, as it lies past the end. Where start and end coincide the
    // product is 0, which is refused too. A seam without codes passes the code test.
    const auto isSeam = [&](uint32_t start, uint32_t middle, uint32_t end) {
        const auto& points = cut.points();
        if (std::max({start, middle, end}) >= points.size()) return false;
        const RvcSubassemblyPointData &from = points[start], &seam = points[middle], &to = points[end];
        constexpr double straight = 0.001;
        const PlanVector whole{to.y - from.y, to.z - from.z}, part{seam.y - from.y, seam.z - from.z};
        return std::abs(whole.normalized(0).cross(part)) < straight && whole.dot(whole - part) > 0 &&
               std::ranges::all_of(seam.codes, [&](const std::string& code) {
                   return from.codes.contains(code) && to.codes.contains(code);
               });
    };
    // The link that grows. Links 0-1, 1-2 and 2-3 on one straight line turn link 0 into 0-2 and
    // then 0-3, so each test measures from the start of the whole run and small bends cannot add
    // up unnoticed.
    uint32_t run = 0;
    for (uint32_t next = 1; next < cut.linkCount(); ++next) {
        const IndexList before = cut.links()[run].pointIndices, after = cut.links()[next].pointIndices;
        if (before.size() != 2 || after.size() != 2 || before[1] != after[0] ||
            cut.links()[run].codes != cut.links()[next].codes || !isSeam(before[0], before[1], after[1])) {
            run = next;
            continue;
        }
        // Hiding instead of removing keeps the numbering, on which the other links and this loop
        // depend.
        cut.point(before[1])->setHidden(true);
        cut.link(next)->setHidden(true);
        cut.link(run)->pointIndices = {before[0], after[1]};
    }
}

/// Draws a cross-section in one section view.
class ViewDrawing : public ElementDrawing {
public:
    ViewDrawing(TesStreamCxGi& out, const RvcRoadwayStyleSetData& codeStyles, const GraphFrame& frame,
                SectionLabelDrawing& labels)
        : ElementDrawing(out, codeStyles, StyleView::section, frame.box()),
          frame_(frame),
          labels_(labels) {}

    void draw(const RvcSectionCorridorDataKey& key, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records()) {
            labels_.enterSubassembly(key, subassembly, section);
            // Shapes take the data as it came, since joining changes the points that links refer
            // to.
            drawShapes(data);
            RvcSubassemblyData lines = data;
            if (section.has(RvcRoadwayStateData::sectionCut)) {
                // With a null id, isOrigin finds no subassembly and answers false. The point
                // numbers of a cut would otherwise be looked up among unrelated points of the
                // subassembly.
                subassembly_ = {}; // whose points are others
                joinStraightLinks(lines);
            } else
                subassembly_ = subassembly.id();
            drawPoints(lines);
            drawLinks(lines);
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
    // Takes the index as the subassembly's own point number, so it holds only while draw has set
    // the id for a section that was not cut.
    bool isOrigin(uint32_t index) const override {
        const auto subassembly = open<RvcDbSubassembly>(subassembly_, Access::read);
        return subassembly && subassembly->getPointOffset(index) == 0.0;
    }

private:
    const GraphFrame& frame_;
    SectionLabelDrawing& labels_;
    CxDbObjectId subassembly_;
};

/// Draws a section as far as the view shows it, and hands over its labels.
void drawInView(TesStreamCxGi& out, RvcDbSectionCorridor& section, const RvcDbSectionView& view,
                SectionLabelDrawing& labels) {
    // The frame is asked for only if there is a code set, so a frame further down also proves that
    // the codes are there.
    const auto codes = section.codeSetIn(view);
    const auto frame = codes ? section.frameIn(view) : std::nullopt;
    if (!frame) return;
    section.forEachSeenLink(*frame, [&](const CxGePoint3dArray& line) { labels.keepClearOf(line); });
    labels.enterSection(section, *frame);
    ViewDrawing drawing(out, codes->styles(), *frame, labels);
    section.forEachSection([&](const auto& key, const RvcRoadwayStateData& cut) { drawing.draw(key, cut); });
}

/// Keeps labels clear of what the line shows of a surface.
void avoidSurface(const TesStreamCxGi& out, const RvcDbSection& section, const RvcDbSectionView& view,
                  const GraphFrame& frame, SectionLabelDrawing& labels) {
    // The view may put another style in place of the section's own, and that one decides whether
    // there is a line to avoid.
    const SectionDisplay display = view.displayOf(section.objectId());
    const auto style = open<RvcDbStyle>(display.styleInsteadOf(section.styleId()), Access::read);
    if (!display.draw || !style || !shownComponent(out, *style, 0, StyleView::section)) return;
    for (const CxGePoint2dArray& line : section.imp().lines())
        for (const CxGePoint3dArray& seen : frame.clip(line))
            labels.keepClearOf(seen);
}

} // namespace

void RvcDbDispRepSectionCorridor::drawPrepared(RvcDispRepTDataSectionCorridor& data, RvcDbSectionCorridor& section) {
    TesStreamCxGi &out = *data.stream, nobodyLooks(nullptr);
    const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
    if (!line) return;
    std::map<CxDbObjectId, Opened<RvcDbSection>> others; // open until the labels are drawn
    const CxDbObjectIdArray sections = line->sections();
    for (const CxDbObjectId id : sections)
        if (auto other = open<RvcDbSection>(id, Access::read); other && id != section.objectId())
            others.emplace(id, std::move(other));

    // Declared after the opened sections, so it is destroyed before they close.
    SectionLabelDrawing labels(out, section);
    for (const CxDbObjectId id : line->sectionViews()) {
        const auto view = open<RvcDbSectionView>(id, Access::read);
        const auto frame = view->frame();
        // Where this section is not shown, the others need no look either, for they matter only to
        // its labels.
        if (!frame || !view->displayOf(section.objectId()).draw || !out.isLayerVisible(*view)) continue;
        labels.enterView(*view, *frame);
        // In the order of the line, so that labels find the same places whichever section is drawn
        for (const CxDbObjectId each : sections) {
            const auto other = others.find(each);
            if (each == section.objectId())
                drawInView(out, section, *view, labels);
            else if (other == others.end() || out.omitDetail() || !out.isLayerVisible(*other->second))
                continue;
            else if (auto* corridor = dynamic_cast<RvcDbSectionCorridor*>(other->second.get()))
                drawInView(nobodyLooks, *corridor, *view, labels);
            else
                avoidSurface(out, *other->second, *view, *frame, labels);
        }
    }
    labels.draw();
}
