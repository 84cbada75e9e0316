#include "roadway/sectioncorridor/region_intersections.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/line_beside.h"
#include "platform/host/db/field_list.h"
#include "roadway/common/stopwatches.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_boundary.h"
#include "roadway/corridor/model/road_changes.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/rebuild/section_widths.h"
#include "roadway/sectioncorridor/search_tree.h"
#include "roadway/solids/solid_section.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <span>

void RvcSectionCorridorDataKey::fields(FieldList& file) {
    file.value(baselineIndex);
    file.value(regionIndex);
    file.value(offsetBaselineName);
    file.value(kind);
    file.valueSince(1219, baseline, Guid());
    file.valueSince(1219, region, Guid());
}

namespace {

using Key = RvcSectionCorridorDataKey;

/// The place where a line crosses an alignment, straight and at right angles.
struct SquareCrossing {
    CxGePoint3d point;
    double station = 0;
};

bool isStraight(const std::vector<CxGePoint2d>& vertices) {
    const PlanVector along = (vertices[1] - vertices[0]).normalized(0);
    return std::ranges::all_of(vertices, [&](const CxGePoint2d& vertex) {
        return std::abs(along.cross(vertex - vertices[0])) <= CxGeContext::gTol.equalPoint;
    });
}

/// Whether the offset baseline has a result at a station of its own alignment.
bool hasStation(const OffsetBaseline& offset, double station) {
    return std::ranges::any_of(offset.stationValues,
                               [&](const auto& pair) { return std::abs(pair.second - station) <= corridorTolerance; });
}

/// A region with results, and all the ground on which a line may meet it.
struct RegionOnGround {
    uint32_t baseline, region;
    StationSpan range;
    PlanBox box;
};

/// The regions of a corridor that have results, baseline after baseline in the order in which the road comes to them.
/// Each of thousands of sample lines meets a few of them.
class RegionsOnGround {
public:
    explicit RegionsOnGround(const RvcImpCorridor& corridor) {
        std::vector<PlanBox> boxes;
        for (uint32_t b = 0; b < corridor.baselineCount(); ++b) {
            const CorridorBaseline& baseline = corridor.baselines[b];
            const std::vector<StationSpan> spans = baseline.regionSpans();
            for (const uint32_t r : baseline.regionsByStation())
                if (baseline.regions[r].shown && baseline.showsResultsOf(baseline.regions[r])) {
                    regions_.push_back({b, r, spans[r], {}});
                    boxes.push_back(groundOf(corridor, regions_.back()));
                }
        }
        boxes_ = PlanBoxTree(boxes);
    }

    std::vector<RegionOnGround> metBy(const std::vector<CxGePoint2d>& line) const {
        std::vector<size_t> met;
        boxes_.search(
            0, [&](const PlanBox& box) { return boxCrossesPolyline(box, line) ? 0 : PlanBox::nowhere; },
            [&](size_t region) {
                met.push_back(region);
                return 0;
            });
        std::ranges::sort(met);
        std::vector<RegionOnGround> regions;
        for (const size_t region : met)
            regions.push_back(regions_[region]);
        return regions;
    }

private:
    static PlanBox groundOf(const RvcImpCorridor& corridor, const RegionOnGround& place) {
        const CorridorBaseline& baseline = corridor.baselines[place.baseline];
        const CorridorRegion& region = baseline.regions[place.region];
        PlanBox ground;
        const auto addSections = [&](std::string_view offsetBaseline) {
            const auto* tree = corridor.searchTree(place.baseline, place.region, offsetBaseline);
            if (tree && tree->root) ground.add(PlanBox::around(tree->root->box));
        };
        // A line may also cross an alignment where there is no result yet: no place on it is farther from its start
        // than it is long.
        const auto addStretch = [&](CxDbObjectId id, const StationSpan& span) {
            const auto alignment = open<RvcDbAlignment>(id, Access::read);
            if (!alignment) return;
            const double start = std::max(span.start, alignment->startStation());
            const double length = std::min(span.end, alignment->endStation()) - start;
            const auto place = length >= -corridorTolerance ? alignment->pointAt(start) : std::nullopt;
            if (!place) return;
            PlanBox around{place->inPlan(), place->inPlan()};
            around.expandBy(length + 2 * corridorTolerance);
            ground.add(around);
        };
        addSections("");
        addStretch(baseline.alignmentId, place.range);
        for (const std::string& name : region.offsetBaselineNames()) {
            addSections(name);
            addStretch(region.findOffsetBaseline(name)->offsetAlignmentId, everywhere);
        }
        return ground;
    }

