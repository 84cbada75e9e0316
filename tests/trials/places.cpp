// One road, measured by its cross-sections, by cuts along sample lines, and by its surfaces.

#include "platform/alignments/alignment.h"
#include "platform/alignments/section_line.h"
#include "platform/common/text.h"
#include "platform/geometry/polygon.h"
#include "platform/settings/units.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "tests/support/half_section.h"
#include "tests/trials/laid_road.h"
#include "tests/trials/random_road.h"
#include "tests/trials/trials.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <tuple>
#include <utility>

namespace {

/// A straight piece of what a sample line shows: offsets are x, elevations y.
struct Piece {
    CxGePoint2d from, to;

    // Gives the elevation by linear interpolation: from (2, 10) to (4, 11), offset 3 gives 10.5.
    // Both ends belong to the piece. Outside them there is no value, nor for an upright piece,
    // which has no single elevation and would make the division below one by zero.
    std::optional<double> at(double offset) const {
        const auto [low, high] = std::minmax(from.x, to.x);
        if (offset < low || offset > high || low == high) return {};
        return std::lerp(from.y, to.y, (offset - from.x) / (to.x - from.x));
    }
};

// A link through n points becomes n - 1 pieces, so a link with fewer than two points adds nothing.
// A point's y is its offset and its z the elevation, as in the pieces from linesOf, so compare can
// treat both alike.
std::vector<Piece> linksOf(const RvcDbSectionCorridor& section, std::string_view code) {
    std::vector<Piece> pieces;
    section.forEachSection([&](const RvcSectionCorridorDataKey&, const RvcRoadwayStateData& result) {
        for (const auto& [subassembly, record] : result.records())
            for (const RvcSubassemblyLinkData& link : record.links())
                if (link.codes.contains(code))
                    for (size_t i = 1; i < link.pointIndices.size(); ++i) {
                        const auto *from = record.point(link.pointIndices[i - 1]),
                                   *to = record.point(link.pointIndices[i]);
                        pieces.push_back({{from->y, from->z}, {to->y, to->z}});
                    }
    });
    return pieces;
}

// The lines of a section already hold offset and elevation as x and y. Each is cut into pieces
// between neighbouring points, and nothing joins the end of one line to the start of the next, so
// gaps stay gaps.
std::vector<Piece> linesOf(const RvcDbSection& section) {
    std::vector<Piece> pieces;
    for (const CxGePoint2dArray& line : section.imp().lines())
        for (size_t i = 1; i < line.size(); ++i)
            pieces.push_back({line[i - 1], line[i]});
    return pieces;
}

/// A sample line, and what the stored cross-sections say of the places along it.
class Places {
public:
    // Offsets to the left are negative, so the line runs from minus its left width to its right
    // width. The last vertex on either side is taken as the end that belongs to that width. Both
    // roads are kept by reference and must outlive this object.
    Places(const RvcDbSampleLine& line, const LaidRoad& road, const LaidRoad& otherSide)
        : left_(line.vertices(AlignmentSide::left).back().inPlan()),
          right_(line.vertices(AlignmentSide::right).back().inPlan()),
          start_(-line.width(AlignmentSide::left)),
          end_(line.width(AlignmentSide::right)),
          isAtStart_(line.station() < 0.001),
          road_(road),
          otherSide_(otherSide) {}

