// How the cross-section of a corridor follows its line and its corridor.

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/framework/drawing_data.h"
#include "platform/framework/relations.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/undo.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "platform/services/user_interface.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/road_changes.h"
#include "roadway/corridor/rebuild/corridor_creation.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "roadway/sectioncorridor/section_cutter.h"
#include "roadway/solids/solid_section.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace {

RvcSectionCutLine cutLineOf(const RvcDbSampleLine& line) {
    RvcSectionCutLine cut;
    const auto way = line.planLine();
    for (const auto& vertex : way->vertices)
        cut.vertices.push_back(vertex.point);
    cut.startOffset = -line.width(AlignmentSide::left);
    // With a left width of -5 and a right width of 2 the line would run from offset 5 to 2; turned
    // round, it starts at 2.
    if (const double end = line.width(AlignmentSide::right); end < cut.startOffset) { // offsets rise along the line
        std::ranges::reverse(cut.vertices);
        cut.startOffset = end;
    }
    cut.alignmentId = line.alignmentId();
    return cut;
}

/// The number of the latest build of a region; later ones have higher numbers.
struct LastBuild {
    uint64_t number = 0;
};
// The highest number among all regions, so a build of any one of them shows. A corridor without
// regions gives 0.
uint64_t lastBuildOf(const RvcImpCorridor& corridor) {
    const auto find = [&] {
        LastBuild last;
        for (const CorridorBaseline& baseline : corridor.baselines)
            for (const CorridorRegion& region : baseline.regions)
                last.number = std::max(last.number, region.build.lastBuild().number());
        return last;
    };
    return foundOnRoad<LastBuild>(corridor, find)->number;
}

/// Warns that the results of a corridor are old, unless the event log says so already of a corridor that lies there.
void warnOfOldResults(const RvcDbCorridor& corridor, CxDbDatabase* drawing) {
    constexpr uint32_t outOfDate = 0x80040012;
    const auto extents = foundOnRoad<CxDbExtents>(corridor.imp(), [&] {
        CxDbExtents all;
        corridor.subGetGeomExtents(all);
        return all;
    });
    const RvcEvent event{RvcEvent::warning, resourceText(corridorSection), getRoadwayErrorMessage(outOfDate),
                         EventPlace{.kind = EventPlace::extents,
                                    .zoom = true,
                                    .text = corridor.name(),
                                    .minimum = extents->minPoint(),
                                    .maximum = extents->maxPoint()}};
    // Name and extents must match as well as the message, so a corridor that has since changed its
    // extents is reported again.
    const bool isKnown = std::ranges::any_of(eventLog(drawing), [&](const RvcEvent& each) {
        return each.kind == event.kind && each.source == event.source && each.message == event.message && each.place &&
               each.place->text == event.place->text && each.place->minimum.isEqualTo(event.place->minimum) &&
               each.place->maximum.isEqualTo(event.place->maximum);
    });
    if (!event.message.empty() && !isKnown) postEvent(event, drawing);
}

std::string logTextOf(const RvcDbSampleLine& line, const RvcDbCorridor& corridor) {
    return formatText("Cutting section at station %.3f along alignment %s on corridor %s\n", line.station(),
                      nameOf(line.alignmentId()), corridor.name());
}

/// A number that stands for the present results of a piece, and for the lines along which they lie.
uint64_t revisionOf(const RvcImpCorridor& corridor, const RvcSectionHitRecord& hit) {
    // The indices are used unchecked: the hit must have been found on this corridor as it is now.
    const RvcSectionCorridorDataKey& piece = hit.region;
    const CorridorBaseline& baseline = corridor.baselines[piece.baselineIndex];
    const CorridorRegion& region = baseline.regions[piece.regionIndex];
    const std::vector<double>& stations = hit.stations;
    // With stations 100, 110 and 120 only changes between 100 and 120 count; without any, the
    // stamp of the whole region does.
    uint64_t revision = stations.empty()
                            ? region.stamp()
                            : revisionBetween(baseline, piece.regionIndex, {stations.front(), stations.back()});
    // Mixes in the shape of the lines themselves, so that a moved alignment or profile shows
    // before the corridor is rebuilt. One that does not open adds nothing.
    const auto addLines = [&](CxDbObjectId alignmentId, CxDbObjectId profileId, const StationSpan& span) {
        if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read))
            revision = combinedRevision(revision, alignment->fingerprint(span.start, span.end));
        if (const auto profile = open<RvcDbVAlignment>(profileId, Access::read))
            revision = combinedRevision(revision, profile->fingerprint(span.start, span.end));
    };
    addLines(baseline.alignmentId, baseline.profileId,
             stations.empty() ? StationSpan{hit.station, hit.station} : StationSpan{stations.front(), stations.back()});
    // The stations of the hit are those of the main baseline, so no span is picked on the offset
    // lines: a change anywhere along them counts.
    if (const OffsetBaseline* offset = region.findOffsetBaseline(piece.offsetBaselineName))
        addLines(offset->offsetAlignmentId, offset->offsetProfileId, everywhere);
    return revision;
}

} // namespace

