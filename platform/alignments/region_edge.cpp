// Two known methods say where the sections on one side of a road end that would cross each other.
//
// The medial axis: a place belongs to that part of the road which comes there first, if all parts grow sideways until
// they are as wide as they should be. So the legs of a hairpin share the ground between them:
//
//     road  ----+-----+-----+--.
//               |     |     |   `.
//               |.....|.....*-----+    The sections of the bend end in its centre *, all others half way to the
//               |     |     |   .'     other leg.
//     road  ----+-----+-----+--'
//
// The trimmed offset curve: beside a corner the edge of the road runs through a loop. That is cut out, and the sections
// that lead there end where the edge crosses itself. So lanes stay as wide as they are:
//
//     road  ----+-----+-----+-----+ corner
//               |     |   .'   .-'|
//               |     | .'  .-'   |
//     edge  ----+-----*-----------+    The sections beside the corner, on both legs, end in *.
//                     |`-.        |
//                     |   `-.     |
//                     |      `----+
//                     +-----------+
//                   edge        road
#include "platform/alignments/region_edge.h"

#include "platform/alignments/section_line.h"
#include "platform/geometry/curves.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

namespace {

constexpr double largestTurn = AlignmentCorner::largestTurn, rounding = 1e-9;
/// The section of a corner ends those beside it also a little beyond its own end, as where slopes get shorter from one
/// corner to the next.
constexpr double beyondCorner = 1.1;

/// One side of a cross-section, from the road straight outwards. At a corner it halves the angle between the legs.
struct Ray {
    size_t first, last; // its sections: two where regions meet
    CxGePoint2d centre; // on the road
    PlanVector way;     // to where it would end if there were no others
    double station;
    double arrives, leaves; // how far the road has turned to this side when it comes here, and when it goes on
    bool isAtCorner;
    double built; // share of its way on which there is a road: the next region may be narrower

    double share = 1;         // of its way that it goes until it meets another part of the road
    std::optional<double> by; // how far the road turns up to there; none: it meets nothing

    CxGePoint2d at(double of) const { return centre + way * of; }
    CxGePoint2d end() const { return at(share); }
    /// Whether it ends half way to another leg. The edges of both would meet far off, or never.
    bool isHalfWay() const { return by && *by > largestTurn; }
};

/// Where two lines cross, as shares of their lengths.
struct Crossing {
    double one, other;
};
/// Finds where two lines cross or touch; none: they don't, or are parallel.
std::optional<Crossing> crossingOf(const CxGePoint2d& start, const PlanVector& way, const CxGePoint2d& otherStart,
                                   const PlanVector& otherWay) {
    constexpr double parallel = 1e-12;
    const double area = way.cross(otherWay);
    if (std::abs(area) < parallel) return {};
    const PlanVector between = otherStart - start;
    const Crossing found{between.cross(otherWay) / area, between.cross(way) / area};
    const auto isOn = [](double share) { return share > -rounding && share < 1 + rounding; };
    return isOn(found.one) && isOn(found.other) ? std::optional(found) : std::nullopt;
}

/// One edge of a region on its way along the road.
class Edge {
public:
    explicit Edge(const RegionEdge& of) : of_(of), side_(of.isLeft ? 1 : -1) {}

