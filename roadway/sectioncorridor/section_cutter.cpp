/*
 * Cuts a corridor along a line in plan and collects one result for each piece that yields a
 * cross-section. run finds the pieces that the line meets and hands them to cutIntersections,
 * which sends each by its kind either to the cross-sections of the assembly or to the solid model.
 * Assembly sections are copied and moved into the offsets of the line by placed and shiftIntoLine,
 * while solid sections are cut along the line itself. Every result carries a signature as its
 * basis, by which two cuts can be compared. The results and the log text gather in the cutter.
 */
#include "roadway/sectioncorridor/section_cutter.h"

#include "platform/alignments/alignment.h"
#include "platform/common/signature.h"
#include "platform/common/usage.h"
#include "platform/entities/references.h"
#include "platform/profiles/profile.h"
#include "roadway/common/stopwatches.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/cross_section.h"
#include "roadway/solids/solid_section.h"

#include <algorithm>
#include <cmath>

namespace {

/// The counters of UsageGroup::sections; times are in nanoseconds. Sections that are only drawn do not count.
enum Counter { runs = 4, runsWithSolids = 5, timeForAll = 6, timeForSolids = 7 };

/// A number that stands for all that is seen of a section.
uint64_t signatureOf(const RvcRoadwayStateData& section) {
    // Only offsets, elevations, codes and the way links join points are taken in. The position
    // along the corridor and the ids of the subassemblies are left out, so a change in these alone
    // gives the same number.
    RvcSignature signature;
    const auto addCodes = [&](const CodeList& codes) {
        // The count keeps lists apart that would otherwise run together: codes A, B on one point
        // and none on the next differ from A on one and B on the other.
        signature.addCount(static_cast<uint32_t>(codes.size()));
        for (const std::string& code : codes)
            signature.add(code);
    };
    constexpr double rounding = 1e-6;
    for (const auto& [subassembly, data] : section.records()) {
        for (const RvcSubassemblyPointData& point : data.points()) {
            // Rounding to millionths hides the noise of repeated computation: 2.0000004 and 2 both
            // become 2000000.
            signature.add(std::round(point.y / rounding));
            signature.add(std::round(point.z / rounding));
            addCodes(point.codes);
        }
        for (const RvcSubassemblyLinkData& link : data.links()) {
            addCodes(link.codes);
            for (const uint32_t point : link.pointIndices)
                signature.addCount(point);
        }
        for (const RvcSubassemblyShapeData& shape : data.shapes())
            addCodes(shape.codes);
    }
    return signature.value();
}

} // namespace

RvcCorridorSectionCutter::RvcCorridorSectionCutter(const RvcDbCorridor& corridor, RvcSectionCutLine line)
    : corridor_(corridor),
      line_(std::move(line)) {}

bool RvcCorridorSectionCutter::run() {
    // A line without two vertices has no direction and is refused. True says only that the cut has
    // run, even if the line met nothing.
    if (line_.vertices.size() < 2) return false;
    cutIntersections(findRegionIntersections(corridor_, line_));
    return true;
}

void RvcCorridorSectionCutter::cutIntersections(std::span<const RvcSectionHitRecord> hits) {
    const auto count = [&](Counter counter, int64_t amount) {
        if (!line_.takesNearest) countUsage(UsageGroup::sections, counter, amount);
    };
    Stopwatch whole;
    whole.start();
    count(runs, 1);
    // The number of solid pieces serves as a yes or no: one is enough for the run to count as one
    // with solids.
    const bool needsSolids = std::ranges::count(hits, RvcSectionHitRecord::fromSolidModel, &RvcSectionHitRecord::kind);
    if (needsSolids) count(runsWithSolids, 1);

    RvcSectionCutLog log(logText_);
    for (const RvcSectionHitRecord& hit : hits) {
        // Each piece is logged before it is cut, so that one which yields no result is still on
        // record.
        log.writeIntersection(corridor_, hit);
        if (hit.kind == RvcSectionHitRecord::fromCorridorAssembly) cutFromCorridorAssembly(hit);
        if (hit.kind != RvcSectionHitRecord::fromSolidModel) continue;
        Stopwatch solid;
        solid.start();
        const bool isCut = cutFromSolidModel(hit, log);
        solid.stop();
        // The time of an attempt without a result goes into the total alone.
        if (isCut) count(timeForSolids, solid.elapsed());
    }
    whole.stop();
    count(timeForAll, whole.elapsed());
}

void RvcCorridorSectionCutter::cutFromCorridorAssembly(const RvcSectionHitRecord& hit) {
    const RvcStopwatchScope timing(&roadwayStopwatches().copyingCorridorSections);
    const RvcImpCorridor& model = corridor_.imp();
    const CorridorBaseline& baseline = model.baselines[hit.region.baselineIndex];
    const CorridorRegion& region = baseline.regions[hit.region.regionIndex];
    const auto found = crossSectionAt(model, baseline, region, hit.station);
    // A piece without a cross-section at its station adds no result, and the other pieces go on.
    if (!found) return;
    RvcSectionCutResult& result =
        results_.emplace_back(RvcSectionCutResult::assembly, hit.region, hit.station, placed(found->data, hit));
    result.isBetween = found->source == CrossSection::between;
    if (result.isBetween && isReference(corridor_)) result.data.set(RvcRoadwayStateData::sectionSolid);
    // A computed section gets its basis from what lies between the neighbouring results, where
    // that can be had, and not from the computed data. The number then stands for these results,
    // and a later cut that can no longer compute can see whether they are still the same.
    const auto between = found->source == CrossSection::computed
                             ? sectionBetweenResults(baseline, region, hit.station, LooseParts::shrink)
                             : std::nullopt;
    // The section between the results has to be placed like the other one, because the signature
    // contains offsets and elevations.
    result.basis = signatureOf(between ? placed(*between, hit) : result.data);
}