// Gathers what a cut depends on, so that update() can tell by one comparison whether to cut again.
// isOld is left for update() to fill in.
RvcImpSectionCorridor::Basis RvcImpSectionCorridor::basisOf(const RvcDbCorridor& corridor,
                                                            const RvcDbSampleLine& line) const {
    Basis basis{.corridor = corridor.objectId(), .line = cutLineOf(line), .isLineLocked = line.isLocked()};
    for (RvcSectionHitRecord& hit : findRegionIntersections(corridor, basis.line)) {
        // Must come before the hit is moved away in the next line.
        const uint64_t revision = revisionOf(corridor.imp(), hit);
        basis.hits.emplace_back(std::move(hit), revision);
    }
    return basis;
}

// Makes the present sections stand for this corridor and line until a later build. The basis gets
// no hits; update() returns early on corridor and line alone as long as the corridor is out of
// date.
void RvcImpSectionCorridor::keepUntilRebuild(const RvcDbCorridor& corridor, const RvcDbSampleLine& line) {
    // update() starts this number from 1, so even a cut without results leaves something other
    // than 0.
    if (cutFrom_ != 0 && corridor.imp().buildState() != BuildState::upToDate)
        basis_ = {.corridor = corridor.objectId(), .line = cutLineOf(line), .isOld = true};
    lastBuild_ = lastBuildOf(corridor.imp());
}

// Cuts the section again if something it depends on has changed. Two early returns come first: one
// for a corridor still waiting for its rebuild, one for an unchanged basis. The members are
// replaced only after the cutter has finished.
Crvx::ErrorStatus RvcImpSectionCorridor::update(RvcDbSampleLine* line) {
    if (!line) return Crvx::eInvalidInput;
    if (!section() || section()->isErased() || !isUpdateAllowed()) return Crvx::eOk;
    // Comes before the corridor is opened, so that what is read below is the synchronized state.
    RvcCorridorReferenceHandler::synchronizeReference(source.objectId());
    const auto corridor = open<RvcDbCorridor>(source.objectId(), Access::read);
    if (!corridor) {
        if (!dataMap.empty()) section()->clearSectionData();
        // Without a basis neither of the early returns below can apply.
        basis_.reset();
        return corridor.status();
    }
    const bool isOld = corridor->imp().buildState() != BuildState::upToDate;
    // Until the next rebuild there is nothing new. That may leave the corridor out of date, where a region has failed.
    const uint64_t lastBuild = lastBuildOf(corridor->imp());
    // Stores the new number and compares the old one with it: 7 then 9 means built, and the next
    // call with 9 does not. Being stored before the return below, a build counts just once.
    const bool isBuilt = std::exchange(lastBuild_, lastBuild) < lastBuild;
    if (isOld && !isBuilt && basis_ && basis_->corridor == corridor->objectId() && basis_->line == cutLineOf(*line))
        return Crvx::eOk;
    if (isOld) warnOfOldResults(*corridor, database());
    Basis basis = basisOf(*corridor, *line);
    // Part of the comparison: a corridor that becomes up to date differs from its old basis even
    // if nothing else has changed.
    basis.isOld = isOld;
    if (basis_ == basis) return Crvx::eOk;

    std::vector<RvcSectionHitRecord> hits;
    for (const auto& [hit, revision] : basis.hits)
        hits.push_back(hit);
    RvcCorridorSectionCutter cutter(*corridor, basis.line);
    cutter.setLogText(logTextOf(*line, *corridor));
    cutter.cutIntersections(hits);
    // Condenses which regions were cut and from what. Unlike the basis it comes from the cutter's
    // results, so it can stay equal when the basis has changed.
    uint64_t cutFrom = 1;
    for (const RvcSectionCutResult& result : cutter.results()) {
        const uint64_t piece = combinedRevision(result.key.baselineIndex, result.key.regionIndex);
        cutFrom = combinedRevision(cutFrom, combinedRevision(piece, result.basis));
    }
    // If the results rest on the same data as last time and at least one lies between stored
    // results, the present sections stay as they are, while limits and basis are still renewed.
    const bool isKept = cutFrom == cutFrom_ && std::ranges::any_of(cutter.results(), &RvcSectionCutResult::isBetween);
    // Copied here because clearSectionData() follows before the map is assigned again.
    DataMap sections = isKept ? dataMap : DataMap();
    if (!isKept)
        for (RvcSectionCutResult& result : cutter.results())
            sections[result.key].push_back(std::move(result.data));

    section()->clearSectionData();
    // Frozen limits keep their values although the sections are new. Otherwise widths of 12 on the
    // left and 8 on the right give limits of -12 and 8.
    if (!limitsFrozen) {
        isLineLocked = line->isLocked();
        lowerOffsetLimit = -line->width(AlignmentSide::left);
        upperOffsetLimit = line->width(AlignmentSide::right);
    }
    dataMap = std::move(sections);
    cutFrom_ = cutFrom;
    basis_ = std::move(basis);
    return Crvx::eOk;
}

void RvcDbSectionCorridor::onRelated(const RelatedChange& change) {
    RvcDbGeo::onRelated(change);
    // While ids are in flux, comparing them with the source would prove nothing.
    if (change.kind != RelatedChange::Kind::erased || change.source.isCxDbObjectIdsInFlux()) return;
    // Only the loss of the corridor itself matters, and only in mode 1; a section without the
    // attribute counts as mode 0.
    if (change.source.objectId() != sourceId() || valueOf(*this, attr::sectionMode, 0) != 1) return;
    // If the section cannot be written now, the mode stays as it is.
    if (const WriteAccess write(*this); write)
        setValue(*this, attr::sectionMode, 0); // nothing is left that could follow the widths of the line
}