    void findEnds(CornerRecords::Side& ends) {
        addRays();
        measureTurns();
        findLoops();
        for (size_t i = 0; i < rays_.size(); ++i)
            endAtOthers(i);
        for (const Meeting& each : meetings())
            put(each, ends);
    }

private:
    /// Takes the sections of the region and those nearby. Beyond its ends the region is taken to go on, as wide as it
    /// is there: so its corners don't depend on its neighbours. The other leg of a hairpin is as wide as it is built.
    void addRays() {
        const double from = of_.sections[of_.first].station - of_.reach,
                     to = of_.sections[of_.last].station + of_.reach;
        const auto first = std::ranges::lower_bound(of_.sections, from, {}, &UnmeasuredSection::station);
        for (auto each = first; each != of_.sections.end() && each->station <= to; ++each)
            addRay(size_t(each - of_.sections.begin()));
    }
    void addRay(size_t number) {
        const UnmeasuredSection& section = of_.sections[number];
        const bool isAtCorner = section.turn != 0;
        if (!rays_.empty()) {
            // Regions may end a hair before a corner and begin a hair behind it: both sections stand on it.
            const bool isSameCorner = isAtCorner && rays_.back().isAtCorner;
            if (section.station - rays_.back().station <= SectionLine::onCorner * (isSameCorner ? 2 : 1)) {
                rays_.back().last = number;
                return;
            }
        }
        const double offset = of_.offsets[std::clamp(number, of_.first, of_.last)];
        rays_.push_back({.first = number,
                         .last = number,
                         .centre = section.centre,
                         .way = isAtCorner ? SectionLine::acrossCorner(section.turn, section.before).inPlan() * offset
                                           : section.after.perpendicular() * -offset,
                         .station = section.station,
                         .arrives = section.heading * side_,
                         .leaves = (section.heading + section.turn) * side_,
                         .isAtCorner = isAtCorner,
                         .built = std::min(1.0, std::abs(of_.offsets[number] / offset))});
        longest_ = std::max(longest_, rays_.back().way.length());
    }

    /// Finds out how much the road turns: the less it does, the closer together sections stand that meet.
    void measureTurns() {
        range_ = rangeOf(rays_);
        reach_ = of_.reach;
        if (range_ < std::numbers::pi) reach_ = std::min(reach_, 2 * beyondCorner * longest_ * std::tan(range_ / 2));
    }
    /// How far apart the directions are that the road has beside some rays.
    static double rangeOf(std::span<const Ray> rays) {
        return std::ranges::max(rays, {}, &Ray::leaves).leaves - std::ranges::min(rays, {}, &Ray::arrives).arrives;
    }
    /// Finds the loops in which the road comes back to its own line. A closed alignment is one, too.
    void findLoops() {
        if (range_ <= std::numbers::pi) return;
        const auto pieceFrom = [this](size_t i) { return rays_[i + 1].centre - rays_[i].centre; };
        for (size_t first = 0; first + 1 < rays_.size(); ++first)
            for (size_t last = first + 2; last + 1 < rays_.size(); ++last) {
                if (rays_[last].station - rays_[first].station > 2 * of_.reach) break; // with the legs around it
                const double turn = rays_[last].leaves - rays_[first + 1].arrives;
                if (turn > std::numbers::pi &&
                    crossingOf(rays_[first].centre, pieceFrom(first), rays_[last].centre, pieceFrom(last)))
                    loops_.push_back({first, last + 1, turn});
            }
    }
    /// Whether two rays belong to the legs with which a loop begins and ends. One passes over the other, so that they
    /// share no ground: half way between them nothing would be left of the lanes at the bridge. Within a loop that is
    /// as tight as the road is wide the sections still meet in its centre, so only the last part of the turn counts.
    bool areBesideBridge(size_t first, size_t last, double turn) const {
        return std::ranges::any_of(loops_, [&](const Loop& each) {
            return first <= each.last && last >= each.first && turn > std::midpoint(each.turn, std::numbers::pi);
        });
    }

