#include "roadway/corridor/rebuild/corner_sections.h"

#include "platform/land/alignment.h"
#include "platform/land/corner_records.h"
#include "platform/land/elevation_source.h"
#include "platform/land/profile.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/subassembly/run/run_status.h"

#include <algorithm>

using namespace RvcGeUtils;
using Corridor = RvcImpCorridor;

namespace {

double tolerance() { return CxGeContext::gTol.equalPoint; }

/// What hangs from the main baseline, in the coordinates of the assembly.
RvcRoadwayStateData mainSectionOf(const RvcRoadwayStateData& result) {
    RvcRoadwayStateData section;
    section.setAssemblyData(result.getAssemblyData());
    for (const CxDbObjectId id : result.getBaselineSubassemblyIds(""))
        if (const RvcSubassemblyData* record = result.getSubassemblyData(id)) section.setSubassemblyData(id, *record);
    section.transformAllSubassemblies();
    return section;
}

/// What the assembly would give. None: no region has the station.
std::optional<RvcRoadwayStateData> mainSectionAt(const Corridor& corridor, uint32_t index, double station) {
    const auto region = corridor.regionIndexAtStation(index, station);
    if (!region) return {};
    const Corridor::BASELINE& baseline = corridor.baselines[index];
    RvcSubassemblyRunStatus status;
    const auto result = prepareRoadwayStateForRun(corridor, baseline, baseline.regions[*region], station, status);
    return result ? std::optional(mainSectionOf(*result)) : std::nullopt;
}

class RvcImpGetMaxMinOffsetAtStation : public IRvcCorridorCallbacks {
public:
    explicit RvcImpGetMaxMinOffsetAtStation(const Corridor& corridor) : corridor_(corridor) {}

    /// Only sides with targets count: the others are as wide everywhere.
    std::optional<Offsets> getMaxMinOffset(double station, uint32_t baseline) override {
        const auto section = mainSectionAt(corridor_, baseline, station);
        if (!section) return {};
        const bool left = section->hasTargetsOnSide(true), right = section->hasTargetsOnSide(false);
        if (!left && !right) return {};
        const auto ends = section->getExtremePoints();
        return Offsets{left ? ends.left.x : 0, right ? ends.right.x : 0};
    }

    std::optional<Range> getRegionRange(double station, uint32_t baseline) override {
        for (const RegionRange& range : corridor_.baselines[baseline].regionRanges())
            if (fuzzyLessThan(range.start, station, tolerance()) && fuzzyLessThan(station, range.end, tolerance()))
                return Range{range.start, range.end};
        return {};
    }

private:
    const Corridor& corridor_;
};

std::optional<double> elevationOf(CxDbObjectId surface, const CxGePoint2d& place) {
    const auto target = open<CxDbObject>(surface, Access::read);
    const auto* source = dynamic_cast<const ElevationSource*>(target.get());
    return source ? source->elevationAt({place.x, place.y, 0}) : std::nullopt;
}

} // namespace

bool Corridor::hasAssemblyPointsOnSide(uint32_t baseline, double station, bool left) const {
    const auto section = mainSectionAt(*this, baseline, station);
    return section && section->hasTargetsOnSide(left);
}

std::optional<Corridor::SectionEnds> Corridor::computeExtremePointsAtStation(uint32_t baseline, double station) const {
    const auto section = mainSectionAt(*this, baseline, station);
    if (!section) return {};
    const auto ends = section->getExtremePoints();
    return SectionEnds{ends.right, ends.left};
}

