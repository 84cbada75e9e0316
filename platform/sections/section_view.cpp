/*
 * Works out what a section view shows of its sample line, draws paper and markers, and sets views
 * out in columns. Nearly everything rests on frame(), found anew at each call from the line, the
 * style, the ranges that were set and the elevations of the drawn sections; without a frame
 * neither paper, markers nor sections appear. Sections go the other way: their display
 * representation walks the views of the line and asks each for its frame and its SectionDisplay.
 */
#include "platform/sections/section_view.h"

#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/geometry/crossings.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/sections/section.h"
#include "platform/settings/layers.h"
#include "platform/settings/units.h"
#include "platform/styles/display.h"
#include "platform/styles/marker_style.h"

#include <algorithm>

void SectionDisplay::fields(FieldList& file) {
    file.softPointer(section);
    file.value(draw);
    file.value(overrideStyle);
    file.hardPointer(style);
}

// The flag goes ahead of the two values, and they follow only when it is set. The same code serves
// reading: value() may then change isSet, and a default range is there to be filled where the
// optional was still empty.
static void fileRange(FieldList& file, std::optional<ValueRange>& range) {
    bool isSet = range.has_value();
    file.value(isSet);
    if (!isSet) return range.reset();
    ValueRange values = range.value_or(ValueRange());
    file.value(values.first);
    file.value(values.second);
    range = values;
}

CxDbObjectIdArray RvcDbSectionView::content() const {
    const auto line = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    return line ? line->sections() : CxDbObjectIdArray();
}

void RvcDbSectionView::setOffsetRange(std::optional<ValueRange> range) { change(offsets_, range); }
void RvcDbSectionView::setElevationRange(std::optional<ValueRange> range) { change(elevations_, range); }
void RvcDbSectionView::setSections(std::vector<SectionDisplay> sections) { change(sections_, std::move(sections)); }

const std::vector<SectionDisplay>& RvcDbSectionView::sections() const {
    assertReadEnabled();
    return sections_;
}

// Without an entry the answer is a default one, drawn and with no override, so styleInsteadOf()
// gives back the section's own style.
SectionDisplay RvcDbSectionView::displayOf(CxDbObjectId section) const {
    const auto found = std::ranges::find(sections(), section, &SectionDisplay::section);
    return found == sections_.end() ? SectionDisplay{section} : *found;
}

// Joins the ranges of the drawn sections: 98 to 104 and 101 to 110 give 98 to 110. Sections that
// are switched off in this view, are empty or do not open are passed over. The line must open;
// frame() has made sure of that before it asks.
std::optional<ValueRange> RvcDbSectionView::elevationsOfSections() const {
    const auto line = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    std::optional<ValueRange> all;
    for (const CxDbObjectId id : line->sections()) {
        const auto section = open<RvcDbSection>(id, Access::read);
        const auto own = section && displayOf(id).draw ? section->elevationRange() : std::nullopt;
        if (!own) continue;
        all = all ? ValueRange{std::min(all->first, own->first), std::max(all->second, own->second)} : *own;
    }
    return all;
}

std::optional<GraphFrame> RvcDbSectionView::frame() const {
    const auto line = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    const auto style = open<RvcDbGraphViewStyle>(styleId(), Access::read);
    if (!line || !style || !line->isPlaced()) return {};
    // Offsets are positive to the right, so the left width is negated: widths of 20 and 30 give
    // -20 to 30.
    const ValueRange wholeLine{-line->width(AlignmentSide::left), line->width(AlignmentSide::right)};
    // A range that was set is taken as it stands; only one found from the sections is rounded by
    // the style. If no section shows anything, the default range is rounded instead.
    const ValueRange elevations =
        elevations_ ? *elevations_ : roundedElevations(elevationsOfSections().value_or(ValueRange()), *style);
    return GraphFrame{place(), offsets_.value_or(wholeLine), elevations, style->verticalFactor()};
}

std::optional<ValueRange> RvcDbSectionView::offsetRange() const {
    const auto shown = frame();
    return shown ? std::optional(shown->along) : std::nullopt;
}

std::optional<ValueRange> RvcDbSectionView::elevationRange() const {
    const auto shown = frame();
    return shown ? std::optional(shown->elevations) : std::nullopt;
}

std::string RvcDbSectionView::title() const {
    if (std::string own = name(); !own.empty()) return own;
    const auto line = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    const auto alignment = open<RvcDbAlignment>(line ? line->alignmentId() : CxDbObjectId(), Access::read);
    return alignment ? alignment->stationText(line->station(), 0.01) : "";
}

