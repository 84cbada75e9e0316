#include "roadway/corridor/rebuild/corner_sections.h"

#include "platform/land/alignment.h"
#include "platform/land/corner_records.h"
#include "platform/land/elevation_source.h"
#include "platform/land/profile.h"
#include "roadway/corridor/rebuild/station_run.h"
#include "roadway/roadwaystate/sections_in_assembly.h"
#include "roadway/sections/run_status.h"

#include <algorithm>
#include <utility>

using namespace RvcGeUtils;
using Record = RvcImpCorridor::STATION_RECORD;

namespace {

double tolerance() { return CxGeContext::gTol.equalPoint; }

// ---- How wide cross-sections are

/// One side of a cross-section, by offsets from the alignment.
struct Side {
    CxGePoint2d end;      // offset and elevation
    double slope = 0;     // where the first subassembly begins that aims at a surface; 0: there is none
    CxDbObjectId surface; // at which the outermost one aims
    bool hasTargets = false;
};
struct Sides {
    Side left, right;
};

bool hasOwnAlignment(const CorridorRegion& region, const Guid& offsetBaseline) {
    const auto found = std::ranges::find(region.offsetBaselines, offsetBaseline, &OffsetBaseline::key);
    return found != region.offsetBaselines.end() && open<RvcDbAlignment>(found->offsetAlignmentId, Access::read);
}

/// Measures all that stands along the alignment of the baseline.
Sides measure(const RvcRoadwayStateData& result, const CorridorRegion& region) {
    Sides sides;
    const auto widen = [&](const CxGePoint2d& place, const RvcVantrelRoadwayParams& params) {
        if (std::abs(place.x) <= tolerance()) return;
        Side& side = place.x < 0 ? sides.left : sides.right;
        const RvcVantrelScriptParamMap& surfaces = params.map(ParamKind::surface);
        side.hasTargets |= !surfaces.isEmpty() || !params.map(ParamKind::offsetTargets).isEmpty() ||
                           !params.map(ParamKind::elevationTargets).isEmpty();
        if (!surfaces.isEmpty() && (side.slope == 0 || std::abs(place.x) < std::abs(side.slope))) side.slope = place.x;
        if (std::abs(place.x) <= std::abs(side.end.x)) return;
        side.end = place;
        const auto& values = surfaces.values();
        side.surface =
            values.size() == 1 ? values.begin()->second.get<CxDbObjectId>().value_or(CxDbObjectId()) : CxDbObjectId();
    };
    const auto add = [&](std::string_view baseline, const CxGeVector3d& beside) {
        for (const auto& [subassembly, data, shift] : sectionsInAssembly(result, baseline))
            for (const auto& point : data->points())
                widen({point.y + shift.y + beside.y, point.z + shift.z + beside.z + data->elevationOffset()},
                      data->params());
    };
    const RvcAssemblyBaseline& main = result.getAssemblyData().getMainBaseline();
    add("", {});
    for (const RvcAssemblyBaseline& each : result.getAssemblyData().offsetBaselines())
        if (!hasOwnAlignment(region, each.guid))
            add(each.name, {0, main.offset + each.offset, main.elevation + each.elevation});
    return sides;
}

/// Reads from the results of a region how wide it is. A region without any is as wide as the given one.
class RvcImpGetMaxMinOffsetAtStation : public IRvcCorridorCallbacks {
public:
    RvcImpGetMaxMinOffsetAtStation(const CorridorRegion& region, const RvcRoadwayStateData* otherwise)
        : region_(region),
          otherwise_(otherwise) {}

    /// Whether offsets reach only as far as slopes begin, not over the whole width.
    bool withoutSlopes = false;