    /// Ends a ray where it meets another part of the road first, before it or behind it.
    void endAtOthers(size_t number) {
        constexpr double ownLeg = 0.1; // a corner's section ends those on its legs, also where slopes grow behind it
        const Ray& ray = rays_[number];
        const double cornerReach = 2 * longest_ * std::tan(largestTurn / 2);
        for (const int step : {-1, 1}) {
            double clear = ray.station;                                   // up to here the road is too far away
            for (size_t k = number + step; k < rays_.size(); k += step) { // below 0 it is greater than any other
                const Ray &other = rays_[k], &next = k + step < rays_.size() ? rays_[k + step] : other;
                const double upTo = step > 0 ? other.arrives - ray.leaves : ray.arrives - other.leaves,
                             behind = step > 0 ? other.leaves - ray.leaves : ray.arrives - other.arrives;
                if (std::abs(other.station - ray.station) > reach_ ||
                    areBesideBridge(std::min(number, k), std::max(number, k), upTo))
                    break;
                if ((next.station - clear) * step < 0) continue;
                clear = other.station + step * (ray.centre.distanceTo(other.centre) - ray.way.length() - longest_);
                if ((next.station - clear) * step < 0) continue;
                if (ray.isAtCorner && behind < ownLeg) continue;
                // Each part of the road ends only what lies on this side of it, not the next round of a winding ramp.
                if (other.way.dot(ray.centre - other.centre) < 0) continue;
                // Legs farther apart than any corner reaches share the ground half way, like those of a hairpin.
                const double least = std::abs(other.station - ray.station) > cornerReach ? std::numbers::pi : 0;
                if (upTo + behind >= 0) // at a corner it stands half way through the turn
                    endAtRay(number, k, std::max(upTo, least));
                if (behind >= 0) endBetween(number, other, next, std::max(behind, least));
            }
        }
    }
    /// The share of its way that another ray goes at most. The road turns so far between them.
    static double reachOf(const Ray& other, double turn) { return turn > largestTurn ? other.built : 1; }
    /// Ends a ray where it crosses another one that has come there before, or a neighbour: in a tight bend both end,
    /// also where the road gets wider. The section of a corner is no such neighbour: the next one may stand far behind.
    void endAtRay(size_t number, size_t k, double turn) {
        const Ray &ray = rays_[number], &other = rays_[k];
        const bool areNeighbours = k + 1 == number || number + 1 == k;
        const auto met =
            crossingOf(ray.centre, ray.way, other.centre, other.way * (other.isAtCorner ? beyondCorner : 1));
        if (met && met->other <= reachOf(other, turn) + rounding &&
            (met->other <= met->one + rounding || (areNeighbours && !other.isAtCorner)))
            end(number, met->one, turn, true);
    }
    /// Ends a ray where it meets the edge between two neighbours, if that grows outwards as fast as the ray does until
    /// it is as far out as they reach.
    void endBetween(size_t number, const Ray& from, const Ray& to, double turn) {
        const Ray& ray = rays_[number];
        const double reach = reachOf(from, turn), nextReach = reachOf(to, turn);
        // A leg that is built narrower than it should be has stopped growing before the ray comes to its edge.
        const CxGePoint2d outermost = from.at(reach);
        const auto met = crossingOf(ray.centre, ray.way, outermost, to.at(nextReach) - outermost);
        if (met && met->one > std::lerp(reach, nextReach, met->other)) end(number, met->one, turn);
        // The edge is as far out as the ray at the share s where start + way * s + (piece + growth * s) * u = 0.
        const PlanVector start = from.centre - ray.centre, way = from.way - ray.way, piece = to.centre - from.centre,
                         growth = to.way - from.way;
        const auto tryAt = [&](double s) {
            constexpr double same = 1e-6;
            const PlanVector there = start + way * s, edge = piece + growth * s;
            const double u = -there.dot(edge) / edge.dot(edge);
            if (u >= 0 && u <= 1 && (there + edge * u).length() < same && s <= std::lerp(reach, nextReach, u))
                end(number, s, turn);
        };
        const double a = way.cross(growth), b = start.cross(growth) + way.cross(piece), c = start.cross(piece);
        const double under = b * b - 4 * a * c;
        if (under < 0) return;
        const double q = -(b + std::copysign(std::sqrt(under), b)) / 2;
        tryAt(c / q);
        tryAt(q / a);
    }
    /// Ends a ray at a share of its way, unless it does so before. Whether it also counts that only its end touches
    /// what it meets: so it does with another ray, but along a straight kerb beside a corner all ends touch the edge.
    void end(size_t number, double share, double turn, bool mayTouch = false) {
        // In the centre of a hairpin many meet at once. There the neighbours count, which are asked first.
        constexpr double nearer = 1e-6;
        Ray& ray = rays_[number];
        const double latest = !ray.by && mayTouch ? 1 + rounding : ray.share - nearer;
        if (!(share > rounding) || share > latest) return;
        ray.share = share;
        ray.by = turn;
    }