static std::string offsetText(double offset) {
    ValueFormat format;
    // The comparison is exact: 12 gets no decimals, 12.5 gets one, and 12.25 has to make do with
    // one as well.
    format.precision = offset == std::round(offset) ? 0 : 1;
    return formatValue(offset, format);
}

void RvcDbSectionView::drawPaper(TesStreamCxGi& out) const {
    const auto shown = frame();
    const auto style = open<RvcDbGraphViewStyle>(styleId(), Access::read);
    if (shown && style) GraphPaper{*shown, *style, title(), 0.0, offsetText}.draw(out);
}

void RvcDbSectionView::drawLine(TesStreamCxGi& out, const CurvePath& line, CxDbObjectId markerStyle) const {
    const auto shown = frame();
    const auto across = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    const auto marker = open<RvcDbMarkerStyle>(markerStyle, Access::read);
    // A frame exists only if the sample line opened, so it is used below without a check of its
    // own.
    if (!shown || !marker) return;
    // The two are crossed in the horizontal plane; the z of the crossing then serves as the
    // elevation in the view.
    for (const CxGePoint3d& point : crossings({line}, {across->geometry()}, Plane{{0, 0, 0}, {0, 0, 1}})) {
        const auto along = across->along(point);
        const ViewPoint place = shown->toDrawing(along ? along->offset : 0, point.z);
        if (place.inside)
            marker->drawMarker(out, {place.point.x, place.point.y, 0}, marker->markerSize(), StyleView::section);
    }
}

void RvcDbSectionView::collectReferences(ReferenceCollector& references) const {
    GraphView::collectReferences(references);
    const auto line = open<RvcDbSampleLine>(sampleLineId(), Access::read);
    if (line) references.add(line->alignmentId()); // it numbers the stations
    // A style is reported even while its entry has overrideStyle off, so switching the override on
    // later finds it still referenced.
    for (const SectionDisplay& each : sections_)
        references.add(each.style);
}

void RvcDbSectionView::fields(FieldList& file) {
    GraphView::fields(file);
    // These calls set the order of the values in the file; another order would misread drawings
    // that were saved before.
    fileRange(file, offsets_);
    fileRange(file, elevations_);
    file.list(sections_);
}

std::optional<SectionContext> sectionContext(CxDbObjectId sectionView) {
    const auto view = open<RvcDbSectionView>(sectionView, Access::read);
    const auto line = open<RvcDbSampleLine>(view ? view->sampleLineId() : CxDbObjectId(), Access::read);
    if (!line) return {};
    SectionContext context{.station = line->station(), .alignment = line->alignmentId()};
    for (const CxDbObjectId id : line->sections()) {
        const auto section = open<RvcDbSection>(id, Access::read);
        if (!section) continue;
        // Set anew before each question, as the loop shares one context: the first section that
        // describes a corridor ends the search and leaves its own style in it.
        context.codeSetStyle = view->displayOf(id).styleInsteadOf(section->styleId());
        if (section->describeCorridor(context)) return context;
    }
    return {};
}

// Fills columns upwards in the order of stations; views of equal station keep their order. The ids
// must be those of section views, and viewsPerColumn must be above 0. With 2 per column, a gap of
// 10 and views that reach 100 right and 50 up, three views from (0, 0) go to (0, 0), (0, 60) and
// (110, 0).
CxGePoint2d arrangeSectionViews(CxDbObjectIdArray views, const CxGePoint2d& place, size_t viewsPerColumn) {
    std::ranges::stable_sort(views, {}, [](CxDbObjectId id) {
        const auto line = open<RvcDbSampleLine>(open<RvcDbSectionView>(id, Access::read)->sampleLineId(), Access::read);
        return line ? line->station() : 0;
    });
    CxGePoint2d next = place, beside = place;
    for (size_t i = 0; i < views.size(); ++i) {
        const auto view = open<RvcDbSectionView>(views[i], Access::write);
        const double gap = plotSize(view->database(), 20, 0.8);
        // Only x of beside ever grows, so each new column starts at the height of the first, right
        // of the widest view so far.
        if (i % viewsPerColumn == 0) next = beside;
        // The place must be set before the frame is asked for, because the frame is built from it.
        view->setPlace(next);
        const auto frame = view->frame();
        // A view without a frame takes up no room: the next one in its column gets the same place.
        if (!frame) continue;
        const CxGePoint2d corner = frame->corners()[2];
        beside.x = std::max(beside.x, corner.x + gap);
        next.y = corner.y + gap;
    }
    return beside;
}

