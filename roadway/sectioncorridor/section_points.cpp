/*
 * Ties labels to single points of a corridor's cross-section through anchors, which name a view,
 * baseline, region, piece, subassembly, point number and code. Collecting walks the section's data
 * and builds anchors for the points within a range of offsets; resolving goes back from an anchor
 * to the point and its place in the view. A region is named by its index and, where known, by its
 * GUID, which goes first, so that an anchor still holds when regions are renumbered. Anchors
 * without GUIDs can have them added from the corridor, and two anchors can be compared across such
 * a renumbering.
 */
#include "roadway/sectioncorridor/section_points.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/labels/label.h"
#include "platform/sections/section_view.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"

#include <algorithm>

namespace {

// Attributes of an anchor beside attr::pointNumber, pointView, pointCode and storedLabelFlag
constexpr uint32_t baselineIndex = 0x0104A608, regionIndex = 0x0104A609, pieceIndex = 0x0104A61D;
// Both GUIDs are kept as text and are set together. An anchor without a region GUID is known by
// its indices alone.
constexpr uint32_t subassemblyOfPoint = 0x0F04D215, regionGuid = 0x0404A61E, baselineGuid = 0x0404A61F;

/// Whether a code has a label style where the view shows the section.
bool isLabelled(const RvcDbSectionCorridor& section, const RvcDbSectionView& view, const std::string& code) {
    // The code set is the one of this view, so the same point may be labelled in one view and not
    // in another. An unlisted code and a null label style both count as not labelled.
    const auto codeSet = section.codeSetIn(view);
    const auto* entry = codeSet ? codeSet->styles().of(ElementKind::point).find(code) : nullptr;
    return entry && !entry->labelStyleId.isNull();
}

} // namespace

void buildSectionPointAnchors(std::vector<RvcFeatureAnchorDefinition>& anchors, const SectionPointAddress& address,
                              const RvcSubassemblyPointData& point, CxDbObjectId section) {
    // A point with two codes gives two anchors that differ only in the code, and a point without
    // codes gives none.
    for (const std::string& code : point.codes) {
        RvcFeatureAnchorDefinition anchor(RvcFeatureAnchorDefinition::sectionCorridorPoint, section);
        for (const RvcAttribute& value :
             {RvcAttribute(attr::pointNumber, address.point), RvcAttribute(attr::pointView, address.view),
              RvcAttribute(baselineIndex, address.baseline), RvcAttribute(regionIndex, address.region),
              RvcAttribute(pieceIndex, address.piece), RvcAttribute(subassemblyOfPoint, address.subassembly),
              RvcAttribute(attr::pointCode, code), RvcAttribute(attr::storedLabelFlag, address.isInterpolated)})
            anchor.attributes().set(value);
        // A null GUID is left out rather than stored, because the comparison and the search take a
        // missing text as the sign to go by index.
        if (!address.regionGuid.isNull()) {
            anchor.attributes().set({regionGuid, address.regionGuid.text()});
            anchor.attributes().set({baselineGuid, address.baselineGuid.text()});
        }
        anchors.push_back(std::move(anchor));
    }
}

static std::string textIn(const RvcFeatureAnchorDefinition& anchor, uint32_t id) { return valueOf(anchor, id, ""); }

// Takes the present anchor by value because its place is overwritten before the comparison.
bool namesSamePoint(const RvcFeatureAnchorDefinition& kept, RvcFeatureAnchorDefinition present,
                    const std::vector<RvcFeatureAnchorDefinition>& section) {
    const std::string region = textIn(kept, regionGuid);
    if (region.empty()) return kept == present;
    const auto isThere = [&](const RvcFeatureAnchorDefinition& each) { return textIn(each, regionGuid) == region; };
    // The region is the same, or it is gone from the whole section and the present anchor lies on
    // the same baseline. While the region still exists somewhere, no other region may stand in for
    // it.
    const bool isMeant = isThere(present) || (textIn(kept, baselineGuid) == textIn(present, baselineGuid) &&
                                              std::ranges::none_of(section, isThere));
    // If the kept anchor says region 2 and the same region is now number 3, the present anchor is
    // set back to 2, so the comparison turns on the piece, subassembly, point, code and the rest.
    if (isMeant)
        for (const uint32_t place : {baselineIndex, regionIndex, regionGuid})
            if (const RvcAttribute* known = kept.attributes().find(place)) present.attributes().set(*known);
    return kept == present;
}

static void noteRegion(RvcFeatureAnchorDefinition& anchor) {
    // Anchors that have a region GUID are left alone, so a second run does not replace it with
    // whatever region has that index by then.
    if (anchor.kind != RvcFeatureAnchorDefinition::sectionCorridorPoint || anchor.attributes().find(regionGuid)) return;
    const auto section = open<RvcDbSectionCorridor>(anchor.owner.id(), Access::read);
    const auto corridor = open<RvcDbCorridor>(section ? section->sourceId() : CxDbObjectId(), Access::read);
    // A missing index is read as -1 and becomes 4294967295, far beyond the number of regions a
    // corridor has.
    const auto place = [&](uint32_t id) { return static_cast<uint32_t>(valueOf(anchor, id, int32_t{-1})); };
    const auto region = corridor ? corridor->getRegionGuid(place(baselineIndex), place(regionIndex)) : std::nullopt;
    if (!region) return;
    anchor.attributes().set({regionGuid, region->text()});
    anchor.attributes().set({baselineGuid, corridor->getBaselineGuid(place(baselineIndex))->text()});
}