    /// Compares what a way of measuring shows. "": it agrees.
    std::string compare(const std::string& way, const std::vector<Piece>& shown,
                        const CorridorSurface* surface = nullptr) const {
        // Two kinds of places are tried: evenly spread ones, and those close beside each end of
        // what is shown, where a piece that is too long or too short gives itself away.
        std::vector<double> offsets;
        // More than the 2 mm within which LaidRoad looks around a place, so that a place beside an
        // end is not taken for the end itself.
        constexpr double aside = 0.005;
        // Gives 66 places on a line of usual width. From -20 to 20 the step is about 0.609,
        // starting at -19.995.
        const double step = (end_ - start_) / 65.7;
        for (double offset = start_ + aside; offset < end_ - aside; offset += step)
            offsets.push_back(offset);
        // Both sides of each end are tried, as one of them should lie on the piece and the other
        // on its neighbour or on nothing.
        for (const Piece& piece : shown)
            for (const double end : {piece.from.x, piece.to.x})
                offsets.insert(offsets.end(), {end - aside, end + aside});
        for (const double offset : offsets) {
            // Ends of pieces may lie at the ends of the sample line or beyond. What is shown is
            // cut off there, so such places tell nothing.
            if (offset < start_ + aside || offset > end_ - aside) continue;
            if (std::string fault = compareAt(offset, shown, surface); !fault.empty())
                return formatText("%s: %.4f beside the road %s", way, offset, fault);
        }
        return {};
    }

private:
    static std::string others(const std::vector<double>& found) {
        std::string told = ", and has";
        for (const double elevation : found)
            told += formatText(" %.4f", elevation);
        return told;
    }
    // Maps the offset linearly onto the line in plan: start_ gives left_ and end_ gives right_.
    // From -20 to 20, offset 5 lies 25 / 40 = 0.625 of the way. The two widths must not both be
    // zero.
    CxGePoint2d placeAt(double offset) const {
        return left_ + (right_ - left_) * ((offset - start_) / (end_ - start_));
    }
    // Checks both ways: what is shown must lie in some layer of the road, and what surely lies
    // there must be shown. "" means that they agree or that the place cannot be judged. A surface
    // must come with at least one link code, as the flag of its first one is read.
    std::string compareAt(double offset, const std::vector<Piece>& shown, const CorridorSurface* surface) const {
        const CxGePoint2d place = placeAt(offset);
        // The answer is a copy, since its layers may be widened below. Without any layers, all_of
        // and none_of are both true, so away from the start of the road a surface is not judged at
        // such a place.
        LaidRoad::Answer answer = road_.at(place);
        // Between cross-sections a surface has triangles of its own, where the road lies over itself it shows only one
        // layer, and at a border the region that ends there as far as that reaches.
        if (surface && (!std::ranges::all_of(answer.layers, &LaidRoad::Layer::isOnSection) ||
                        (!isAtStart_ && std::ranges::none_of(answer.layers, &LaidRoad::Layer::endsHere)) ||
                        road_.liesOverItselfAround(place, surface->linkCodes.begin()->second)))
            return {};
        // In a seam the surface may be anywhere on its climb from one region to the next, so each
        // layer is widened to the range of all. Layers from 10.00 to 10.01 and from 10.50 to 10.51
        // both become 10.00 to 10.51.
        if (surface && std::ranges::any_of(answer.layers, &LaidRoad::Layer::isInSeam)) {
            const double low = std::ranges::min(answer.layers, {}, &LaidRoad::Layer::low).low,
                         high = std::ranges::max(answer.layers, {}, &LaidRoad::Layer::high).high;
            for (LaidRoad::Layer& layer : answer.layers)
                std::tie(layer.low, layer.high) = std::pair(low, high);
        }
        // It reaches from one end of the works to the other, though a user may have moved only one side of them out
        // there, or a part away from the next one.
        if (surface && answer.layers.empty() && (road_.isBetweenEnds(place) || otherSide_.isBetweenEnds(place)))
            return {};
        // Several pieces may cover one offset, as where links lie above each other, so all their
        // elevations are kept.
        std::vector<double> found;
        for (const Piece& piece : shown)
            if (const auto elevation = piece.at(offset)) found.push_back(*elevation);
        // Needs no tolerance of its own: low and high already span what the elevation may be.
        const auto isOn = [](double elevation, const LaidRoad::Layer& layer) {
            return elevation >= layer.low && elevation <= layer.high;
        };
        // Nothing may be shown where the road has no layer. When the answer is unknown there may
        // be more layers than those listed, so this check is left out, while the one for sure
        // layers below still holds.
        for (const double elevation : found)
            if (!answer.isUnknown &&
                std::ranges::none_of(answer.layers, [&](const auto& layer) { return isOn(elevation, layer); }))
                return answer.layers.empty() ? formatText("it has something at %.4f, but there is nothing", elevation)
                                             : formatText("it is at %.4f, not between %.4f and %.4f", elevation,
                                                          answer.layers[0].low, answer.layers[0].high);
        // The other direction: links must show every sure layer. For a surface it is enough to
        // have something here, as the loop above has already checked where that lies.
        for (const LaidRoad::Layer& layer : answer.layers) {
            if (!layer.isSure) continue;
            if (found.empty()) return "it has nothing where the road lies";
            // A surface shows one layer.
            if (!surface && std::ranges::none_of(found, [&](double each) { return isOn(each, layer); }))
                return formatText("it lacks what lies between %.4f and %.4f", layer.low, layer.high) + others(found);
        }
        return {};
    }