    std::vector<RegionOnGround> regions_;
    PlanBoxTree boxes_;
};

class Finder {
public:
    Finder(const RvcDbCorridor& corridor, const RvcSectionCutLine& line)
        : model_(corridor.imp()),
          line_(line),
          isStraight_(isStraight(line.vertices)) {}

    std::vector<RvcSectionHitRecord> find() {
        const auto regions = foundOnRoad<RegionsOnGround>(model_, [&] { return RegionsOnGround(model_); });
        for (const RegionOnGround& each : regions->metBy(line_.vertices)) {
            const CorridorBaseline& record = model_.baselines[each.baseline];
            findInRegion(record,
                         {.baselineIndex = each.baseline,
                          .regionIndex = each.region,
                          .baseline = record.guid,
                          .region = record.regions[each.region].stations.guid},
                         each.range);
        }
        joinPieces();
        return std::move(hits_);
    }

private:
    /// Makes one piece of those that solids of neighbouring regions give, when these differ in nothing that is built:
    /// nobody is to see where a user has split a region.
    void joinPieces() {
        for (size_t i = 0; i < hits_.size(); ++i) {
            const auto goesOn = [&](const RvcSectionHitRecord& next) { return isContinued(hits_[i], next); };
            for (auto next = std::ranges::find_if(hits_, goesOn); next != hits_.end();
                 next = std::ranges::find_if(hits_, goesOn)) {
                hits_[i].stations.insert(hits_[i].stations.end(), next->stations.begin() + 1, next->stations.end());
                if (next - hits_.begin() < static_cast<ptrdiff_t>(i)) --i;
                hits_.erase(next);
            }
        }
    }
    bool isContinued(const RvcSectionHitRecord& hit, const RvcSectionHitRecord& next) const {
        const Key &key = hit.region, &other = next.region;
        if (hit.kind != RvcSectionHitRecord::fromSolidModel || next.kind != hit.kind || hit.stations.empty() ||
            next.stations.empty() || std::abs(next.stations.front() - hit.stations.back()) > corridorTolerance ||
            key.baselineIndex != other.baselineIndex || key.offsetBaselineName != other.offsetBaselineName)
            return false;
        const CorridorBaseline& baseline = model_.baselines[key.baselineIndex];
        const uint32_t last =
            regionsBetween(baseline, key.regionIndex, {hit.stations.front(), hit.stations.back()}).back();
        if (baseline.regionBeside(last, RangeEnd::end) != other.regionIndex) return false;
        const CorridorRegion &region = baseline.regions[last], &behind = baseline.regions[other.regionIndex];
        const OffsetBaseline *offset = region.findOffsetBaseline(key.offsetBaselineName),
                             *offsetBehind = behind.findOffsetBaseline(key.offsetBaselineName);
        return region.assemblyData == behind.assemblyData &&
               (!offset || !offsetBehind ||
                (offset->offsetAlignmentId == offsetBehind->offsetAlignmentId &&
                 offset->offsetProfileId == offsetBehind->offsetProfileId));
    }

    /// The place where the line crosses an alignment. None: it does so nowhere, more than once, or not at right angles,
    /// or where the cross-sections of a corner are bent.
    std::optional<SquareCrossing> squareCrossing(CxDbObjectId id, bool takesNearest) {
        const auto [known, isNew] = crossings_.try_emplace({id, takesNearest});
        if (isNew && isStraight_) known->second = findSquareCrossing(id, takesNearest);
        return known->second;
    }