void Corridor::refreshStationRecords(uint32_t index) {
    const CxDbObjectId id = baselines[index].alignmentId;
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    if (!alignment) return;
    StationRecords::mapped_type records, singles;
    RvcImpGetMaxMinOffsetAtStation corridor(*this);
    for (const auto& [station, corners] : cornerRecords(*alignment, corridor, index))
        for (const CornerRecord& corner : corners) {
            const bool isSingle = fuzzyEqual(corner.start, corner.end, tolerance());
            (isSingle ? singles : records)[station] = {.station = station,
                                                       .start = corner.start,
                                                       .end = corner.end,
                                                       .point = corner.point,
                                                       .isLeft = corner.isLeft};
        }
    for (const POINT_RECORD& each : pointRecords) {
        if (each.alignmentId != id) continue;
        const auto place = alignment->stationOffsetOf(each.point);
        const bool isLeft = place && fuzzyLessThan(place->offset, 0, tolerance());
        const bool hasTargets = hasAssemblyPointsOnSide(index, each.start, isLeft);
        for (const GeometryStation& joint : alignment->geometryStations(each.start, each.end))
            records[joint.station] = {.station = joint.station,
                                      .start = each.start,
                                      .end = each.end,
                                      .point = each.point.inPlan(),
                                      .bendsSlopeOnly = joint.kind == GeometryStation::corner,
                                      .isLevelWithCorner = hasTargets,
                                      .isLeft = isLeft};
    }
    const auto store = [&](StationRecords& all, StationRecords::mapped_type& found) {
        found.empty() ? void(all.erase(id)) : void(all[id] = std::move(found));
    };
    store(stationRecords, records);
    store(singleStationRecords, singles);
}

void endAtCorner(RvcRoadwayStateData& result, const Corridor& corridor, const Corridor::BASELINE& baseline,
                 const StationSpan& region, double station) {
    const auto corners = corridor.findAlignmentRanges(baseline.alignmentId, station, region.start, region.end);
    if (corners.empty()) return;
    const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
    const auto frame = alignment ? alignment->frameAt(station) : std::nullopt;
    if (!frame) return;
    const auto profile = open<RvcDbVAlignment>(baseline.profileId, Access::read);
    const auto roadLevel = [&](double at) { return profile ? profile->elevationAt(at).value_or(0) : 0; };

    const RvcRoadwayStateData section = mainSectionOf(result);
    const auto ends = section.getExtremePoints();
    const auto slopes = section.innerPointExtents().value_or(RvcRoadwayStateData::InnerPoints());
    const auto bendsSlopeOnly = [](auto& corner) { return corner.bendsSlopeOnly && !corner.isLevelWithCorner; };
    RvcSectionSideTransforms sides;
    if (std::ranges::any_of(corners, bendsSlopeOnly)) {
        sides.excludes = sides.isAbsolute = true;
        sides.excludedLow = sides.excludedHigh = 0;
    }
    for (const Corridor::STATION_RECORD& corner : corners) {
        const CxGePoint2d& end = corner.isLeft ? ends.left : ends.right;
        double pivotOffset = 0;
        if (bendsSlopeOnly(corner)) {
            const double inner = corner.isLeft ? slopes.left.x : slopes.right.x;
            (corner.isLeft ? sides.excludedLow : sides.excludedHigh) = inner;
            if (!fuzzyEqual(corner.start, corner.end, tolerance())) pivotOffset = inner;
        }
        if (fuzzyEqual(end.x, pivotOffset, tolerance())) continue;
        const CxGePoint2d pivot = RvcDbAlignment::offsetPoint(*frame, pivotOffset).inPlan();
        const PlanVector from = RvcDbAlignment::offsetPoint(*frame, end.x).inPlan() - pivot, to = corner.point - pivot;

        double level = roadLevel(corner.station) + end.y;
        if (!corner.isLevelWithCorner)
            if (const auto ground = elevationOf(section.outermostSurfaceTarget(corner.isLeft), corner.point))
                level = *ground;
        const CxGeMatrix2d turn = CxGeMatrix2d::rotation(to.angle() - from.angle(), pivot),
                           stretch = CxGeMatrix2d::scaling(to.length() / from.length(), pivot);
        const double z = sides.isAbsolute ? level : roadLevel(station) + end.y - level;
        (corner.isLeft ? sides.left : sides.right) =
            RvcSectionTransform{turn * stretch, {corner.point.x, corner.point.y, z}};
    }
    result.setSectionPlacement(&sides);
}