    Offsets getMaxMinOffset(double station, uint32_t /*baseline*/) override {
        const Sides& sides = at(station);
        return withoutSlopes ? Offsets{sides.left.slope, sides.right.slope}
                             : Offsets{sides.left.end.x, sides.right.end.x};
    }
    const Sides& at(double station) {
        static const Sides none;
        const RvcRoadwayStateData* result = nearest(station);
        return result ? of(*result) : none;
    }
    const Sides& of(const RvcRoadwayStateData& result) {
        const auto [known, isNew] = known_.try_emplace(&result);
        if (isNew) known->second = measure(result, region_);
        return known->second;
    }

private:
    const RvcRoadwayStateData* nearest(double station) const {
        const auto& results = region_.stationData();
        if (results.empty()) return otherwise_;
        auto found = results.lower_bound(station);
        if (found == results.end() ||
            (found != results.begin() && station - std::prev(found)->first < found->first - station))
            --found;
        return &found->second;
    }

    const CorridorRegion& region_;
    const RvcRoadwayStateData* otherwise_;
    std::unordered_map<const RvcRoadwayStateData*, Sides> known_;
};

// ---- Where they end

/// The corners of a stretch of a region, ready for its cross-sections.
class RegionCorners {
public:
    RegionCorners(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, const CorridorRegion& region,
                  const RvcRoadwayStateData* otherwise = nullptr)
        : corridor_(corridor),
          alignment_(open<RvcDbAlignment>(baseline.alignmentId, Access::read)),
          profile_(open<RvcDbVAlignment>(baseline.profileId, Access::read)),
          offsets_(region, otherwise) {
        if (!alignment_) return;
        span_ = region.stations.range.on(alignment_.get());
        if (!(span_.start < span_.end)) span_ = {alignment_->startStation(), alignment_->endStation()}; // of no region
        span_ = {std::max(span_.start, alignment_->startStation()), std::min(span_.end, alignment_->endStation())};
    }

    void findAll() { find(span_); }
    /// Finds the corners that may matter to a cross-section.
    void findNear(double station, const RvcRoadwayStateData& result) {
        constexpr double farthest = 8; // as a multiple of its width
        const Sides& sides = offsets_.of(result);
        const double reach = farthest * std::max(-sides.left.end.x, sides.right.end.x);
        find({std::max(span_.start, station - reach), std::min(span_.end, station + reach)});
    }
    const StationSpan& span() const { return span_; }
    bool isEmpty() const { return whole_.isEmpty() && given_.empty(); }
    /// The records that the corridor keeps for others.
    std::vector<Record> records() const {
        std::vector<Record> records;
        const auto add = [&](const CornerRecord& each, bool isLeft) {
            records.push_back({.station = each.station(),
                               .start = each.start,
                               .end = each.end,
                               .point = each.point,
                               .isLeft = isLeft});
        };
        for (const CornerRecord& each : whole_.left)
            add(each, true);
        for (const CornerRecord& each : whole_.right)
            add(each, false);
        std::ranges::copy(given_, std::back_inserter(records));
        return records;
    }

    /// How the sides of a cross-section are bent. None: the result stays as it is.
    std::optional<RvcSectionSideTransforms> transforms(double station, const RvcRoadwayStateData& result) {
        const std::optional<Meeting> left = meetingAt(station, true), right = meetingAt(station, false);
        const auto frame = left || right ? alignment_->frameAt(station) : std::nullopt;
        if (!frame) return {};
        const Sides& sides = offsets_.of(result);
        const double level = levelAt(station);
        const Bend toLeft = left ? bend(*left, sides.left, *frame, level) : Bend(),
                   toRight = right ? bend(*right, sides.right, *frame, level) : Bend();
        RvcSectionSideTransforms all{.left = toLeft.transform, .right = toRight.transform};
        all.excludes = all.isAbsolute = toLeft.reachesGround || toRight.reachesGround;
        if (all.excludes) {
            all.excludedLow = toLeft.reachesGround ? toLeft.slope : RvcSectionSideTransforms::none;
            all.excludedHigh = toRight.reachesGround ? toRight.slope : -RvcSectionSideTransforms::none;
        }
        return all;
    }

private:
    /// Where one side of a cross-section ends.
    struct Meeting {
        double station; // of the corner
        CxGePoint2d point;
        const CornerRecord* ofRoad = nullptr; // where the road ends from which slopes begin, unless it stays as it is
        bool isLevel = false;                 // with the road at the corner, also where slopes reach the ground
    };
    struct Bend {
        std::optional<RvcSectionTransform> transform;
        bool reachesGround = false; // only what lies beyond the slope's beginning is bent for its own sake
        double slope = 0;
    };