    std::optional<SquareCrossing> findSquareCrossing(CxDbObjectId id, bool takesNearest) const {
        const auto alignment = open<RvcDbAlignment>(id, Access::read);
        if (!alignment) return {};
        const auto at = [](const CxGePoint2d& point) { return CxGePoint3d{point.x, point.y, 0}; };
        const CxGePoint3d start = at(line_.vertices.front()), end = at(line_.vertices.back());
        const CxGeVector3d along = (end - start).normalized(0);
        const double length = (end - start).length(), tolerance = CxGeContext::gTol.equalPoint;
        std::optional<AlignmentHit> met;
        double nearest = 0; // how far that is from the middle of the line
        for (const AlignmentHit& hit : alignment->curve().hits(start, along, true)) {
            const double away = std::abs((hit.point - start).dot(along) - length / 2);
            if (away > length / 2 + tolerance) continue;
            if (met && !takesNearest && std::abs(met->station - hit.station) > corridorTolerance) return {};
            if (met && away >= nearest) continue;
            met = hit;
            nearest = away;
        }
        if (!met) return {};
        const auto frame = alignment->frameAt(met->station);
        if (!frame || std::abs(frame->direction.dot(along)) > square) return {};
        if (!model_.findAlignmentRanges(id, met->station).empty()) return {};
        return SquareCrossing{met->point, met->station};
    }

    /// Whether a cross-section is not as wide as its assembly makes it: behind a hairpin it ends half way to the other
    /// leg. One at a kink of the road is bent, too, but keeps its width.
    static bool hasOtherWidth(const CorridorBaseline& baseline, const CorridorRegion& region,
                              const StationMap::StationData::value_type& entry) {
        constexpr double least = 0.05;
        const auto& [station, result] = entry;
        const RvcSectionSideTransforms* bends = result.sectionPlacement();
        const auto alignment = open<RvcDbAlignment>(bends ? baseline.alignmentId : CxDbObjectId(), Access::read);
        const auto frame = alignment ? alignment->frameAt(station) : std::nullopt;
        if (!frame) return false;
        const SectionSides sides = measureSides(result, region);
        const auto isOther = [&](const std::optional<RvcSectionTransform>& bend, const SectionSide& side) {
            return bend && std::abs(frame->offsetOf(bend->point) - side.end.x) > least;
        };
        return isOther(bends->left, sides.left) || isOther(bends->right, sides.right);
    }

    /// Whether the road is not as wide at a station as the assembly would make it there: between two results it leads
    /// from the end of one to that of the other.
    static bool isBetweenOtherWidths(const CorridorBaseline& baseline, const CorridorRegion& region, double station) {
        const auto& results = region.stationData();
        const auto behind = results.upper_bound(station);
        return !region.dataAtStation(station) && behind != results.begin() && behind != results.end() &&
               (hasOtherWidth(baseline, region, *std::prev(behind)) || hasOtherWidth(baseline, region, *behind));
    }

    void findInRegion(const CorridorBaseline& baseline, Key key, const StationSpan& range) {
        const CorridorRegion& region = baseline.regions[key.regionIndex];
        auto crossing = squareCrossing(baseline.alignmentId, line_.takesNearest);
        if (crossing && isBetweenOtherWidths(baseline, region, crossing->station)) crossing.reset();
        if (!crossing) {
            findInTree(key);
        } else {
            if (range.covers(crossing->station)) addCrossSection(baseline, key, crossing->station);
            findElsewhere(key, crossing->station);
        }

        key.kind = Key::offsetBaseline;
        for (const std::string& name : region.offsetBaselineNames()) {
            key.offsetBaselineName = name;
            const OffsetBaseline& offset = *region.findOffsetBaseline(name);
            // An offset baseline without an alignment belongs to the cross-section of the main baseline.
            const std::optional<double> met = !offset.offsetAlignmentId.isNull()
                                                  ? findOnOffset(baseline, key, offset, crossing.has_value())
                                              : crossing ? std::optional(crossing->station)
                                                         : std::nullopt;
            if (!met)
                findInTree(key);
            else
                findElsewhere(key, *met);
        }
    }

