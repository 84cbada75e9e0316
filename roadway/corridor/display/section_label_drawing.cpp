#include "roadway/corridor/display/section_label_drawing.h"

#include "platform/base/label_style.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/model/corridor.h"

namespace {

/// What the corridor answers about a label, with all places and directions as they are seen in the plane.
class AnswersInPlane : public IRvcAttributeBin {
public:
    AnswersInPlane(const RvcDbCorridor& corridor, const CxGeMatrix3d& toPlane, bool isOfLink)
        : corridor_(corridor),
          toPlane_(toPlane),
          isOfLink_(isOfLink) {}

    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const override {
        if (!corridor_.getAttribute(attribute, context)) return false;
        if (const auto place = attribute.get<CxGePoint3d>()) attribute.set(toPlane_ * *place);
        // Points and shapes have the direction of their own baseline, which may run any way through the section.
        if (const auto direction = attribute.get<CxGeVector3d>())
            attribute.set(isOfLink_ ? toPlane_ * *direction : CxGeVector3d{1, 0, 0});
        return true;
    }
    CxDbDatabase* attributeDatabase() const override { return corridor_.database(); }

private:
    const RvcDbCorridor& corridor_;
    const CxGeMatrix3d& toPlane_;
    const bool isOfLink_;
};

} // namespace

void drawLabelInSection(const RvcDispRepTDataCorridor& data, const CorridorMarker::Element& element,
                        const ElementLabel& label, CxDbObjectId styleId, const SectionPlane& plane) {
    const auto style = open<RvcDbLabelStyle>(styleId, Access::read);
    if (!style) return;
    CorridorMarker::Label drawn{.element = element,
                                .text = label.code,
                                .location = label.start,
                                .outline = label.outline,
                                .segment = label.segment};
    if (label.kind == ElementKind::link) {
        drawn.outline = {label.start, label.end};
        drawn.side = plane.offsetOf(label.end) < plane.offsetOf(label.start) ? -1 : 1;
    }
    const int64_t marker = data.addMarker({CopyOnWrite(std::move(drawn))});
    if (marker <= 0 || data.stream->omitDetail()) return;

    const CxGeMatrix3d toDrawing =
        CxGeMatrix3d::fromCoordSystem({plane.origin, plane.right(), {0, 0, 1}, plane.alongRoad * -1.0});
    const auto toPlane = toDrawing.inverse();
    if (!toPlane) return;
    const TransformScope upright(*data.stream, toDrawing);
    style->draw(*data.stream, AnswersInPlane(*data.corridor, *toPlane, label.kind == ElementKind::link),
                data.corridor->drawingScale(*data.stream), marker);
}