    void find(const StationSpan& span) {
        if (!alignment_) return;
        findGiven();
        whole_ = cornerRecords(*alignment_, offsets_, 0, span.start, span.end);
        if (whole_.isEmpty()) return;
        offsets_.withoutSlopes = true;
        road_ = cornerRecords(*alignment_, offsets_, 0, span.start, span.end);
        offsets_.withoutSlopes = false;
    }
    /// Points that were given for whole stretches count in place of those that are found.
    void findGiven() {
        for (const RvcImpCorridor::POINT_RECORD& each : corridor_.pointRecords) {
            if (each.alignmentId != alignment_->objectId()) continue;
            const auto place = alignment_->stationOffsetOf(each.point);
            const bool isLeft = place && fuzzyLessThan(place->offset, 0, tolerance());
            for (const GeometryStation& joint : alignment_->geometryStations(each.start, each.end))
                if (span_.start <= joint.station && joint.station <= span_.end)
                    given_.push_back({.station = joint.station,
                                      .start = each.start,
                                      .end = each.end,
                                      .point = each.point.inPlan(),
                                      .bendsSlopeOnly = joint.kind == GeometryStation::corner,
                                      .isLevelWithCorner = isLeft ? offsets_.at(each.start).left.hasTargets
                                                                  : offsets_.at(each.start).right.hasTargets,
                                      .isLeft = isLeft});
        }
    }
    std::optional<Meeting> meetingAt(double station, bool left) const {
        for (const Record& each : given_)
            if (each.isLeft == left && fuzzyBetween(station, each.start, each.end, corridorTolerance))
                return Meeting{each.station, each.point, nullptr, true};
        const CornerRecord* found = findCorner(left ? whole_.left : whole_.right, station);
        if (!found) return {};
        return Meeting{found->station(), found->point, findCorner(left ? road_.left : road_.right, station)};
    }
    double levelAt(double station) const {
        if (!profile_) return 0;
        const double length = alignment_->endStation() - alignment_->startStation(); // a closed one begins again
        if (station < alignment_->startStation()) station += length;
        if (station > alignment_->endStation()) station -= length;
        return profile_->elevationAt(station).value_or(0);
    }

    /// Turns and stretches a side so that it ends in the corner's point. A slope is bent from where it begins, and that
    /// place stays, unless the road itself would cross its neighbours.
    Bend bend(const Meeting& meeting, const Side& side, const AlignmentFrame& frame, double level) const {
        if (side.end.x == 0) return {};
        const auto placeOf = [&](double offset) { return RvcDbAlignment::offsetPoint(frame, offset).inPlan(); };
        const bool hasSlope = side.slope != 0 && !fuzzyEqual(side.slope, side.end.x, tolerance());
        const auto ground = hasSlope && !meeting.isLevel ? elevationOf(side.surface, meeting.point) : std::nullopt;
        if (!ground)
            return {transformOf(placeOf(0), placeOf(side.end.x), placeOf(0), meeting.point,
                                level - levelAt(meeting.station))};
        const CxGePoint2d start = placeOf(side.slope);
        return {transformOf(start, placeOf(side.end.x), meeting.ofRoad ? meeting.ofRoad->point : start, meeting.point,
                            *ground),
                true, side.slope};
    }
    /// Makes the transform that takes a line in plan to another one.
    static RvcSectionTransform transformOf(const CxGePoint2d& start, const CxGePoint2d& end,
                                           const CxGePoint2d& newStart, const CxGePoint2d& newEnd, double elevation) {
        const PlanVector from = end - start, to = newEnd - newStart;
        return {CxGeMatrix2d::translation(newStart - start) * CxGeMatrix2d::rotation(to.angle() - from.angle(), start) *
                    CxGeMatrix2d::scaling(to.length() / from.length(), start),
                {newEnd.x, newEnd.y, elevation}};
    }
    static std::optional<double> elevationOf(CxDbObjectId surface, const CxGePoint2d& place) {
        const auto target = open<CxDbObject>(surface, Access::read);
        const auto* source = dynamic_cast<const ElevationSource*>(target.get());
        return source ? source->elevationAt({place.x, place.y, 0}) : std::nullopt;
    }

