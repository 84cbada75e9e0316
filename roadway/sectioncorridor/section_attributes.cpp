// What the cross-section of a corridor tells about itself and, to labels, about its elements.
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/references.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioncorridor/section_points.h"
#include "roadway/styles/attribute_ids.h"

#include <algorithm>
#include <cmath>

namespace {

// Resolves the anchor to a point of the section. False means that the anchor names no point here,
// or that the attribute was not answered; getAttribute then goes on to what the section itself
// knows.
bool getAttributeOfPoint(const RvcDbSectionCorridor& section, const RvcFeatureAnchorDefinition& anchor,
                         RvcAttribute& attribute) {
    const auto point = resolvePointReference(section, anchor);
    if (!point) return false;
    // This one attribute asks for the drawn place, flattened to height 0. Everything else is
    // answered from the offset and elevation of the point, as label contents.
    if (attribute.id() == attr::anchorUndragged)
        return attribute.set(CxGePoint3d{point->drawn.point.x, point->drawn.point.y, 0}) == Crvx::eOk;
    const ElementLabel label{.code = point->code, .start = {point->offset, point->elevation, 0}};
    const LabelContents contents{.element = label,
                                 .codeSetStyle = section.styleId(),
                                 .drawing = section.database(),
                                 .verticalFactor = point->verticalFactor};
    return contents.getAttribute(attribute);
}

/// The offset up to which the section reaches on one side, or the end of the sample line where that is smaller.
double offsetLimit(const RvcDbSectionCorridor& section, double ValueRange::*limit, uint32_t endOfLine) {
    // Without points there is no range, and the limit is given as 0.
    const auto range = section.offsetRange();
    if (!range) return 0;
    const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
    const double own = (*range).*limit;
    // The point range is also the fallback of valueOf: a line that has no such value leaves it as
    // it is. With points up to 12.5 and a line end at 10 the answer is 10.
    return line ? std::min(own, valueOf(*line, endOfLine, own)) : own;
}

} // namespace

// A corridor that does not open counts as not being a reference.
bool RvcDbSectionCorridor::isOfReference() const {
    const auto corridor = open<RvcDbCorridor>(sourceId(), Access::read);
    return corridor && isReference(*corridor);
}

// The answers are tried from the narrowest to the widest: the label of the marker, the point of
// the asking anchor, the section, the base class. A label or point that cannot answer does not end
// the search, so an attribute of the section can also be asked in the context of one of its
// labels.
bool RvcDbSectionCorridor::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    assertReadEnabled();
    const SectionLabel* label = context.marker ? imp().drawnLabels.find(*context.marker) : nullptr;
    if (label && getAttributeOfLabel(*label, attribute)) return true;
    const auto* anchor = dynamic_cast<const RvcFeatureAnchorDefinition*>(context.asking);
    if (anchor && getAttributeOfPoint(*this, *anchor, attribute)) return true;

    // Once an id has a case below, a refused value gives false and the base class is not asked any
    // more.
    const auto is = [&](const auto& value) { return attribute.set(value) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::lowestOffset: return is(offsetLimit(*this, &ValueRange::first, attr::leftEndOffset));
    case attr::highestOffset: return is(offsetLimit(*this, &ValueRange::second, attr::rightEndOffset));
    case attr::sectionKind: return is(int32_t{RvcSampledObjectInfo::corridor});
    case attr::sectionText: return is(resourceText(corridorSection));
    case attr::sectionSource: return is(sourceId());
    case attr::sourceName:
    // The source is tested first, so that no name is asked of an object that is gone.
    case attr::sourceName2: return sourceId().isAlive() && is(nameOf(sourceId()));
    case attr::sectionStyle:
    case attr::codeSetStyle: return is(styleId());
    case attr::labelDirection: return is(CxGeVector3d{1, 0, 0});
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

bool RvcDbSectionCorridor::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    switch (attribute.id()) {
    case attr::sectionStyle:
    // A value that holds no object id becomes a null id, and setStyleId judges it by its class
    // like any other.
    case attr::codeSetStyle: return setStyleId(attribute.get<CxDbObjectId>().value_or(CxDbObjectId())) == Crvx::eOk;
    }
    return RvcDbBridgeImpl::setAttribute(attribute, context);
}

void RvcDbSectionCorridor::listAttributeIds(std::vector<uint32_t>& ids) const {
    // The ids are added behind those that the caller has gathered already. Some of them, such as
    // the mode and the station, have no case in getAttribute and are left to the base class.
    ids.insert(ids.end(),
               {attr::sectionKind, attr::sectionText, attr::sectionMode, attr::sectionStation, attr::lowestOffset,
                attr::highestOffset, attr::sectionHigh, attr::sectionLow, attr::codeSetStyle});
}
