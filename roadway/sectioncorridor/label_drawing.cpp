/*
 * Collects the labels of section elements view by view and draws them in one pass. Callers
 * announce a view, then a section, then a subassembly, and `add` files each label in the last view
 * with the section, group and frame that are current. `draw` then opens the styles, makes the
 * markers and places the labels of all sections together. A view has to be entered before any
 * label or line, because both go into the last element of `views_`.
 */
#include "roadway/sectioncorridor/label_drawing.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/framework/display.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/polygon.h"
#include "platform/labels/text_note.h"
#include "platform/sections/section_view.h"

namespace {
struct CodeListLabels {
    bool isOn = false;
    double pointTextHeight = 0, linkTextHeight = 0;
};
} // namespace

void setCodeListLabelOptions(bool isOn, double pointTextHeight, double linkTextHeight) {
    globalState<CodeListLabels>() = {isOn, pointTextHeight, linkTextHeight};
}

SectionLabelDrawing::SectionLabelDrawing(TesStreamCxGi& out, RvcDbSectionCorridor& drawn)
    : out_(out),
      drawn_(drawn),
      scale_(drawn.drawingScale(out)) {}

// Takes back the markers that `prepare` made under `noViewKey` for sections that are not drawn
// here; those under the key of the view stay. The sections are held by plain pointers, so they
// must outlive this object.
SectionLabelDrawing::~SectionLabelDrawing() {
    for (RvcDbSectionCorridor* section : sections_)
        section->imp().drawnLabels.drop(noViewKey);
}

void SectionLabelDrawing::enterView(const RvcDbSectionView& view, const GraphFrame& frame) {
    views_.push_back({LabelRoom(frame.box()), {}});
    group_.sectionView = view.objectId();
    // A view without these settings labels its points, but not the interpolated ones.
    labelsPoints_ = valueOf(view, attr::pointLabelsOn, int32_t{1}) != 0;
    labelsInterpolated_ = valueOf(view, attr::flaggedLabelsOn, false);
}

void SectionLabelDrawing::enterSection(RvcDbSectionCorridor& section, const GraphFrame& frame) {
    section_ = &section;
    frame_ = frame;
    isOfReference_ = section.isOfReference();
    sections_.insert(section_);
}

void SectionLabelDrawing::enterSubassembly(const RvcSectionCorridorDataKey& key, const TesObjectReference& subassembly,
                                           const RvcRoadwayStateData& piece) {
    group_.baselineIndex = key.baselineIndex;
    group_.baseline = key.baseline;
    group_.subassembly = subassembly;
    // Uses what `enterSection` found out, so the section has to be entered before its
    // subassemblies.
    isInterpolated_ = isOfReference_ && piece.has(RvcRoadwayStateData::sectionSolid);
}

void SectionLabelDrawing::add(ElementLabel label, CxDbObjectId style) {
    const bool isPoint = label.kind == ElementKind::point;
    // An interpolated point needs both switches of the view, another point just the first. The
    // test below spares links, shapes and points without a code, which are taken whatever the view
    // says.
    const bool labelsPoints = labelsPoints_ && (!isInterpolated_ || labelsInterpolated_);
    if (isPoint && !label.code.empty() && !labelsPoints) return;
    auto& labels = views_.back().labels.of(label.kind);
    labels.push_back({section_, {std::move(label), group_, frame_}, style, isPoint && isInterpolated_});
}

std::vector<WaitingLabel> SectionLabelDrawing::prepare(ViewLabels& view, std::vector<Waiting>& labels) {
    std::vector<WaitingLabel> waiting;
    for (Waiting& each : labels) {
        // A style that the user gave to this single label goes before the style of its code. When
        // the chosen one cannot be opened, the label gets neither a marker nor a place.
        const CxDbObjectId own = each.section->imp().labelStyleOf(each.label);
        auto style = open<RvcDbLabelStyle>(own.isNull() ? each.style : own, Access::read);
        if (!style) continue;
        const bool isDrawn = each.section == &drawn_;
        // Outline and start have to be read before the label is moved into `drawnLabels` below.
        CxGePoint2dArray area = RvcGeUtils::inPlan(each.label.drawn.outline);
        if (isDrawn && each.isInterpolated) view.interpolated.push_back(each.label.drawn.start);
        // Labels are asked by their marker for what they say, also where nothing can be picked.
        const int64_t marker =
            each.section->imp().drawnLabels.add(isDrawn ? out_.viewKey() : noViewKey, std::move(each.label));
        waiting.push_back({std::move(style), each.section, marker, std::move(area)});
    }
    return waiting;
}

// Joins the codes of neighbouring labels that belong to one element, that is, with the same
// section, group and index. Three labels in a row with index 4 give one text; if a label with
// index 5 stood between them, index 4 would get two texts. The labels of one element must
// therefore be added one after the other.
void SectionLabelDrawing::drawCodeLists(const std::vector<Waiting>& labels, double textHeight) const {
    for (auto next = labels.begin(); next != labels.end();) {
        const Waiting& first = *next;
        std::vector<std::string> codes;
        for (; next != labels.end() && next->section == first.section && next->label.group == first.label.group &&
               next->label.drawn.index == first.label.drawn.index;
             ++next)
            addOnce(codes, next->label.drawn.code);
        if (first.section == &drawn_)
            TesTextItem{join(codes), first.label.drawn.place().middle(), textHeight}.draw(out_);
    }
}

void SectionLabelDrawing::draw() {
    const CodeListLabels& codeLists = globalState<CodeListLabels>();
    for (ViewLabels& view : views_) {
        // Has to come before `prepare`, which moves the labels away that the code lists are read
        // from. For the same reason `draw` can run just once on what was collected.
        if (codeLists.isOn && !out_.omitDetail()) {
            drawCodeLists(view.labels.of(ElementKind::point), codeLists.pointTextHeight);
            drawCodeLists(view.labels.of(ElementKind::link), codeLists.linkTextHeight);
        }
        ElementLabels<WaitingLabel> prepared;
        for (const ElementKind kind : elementKinds)
            prepared.of(kind) = prepare(view, view.labels.of(kind));
        // Stops here and not earlier, so that the markers exist even when details are left out of
        // the picture.
        if (out_.omitDetail()) continue;
        const auto placed = placeElementLabels(out_, std::move(prepared), scale_, view.room);
        for (const ElementKind kind : labelLayers) {
            for (const PlacedLabel& each : placed.of(kind))
                if (each.label.labelled == &drawn_) each.draw(out_, scale_);
            // The notes on interpolated points follow the point labels directly, so kinds that
            // come later in `labelLayers` are drawn over them.
            if (kind != ElementKind::point) continue;
            constexpr ResourceText isInterpolated{1762}, reason{1763};
            for (const CxGePoint3d& place : view.interpolated)
                TesTextItem{resourceText(isInterpolated) + "\n" + resourceText(reason), place}.draw(out_);
        }
    }
}