    const RvcImpCorridor& corridor_;
    const Opened<RvcDbAlignment> alignment_;
    const Opened<RvcDbVAlignment> profile_;
    RvcImpGetMaxMinOffsetAtStation offsets_;
    StationSpan span_;
    CornerRecords whole_, road_; // of the edges of all, and of the lines where slopes begin
    std::vector<Record> given_;
};

/// Keeps the corners of a region for others, who ask for them by the alignment.
void keepRecords(const RvcImpCorridor& corridor, CxDbObjectId alignment, const RegionCorners& corners) {
    using Records = RvcImpCorridor::StationRecords::mapped_type;
    const StationSpan& span = corners.span();
    for (auto* all : {&corridor.stationRecords, &corridor.singleStationRecords}) {
        const auto old = all->find(alignment);
        if (old == all->end()) continue;
        Records& records = old->second;
        records.erase(records.lower_bound(span.start), records.upper_bound(span.end));
        if (records.empty()) all->erase(old);
    }
    for (const Record& each : corners.records()) {
        const bool isSingle = fuzzyEqual(each.start, each.end, tolerance());
        (isSingle ? corridor.singleStationRecords : corridor.stationRecords)[alignment][each.station] = each;
    }
}

/// The section that the assembly would give, in its own coordinates. None: no region has the station.
std::optional<RvcRoadwayStateData> mainSectionAt(const RvcImpCorridor& corridor, uint32_t index, double station) {
    const auto region = corridor.regionIndexAtStation(index, station);
    if (!region) return {};
    const CorridorBaseline& baseline = corridor.baselines[index];
    RvcSubassemblyRunStatus status;
    const auto result = measureSection(corridor, baseline, baseline.regions[*region], station, status);
    if (!result) return {};
    RvcRoadwayStateData section;
    section.setAssemblyData(result->getAssemblyData());
    for (const CxDbObjectId id : result->getBaselineSubassemblyIds(""))
        if (const RvcSubassemblyData* record = result->getSubassemblyData(id)) section.setSubassemblyData(id, *record);
    section.transformAllSubassemblies();
    return section;
}

} // namespace

void endAtCorners(const RvcImpCorridor& corridor, const CorridorBaseline& baseline, CorridorRegion& region) {
    RegionCorners corners(corridor, baseline, region);
    corners.findAll();
    keepRecords(corridor, baseline.alignmentId, corners);
    for (const auto& [station, result] : region.stationData()) {
        const auto transforms = corners.isEmpty() ? std::nullopt : corners.transforms(station, result);
        if (transforms || result.sectionPlacement())
            region.dataAtStationForWrite(station)->setSectionPlacement(transforms ? &*transforms : nullptr);
    }
}

void endAtCorner(RvcRoadwayStateData& result, const RvcImpCorridor& corridor, const CorridorBaseline& baseline,
                 const CorridorRegion& region, double station) {
    RegionCorners corners(corridor, baseline, region, &result);
    corners.findNear(station, result);
    const auto transforms = corners.transforms(station, result);
    result.setSectionPlacement(transforms ? &*transforms : nullptr);
}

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
