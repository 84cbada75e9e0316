#include "roadway/subassembly/label_contents.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/entities/entity.h"
#include "platform/framework/resource_texts.h"
#include "platform/settings/settings.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"

#include <cmath>

namespace {

/// The word for the side of an offset, as the drawing has it; empty in the middle of the road.
std::string sideWord(double offset, CxDbDatabase* drawing) {
    if (std::abs(offset) <= CxGeContext::gTol.equalPoint) return {};
    const bool isLeft = offset < 0;
    const auto words = open<RvcDbSettings>(classSettings(drawing, desc<RvcDbEntity>(), false), Access::read);
    const std::string word = words ? valueOf(*words, isLeft ? attr::leftWord : attr::rightWord, "") : "";
    return word.empty() ? resourceText(isLeft ? leftSide : rightSide) : word;
}

} // namespace

bool LabelContents::getAttribute(RvcAttribute& attribute) const {
    const bool isPoint = kind == ElementKind::point, isLink = kind == ElementKind::link;
    const bool isShape = kind == ElementKind::shape;
    const auto is = [&](auto value) { return attribute.set(std::move(value)) == Crvx::eOk; };
    const auto isKnown = [&](const std::optional<double>& value) { return value && is(*value); };
    const auto isSide = [&](const Place& place) { return place.offset && is(sideWord(*place.offset, drawing)); };
    const auto description = [&] { return codeDescription(codeSetStyle, kind, code); };
    const std::optional<double> run =
        start.offset && end.offset ? std::optional(*end.offset - *start.offset) : std::nullopt;
    const double rise = end.elevation - start.elevation;
    switch (attribute.id()) {
    case attr::pointCode: return isPoint && is(code);
    case attr::pointCodeDescription: return isPoint && is(description());
    case attr::pointOffset: return isPoint && isKnown(start.offset);
    case attr::pointOffsetSide: return isPoint && isSide(start);
    case attr::pointElevation: return isPoint && is(start.elevation);
    case attr::pointDistance: return isPoint && isKnown(distance);

    case attr::linkCode: return isLink && is(code);
    case attr::linkCodeDescription: return isLink && is(description());
    case attr::linkLength: return isLink && run && is(std::abs(*run));
    case attr::linkSlopeLength: return isLink && is(slopeLength);
    case attr::linkGrade: return isLink && run && is(labelledGrade(*run, rise));
    case attr::linkStartOffset: return isLink && isKnown(start.offset);
    case attr::linkStartSide: return isLink && isSide(start);
    case attr::linkStartElevation: return isLink && is(start.elevation);
    case attr::linkEndOffset: return isLink && isKnown(end.offset);
    case attr::linkEndSide: return isLink && isSide(end);
    case attr::linkEndElevation: return isLink && is(end.elevation);
    case attr::linkElevationChange: return isLink && is(rise);

    case attr::shapeCode: return isShape && is(code);
    case attr::shapeCodeDescription: return isShape && is(description());
    case attr::shapeArea: return isShape && isKnown(area);
    }
    return false;
}
