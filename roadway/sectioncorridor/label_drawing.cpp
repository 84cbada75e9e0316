#include "roadway/sectioncorridor/label_drawing.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/label_layout.h"
#include "platform/base/text_note.h"
#include "platform/framework/display.h"
#include "platform/framework/texts.h"
#include "platform/host/reset.h"
#include "platform/land/section_view.h"
#include "platform/math/polygon.h"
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

SectionLabelDrawing::SectionLabelDrawing(TesStreamCxGi& out, RvcDbSectionCorridor& section)
    : out_(out),
      section_(section),
      isOfReference_(section.isOfReference()) {}

void SectionLabelDrawing::enterView(const RvcDbSectionView& view, const GraphFrame& frame) {
    frame_ = frame;
    group_.sectionView = view.objectId();
    labelsPoints_ = valueOf(view, attr::pointLabelsOn, int32_t{1}) != 0;
    labelsOutdated_ = valueOf(view, attr::flaggedLabelsOn, false);
}

void SectionLabelDrawing::enterSubassembly(uint32_t baseline, const TesObjectReference& subassembly,
                                           const RvcRoadwayStateData& piece) {
    group_.baselineIndex = baseline;
    group_.subassembly = subassembly;
    isOutOfDate_ = isOfReference_ && piece.has(RvcRoadwayStateData::sectionSolid);
}

void SectionLabelDrawing::add(ElementLabel label, CxDbObjectId style) {
    const bool isPoint = label.kind == ElementKind::point;
    const bool labelsPoints = labelsPoints_ && (!isOutOfDate_ || labelsOutdated_);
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
    (isPoint ? points_ : isLink ? links_ : shapes_).push_back({std::move(ofElement), style, isPoint && isOutOfDate_});
}

/// Draws the labels; those in one view give way to each other.
void SectionLabelDrawing::drawAll(std::vector<Waiting>& labels) {
    const double scale = section_.drawingScale(out_);
    for (auto next = labels.begin(); next != labels.end();) {
        const CxDbObjectId view = next->label.group.sectionView;
        const auto way = next->label.drawn.kind == ElementKind::point ? GiveWay::sideways : GiveWay::upwards;
        std::vector<WaitingLabel> ofView;
        CxGePoint3dArray outOfDate;
        for (; next != labels.end() && next->label.group.sectionView == view; ++next) {
            const CxDbObjectId own = section_.imp().labelStyleOf(next->label);
            auto style = open<RvcDbLabelStyle>(own.isNull() ? next->style : own, Access::read);
            if (!style) continue;
            if (next->isOutOfDate) outOfDate.push_back(next->label.drawn.start);
            const int64_t marker = section_.addLabelMarker(out_.viewKey(), std::move(next->label));
            if (marker > 0) ofView.push_back({std::move(style), &section_, marker});
        }
        if (out_.omitDetail()) continue;
        drawApart(out_, ofView, scale, way);
        for (const CxGePoint3d& place : outOfDate)
            TesTextItem{roadwayText(1762) + "\n" + roadwayText(1763), place}.draw(out_);
    }
}

void SectionLabelDrawing::drawCodeLists(const std::vector<Waiting>& labels, double textHeight) const {
    for (auto next = labels.begin(); next != labels.end();) {
        const SectionLabel& first = next->label;
        std::vector<std::string> codes;
        for (; next != labels.end() && next->label.group == first.group && next->label.drawn.index == first.drawn.index;
             ++next)
            addOnce(codes, next->label.drawn.code);
        TesTextItem{join(codes), first.drawn.place().middle(), textHeight}.draw(out_);
    }
}

void SectionLabelDrawing::draw() {
    const CodeListLabels& codeLists = globalState<CodeListLabels>();
    if (codeLists.isOn && !out_.omitDetail()) {
        drawCodeLists(points_, codeLists.pointTextHeight);
        drawCodeLists(links_, codeLists.linkTextHeight);
    }
    for (auto* labels : {&shapes_, &points_, &links_})
        drawAll(*labels);
}