    /// Adds the cross-section of a region at a station of the baseline, with all that lies beside that. Behind a border
    /// these are the paths that begin there.
    void addCrossSection(const CorridorBaseline& baseline, Key key, double station) {
        if (!baseline.isBehindBorder(key.regionIndex, "", station)) return add({.region = key, .station = station});
        const CorridorRegion& region = baseline.regions[key.regionIndex];
        key.kind = Key::offsetBaseline;
        for (const std::string& name : region.offsetBaselineNames()) {
            key.offsetBaselineName = name;
            if (region.findOffsetBaseline(name)->offsetAlignmentId.isNull() &&
                !baseline.isBehindBorder(key.regionIndex, name, station))
                add({.region = key, .station = station});
        }
    }

    /// Adds what the road gives on an offset baseline. Gives the station of the main one beside which the line meets
    /// it; none when it does not do so at right angles.
    std::optional<double> findOnOffset(const CorridorBaseline& baseline, const Key& key, const OffsetBaseline& offset,
                                       bool isSquareToMain) {
        // Lines of the road stand square to all of it or to nothing: one that is askew to it may meet a path beside a
        // bend at right angles by chance.
        if (!isSquareToMain && line_.alignmentId == baseline.alignmentId) return {};
        const auto crossing = squareCrossing(offset.offsetAlignmentId, false);
        const auto own = open<RvcDbAlignment>(offset.offsetAlignmentId, Access::read);
        const auto beside = own ? baseline.lineBeside(*own) : nullptr;
        if (!crossing || !beside) return {};
        const auto span = model_.offsetBaselineSpan(key.baselineIndex, key.regionIndex, key.offsetBaselineName);
        const auto place = beside->placeOf(crossing->station);
        if (!span || !place || !span->covers(place->station)) return {};
        if (!baseline.isBehindBorder(key.regionIndex, key.offsetBaselineName, place->station))
            add({.region = key, .station = place->station, .offsetStation = crossing->station});
        return place->station;
    }

    /// Adds a cross-section that stands on its station.
    void add(RvcSectionHitRecord hit) {
        hit.kind = RvcSectionHitRecord::fromCorridorAssembly;
        hit.isStraightCrossing = true;
        hits_.push_back(std::move(hit));
    }

    /// Adds what a line that crosses the road at right angles meets of it elsewhere: a line may end on the lane of
    /// another leg, before it comes to its axis.
    void findElsewhere(const Key& key, double crossing) {
        if (line_.takesNearest) return;
        const auto* tree = model_.searchTree(key.baselineIndex, key.regionIndex, key.offsetBaselineName);
        if (!tree) return;
        const CorridorBaseline& baseline = model_.baselines[key.baselineIndex];
        const RegionBoundary& boundary =
            regionBoundary(baseline, baseline.regions[key.regionIndex], key.offsetBaselineName);
        const auto isMet = [&](double from, double to) {
            if (from - corridorTolerance <= crossing && crossing <= to + corridorTolerance) return false;
            const auto places = placesAt(boundary, {from, to});
            return places && runsBetween(*places);
        };
        for (const std::vector<double>& near : stationsNearLine(*tree, line_.vertices)) {
            std::vector<double> met;
            for (size_t i = 1; i < near.size(); ++i) {
                const bool goesOn = isMet(near[i - 1], near[i]);
                if (goesOn && met.empty()) met.push_back(near[i - 1]);
                if (goesOn) met.push_back(near[i]);
                if (met.empty() || (goesOn && i + 1 < near.size())) continue;
                hits_.push_back({.kind = RvcSectionHitRecord::fromSolidModel,
                                 .region = key,
                                 .stations = std::exchange(met, {}),
                                 .isStraightCrossing = true});
            }
        }
    }

