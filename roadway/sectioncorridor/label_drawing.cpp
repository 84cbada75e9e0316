#include "roadway/sectioncorridor/label_drawing.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/reset.h"
#include "platform/common/text.h"
#include "platform/framework/display.h"
#include "platform/geometry/polygon.h"
#include "platform/labels/text_note.h"
#include "platform/sections/section_view.h"
#include "roadway/common/texts.h"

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

SectionLabelDrawing::~SectionLabelDrawing() {
    for (RvcDbSectionCorridor* other : others_)
        other->imp().drawnLabels.drop(noViewKey);
}

void SectionLabelDrawing::enterView(const RvcDbSectionView& view, const GraphFrame& frame) {
    views_.push_back({.room = LabelRoom(frame.box())});
    group_.sectionView = view.objectId();
    labelsPoints_ = valueOf(view, attr::pointLabelsOn, int32_t{1}) != 0;
    labelsInterpolated_ = valueOf(view, attr::flaggedLabelsOn, false);
}

void SectionLabelDrawing::enterSection(RvcDbSectionCorridor& section, const GraphFrame& frame) {
    section_ = &section;
    frame_ = frame;
    isOfReference_ = section.isOfReference();
    if (section_ != &drawn_) others_.insert(section_);
}

void SectionLabelDrawing::enterSubassembly(uint32_t baseline, const TesObjectReference& subassembly,
                                           const RvcRoadwayStateData& piece) {
    group_.baselineIndex = baseline;
    group_.subassembly = subassembly;
    isInterpolated_ = isOfReference_ && piece.has(RvcRoadwayStateData::sectionSolid);
}

void SectionLabelDrawing::add(ElementLabel label, CxDbObjectId style) {
    const bool isPoint = label.kind == ElementKind::point;
    const bool labelsPoints = labelsPoints_ && (!isInterpolated_ || labelsInterpolated_);
    if (isPoint && !label.code.empty() && !labelsPoints) return;
    const auto placeOf = [&](const CxGePoint3d& point) -> LabelContents::Place {
        const CxGePoint2d place = frame_.fromDrawing(point.inPlan());
        return {place.x, place.y};
    };
    const bool isLink = label.kind == ElementKind::link;
    SectionLabel ofElement{.group = group_,
                           .frame = frame_,
                           .start = placeOf(isLink ? label.wholeStart : label.start),
                           .end = placeOf(isLink ? label.wholeEnd : label.end)};
    if (label.kind == ElementKind::shape)
        ofElement.area = RvcGeUtils::polygonArea(label.outline, true) / frame_.verticalFactor;
    ofElement.drawn = std::move(label);
    ViewLabels& view = views_.back();
    auto& labels = isPoint ? view.points : isLink ? view.links : view.shapes;
    labels.push_back({section_, std::move(ofElement), style, isPoint && isInterpolated_});
}

std::vector<PlacedLabel> SectionLabelDrawing::place(ViewLabels& view, std::vector<Waiting>& labels, GiveWay way) {
    std::vector<WaitingLabel> waiting;
    for (Waiting& each : labels) {
        const CxDbObjectId own = each.section->imp().labelStyleOf(each.label);
        auto style = open<RvcDbLabelStyle>(own.isNull() ? each.style : own, Access::read);
        if (!style) continue;
        const bool isDrawn = each.section == &drawn_;
        CxGePoint2dArray area = RvcGeUtils::inPlan(each.label.drawn.outline);
        if (isDrawn && each.isInterpolated && !out_.omitDetail()) view.interpolated.push_back(each.label.drawn.start);
        const int64_t marker = isDrawn ? drawn_.addLabelMarker(out_.viewKey(), std::move(each.label))
                                       : each.section->imp().drawnLabels.add(noViewKey, std::move(each.label));
        if (marker > 0) waiting.push_back({std::move(style), each.section, marker, std::move(area)});
    }
    if (out_.omitDetail()) return {};
    return placeLabels(out_, std::move(waiting), scale_, way, view.room);
}

void SectionLabelDrawing::drawPlaced(const std::vector<PlacedLabel>& labels) const {
    for (const PlacedLabel& each : labels)
        if (each.label.labelled == &drawn_) each.draw(out_, scale_);
}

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
        if (codeLists.isOn && !out_.omitDetail()) {
            drawCodeLists(view.points, codeLists.pointTextHeight);
            drawCodeLists(view.links, codeLists.linkTextHeight);
        }
        // The lines of points run through the layers.
        view.placedPoints = place(view, view.points, GiveWay::sideways);
        view.placedShapes = place(view, view.shapes, GiveWay::around);
        view.placedLinks = place(view, view.links, GiveWay::around);
    }
    for (const ViewLabels& view : views_)
        drawPlaced(view.placedShapes);
    for (const ViewLabels& view : views_) {
        drawPlaced(view.placedPoints);
        for (const CxGePoint3d& place : view.interpolated)
            TesTextItem{roadwayText(1762) + "\n" + roadwayText(1763), place}.draw(out_);
    }
    for (const ViewLabels& view : views_)
        drawPlaced(view.placedLinks);
}
