/*
 * Gives access to the stored cross-sections of a corridor, fits them into the section views and
 * answers the host about them. The cross-sections are read from the map as it stands, mostly
 * through forEachSection, so an empty map shows up as no codes, no ranges and no extents. For
 * display, frameIn narrows the frame of a view to what the section may fill, forEachSeenLink clips
 * the links to that frame, and subGetGeomExtents joins the two for each view of the sample line.
 * The data lives in the implementation object behind imp(), which also keeps the label overrides
 * by element kind.
 */
#include "roadway/sectioncorridor/section_corridor.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/entities/listing.h"
#include "platform/entities/references.h"
#include "platform/framework/reference_audit.h"
#include "platform/host/db/undo.h"
#include "platform/labels/label.h"
#include "platform/sections/section_view.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/style_classes.h"

#include <algorithm>

RvcImpSectionCorridor::RvcImpSectionCorridor() : labelSettings(unchangedLabel(attr::linkLabel)) {}

RvcDbSectionCorridor* RvcImpSectionCorridor::section() const { return static_cast<RvcDbSectionCorridor*>(entity()); }

// The overrides of each element kind hold references of their own, which the base class does not
// know of.
void RvcImpSectionCorridor::collectReferences(ReferenceCollector& references) const {
    RvcImpSection::collectReferences(references);
    for (const LabelOverrides& each : labelOverrides)
        each.collectReferences(references);
}

const StyleClass& RvcImpSectionCorridor::styleClass() const { return styles::codeSet; }

// A section cannot outlive its sample line: when the check of the line fails, the repair is to
// erase the entity. The repair counts as done only if write access was granted and the erasure
// succeeded. Without an entity there is nothing to erase, and the result of the base class stands.
Crvx::ErrorStatus RvcImpSectionCorridor::audit(CxDbAuditInfo& info) {
    ReferenceAudit audit(info, RvcImpSection::audit(info));
    if (!entity()) return audit.result();
    audit.check(sampleLineId, desc<RvcDbSampleLine>(), [&] {
        const WriteAccess write(*entity());
        return write && entity()->erase() == Crvx::eOk;
    });
    return audit.result();
}

void RvcImpSectionCorridor::list() const {
    RvcImpSection::list();
    const auto line = open<RvcDbSampleLine>(sampleLineId, Access::read);
    // A missing line leads to a null id here, so that no alignment opens and the station is simply
    // not listed.
    const auto alignment = open<RvcDbAlignment>(line ? line->alignmentId() : CxDbObjectId(), Access::read);
    if (alignment) listLine(listed::station, alignment->stationText(line->station(), 0.01));
}

// ---- The data

CxDbObjectId RvcDbSectionCorridor::sourceId() const {
    assertReadEnabled();
    return imp().source.objectId();
}

void RvcDbSectionCorridor::setSourceId(CxDbObjectId corridor) {
    // Storing only a different corridor keeps a repeated call from being recorded as a change of
    // settings.
    if (corridor != sourceId()) storeField(*this, imp().source.id, corridor, Change::settings);
}

const RvcImpSectionCorridor::DataMap& RvcDbSectionCorridor::dataMap() const {
    assertReadEnabled();
    return imp().dataMap;
}

void RvcDbSectionCorridor::clearSectionData() {
    assertWriteEnabled();
    changed(Change::geometry);
    imp().clearData();
}

// Any kind other than point and link is answered with the codes of shapes.
std::vector<std::string> RvcDbSectionCorridor::codes(ElementKind kind) const {
    std::vector<std::string> all;
    forEachSection([&](const auto&, const RvcRoadwayStateData& section) {
        for (std::string& code : kind == ElementKind::point  ? section.getAllPointCodes()
                                 : kind == ElementKind::link ? section.getAllLinkCodes()
                                                             : section.getAllShapeCodes())
            addOnce(all, std::move(code));
    });
    return all;
}

// Points without codes add nothing: three points with 2, 0 and 1 codes give 3.
uint32_t RvcDbSectionCorridor::codedPointCount() const {
    size_t count = 0;
    forEachSection([&](const auto&, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records())
            for (const RvcSubassemblyPointData& point : data.points())
                count += point.codes.size();
    });
    return static_cast<uint32_t>(count);
}

// ---- How far it reaches

template <class V> static std::optional<V> unlessFrozen(const RvcDbSectionCorridor& section, const V& value) {
    section.assertReadEnabled();
    // While the limits are frozen the caller gets no value and has to bring its own fallback, as
    // frameIn does with 0.
    return section.imp().limitsFrozen ? std::nullopt : std::optional(value);
}