CxDbObjectIdArray addSectionViews(CxDbObjectId id, const CxGePoint2d& place, size_t viewsPerColumn) {
    const auto group = open<RvcDbSampleLineGroup>(id, Access::read);
    CxDbObjectIdArray views;
    // Zero has to be turned away here, since arrangeSectionViews divides by it.
    if (!group || viewsPerColumn == 0) return views;
    CxDbDatabase* drawing = group->database();
    for (const CxDbObjectId line : group->sampleLines()) {
        // This lets the function be repeated: a second call makes views only for lines that have
        // none yet, and earlier views stay where they are.
        if (!open<RvcDbSampleLine>(line, Access::read)->sectionViews().empty()) continue;
        const auto view = drawing->add(std::make_unique<RvcDbSectionView>(line, place));
        view->setLayer(provideObjectLayer(drawing, desc<RvcDbSectionView>()));
        views.push_back(view->objectId());
    }
    // Sorts a copy, so the ids returned below stay in the order of the group's lines.
    arrangeSectionViews(views, place, viewsPerColumn);
    // Over the paper lie the areas of corridors, and over these the lines of surfaces.
    CxDbObjectIdArray sections = group->sections();
    // The test is for the exact class: sections of derived classes come first, plain ones last.
    // Being stable, it keeps the order within both parts.
    std::ranges::stable_partition(sections, [](CxDbObjectId id) { return id.runtimeClass() != desc<RvcDbSection>(); });
    if (const auto space = open<CxDbBlockTableRecord>(drawing->currentSpace(), Access::write))
        space->moveToTop(sections);
    return views;
}

namespace {

class RvcDbDispRepSectionView : public RvcDbDispRepOf<RvcDbSectionView> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbSectionView& view) override {
        view.drawPaper(*data.stream);
        drawFeatureLinesInView(*data.stream, view, ViewKind::section);
    }
};

/// Draws only the section itself: the views draw what stands around it.
class RvcDbDispRepSection : public RvcDbDispRepOf<RvcDbSection> {
protected:
    void drawPrepared(TesDispRepTData& data, RvcDbSection& section) override {
        TesStreamCxGi& out = *data.stream;
        const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
        if (!line) return;
        for (const CxDbObjectId id : line->sectionViews()) {
            const auto view = open<RvcDbSectionView>(id, Access::read);
            const SectionDisplay display = view->displayOf(section.objectId());
            // The layer of the view counts here. A frame looks at all sections of the line, so it
            // is not worked out for views that will show nothing.
            const auto frame = display.draw && out.isLayerVisible(*view) ? view->frame() : std::nullopt;
            const auto style = open<RvcDbStyle>(display.styleInsteadOf(section.styleId()), Access::read);
            const DisplayStyle* look = style ? shownComponent(out, *style, 0, StyleView::section) : nullptr;
            if (!frame || !look) continue;
            // The scope needs a name to last until the end of this round; a temporary would be
            // gone before the first polyline.
            const TraitsScope scope = out.pushDisplayStyle(*look);
            for (const CxGePoint2dArray& stretch : section.imp().lines())
                for (const CxGePoint3dArray& piece : frame->clip(stretch))
                    out.polyline(piece);
        }
    }
};

// Runs once during static initialization. RvcDbGraphViewStyle has no factory and comes before
// RvcDbSectionViewStyle, which names it as its base.
[[maybe_unused]] const bool registered = [] {
    registerClass({"RvcDbSectionStyle", "RvcDbStyle", "RVC_SECTION_STYLE", 25, 0, make<RvcDbSectionStyle>});
    registerClass({"RvcDbDispRepSection", "RvcDbDispRep", "RVC_DISP_REP_SECTION", 25, 0, make<RvcDbDispRepSection>});
    registerClass({"RvcDbSectionView", "RvcDbEntity", "RVC_SECTION_VIEW", 25, 0, make<RvcDbSectionView>});
    registerClass({"RvcDbGraphViewStyle", "RvcDbStyle"});
    registerClass(
        {"RvcDbSectionViewStyle", "RvcDbGraphViewStyle", "RVC_SECTION_VIEW_STYLE", 25, 0, make<RvcDbSectionViewStyle>});
    registerClass(
        {"RvcDbDispRepSectionView", "RvcDbDispRep", "RVC_DISP_REP_SECTION_VIEW", 25, 0, make<RvcDbDispRepSectionView>});
    return true;
}();

} // namespace