    /// The ends and the bends of the cross-sections at two stations. None: one of them has no place.
    static std::optional<std::array<CxGePoint2d, 10>> placesAt(const RegionBoundary& boundary,
                                                               const StationSpan& stations) {
        const auto from = findStation(boundary, stations.start), to = findStation(boundary, stations.end);
        if (from == boundary.end() || to == boundary.end()) return {};
        const BoundaryPoints &a = from->second, &b = to->second;
        return std::array{a.right, a.bends[0], a.bends[1], a.bends[2], a.left,
                          b.right, b.bends[0], b.bends[1], b.bends[2], b.left};
    }
    /// Whether the line runs between some places: what cross-sections sweep may lie anywhere there, for those that
    /// cross each other cover more than their ends enclose.
    bool runsBetween(std::span<const CxGePoint2d> places) const {
        const CxGePoint2d& start = line_.vertices.front();
        const PlanVector way = line_.vertices.back() - start;
        const auto isLeft = [&](const CxGePoint2d& place) { return way.cross(place - start) > 0; };
        if (std::ranges::none_of(places, isLeft) || std::ranges::all_of(places, isLeft)) return false;
        const double length = way.length();
        double low = length, high = 0;
        for (const CxGePoint2d& left : places)
            for (const CxGePoint2d& right : places) {
                const double toLeft = way.cross(left - start), toRight = -way.cross(right - start);
                if (toLeft <= 0 || toRight < 0) continue;
                const double there = way.dot(right + (left - right) * (toRight / (toLeft + toRight)) - start) / length;
                low = std::min(low, there);
                high = std::max(high, there);
            }
        constexpr double least = 0.001; // what is shorter only touches the line
        return std::min(high, length) - std::max(low, 0.0) > least;
    }

    void findInTree(const Key& key) {
        const auto* tree = model_.searchTree(key.baselineIndex, key.regionIndex, key.offsetBaselineName);
        if (!tree) return;
        const bool isStraightCrossing =
            squareCrossing(model_.baselines[key.baselineIndex].alignmentId, false).has_value();
        for (std::vector<double>& crossed : stationsNearLine(*tree, line_.vertices))
            hits_.push_back({.kind = RvcSectionHitRecord::fromSolidModel,
                             .region = key,
                             .stations = std::move(crossed),
                             .isStraightCrossing = isStraightCrossing});
    }

    static constexpr double square = 0.0001; // the cosine up to which a line crosses an alignment at right angles

    const RvcImpCorridor& model_;
    const RvcSectionCutLine& line_;
    const bool isStraight_;
    std::map<std::pair<CxDbObjectId, bool>, std::optional<SquareCrossing>> crossings_;
    std::vector<RvcSectionHitRecord> hits_;
};

} // namespace

std::vector<RvcSectionHitRecord> findRegionIntersections(const RvcDbCorridor& corridor, const RvcSectionCutLine& line) {
    if (line.vertices.size() < 2) return {};
    corridor.assertReadEnabled();
    const RvcStopwatchScope timing(&roadwayStopwatches().findingIntersections);
    return Finder(corridor, line).find();
}

bool findOffsetBaselineStationEntry(const RvcDbCorridor& corridor, const Key& piece, double station) {
    const auto& baselines = corridor.imp().baselines;
    if (piece.baselineIndex >= baselines.size()) return false;
    const auto& regions = baselines[piece.baselineIndex].regions;
    if (piece.regionIndex >= regions.size()) return false;
    const CorridorRegion& region = regions[piece.regionIndex];
    if (piece.kind == Key::baselineRegion) return region.dataAtStation(station);
    const OffsetBaseline* offset =
        piece.kind == Key::offsetBaseline ? region.findOffsetBaseline(piece.offsetBaselineName) : nullptr;
    return offset && hasStation(*offset, station);
}
