#include "roadway/corridor/display/section_label_drawing.h"

#include "platform/geometry/polygon.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/model/corridor.h"

bool StandingLabels::Answers::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (!labels_.data_.corridor->getAttribute(attribute, context)) return false;
    if (const auto place = attribute.get<CxGePoint3d>()) attribute.set(labels_.toPlane_ * *place);
    // Points and shapes have the direction of their own baseline, which may run any way through the section.
    if (const auto direction = attribute.get<CxGeVector3d>())
        attribute.set(isOfLink_ ? labels_.toPlane_ * *direction : CxGeVector3d{1, 0, 0});
    return true;
}

CxDbDatabase* StandingLabels::Answers::attributeDatabase() const { return labels_.data_.corridor->database(); }

StandingLabels::StandingLabels(const RvcDispRepTDataCorridor& data, const AlignmentFrame& place)
    : data_(data),
      toDrawing_(CxGeMatrix3d::fromCoordSystem({place.point, place.right(), {0, 0, 1}, -place.direction})),
      toPlane_(toDrawing_.inverse().value_or(CxGeMatrix3d())) {}

StandingLabels::~StandingLabels() { data_.corridor->imp().markers.drop(noViewKey); }

void StandingLabels::keepClearOf(CxGePoint3dArray line) {
    for (CxGePoint3d& point : line)
        point = toPlane_ * point;
    room_.addLine(line);
}

void StandingLabels::add(const CorridorMarker::Element& element, const ElementLabel& label, CxDbObjectId styleId,
                         const AlignmentFrame& onBaseline) {
    auto style = open<RvcDbLabelStyle>(styleId, Access::read);
    if (!style) return;
    const bool isLink = label.kind == ElementKind::link;
    CorridorMarker::Label drawn{.element = element,
                                .text = label.code,
                                .location = label.start,
                                .outline = label.outline,
                                .segment = label.segment};
    if (isLink) {
        drawn.outline = {label.start, label.end};
        drawn.side = onBaseline.offsetOf(label.end) < onBaseline.offsetOf(label.start) ? -1 : 1;
    }
    const CorridorMarker piece{CopyOnWrite(std::move(drawn))};
    int64_t marker = data_.addMarker(piece);
    // Labels are asked by their marker for what they say, even where nothing can be picked.
    if (marker == 0) marker = data_.corridor->imp().markers.add(noViewKey, piece);
    CxGePoint2dArray area;
    for (const CxGePoint3d& corner : label.outline)
        area.push_back((toPlane_ * corner).inPlan());
    labels_.of(label.kind).push_back({std::move(style), isLink ? &ofLinks_ : &ofOthers_, marker, std::move(area)});
}

void StandingLabels::draw() {
    TesStreamCxGi& out = *data_.stream;
    if (out.omitDetail()) return;
    const double scale = data_.corridor->drawingScale(out);
    const auto placed = placeElementLabels(out, std::move(labels_), scale, room_);
    const TransformScope upright(out, toDrawing_);
    for (const ElementKind kind : labelLayers)
        for (const PlacedLabel& each : placed.of(kind))
            each.draw(out, scale);
}