// Builds a new section and leaves the applied one as it is. Only the subassemblies that belong to
// the piece are taken over, each group measured from its own alignment and profile.
RvcRoadwayStateData RvcCorridorSectionCutter::placed(const RvcRoadwayStateData& applied,
                                                     const RvcSectionHitRecord& hit) const {
    const CorridorBaseline& baseline = corridor_.imp().baselines[hit.region.baselineIndex];
    const CorridorRegion& region = baseline.regions[hit.region.regionIndex];
    const std::string& name = hit.region.offsetBaselineName;
    RvcRoadwayStateData section;
    section.setAssemblyData(applied.getAssemblyData());

    /// Puts what hangs from one baseline of the assembly in place beside an alignment.
    const auto take = [&](const std::string& assemblyBaseline, CxDbObjectId alignmentId, CxDbObjectId profileId,
                          double station, bool isBeside) {
        // The ids come from the new section, which knows them only because the assembly data was
        // set before.
        const CxDbObjectIdArray ids = section.getBaselineSubassemblyIds(assemblyBaseline);
        for (const CxDbObjectId id : ids)
            if (const RvcSubassemblyData* data = applied.getSubassemblyData(id)) section.setSubassemblyData(id, *data);
        const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read);
        const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
        section.transformBaselineSubassemblies(alignment.get(), profile.get(), assemblyBaseline, isBeside, true);
        // Offsets from the alignment of the line itself are right already. Those from another
        // alignment have to be converted, and only for the ids just taken, so that no subassembly
        // is shifted twice.
        if (alignment && alignmentId != line_.alignmentId) shiftIntoLine(section, ids, *alignment, station);
    };
    if (hit.region.kind == RvcSectionCorridorDataKey::offsetBaseline) {
        // The piece must name an offset baseline that its region has.
        const OffsetBaseline& offset = *region.findOffsetBaseline(name);
        // An offset baseline without an alignment of its own is placed beside the main one at the
        // station of the hit; otherwise its own alignment, profile and station hold.
        if (offset.offsetAlignmentId.isNull())
            take(name, baseline.alignmentId, baseline.profileId, hit.station, true);
        else
            take(name, offset.offsetAlignmentId, offset.offsetProfileId, hit.offsetStation, false);
    } else {
        // The main piece also carries the offset baselines that have no alignment of their own.
        // Those that have one are left to pieces of the offset kind.
        for (const std::string& beside : region.offsetBaselineNames())
            if (region.findOffsetBaseline(beside)->offsetAlignmentId.isNull())
                take(beside, baseline.alignmentId, baseline.profileId, hit.station, true);
        take("", baseline.alignmentId, baseline.profileId, hit.station, false);
    }
    return section;
}

// Turns offsets from another alignment into offsets along the line. With a line from (0, 0) to
// (10, 0), a start offset of -5 and the alignment crossing at (7, 0), middle is 2. An offset of
// 1.5 becomes 3.5 if the alignment runs towards positive y, and 0.5 if it runs the other way.
void RvcCorridorSectionCutter::shiftIntoLine(RvcRoadwayStateData& section, const CxDbObjectIdArray& subassemblies,
                                             const RvcDbAlignment& alignment, double station) const {
    // If the line has no alignment, or there is no frame at the station, the offsets stay as they
    // are.
    const auto frame = line_.alignmentId.isNull() ? std::nullopt : alignment.frameAt(station);
    if (!frame) return;
    const CxGePoint2d &start = line_.vertices.front(), &end = line_.vertices.back();
    // The unit direction from the first to the last vertex; bends in between do not count.
    const PlanVector along = (end - start) * (1 / start.distanceTo(end));
    const double middle = line_.startOffset + along.dot(frame->point.inPlan() - start);
    const double side = along.cross({frame->direction.x, frame->direction.y}) < 0 ? -1 : 1;
    // The points alone: they have got the elevation offset of their subassembly already.
    for (const CxDbObjectId id : subassemblies)
        if (RvcSubassemblyData* data = section.getSubassemblyData(id))
            for (uint32_t i = 0; i < data->pointCount(); ++i)
                data->point(i)->y = middle + side * data->point(i)->y;
}

bool RvcCorridorSectionCutter::cutFromSolidModel(const RvcSectionHitRecord& hit, RvcSectionCutLog& log) {
    // The stations of the piece must not be empty, as the first and the last of them bound the
    // cut.
    const StationSpan span{hit.stations.front(), hit.stations.back()};
    const auto pieces = cutLinePieces(line_.vertices, line_.startOffset);
    auto [section, problems] = cutRegion(corridor_.imp().baselines[hit.region.baselineIndex], hit.region.regionIndex,
                                         hit.region.offsetBaselineName, span, pieces);
    // Problems are logged before the result is looked at, so that a failed cut leaves its reasons
    // behind.
    log.writeProblems(problems);
    if (!section) return false;
    if (isReference(corridor_) && hit.isStraightCrossing) section->set(RvcRoadwayStateData::sectionSolid);
    // The signature has to be taken before the section is moved into the result.
    const uint64_t basis = signatureOf(*section);
    results_.push_back({RvcSectionCutResult::solid, hit.region, hit.station, std::move(*section), false, basis});
    return true;
}
