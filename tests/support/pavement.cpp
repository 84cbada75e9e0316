#include "tests/support/pavement.h"

#include "platform/alignments/alignment.h"
#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

bool haveCornersRoom(const RvcDbIntersection& junction) {
    return std::ranges::all_of(junction.getQuadrants(), [&](const IntersectionQuadrant& corner) {
        const auto line = open<RvcDbAlignment>(corner.curbReturnAlignmentId(), Access::read);
        if (!line || !line->curbReturnData()) return true;
        auto wanted = junction.curbReturnOf(corner, line->curbReturnData()->form);
        AlignmentPath path;
        return !wanted || wanted->lay(path) == CurbReturnFault::none;
    });
}

// ---- Strips

bool Pavement::Strip::isNear(const CxGePoint3d& place) const {
    constexpr double beside = 0.05;
    return place.x > box.minPoint().x - beside && place.x < box.maxPoint().x + beside &&
           place.y > box.minPoint().y - beside && place.y < box.maxPoint().y + beside;
}

bool Pavement::Strip::covers(const CxGePoint3d& place, double inside) const {
    if (!isNear(place)) return false;
    constexpr double tip = 1e-4; // a shorter edge has no direction: that of large coordinates is mere rounding
    double sides[4];
    for (size_t i = 0; i < 4; ++i) {
        const CxGeVector3d along = corners[(i + 1) % 4] - corners[i], to = place - corners[i];
        const double length = std::hypot(along.x, along.y);
        sides[i] = length > tip ? (along.x * to.y - along.y * to.x) / length : NAN;
    }
    const auto allBeyond = [&](double sign) {
        return std::ranges::all_of(sides, [&](double side) { return std::isnan(side) || sign * side >= inside; });
    };
    return allBeyond(1) || allBeyond(-1);
}

Pavement::Range Pavement::Strip::elevationsWithin(double distance, const CxGePoint3d& place) const {
    constexpr double tip = 5e-4; // a shorter edge has no direction
    Range found;
    if (!isNear(place)) return found;
    for (size_t i = 0; i < 4; ++i) {
        const CxGePoint3d& from = corners[i];
        const CxGeVector3d edge = corners[(i + 1) % 4] - from, to = place - from;
        const double length = std::hypot(edge.x, edge.y);
        if (length < tip) continue;
        const double beside = (edge.x * to.y - edge.y * to.x) / length;
        if (std::abs(beside) >= distance) continue;
        const double foot = (edge.x * to.x + edge.y * to.y) / length,
                     half = std::sqrt(distance * distance - beside * beside), start = std::max(foot - half, 0.0),
                     end = std::min(foot + half, length);
        if (start > end) continue;
        const auto [low, high] = std::minmax({from.z + edge.z * start / length, from.z + edge.z * end / length});
        found = {std::min(found.low, low), std::max(found.high, high)};
    }
    return found;
}

Pavement::Pavement(const RvcDbCorridor& corridor, double slack)
    : slack_(std::max(slack, 2e-3)),
      leastStep_(drawingLength(corridor.database(), 0.002, 0.0066)) {
    for (const CorridorBaseline& baseline : corridor.imp().baselines)
        for (const CorridorRegion& region : baseline.regions)
            addRegion(baseline, region);
}

void Pavement::addRegion(const CorridorBaseline& baseline, const CorridorRegion& region) {
    const auto profile = open<RvcDbVAlignment>(baseline.profileId, Access::read);
    std::map<std::pair<CxDbObjectId, uint32_t>, std::array<CxGePoint3d, 2>> before;
    const auto climbsWall = [&](double from, double to) {
        const auto grade = profile ? profile->gradeAt((from + to) / 2) : std::nullopt;
        return grade && std::abs(*grade) > 1;
    };
    double stationBefore = 0;
    for (const auto& [station, result] : region.stationData()) {
        RvcRoadwayStateData placed = result;
        placed.transformToAlignment(baseline.alignmentId, baseline.profileId, "", false, false);
        for (const auto& [subassembly, section] : placed.records())
            for (uint32_t i = 0; i < section.linkCount(); ++i) {
                const auto& codes = section.link(i)->codes;
                if (!codes.contains("Pave") && !codes.contains("Sidewalk")) continue;
                const auto points = section.linkPointLocations(i);
                auto& last = before[{subassembly.id(), i}];
                if (station > region.stationData().begin()->first) {
                    Strip strip{{last[0], last[1], points[1], points[0]},
                                codes.contains("Pave"),
                                climbsWall(stationBefore, station),
                                {}};
                    for (const CxGePoint3d& corner : strip.corners)
                        strip.box.addPoint(corner);
                    strips_.push_back(strip);
                }
                last = {points[0], points[1]};
            }
        stationBefore = station;
    }
}

