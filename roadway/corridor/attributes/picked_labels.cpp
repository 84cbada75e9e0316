#include "roadway/corridor/attributes/picked_labels.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/settings.h"
#include "platform/framework/texts.h"
#include "platform/land/alignment.h"
#include "platform/math/polygon.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <cmath>

using Label = CorridorMarker::Label;

namespace {

bool isZero(double value) { return std::abs(value) <= CxGeContext::gTol.equalPoint; }

/// The label and the alignment beside which its element lies.
class LabelOfCorridor {
public:
    LabelOfCorridor(const RvcDbCorridor& corridor, const Label& label)
        : corridor_(corridor),
          label_(label),
          alignment_(open<RvcDbAlignment>(corridor.baselineAlignmentId(label.element.baseline).value_or(CxDbObjectId()),
                                          Access::read)) {}

    bool isOf(ElementKind kind) const {
        return label_.element.kind == kind && (kind != ElementKind::link || label_.outline.size() > 1);
    }
    // Of a link
    const CxGePoint3d& start() const { return label_.outline.front(); }
    const CxGePoint3d& end() const { return label_.outline.back(); }

    std::optional<double> offsetOf(const CxGePoint3d& point) const {
        const auto place = alignment_ ? alignment_->stationOffsetOf(point) : std::nullopt;
        return place ? std::optional(place->offset) : std::nullopt;
    }
    /// Between the ends of a link, measured level.
    std::optional<double> length() const {
        const auto from = offsetOf(start()), to = offsetOf(end());
        return from && to ? std::optional(std::abs(*to - *from)) : std::nullopt;
    }
    std::optional<double> grade() const {
        const auto run = length();
        return run ? std::optional(labelledGrade(*run, end().z - start().z)) : std::nullopt;
    }
    /// In the words of the drawing; empty on the alignment.
    std::optional<std::string> sideOf(const CxGePoint3d& point) const {
        const auto offset = offsetOf(point);
        if (!offset || isZero(*offset)) return offset ? std::optional(std::string()) : std::nullopt;
        const auto words = open<RvcDbSettings>(classSettings(corridor_.database(), desc<RvcDbEntity>()), Access::read);
        return words ? valueOf(*words, *offset < 0 ? attr::leftWord : attr::rightWord, "") : "";
    }
    std::string description() const {
        return codeDescription(corridor_.codeSetStyleId(), label_.element.kind, label_.text);
    }
    /// A link runs away from the middle of the road; everything else is read from there to the right.
    std::optional<CxGeVector3d> direction() const {
        if (isOf(ElementKind::link)) return (end() - start()) * (label_.side < 0 ? -1.0 : 1.0);
        const auto frame = alignment_ ? alignment_->frameAt(label_.element.station) : std::nullopt;
        return frame ? std::optional(frame->direction.perpVector() * -1.0) : std::nullopt;
    }

private:
    const RvcDbCorridor& corridor_;
    const Label& label_;
    Opened<RvcDbAlignment> alignment_;
};

} // namespace

bool getAttributeOfLabel(const RvcDbCorridor& corridor, const Label& label, RvcAttribute& attribute) {
    const LabelOfCorridor of(corridor, label);
    const auto is = [&](auto value) { return attribute.set(std::move(value)) == Crvx::eOk; };
    const auto isKnown = [&](const auto& value) { return value && is(*value); };
    const bool isPoint = of.isOf(ElementKind::point), isLink = of.isOf(ElementKind::link);
    const bool isShape = of.isOf(ElementKind::shape);
    switch (attribute.id()) {
    case attr::pointCode: return isPoint && is(label.text);
    case attr::pointCodeDescription: return isPoint && is(of.description());
    case attr::pointOffset: return isPoint && isKnown(of.offsetOf(label.location));
    case attr::pointOffsetSide: return isPoint && isKnown(of.sideOf(label.location));
    case attr::pointElevation: return isPoint && is(label.location.z);

    case attr::linkCode: return isLink && is(label.text);
    case attr::linkCodeDescription: return isLink && is(of.description());
    case attr::linkLength: return isLink && isKnown(of.length());
    case attr::linkSlopeLength: return isLink && is(of.start().distanceTo(of.end()));
    case attr::linkGrade: return isLink && isKnown(of.grade());
    case attr::linkStartOffset: return isLink && isKnown(of.offsetOf(of.start()));
    case attr::linkStartSide: return isLink && isKnown(of.sideOf(of.start()));
    case attr::linkStartElevation: return isLink && is(of.start().z);
    case attr::linkEndOffset: return isLink && isKnown(of.offsetOf(of.end()));
    case attr::linkEndSide: return isLink && isKnown(of.sideOf(of.end()));
    case attr::linkEndElevation: return isLink && is(of.end().z);
    case attr::linkElevationChange: return isLink && is(of.end().z - of.start().z);

    case attr::shapeCode: return isShape && is(label.text);
    case attr::shapeCodeDescription: return isShape && is(of.description());
    case attr::shapeArea:
        return isShape && label.outline.size() > 2 && is(RvcGeUtils::polygonArea(label.outline, true));

    case attr::linkStart:
    case attr::placedStart: return isLink && is(of.start());
    case attr::linkMiddle:
    case attr::placedMiddle: return isLink && is(of.start() + (of.end() - of.start()) * 0.5);
    case attr::linkEnd:
    case attr::placedEnd: return isLink && is(of.end());
    case attr::labelAnchor: return !isLink && is(label.location);
    case attr::labelDirection: return isKnown(of.direction());
    }
    return false;
}

bool askSubassemblyOfLabel(const RvcDbCorridor& corridor, const Label& drawn, RvcAttribute& attribute,
                           RvcAttributeContext context) {
    const auto subassembly = open<RvcDbSubassembly>(drawn.element.subassembly, Access::read);
    if (!subassembly) return false;
    const LabelOfCorridor of(corridor, drawn);
    const CxGePoint3d origin = subassembly->labelOrigin();
    bool isPlaced = true;
    const auto inAssembly = [&](const CxGePoint3d& point) {
        const auto offset = of.offsetOf(point);
        isPlaced = isPlaced && offset;
        return origin + CxGeVector3d{offset.value_or(0), point.z, 0};
    };
    const bool isLink = of.isOf(ElementKind::link);
    ElementLabel label{.kind = drawn.element.kind,
                       .index = drawn.element.index,
                       .segment = drawn.segment,
                       .code = drawn.text,
                       .side = drawn.side,
                       .start = inAssembly(isLink ? of.start() : drawn.location),
                       .end = inAssembly(isLink ? of.end() : drawn.location)};
    for (const CxGePoint3d& point : drawn.outline)
        label.outline.push_back(inAssembly(point));

    RvcAttribute place(attribute.id());
    if (!isPlaced || label.place().getAttribute(place, {})) return false;
    context.marker.reset(); // means nothing to the subassembly
    return subassembly->getAttributeOfLabel(label, attribute) || subassembly->getAttribute(attribute, context);
}