std::optional<bool> RvcDbSectionCorridor::isSampleLineLocked() const { return unlessFrozen(*this, imp().isLineLocked); }
std::optional<double> RvcDbSectionCorridor::upperOffsetLimit() const {
    return unlessFrozen(*this, imp().upperOffsetLimit);
}
std::optional<double> RvcDbSectionCorridor::lowerOffsetLimit() const {
    return unlessFrozen(*this, imp().lowerOffsetLimit);
}

// The member pointer selects what is measured, y for offsets and z for elevations. The first point
// opens the range with its own value instead of 0, so that a section lying wholly on one side does
// not seem to reach the middle: 3 and then 5 give 3 to 5.
static std::optional<ValueRange> rangeOf(const RvcDbSectionCorridor& corridor, double RvcSubassemblyPointData::*value) {
    std::optional<ValueRange> range;
    corridor.forEachSection([&](const auto&, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records())
            for (const RvcSubassemblyPointData& point : data.points()) {
                const double at = point.*value;
                range =
                    range ? ValueRange{std::min(range->first, at), std::max(range->second, at)} : ValueRange{at, at};
            }
    });
    return range;
}

std::optional<ValueRange> RvcDbSectionCorridor::offsetRange() const {
    return rangeOf(*this, &RvcSubassemblyPointData::y);
}
std::optional<ValueRange> RvcDbSectionCorridor::elevationRange() const {
    return rangeOf(*this, &RvcSubassemblyPointData::z);
}

// With offset mode 0 the limits of the last update hold; with any other mode the present widths of
// the sample line do, and without that line there is no frame. Widths count outwards on both
// sides, so the left one is negated to become an offset.
std::optional<GraphFrame> RvcDbSectionCorridor::frameIn(const RvcDbSectionView& view) const {
    assertReadEnabled();
    auto frame = view.frame();
    if (!frame) return {};
    ValueRange limits{lowerOffsetLimit().value_or(0), upperOffsetLimit().value_or(0)};
    if (imp().offsetMode != 0) {
        const auto line = open<RvcDbSampleLine>(imp().sampleLineId, Access::read);
        if (!line) return {};
        limits = {-line->width(AlignmentSide::left), line->width(AlignmentSide::right)};
    }
    // The overlap of view and limits. A view from -20 to 20 and limits from -12 to 15 leave -12 to
    // 15; an overlap without width gives no frame.
    const ValueRange seen{std::max(frame->along.first, limits.first), std::min(frame->along.second, limits.second)};
    if (seen.first >= seen.second) return {};
    // The place has to move with the left edge, or the links would be drawn shifted. In the
    // example it moves by 8 to the right. This needs the old start of the frame, so it comes
    // before that is overwritten.
    frame->place.x += seen.first - frame->along.first;
    frame->along = seen;
    return frame;
}

Opened<RvcDbRoadwayStyleSet> RvcDbSectionCorridor::codeSetIn(const RvcDbSectionView& view) const {
    const SectionDisplay display = view.displayOf(objectId());
    if (!display.draw) return {};
    auto codeSet = open<RvcDbRoadwayStyleSet>(display.styleInsteadOf(styleId()), Access::read);
    // A replacement style that does not open gives way to the section's own style, so the section
    // is still drawn.
    return codeSet ? std::move(codeSet) : open<RvcDbRoadwayStyleSet>(styleId(), Access::read);
}

void RvcDbSectionCorridor::forEachSeenLink(const GraphFrame& frame,
                                           const std::function<void(const CxGePoint3dArray&)>& visit) const {
    forEachSection([&](const auto&, const RvcRoadwayStateData& section) {
        for (const auto& [subassembly, data] : section.records())
            for (uint32_t link = 0; link < data.linkCount(); ++link) {
                CxGePoint2dArray points;
                // The points are stored as (along, offset, elevation); a view shows only the last
                // two, which become its plane coordinates.
                for (const CxGePoint3d& point : data.linkPointLocations(link))
                    points.push_back({point.y, point.z});
                // Clipping can split a link into several pieces, and the visitor is called for
                // each one by itself.
                std::ranges::for_each(frame.clip(points), visit);
            }
    });
}

// The box is gathered apart and added to that of the caller only at the end, so that eNoExtents
// leaves the caller's box untouched. A missing line, or views that show nothing of the section,
// end that way.
Crvx::ErrorStatus RvcDbSectionCorridor::subGetGeomExtents(CxDbExtents& extents) const {
    assertReadEnabled();
    const auto line = open<RvcDbSampleLine>(imp().sampleLineId, Access::read);
    CxDbExtents seen;
    for (const CxDbObjectId id : line ? line->sectionViews() : CxDbObjectIdArray()) {
        const auto frame = frameIn(*open<RvcDbSectionView>(id, Access::read));
        if (!frame) continue;
        forEachSeenLink(*frame, [&](const CxGePoint3dArray& piece) {
            for (const CxGePoint3d& point : piece)
                seen.addPoint(point);
        });
    }
    if (seen.isEmpty()) return Crvx::eNoExtents;
    extents.addExt(seen);
    return Crvx::eOk;
}