size_t Pavement::countOver(const CxGePoint3d& place, double inside, bool ofPavement) const {
    return static_cast<size_t>(std::ranges::count_if(
        strips_, [&](const Strip& strip) { return strip.isPavement == ofPavement && strip.covers(place, inside); }));
}

// ---- Junctions

namespace {

constexpr double step = 1, edge = 0.02; // between places, and from the edges to the first ones

/// Lists places all over a road as far as it lies in a junction.
void addPlacesOn(const IntersectionRoad& road, const RvcDbIntersection& junction, std::vector<CxGePoint3d>& places) {
    const auto span = junction.getStationRange(road.alignmentId);
    if (!span) return;
    const auto line = open<RvcDbAlignment>(road.alignmentId, Access::read);
    const auto offsetOf = [](const IntersectionRoad::OffsetLine& line) {
        return open<RvcDbAlignment>(line.alignmentId, Access::read)->offsetData()->offset;
    };
    const double left = offsetOf(road.left), right = offsetOf(road.right);
    // Across the end of a road that comes askew lies what is beyond the other one, in a sharp corner also farther back.
    const bool ends = road.endsAtJunction();
    const double beforeEnd = ends ? std::max(-left, right) : 0;
    const CxGePoint3d far =
        *line->pointAt(road.station - span->start > span->end - road.station ? span->start : span->end);
    const auto isBeyond = [&](const IntersectionRoad& other, const CxGePoint3d& place) {
        const auto middle = open<RvcDbAlignment>(other.alignmentId, Access::read);
        return other.alignmentId != road.alignmentId &&
               middle->stationOffsetOf(place)->offset * middle->stationOffsetOf(far)->offset < 0;
    };
    for (double station = span->start + edge; station < span->end; station += step)
        for (double offset = left + edge; offset < right; offset += step) {
            const auto place = line->pointAt(station, offset);
            if (!place || (ends && std::abs(station - road.station) <= beforeEnd)) continue;
            if (!ends ||
                std::ranges::none_of(junction.getRoads(), [&](const auto& other) { return isBeyond(other, *place); }))
                places.push_back(*place);
        }
}

/// Lists places of a corner, which lies between its curb return and the middles of its roads. Where these bend, the
/// straight way to the middle of the junction may lead out of the corner, and even out of the road beside it.
void addPlacesIn(const IntersectionQuadrant& corner, const CxGePoint3d& middle, std::vector<CxGePoint3d>& places) {
    const auto line = open<RvcDbAlignment>(corner.curbReturnAlignmentId(), Access::read);
    const auto legs = corner.legs();
    if (!line || line->curve().isEmpty() || !legs) return;
    const auto incoming = open<RvcDbAlignment>(legs->incoming, Access::read),
               outgoing = open<RvcDbAlignment>(legs->outgoing, Access::read);
    const auto areOnOneSide = [](const RvcDbAlignment& of, const CxGePoint3d& a, const CxGePoint3d& b) {
        return of.stationOffsetOf(a)->offset * of.stationOffsetOf(b)->offset > 0;
    };
    for (double station = line->startStation() + edge; station < line->endStation(); station += step) {
        const CxGePoint3d from = *line->pointAt(station);
        const double length = from.planDistanceTo(middle);
        for (double along = edge; along < length; along += step) {
            const CxGePoint3d place = from + (middle - from) * (along / length);
            if (areOnOneSide(*line, place, middle) && areOnOneSide(*incoming, place, from) &&
                areOnOneSide(*outgoing, place, from))
                places.push_back(place);
        }
    }
}

/// Whether a road that bends hides a place from a corner: the section of the curb return that runs towards the place
/// meets the edge or the middle of the road before, and leaves that again behind the bend. It ends where it meets the
/// line, so nothing can pave the sliver between the bend and the next section.
bool isBehindBend(const CxGePoint3d& place, const RvcDbIntersection& junction) {
    std::vector<Opened<RvcDbAlignment>> lines;
    for (const IntersectionRoad& road : junction.getRoads())
        for (const CxDbObjectId id : {road.alignmentId, road.left.alignmentId, road.right.alignmentId})
            lines.push_back(open<RvcDbAlignment>(id, Access::read));
    return std::ranges::any_of(junction.getQuadrants(), [&](const IntersectionQuadrant& corner) {
        const auto curbReturn = open<RvcDbAlignment>(corner.curbReturnAlignmentId(), Access::read);
        if (!curbReturn || curbReturn->curve().isEmpty()) return false;
        const CxGePoint3d from = *curbReturn->pointAt(curbReturn->stationOffsetOf(place)->station);
        return std::ranges::any_of(lines, [&](const auto& line) {
            const auto sideOf = [&](double share) {
                return line->stationOffsetOf(from + (place - from) * share)->offset;
            };
            const double side = sideOf(1);
            if (side * sideOf(0) <= 0) return false;
            for (double share = 0.02; share < 1; share += 0.02)
                if (side * sideOf(share) < 0) return true;
            return false;
        });
    });
}

} // namespace

