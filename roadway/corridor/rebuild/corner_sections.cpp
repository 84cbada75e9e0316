#include "roadway/corridor/rebuild/corner_sections.h"

#include "platform/land/alignment.h"
#include "platform/land/corner_records.h"
#include "platform/land/elevation_source.h"
#include "platform/land/profile.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/sections/run_status.h"

#include <algorithm>
#include <utility>

using namespace RvcGeUtils;
using Record = RvcImpCorridor::STATION_RECORD;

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
std::optional<RvcRoadwayStateData> mainSectionAt(const RvcImpCorridor& corridor, uint32_t index, double station) {
    const auto region = corridor.regionIndexAtStation(index, station);
    if (!region) return {};
    const CorridorBaseline& baseline = corridor.baselines[index];
    RvcSubassemblyRunStatus status;
    const auto result = measureSection(corridor, baseline, baseline.regions[*region], station, status);
    return result ? std::optional(mainSectionOf(*result)) : std::nullopt;
}

class RvcImpGetMaxMinOffsetAtStation : public IRvcCorridorCallbacks {
public:
    explicit RvcImpGetMaxMinOffsetAtStation(const RvcImpCorridor& corridor) : corridor_(corridor) {}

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
    const RvcImpCorridor& corridor_;
};

std::optional<double> elevationOf(CxDbObjectId surface, const CxGePoint2d& place) {
    const auto target = open<CxDbObject>(surface, Access::read);
    const auto* source = dynamic_cast<const ElevationSource*>(target.get());
    return source ? source->elevationAt({place.x, place.y, 0}) : std::nullopt;
}

/// One cross-section on its way to the points in which its neighbours end too.
class CornerSection {
public:
    CornerSection(const RvcRoadwayStateData& result, const CorridorBaseline& baseline, const RvcDbAlignment& alignment,
                  const AlignmentFrame& frame, double station)
        : alignment_(alignment),
          frame_(frame),
          profile_(open<RvcDbVAlignment>(baseline.profileId, Access::read)),
          section_(mainSectionOf(result)),
          ends_(section_.getExtremePoints()),
          slopes_(section_.innerPointExtents().value_or(RvcRoadwayStateData::InnerPoints())),
          level_(roadLevel(station)) {}

    /// The road itself stays as it is where it does not cross its neighbours.
    bool bendsSlopeOnly(const Record& corner) const {
        return !corner.isLevelWithCorner &&
               (corner.bendsSlopeOnly || (groundAt(corner) && isOnOneSide(corner, slopeOffset(corner))));
    }
    /// Where the slope begins.
    double slopeOffset(const Record& corner) const { return corner.isLeft ? slopes_.left.x : slopes_.right.x; }

    /// Turns and stretches this side about the alignment or the beginning of the slope. None: there is nothing beyond.
    std::optional<RvcSectionTransform> transformTo(const Record& corner, bool isAbsolute) const {
        const CxGePoint2d& end = corner.isLeft ? ends_.left : ends_.right;
        const bool isSingle = fuzzyEqual(corner.start, corner.end, tolerance());
        const double pivotOffset = bendsSlopeOnly(corner) && !isSingle ? slopeOffset(corner) : 0;
        if (fuzzyEqual(end.x, pivotOffset, tolerance())) return {};
        const CxGePoint2d pivot = placeOf(pivotOffset);
        const PlanVector from = placeOf(end.x) - pivot, to = corner.point - pivot;
        const CxGeMatrix2d turn = CxGeMatrix2d::rotation(to.angle() - from.angle(), pivot),
                           stretch = CxGeMatrix2d::scaling(to.length() / from.length(), pivot);

        double level = roadLevel(corner.station) + end.y;
        if (!corner.isLevelWithCorner) level = groundAt(corner).value_or(level);
        const double z = isAbsolute ? level : level_ + end.y - level;
        return RvcSectionTransform{turn * stretch, {corner.point.x, corner.point.y, z}};
    }

private:
    CxGePoint2d placeOf(double offset) const { return RvcDbAlignment::offsetPoint(frame_, offset).inPlan(); }
    double roadLevel(double station) const { return profile_ ? profile_->elevationAt(station).value_or(0) : 0; }
    std::optional<double> groundAt(const Record& corner) const {
        return elevationOf(section_.outermostSurfaceTarget(corner.isLeft), corner.point);
    }
    /// Of the line from the corner to the point where all end.
    bool isOnOneSide(const Record& corner, double offset) const {
        const auto turn = alignment_.pointAt(corner.station);
        if (!turn) return false;
        const PlanVector line = corner.point - turn->inPlan();
        return line.cross(placeOf(0) - turn->inPlan()) * line.cross(placeOf(offset) - turn->inPlan()) > 0;
    }

    const RvcDbAlignment& alignment_;
    const AlignmentFrame& frame_;
    const Opened<RvcDbVAlignment> profile_;
    const RvcRoadwayStateData section_;
    const RvcRoadwayStateData::ExtremePoints ends_;
    const RvcRoadwayStateData::InnerPoints slopes_;
    const double level_;
};

} // namespace

bool RvcImpCorridor::hasAssemblyPointsOnSide(uint32_t baseline, double station, bool left) const {
    const auto section = mainSectionAt(*this, baseline, station);
    return section && section->hasTargetsOnSide(left);
}

std::optional<RvcImpCorridor::SectionEnds> RvcImpCorridor::computeExtremePointsAtStation(uint32_t baseline,
                                                                                         double station) const {
    const auto section = mainSectionAt(*this, baseline, station);
    if (!section) return {};
    const auto ends = section->getExtremePoints();
    return SectionEnds{ends.right, ends.left};
}

void RvcImpCorridor::refreshStationRecords(uint32_t index) const {
    const CxDbObjectId id = baselines[index].alignmentId;
    const auto alignment = open<RvcDbAlignment>(id, Access::read);
    RvcDbRoadwayState* state = RvcDbRoadwayState::getRoadwayState(database());
    if (!alignment || !state) return;
    RunReports reports(state->imp()); // sections are measured several times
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
    reports.post(database());
}

void RvcImpCorridor::completeStationRecords() const {
    if (!std::exchange(lacksStationRecords_, false)) return;
    const ToleranceScope tolerance(rebuildTolerance);
    for (uint32_t baseline = 0; baseline < baselines.size(); ++baseline)
        refreshStationRecords(baseline);
}

void endAtCorner(RvcRoadwayStateData& result, const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                 const StationSpan& region, double station) {
    const auto corners = corridor.findAlignmentRanges(baseline.alignmentId, station, region.start, region.end);
    if (corners.empty()) return;
    const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
    const auto frame = alignment ? alignment->frameAt(station) : std::nullopt;
    if (!frame) return;
    const CornerSection section(result, baseline, *alignment, *frame, station);
    const auto bendsSlopeOnly = [&](const Record& corner) { return section.bendsSlopeOnly(corner); };
    RvcSectionSideTransforms sides;
    if (std::ranges::any_of(corners, bendsSlopeOnly)) {
        sides.excludes = sides.isAbsolute = true;
        sides.excludedLow = sides.excludedHigh = 0;
    }
    for (const Record& corner : corners) {
        if (bendsSlopeOnly(corner))
            (corner.isLeft ? sides.excludedLow : sides.excludedHigh) = section.slopeOffset(corner);
        (corner.isLeft ? sides.left : sides.right) = section.transformTo(corner, sides.isAbsolute);
    }
    result.setSectionPlacement(&sides);
}