    /// Neighbours that end in one place, or one ray by itself.
    struct Meeting {
        size_t first, last;
        CxGePoint2d place;
    };
    /// Lets neighbours meet that end around one turn, if they have a place in common.
    std::vector<Meeting> meetings() const {
        const auto isAtTurn = [this](size_t i) {
            const Ray& ray = rays_[i];
            return ray.by ? !ray.isHalfWay() : ray.leaves > ray.arrives;
        };
        std::vector<Meeting> found;
        for (size_t first = 0, last = 0; first < rays_.size(); first = ++last) {
            while (last + 1 < rays_.size() && isAtTurn(last) && isAtTurn(last + 1))
                ++last;
            const size_t together = meetingPlace(first, last) ? last + 1 - first : 1;
            for (size_t i = first; i <= last; i += together)
                addMeeting(i, i + together - 1, found);
        }
        return found;
    }
    /// Adds the meeting of some neighbours. Those before them that would cross them meet with these, as beside a corner
    /// of a road that gets narrower. Then each ends for itself if they have no place in common.
    void addMeeting(size_t first, size_t last, std::vector<Meeting>& found) const {
        auto place = meetingPlace(first, last);
        while (place && !found.empty() && cross(found.back(), {first, last, *place})) {
            first = found.back().first;
            found.pop_back();
            place = meetingPlace(first, last);
        }
        if (place) {
            found.push_back({first, last, *place});
            return;
        }
        for (size_t i = first; i <= last; ++i)
            found.push_back({i, i, rays_[i].end()});
    }
    /// Whether the last ray of a meeting crosses the first one of the next.
    bool cross(const Meeting& one, const Meeting& next) const {
        constexpr double touches = 1e-6; // those of a hairpin with rounded corners may end in one place
        const CxGePoint2d &from = rays_[one.last].centre, &to = rays_[next.first].centre;
        const auto met = crossingOf(from, one.place - from, to, next.place - to);
        return met && std::max(met->one, met->other) < 1 - touches && std::min(met->one, met->other) > rounding;
    }