    const CxGePoint2d left_, right_;
    const double start_, end_;
    // At the start no region ends, so a surface is judged there even if no layer has endsHere.
    const bool isAtStart_;
    const LaidRoad &road_, &otherSide_; // the top and the underside of the road, or the other way round
};

/// Visits the points of the cross-sections at which a walk stands, but for those on lines of their own: with the offset
/// of each, and the way to it from the road.
template <class Visit> void forEachPoint(SectionWalk& walk, const Visit& visit) {
    // The walk must already stand at a station, by nextStation. This uses up the sections of that
    // station, so a second pass over the points needs a new walk.
    while (const PlacedSection* section = walk.nextSection())
        if (!section->placement->hasOwnAlignment())
            for (const RvcSubassemblyPointData& point : section->data->points())
                visit(section->result, section->alignmentOffsetOf(point),
                      section->locationOf(point).inPlan() - section->placement->at(0, 0, nullptr).inPlan());
}

/// Looks for cross-sections that do not reach straight across the road as far as they were drawn, though no corner and
/// no tight bend is near, and neither they nor the next ones would end nearer to another leg of the road or reach over
/// the sections of that. "": there are none.
std::string findBent(const RvcImpCorridor& corridor) {
    // Walks each baseline twice: first to collect how far the cross-sections reach, then to judge
    // them, because whether an end may be bent depends on the ends at other stations too.
    std::string fault;
    for (const CorridorBaseline& baseline : corridor.baselines) {
        double widest = 0;
        std::map<std::pair<bool, double>, double> ends; // the outermost offsets, by side and station
        for (SectionWalk walk(baseline); walk.nextStation();)
            forEachPoint(walk, [&](uint32_t, double offset, const PlanVector&) {
                // Each station with a point on a side gets an entry, even if that point is at
                // offset 0, which counts as left. The search in endsBesideAnotherLeg relies on
                // this. The map sorts by side first, so neighbours in it are mostly neighbouring
                // stations of one side.
                double& end = ends[{offset > 0, walk.station()}];
                if (std::abs(offset) > std::abs(end)) end = offset;
                widest = std::max(widest, std::abs(offset));
            });
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        // How far along the road a corner can disturb a cross-section: two sides at the widest
        // offset meet that offset times the tangent of half the turn away. With a width of 10 and
        // a turn of 90 degrees that would be 10.
        const double reach = widest * std::tan(AlignmentCorner::largestTurn / 2);
        const auto isNearCorner = [&](double station) {
            const AlignmentCurve& curve = alignment->curve();
            const auto isNear = [&](double start, double end) {
                return station > start - reach && station < end + reach;
            };
            for (const AlignmentCorner& corner : curve.corners())
                if (isNear(corner.station, corner.station)) return true;
            double start = curve.startStation();
            for (const AlignmentElement& element : curve.path().elements) {
                const double end = start + element.length;
                // Curvature times width above 1 means that the radius is smaller than the widest
                // offset, so cross-sections meet before they end. With a radius of 10 and a width
                // of 12 it is 1.2.
                if (std::abs(element.startCurvature) * widest > 1 && isNear(start, end)) return true;
                start = end;
            }
            return false;
        };
        using End = std::pair<const std::pair<bool, double>, double>;
        // Where the end would lie if the cross-section ran straight from the road. It is computed
        // from the alignment and not from the stored points, whose places are what is being
        // tested.
        const auto straight = [&](const End& end) {
            const double station = end.first.second;
            return HalfSection{alignment->pointAt(station)->inPlan(),
                               SectionLine::at(alignment->curve(), station)->pointAt(end.second).inPlan()};
        };
        // An end meets another leg if the alignment passes nearer to it than its own offset, or if
        // its line touches the area between two neighbouring cross-sections. An end at offset 10
        // that lies only 6 from some other station is an example of the first.
        const auto meetsAnotherLeg = [&](const End& end) {
            const HalfSection line = straight(end);
            const auto nearest = alignment->curve().stationOffsetOf({line.to.x, line.to.y, 0});
            if (std::abs(nearest->offset) < std::abs(end.second) - 0.001) return true;
            for (auto next = std::next(ends.begin()); next != ends.end(); ++next) {
                const End &from = *std::prev(next), &to = *next;
                // Leaves out the one pair that spans the left and the right side, and the two
                // pairs that the end itself belongs to, which it would always touch. Comparing
                // addresses works because End is exactly the value type of the map; any other type
                // would bind to copies.
                if (from.first.first != end.first.first || to.first.first != end.first.first || &from == &end ||
                    &to == &end)
                    continue;
                // The area has the two cross-sections as its sides and the line between their ends
                // as its outer edge. The polygon test catches an end inside it whose line crosses
                // none of these.
                const HalfSection before = straight(from), behind = straight(to);
                if (line.crosses(before) || line.crosses(behind) || line.crosses({before.to, behind.to}) ||
                    RvcGeUtils::isInPolygon(line.to, std::array{before.from, before.to, behind.to, behind.from}))
                    return true;
            }
            return false;
        };
        // The neighbouring ends are asked too, since a cross-section may already be bent where
        // only the next one would meet the other leg. The station must have an entry in the map
        // for this side, as it has for each point visited in the second walk.
        const auto endsBesideAnotherLeg = [&](double station, bool isRight) {
            const auto end = ends.find({isRight, station}), next = std::next(end);
            return meetsAnotherLeg(*end) || (end != ends.begin() && meetsAnotherLeg(*std::prev(end))) ||
                   (next != ends.end() && meetsAnotherLeg(*next));
        };
        for (SectionWalk walk(baseline); walk.nextStation();)
            forEachPoint(walk, [&](uint32_t, double offset, const PlanVector& way) {
                // On a straight cross-section the distance in plan equals the offset; where it is
                // bent, the two differ. The cheap comparison comes first, and only the first fault
                // is kept because the visit cannot be stopped early.
                const double away = way.length();
                if (fault.empty() && std::abs(away - std::abs(offset)) > 0.001 && !isNearCorner(walk.station()) &&
                    !endsBesideAnotherLeg(walk.station(), offset > 0))
                    fault = formatText("At %.4f a place %.4f beside the road lies %.4f away", walk.station(),
                                       std::abs(offset), away);
            });
    }
    return fault;
}

/// Looks for cross-sections that lead back towards the road beyond some place. "": there are none.
std::string findFolded(const RvcImpCorridor& corridor) {
    // On a side that does not fold back, the place with the largest offset is also the farthest
    // away. Offsets 3 and 5 that lie 3.0 and 2.4 away give end 2.4 and farthest 3.0, which is a
    // fault.
    struct Side {
        double offset = 0, end = 0, farthest = 0; // of the outermost place, and how far that and any other lie away
    };
    for (const CorridorBaseline& baseline : corridor.baselines)
        for (SectionWalk walk(baseline); walk.nextStation();) {
            // Each result is judged by itself, or one region that ends nearer to the road would be
            // measured against another at the same station.
            std::map<std::pair<uint32_t, bool>, Side> sides;
            forEachPoint(walk, [&](uint32_t result, double offset, const PlanVector& way) {
                const double away = way.length();
                Side& side = sides[{result, offset > 0}];
                side.farthest = std::max(side.farthest, away);
                // Of several places with the same offset the last one visited counts, while
                // farthest takes in all of them.
                if (std::abs(offset) >= side.offset)
                    std::tie(side.offset, side.end) = std::pair(std::abs(offset), away);
            });
            for (const auto& [key, side] : sides)
                if (side.farthest > side.end + 0.001)
                    return formatText("At %.4f the road ends %.4f away, but is there up to %.4f", walk.station(),
                                      side.end, side.farthest);
        }
    return {};
}

/// Looks for cross-sections that lead to the other side of the road. At a corner they lie beside one of its legs.
/// "": there are none.
std::string findAstray(const RvcImpCorridor& corridor) {
    std::string fault;
    for (const CorridorBaseline& baseline : corridor.baselines) {
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        for (SectionWalk walk(baseline); walk.nextStation();) {
            const PlanVector ahead = alignment->frameAt(walk.station())->direction.inPlan();
            // Away from corners both legs are the same direction. At a corner the place needs to
            // be on the proper side of only one of them, hence the maximum below.
            std::pair legs{ahead, ahead};
            for (const AlignmentCorner& corner : alignment->curve().corners())
                if (std::abs(corner.station - walk.station()) <= corridorTolerance)
                    legs = {corner.before, corner.after};
            forEachPoint(walk, [&](uint32_t, double offset, const PlanVector& way) {
                // The cross product tells how far the place lies on the side that its offset
                // names; negative is the wrong side. Going along (1, 0), a place at (0, 3) with
                // offset -3 gives 3, and one at (0, -3) gives -3. Offset 0 has no side and is left
                // out.
                const double beside = offset < 0 ? std::max(legs.first.cross(way), legs.second.cross(way))
                                                 : std::max(way.cross(legs.first), way.cross(legs.second));
                if (fault.empty() && offset != 0 && beside < -0.001)
                    fault = formatText("At %.4f a place %.4f beside the road lies %.4f on the other side",
                                       walk.station(), offset, -beside);
            });
        }
    }
    return fault;
}

/// Looks for cross-sections of a region that lack the path beside them, or have led back on it. "": there are none.
std::string findBrokenPath(const RvcDbAlignment& road, const CorridorRegion& region, const OffsetBaseline& path) {
    // A path whose alignment cannot be opened is passed over. The region needs at least one
    // station, as its first and last are read below.
    const auto line = open<RvcDbAlignment>(path.offsetAlignmentId, Access::read);
    if (!line) return {};
    const double offset = region.assemblyData.getOffsetBaselineByGuid(path.key)->offset;
    if (path.stationValues.empty()) return "No cross-section has the path";
    // Whether the path begins or ends straight across from a station of the road, at the offset
    // that the assembly gives it.
    const auto isAcrossFromEnd = [&](double station) {
        const CxGePoint3d beside = *road.pointAt(station, offset);
        return beside.planDistanceTo(*line->pointAt(line->startStation())) < 1e-6 ||
               beside.planDistanceTo(*line->pointAt(line->endStation())) < 1e-6;
    };
    // The stations of the road from the first to the last that have the path. Each station of the
    // region in between must have it as well.
    StationSpan span{path.stationValues.begin()->first, path.stationValues.rbegin()->first};
    const double first = region.stationData().begin()->first, last = region.stationData().rbegin()->first;
    // Stations along the path itself, in the order of those along the road. Together they must
    // cover it from 0 to its end, within 1 mm.
    const double from = path.stationValues.begin()->second, to = path.stationValues.rbegin()->second;
    if (from > 0.001 || to < line->endStation() - 0.001)
        return formatText("The path ends at %.4f, but is there only from %.4f to %.4f", line->endStation(), from, to);
    if (road.curve().parallel(first, last, offset)) // else it cuts a bend, and may run along with another leg
        for (const auto& [station, result] : region.stationData())
            if (isAcrossFromEnd(station)) span = {std::min(span.start, station), std::max(span.end, station)};
    // Going along the road, the path may stand still but not run back by more than 1 mm between
    // one cross-section and the next.
    double reached = 0;
    for (const auto& [station, result] : region.stationData()) {
        // Beyond the span the path need not be there. If it is known from 20 to 80 but begins
        // across from station 10, the span has grown to 10, and its absence at 10 is told.
        if (station < span.start || station > span.end) continue;
        // Found by the exact number, so both maps must hold the same value for a station.
        const auto shown = path.stationValues.find(station);
        if (shown == path.stationValues.end()) return formatText("At %.4f the path is missing", station);
        if (shown->second < reached - 0.001)
            return formatText("Beside station %.4f the path is back from %.4f at %.4f", station, reached,
                              shown->second);
        reached = shown->second;
    }
    return {};
}
// Gives the first fault of any path in any region.
std::string findBrokenPath(const RvcImpCorridor& corridor) {
    for (const CorridorBaseline& baseline : corridor.baselines) {
        const auto road = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        for (const CorridorRegion& region : baseline.regions)
            for (const OffsetBaseline& path : region.offsetBaselines)
                if (std::string fault = findBrokenPath(*road, region, path); !fault.empty()) return fault;
    }
    return {};
}

} // namespace

