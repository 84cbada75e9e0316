#include "roadway/sectioncorridor/section_points.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/sections/section_view.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"

#include <algorithm>

namespace {

// Attributes of an anchor beside attr::pointNumber, pointView, pointCode and storedLabelFlag
constexpr uint32_t baselineIndex = 0x0104A608, regionIndex = 0x0104A609, pieceIndex = 0x0104A61D;
constexpr uint32_t subassemblyOfPoint = 0x0F04D215, regionGuid = 0x0404A61E;

/// Whether a code has a label style where the view shows the section.
bool isLabelled(const RvcDbSectionCorridor& section, const RvcDbSectionView& view, const std::string& code) {
    const auto codeSet = section.codeSetIn(view);
    const auto* entry = codeSet ? codeSet->styles().of(ElementKind::point).find(code) : nullptr;
    return entry && !entry->labelStyleId.isNull();
}

} // namespace

void buildSectionPointAnchors(std::vector<RvcFeatureAnchorDefinition>& anchors, const SectionPointAddress& address,
                              const RvcSubassemblyPointData& point, CxDbObjectId section) {
    for (const std::string& code : point.codes) {
        RvcFeatureAnchorDefinition anchor(RvcFeatureAnchorDefinition::sectionCorridorPoint, section);
        for (const RvcAttribute& value :
             {RvcAttribute(attr::pointNumber, address.point), RvcAttribute(attr::pointView, address.view),
              RvcAttribute(baselineIndex, address.baseline), RvcAttribute(regionIndex, address.region),
              RvcAttribute(pieceIndex, address.piece), RvcAttribute(subassemblyOfPoint, address.subassembly),
              RvcAttribute(attr::pointCode, code), RvcAttribute(attr::storedLabelFlag, address.isInterpolated)})
            anchor.attributes().set(value);
        if (!address.regionGuid.isNull()) anchor.attributes().set({regionGuid, address.regionGuid.text()});
        anchors.push_back(std::move(anchor));
    }
}

bool namesSamePoint(const RvcFeatureAnchorDefinition& kept, RvcFeatureAnchorDefinition present) {
    const RvcAttribute* region = kept.attributes().find(regionGuid);
    if (!region)
        present.attributes().remove(regionGuid); // kept by an old drawing
    else
        for (const uint32_t place : {baselineIndex, regionIndex})
            if (const RvcAttribute* number = kept.attributes().find(place)) present.attributes().set(*number);
    return kept == present;
}

std::vector<RvcFeatureAnchorDefinition> collectPointReferences(const RvcDbSectionCorridor& section,
                                                               const TesObjectReference& view,
                                                               std::optional<double> lowOffset,
                                                               std::optional<double> highOffset) {
    const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
    const double low = lowOffset.value_or(line ? -line->width(AlignmentSide::left) : 0);
    const double high = highOffset.value_or(line ? line->width(AlignmentSide::right) : 0);
    const bool isReferenced = section.isOfReference();
    const auto corridor = open<RvcDbCorridor>(section.sourceId(), Access::read);
    std::vector<RvcFeatureAnchorDefinition> anchors;
    for (const auto& [key, pieces] : section.dataMap()) {
        const auto region = corridor ? corridor->getRegionGuid(key.baselineIndex, key.regionIndex) : std::nullopt;
        for (uint32_t piece = 0; piece < pieces.size(); ++piece)
            for (const auto& [subassembly, data] : pieces[piece].records()) {
                const bool takesOnce = pieces[piece].has(RvcRoadwayStateData::sectionCut);
                const auto& points = data.points();
                for (uint32_t i = 0; i < points.size(); ++i) {
                    const RvcSubassemblyPointData& point = points[i];
                    if (point.y < low || point.y > high) continue;
                    if (takesOnce && std::find(points.begin(), points.begin() + i, point) != points.begin() + i)
                        continue;
                    buildSectionPointAnchors(anchors,
                                             {view, key.baselineIndex, key.regionIndex, piece, subassembly.id(), i,
                                              isReferenced && pieces[piece].has(RvcRoadwayStateData::sectionSolid),
                                              region.value_or(Guid())},
                                             point, section.objectId());
                }
            }
    }
    return anchors;
}

std::optional<ResolvedSectionPoint> resolvePointReference(const RvcDbSectionCorridor& section,
                                                          const RvcFeatureAnchorDefinition& reference) {
    if (reference.kind != RvcFeatureAnchorDefinition::sectionCorridorPoint) return {};
    const auto number = [&](uint32_t id) { return valueOf(reference, id, int32_t{-1}); };
    const uint32_t baseline = number(baselineIndex), piece = number(pieceIndex), index = number(attr::pointNumber);
    const int32_t region = number(regionIndex); // -1: any
    const CxDbObjectId subassembly = valueOf(reference, subassemblyOfPoint, CxDbObjectId());
    const std::string code = valueOf(reference, attr::pointCode, "");
    const auto view =
        open<RvcDbSectionView>(valueOf(reference, attr::pointView, TesObjectReference()).id(), Access::read);
    if (!view || !isLabelled(section, *view, code)) return {};

    const std::string guid = valueOf(reference, regionGuid, "");
    const auto corridor = open<RvcDbCorridor>(guid.empty() ? CxDbObjectId() : section.sourceId(), Access::read);
    const auto isMeant = [&](const RvcSectionCorridorDataKey& key) {
        if (corridor)
            return corridor->getRegionGuid(key.baselineIndex, key.regionIndex).value_or(Guid()).text() == guid;
        return key.baselineIndex == baseline && (region < 0 || key.regionIndex == uint32_t(region));
    };
    const bool isReferenced = section.isOfReference();
    for (const auto& [key, pieces] : section.dataMap()) {
        if (!isMeant(key)) continue;
        const RvcSubassemblyData* data =
            piece < pieces.size() ? std::as_const(pieces[piece]).getSubassemblyData(subassembly) : nullptr;
        if (!data) continue;
        const bool isInterpolated = isReferenced && pieces[piece].has(RvcRoadwayStateData::sectionSolid);
        if (isInterpolated && !valueOf(*view, attr::flaggedLabelsOn, false)) return {};
        const RvcSubassemblyPointData* point = data->point(index);
        const auto drawn = point ? view->toDrawing(point->y, point->z) : std::nullopt;
        if (!drawn) return {};
        return ResolvedSectionPoint{code, point->y, point->z, *drawn};
    }
    return {};
}

std::optional<AnchorPlacement>
RvcDbSectionCorridor::getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const {
    if (anchor.kind != RvcFeatureAnchorDefinition::sectionCorridorPoint)
        return RvcDbBridgeImpl::getAnchorPlacement(anchor);
    const auto point = resolvePointReference(*this, anchor);
    if (!point || !point->drawn.inside) return {};
    return AnchorPlacement{{point->drawn.point.x, point->drawn.point.y, 0}};
}