    std::span<const Ray> raysOf(size_t first, size_t last) const {
        return std::span(rays_).subspan(first, last + 1 - first);
    }
    /// The place in which neighbours meet: where the edges before and behind them cross. Where these don't, as in a
    /// hairpin or where the road ends, it is the farthest place to which one of them comes by itself. None: they end
    /// for different turns, or no such place lies beside the road all along.
    std::optional<CxGePoint2d> meetingPlace(size_t first, size_t last) const {
        const std::span<const Ray> rays = raysOf(first, last);
        if (first == last) return rays.front().end();
        if (!standAroundTurn(rays)) return {};
        const auto besideRoad = [&](const CxGePoint2d& place) {
            const CxGePoint2d within = withinRoad(place, rays);
            return isBeside(within, rays) ? std::optional(within) : std::nullopt;
        };
        if (!isOneCorner(rays))
            if (const auto crossing = crossingOfEdges(first, last)) return besideRoad(*crossing);
        const Ray* farthest = nullptr;
        for (const Ray& each : rays)
            if ((!farthest || each.share > farthest->share) && besideRoad(each.end())) farthest = &each;
        return farthest ? besideRoad(farthest->end()) : std::nullopt;
    }
    /// Keeps a meeting place within a road that ends close to the turn: it lies where the last section crosses the line
    /// half way between both legs. The line from their corner to a place that belongs to another corner nearby leads
    /// closer to the road, so the last section ends there no earlier than by itself. A road that first bends away has
    /// its legs' corner beyond its end, and keeps its width.
    CxGePoint2d withinRoad(CxGePoint2d place, std::span<const Ray> rays) const {
        const UnmeasuredSection &before = of_.sections[rays.front().first], &behind = of_.sections[rays.back().last];
        const auto corner =
            lineCrossing(before.centre, before.centre + before.before, behind.centre, behind.centre + behind.after, 0);
        const auto keepBefore = [&](const Ray& last, const PlanVector& beyond) {
            const double whole = beyond.dot(place - *corner), allowed = beyond.dot(last.centre - *corner);
            if (allowed <= 0 || whole <= allowed) return;
            place = *corner + (place - *corner) * (allowed / whole);
            if (last.by && last.centre.distanceTo(place) < last.centre.distanceTo(last.end())) place = last.end();
        };
        if (corner && of_.begins && rays.front().first == 0) keepBefore(rays.front(), before.before * -1);
        if (corner && of_.ends && rays.back().last + 1 == of_.sections.size()) keepBefore(rays.back(), behind.after);
        return place;
    }
    /// Whether one corner makes nearly the whole turn. Then others end on its section, to the millimetre: the edges
    /// around them may run along a kerb that is no parallel of the road. A corner so close to a bend that its own
    /// section ends there is no such one.
    static bool isOneCorner(std::span<const Ray> rays) {
        constexpr double bent = 0.1; // the legs
        const double turn = rays.back().leaves - rays.front().arrives;
        return std::ranges::any_of(rays, [&](const Ray& each) {
            return each.isAtCorner && !each.by && std::abs(turn - (each.leaves - each.arrives)) < bent;
        });
    }
    /// Whether a place lies on this side of the road all along some rays. Else the edges cross behind the road, as
    /// those of one that ends just behind two corners.
    bool isBeside(const CxGePoint2d& place, std::span<const Ray> rays) const {
        return std::ranges::all_of(rays,
                                   [&](const Ray& each) { return of_.sections[each.first].hasOnSide(side_, place); });
    }
    /// Whether some rays stand around the turn for which they end. Those on one leg of a hairpin meet the other leg,
    /// each for itself, also where the legs part and the road has not quite turned back between them.
    static bool standAroundTurn(std::span<const Ray> rays) {
        const double most = 2 * rangeOf(rays);
        return std::ranges::none_of(rays, [most](const Ray& each) { return each.by && *each.by > most; });
    }
    /// Where the edges before and behind some rays cross; none: the road turns back between them, or ends.
    std::optional<CxGePoint2d> crossingOfEdges(size_t first, size_t last) const {
        if (first == 0 || last + 1 == rays_.size() || rays_[last + 1].arrives - rays_[first - 1].leaves > largestTurn)
            return {};
        const Ray &before = rays_[first - 1], &behind = rays_[last + 1];
        const double touches = 0.01 * rays_[first].way.length(); // slopes may grow as fast as a slight bend turns
        const auto crossing =
            segmentCrossing(before.at(1), rays_[first].at(1), rays_[last].at(1), behind.at(1), touches);
        if (!crossing || !before.isHalfWay() || !behind.isHalfWay()) return crossing;
        // A slight bend on a leg of a hairpin shares the ground with the other leg, as the sections around it do.
        const CxGePoint2d& centre = rays_[first].centre;
        const auto half = crossingOf(centre, *crossing - centre, before.end(), behind.end() - before.end());
        return half ? centre + (*crossing - centre) * half->one : crossing;
    }
    void put(const Meeting& meeting, CornerRecords::Side& ends) const {
        const std::span<const Ray> rays = raysOf(meeting.first, meeting.last);
        if (const Ray& ray = rays.front(); rays.size() == 1) {
            if (ray.by || of_.sections[ray.first].isAtCorner)
                put(ray, {ray.station, ray.station, ray.station, meeting.place}, ends);
            return;
        }
        // Two corners closer together than the road is wide end their sections in one place, at the height that the
        // road has between them.
        double corners = 0, stations = 0;
        for (const Ray& each : rays)
            if (each.isAtCorner) ++corners, stations += each.station;
        const double start = rays.front().station, end = rays.back().station;
        const CornerRecord record{corners > 0 ? stations / corners : std::midpoint(start, end),
                                  std::max(start, of_.sections[of_.first].station),
                                  std::min(end, of_.sections[of_.last].station), meeting.place};
        for (const Ray& each : rays)
            put(each, record, ends);
    }
    void put(const Ray& ray, const CornerRecord& end, CornerRecords::Side& ends) const {
        for (size_t i = std::max(ray.first, of_.first); i <= std::min(ray.last, of_.last); ++i)
            ends[i] = end;
    }

    struct Loop {
        size_t first, last; // rays: its line crosses itself behind the first one and before the last one
        double turn;
    };

    const RegionEdge& of_;
    const double side_;
    std::vector<Ray> rays_;
    std::vector<Loop> loops_;
    double longest_ = 0; // way of a ray
    double range_ = 0;   // of all directions that the road has
    double reach_ = 0;   // how far along the road two rays that meet can lie apart
};

} // namespace

void RegionEdge::findEnds(CornerRecords::Side& found) const { Edge(*this).findEnds(found); }