// Choices are replayed by their position, so adding, removing or reordering them changes what a
// list given to --again means.
std::string playPlaces(Choices& choices) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    if (choices.oneIn(5)) {
        setLinearUnit(drawing, unit::foot);
        choices.tell("The drawing is in feet");
    }
    const RandomRoad road(drawing, choices,
                          {.hasCorners = true,
                           .hasTightBends = true,
                           .hasPaths = true,
                           .hasSurfaces = true,
                           .hasEdits = choices.oneIn(2)});
    const std::vector<double> stations = road.stations();
    if (stations.empty()) return "A region was not built.";
    const auto corridor = open<RvcDbCorridor>(road.corridor, Access::read);
    // These four look at the stored cross-sections alone. They come first because LaidRoad takes
    // those sections as the truth, so a misplaced one could show up alike in all the ways compared
    // below.
    if (std::string fault = findBent(corridor->imp()); !fault.empty()) return fault;
    if (std::string fault = findFolded(corridor->imp()); !fault.empty()) return fault;
    if (std::string fault = findAstray(corridor->imp()); !fault.empty()) return fault;
    if (std::string fault = findBrokenPath(corridor->imp()); !fault.empty()) return fault;
    const LaidRoad top(*corridor, "Top"), datum(*corridor, "Datum");
    constexpr std::array turns{0.0, 0.00012, -0.00012, 0.3, -0.5};
    // From one to four lines. A choice that is left out or made 0 gives a single one, which keeps
    // a shortened case small.
    for (size_t count = 1 + choices.below(4); count > 0; --count) {
        const double station = choices.oneOf(stations), turn = choices.oneOf(turns);
        choices.tell(formatText("A line across station %.6f, turned by %g", station, turn));
        const auto section = open<RvcDbSectionCorridor>(road.cut(station, turn), Access::read);
        const auto line = open<RvcDbSampleLine>(section->imp().sampleLineId, Access::read);
        // Each gets the other side of the road too, as a surface may reach across where only that
        // one has something.
        const Places onTop(*line, top, datum), onDatum(*line, datum, top);
        for (const auto& [code, places] : {std::pair{"Top", &onTop}, {"Datum", &onDatum}})
            if (std::string fault = places->compare(formatText("The links \"%s\"", code), linksOf(*section, code));
                !fault.empty())
                return fault;
        // Surfaces are judged only where everything lies on a cross-section, and a turned line
        // leaves that, so only its links are compared.
        if (turn != 0) continue;
        // Where another leg crosses the end of the road, the surface's border has new corners, not exactly on the line.
        if ((station == stations.front() || station == stations.back()) && top.liesOverItself()) continue;
        for (const CxDbObjectId id : line->sections()) {
            const auto surface = open<RvcDbSection>(id, Access::read);
            // A section without an index among the corridor's surfaces shows something else and is
            // passed over.
            const auto index = corridor->surfaceIndexFromGuid(surface->imp().surfaceKey);
            if (!index) continue;
            const CorridorSurface& definition = corridor->surfaces()[*index];
            // The first surface is held against the top and any other against the datum, so the
            // order in which the road's surfaces are defined matters here.
            if (std::string fault =
                    (*index == 0 ? onTop : onDatum).compare(definition.name, linesOf(*surface), &definition);
                !fault.empty())
                return fault;
        }
    }
    return {};
}