double Pavement::stepAt(const CxGePoint3d& place) const {
    constexpr double touching = 5e-4;
    std::vector<Range> pieces{{place.z, place.z}};
    for (const Strip& strip : strips_)
        if (strip.isPavement && !strip.isWall && !strip.elevationsWithin(touching, place).isEmpty())
            pieces.push_back(strip.elevationsWithin(slack_, place));
    std::ranges::sort(pieces, {}, &Range::low);
    double highest = 0, reached = pieces.front().high;
    for (const Range& piece : pieces) {
        highest = std::max(highest, piece.low - reached);
        reached = std::max(reached, piece.high);
    }
    return highest;
}

std::string Pavement::unevenness() const {
    double highest = 0;
    CxGePoint3d highestAt;
    size_t covered = 0, crossing = 0;
    for (const Strip& strip : strips_) {
        const CxGePoint3d middle = strip.corners[0] + (strip.corners[2] - strip.corners[0]) / 2;
        if (!strip.isPavement) crossing += countOver(middle, slack_, false) > 1;
        for (const CxGePoint3d& corner : strip.corners) {
            if (!strip.isPavement) {
                covered += surelyOver(corner) > 0;
                continue;
            }
            // Where two roads part so slowly that their edges differ more in height than they lie apart, the curb
            // return between them climbs a wall, and the pavement with it.
            if (strip.isWall) continue;
            if (const double height = stepAt(corner); height > highest) {
                highest = height;
                highestAt = corner;
            }
        }
    }
    std::string faults;
    if (highest > leastStep_) faults += formatText("a step of %.4f at %.2f %.2f; ", highest, highestAt.x, highestAt.y);
    if (covered) faults += formatText("%d points of sidewalks on the pavement; ", int(covered));
    if (crossing) faults += formatText("%d places where sidewalks cross; ", int(crossing));
    return faults;
}

std::string Pavement::faultsOf(const RvcDbIntersection& junction) const {
    struct Count {
        size_t places = 0;
        CxGePoint3d last;
        void add(const CxGePoint3d& place) {
            ++places;
            last = place;
        }
    } holes, doubled;
    std::vector<CxGePoint3d> places;
    for (const IntersectionRoad& road : junction.getRoads())
        addPlacesOn(road, junction, places);
    for (const IntersectionQuadrant& corner : junction.getQuadrants())
        addPlacesIn(corner, junction.getLocationPoint(), places);
    for (const CxGePoint3d& place : places) {
        if (perhapsOver(place) == 0 && !isBehindBend(place, junction)) holes.add(place);
        if (surelyOver(place) > 1) doubled.add(place);
    }
    std::string faults;
    if (holes.places)
        faults += formatText("%d holes, as at %.2f %.2f; ", int(holes.places), holes.last.x, holes.last.y);
    if (doubled.places)
        faults +=
            formatText("%d places paved twice, as at %.2f %.2f; ", int(doubled.places), doubled.last.x, doubled.last.y);
    return faults + unevenness();
}