// Anchors sit in two places: in labels that stand alone, and in the edited entries of section
// labelings. Objects are opened for write even if their anchors turn out to need nothing.
void noteRegionsOfLabels(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : objectsOf<RvcDbFeatureLabel>(&drawing))
        if (const auto label = open<RvcDbFeatureLabel>(id, Access::write)) noteRegion(label->imp().anchor);
    for (const CxDbObjectId id : objectsOf<RvcDbSectionLabeling>(&drawing))
        if (const auto labels = open<RvcDbSectionLabeling>(id, Access::write))
            for (auto& edited : labels->imp().edited)
                noteRegion(edited.anchor);
}

std::vector<RvcFeatureAnchorDefinition> collectPointReferences(const RvcDbSectionCorridor& section,
                                                               const TesObjectReference& view,
                                                               std::optional<double> lowOffset,
                                                               std::optional<double> highOffset) {
    const auto line = open<RvcDbSampleLine>(section.imp().sampleLineId, Access::read);
    // Without given limits the widths of the sample line count, the left one negated: 20 left and
    // 30 right give -20 to 30. Without a line both limits are 0, which leaves only points at
    // offset 0.
    const double low = lowOffset.value_or(line ? -line->width(AlignmentSide::left) : 0);
    const double high = highOffset.value_or(line ? line->width(AlignmentSide::right) : 0);
    const bool isReferenced = section.isOfReference();
    std::vector<RvcFeatureAnchorDefinition> anchors;
    for (const auto& [key, pieces] : section.dataMap()) {
        for (uint32_t piece = 0; piece < pieces.size(); ++piece)
            for (const auto& [subassembly, data] : pieces[piece].records()) {
                const bool takesOnce = pieces[piece].has(RvcRoadwayStateData::sectionCut);
                const auto& points = data.points();
                for (uint32_t i = 0; i < points.size(); ++i) {
                    const RvcSubassemblyPointData& point = points[i];
                    if (point.y < low || point.y > high) continue;
                    // Cuts may list a point more than once. Of the points A, B, A the third is
                    // found again at position 0 and skipped; the numbers of the others stay as
                    // they are, since resolving looks points up by them.
                    if (takesOnce && std::find(points.begin(), points.begin() + i, point) != points.begin() + i)
                        continue;
                    buildSectionPointAnchors(anchors,
                                             {view, key.baselineIndex, key.regionIndex, piece, subassembly.id(), i,
                                              isReferenced && pieces[piece].has(RvcRoadwayStateData::sectionSolid),
                                              key.baseline, key.region},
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
    // Missing numbers turn from -1 into the largest unsigned value, so a missing piece fails the
    // range check below. The region stays signed because its -1 has a meaning.
    const uint32_t baseline = number(baselineIndex), piece = number(pieceIndex), index = number(attr::pointNumber);
    const int32_t region = number(regionIndex); // -1: any
    const CxDbObjectId subassembly = valueOf(reference, subassemblyOfPoint, CxDbObjectId());
    const std::string code = valueOf(reference, attr::pointCode, "");
    const auto view =
        open<RvcDbSectionView>(valueOf(reference, attr::pointView, TesObjectReference()).id(), Access::read);
    if (!view || !isLabelled(section, *view, code)) return {};

    const std::string guid = textIn(reference, regionGuid);
    const auto isOfRegion = [&](const RvcSectionCorridorDataKey& key) { return key.region.text() == guid; };
    // Has to be known before the search, as it decides for the whole section whether the baseline
    // may stand in for a lost region.
    const bool hasRegion =
        std::ranges::any_of(section.dataMap(), [&](const auto& entry) { return isOfRegion(entry.first); });
    // A region that is still there is matched by its GUID alone. If it is gone, any region on its
    // baseline will do, and the first one that has the subassembly is used. An anchor without
    // GUIDs goes by its indices.
    const auto isMeant = [&](const RvcSectionCorridorDataKey& key) {
        if (hasRegion) return isOfRegion(key);
        if (!guid.empty()) return key.baseline.text() == textIn(reference, baselineGuid);
        return key.baselineIndex == baseline && (region < 0 || key.regionIndex == uint32_t(region));
    };
    const bool isReferenced = section.isOfReference();
    for (const auto& [key, pieces] : section.dataMap()) {
        if (!isMeant(key)) continue;
        const RvcSubassemblyData* data =
            piece < pieces.size() ? std::as_const(pieces[piece]).getSubassemblyData(subassembly) : nullptr;
        // A region without the subassembly lets the search go on. Once the subassembly is found
        // the answer is final, even if the point turns out to be missing or not to be shown.
        if (!data) continue;
        const bool isInterpolated = isReferenced && pieces[piece].has(RvcRoadwayStateData::sectionSolid);
        // The same condition under which collecting marks an anchor as interpolated. A view
        // without the attribute counts as having such labels off.
        if (isInterpolated && !valueOf(*view, attr::flaggedLabelsOn, false)) return {};
        const RvcSubassemblyPointData* point = data->point(index);
        const auto drawn = point ? view->toDrawing(point->y, point->z) : std::nullopt;
        if (!drawn) return {};
        return ResolvedSectionPoint{code, point->y, point->z, *drawn, view->frame()->verticalFactor};
    }
    return {};
}

std::optional<AnchorPlacement>
RvcDbSectionCorridor::getAnchorPlacement(const RvcFeatureAnchorDefinition& anchor) const {
    if (anchor.kind != RvcFeatureAnchorDefinition::sectionCorridorPoint)
        return RvcDbBridgeImpl::getAnchorPlacement(anchor);
    const auto point = resolvePointReference(*this, anchor);
    // Resolving also returns points that lie outside the view, with their flag saying so; a label
    // gets no place there.
    if (!point || !point->drawn.inside) return {};
    return AnchorPlacement{{point->drawn.point.x, point->drawn.point.y, 0}};
}