// Chooses the one baseline that stands for the section. First comes a piece of the map whose
// alignment is that of the context, then a baseline of the corridor on that alignment, then the
// first piece of the map. The corridor is filled in even if it does not open, and the result is
// true in every case.
bool RvcDbSectionCorridor::describeCorridor(SectionContext& context) const {
    context.corridor = sourceId();
    const auto corridor = open<RvcDbCorridor>(context.corridor, Access::read);
    if (!corridor) return true;
    const auto baselineOf = [&](const RvcSectionCorridorDataKey& key) {
        // A piece may name a baseline that the corridor no longer has; noIndex then stands for it.
        return corridor->baselineIndexFromGuid(key.baseline).value_or(RvcDbCorridor::noIndex);
    };
    const auto alignmentOf = [&](const RvcSectionCorridorDataKey& key) {
        const uint32_t baseline = baselineOf(key);
        const std::string& name = key.offsetBaselineName;
        // A piece without an offset name runs along the main baseline. The others run along the
        // alignment of their offset baseline, which is sought within their region.
        if (name.empty()) return corridor->baselineAlignmentId(baseline).value_or(CxDbObjectId());
        const auto region = corridor->regionIndexFromGuid(baseline, key.region);
        return corridor->getOffsetBaselineAlignmentId(baseline, region.value_or(RvcDbCorridor::noIndex), name)
            .value_or(CxDbObjectId());
    };
    // What runs along the alignment of the line counts more than what else the line meets, even if it has no region
    // here.
    auto shown = std::ranges::find(dataMap(), context.alignment, [&](auto& entry) { return alignmentOf(entry.first); });
    // Runs only when no piece of the map has matched.
    for (uint32_t i = 0; shown == dataMap().end() && i < corridor->baselineCount(); ++i)
        if (corridor->baselineAlignmentId(i) == context.alignment) {
            // The main baseline itself is meant, so the offset name and the offset alignment stay
            // unset here.
            context.baselineIndex = i;
            return true;
        }
    if (shown == dataMap().end()) shown = dataMap().begin();
    // With an empty map the context names the corridor but no baseline.
    if (shown == dataMap().end()) return true;
    context.baselineIndex = baselineOf(shown->first);
    context.offsetName = shown->first.offsetBaselineName;
    if (!context.offsetName.empty()) context.offsetAlignment = alignmentOf(shown->first);
    return true;
}

// ---- Changed labels

bool RvcDbSectionCorridor::hasLabelOverrides(ElementKind kind) const {
    assertReadEnabled();
    return !imp().labelOverrides.of(kind).empty();
}

bool RvcDbSectionCorridor::hasLabelOverrides() const {
    return std::ranges::any_of(elementKinds, [&](ElementKind kind) { return hasLabelOverrides(kind); });
}

void RvcDbSectionCorridor::removeLabelGroupsOfView(CxDbObjectId sectionView) {
    assertWriteEnabled();
    for (LabelOverrides& each : imp().labelOverrides)
        each.removeGroupsOfView(sectionView);
}

void RvcDbSectionCorridor::clearLabelOverrides(ElementKind kind) {
    assertWriteEnabled();
    imp().labelOverrides.of(kind).clear();
}

void RvcDbSectionCorridor::clearAllLabelOverrides() {
    // Write access is checked by each of these calls.
    for (const ElementKind kind : elementKinds)
        clearLabelOverrides(kind);
}

// ---- Host

Crvx::ErrorStatus RvcDbSectionCorridor::setStyleId(CxDbObjectId style) {
    // The class of the id decides, and the present style stays when it is refused. The creation of
    // sections relies on this refusal to fall back to the default style.
    if (style.runtimeClass() != descriptorNamed(styles::codeSet.className)) return Crvx::eInvalidInput;
    return RvcDbSection::setStyleId(style);
}

Crvx::ErrorStatus RvcDbSectionCorridor::subTransformBy(const CxGeMatrix3d& transform) {
    return transform.isUniformOrthogonal() ? Crvx::eOk : Crvx::eNotUniform;
}

Crvx::ErrorStatus RvcDbSectionCorridor::subGetOsnapPoints(const SnapRequest&, CxGePoint3dArray&) const {
    return Crvx::eNotApplicable;
}

Crvx::ErrorStatus RvcDbSectionCorridor::subGetClassID(Guid& id) const { return automationClassId({1019}, id); }
