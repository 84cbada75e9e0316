// The edge of each region is followed by itself, see region_edge.cpp, as if the region went on beyond its borders. What
// then lies over its neighbour is clipped: of two regions the wider one keeps its sections, and those of the other end
// on the line of its last one.
//
//          wide           narrow
//     -----+--+--+ - - -+--+--+---   before a corner the last section of the wide region leans over the border
//          |  |   \    /   |  |     and the first ones of the narrow region
//          |  |    \..*    |  |     end on it, in *
//          |  |     `
//
#include "platform/alignments/corner_records.h"

#include "platform/alignments/alignment.h"
#include "platform/alignments/bend_centre.h"
#include "platform/alignments/region_edge.h"
#include "platform/alignments/section_line.h"
#include "platform/geometry/curves.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace {

constexpr double onCorner = SectionLine::onCorner;

using Section = UnmeasuredSection;

double greatestCurvature(const AlignmentElement& element) {
    return std::max(std::abs(element.startCurvature), std::abs(element.endCurvature));
}

/// The corners of a stretch, which may lie beyond the ends of a closed alignment.
std::vector<AlignmentCorner> cornersBetween(const AlignmentCurve& curve, double from, double to) {
    std::vector<AlignmentCorner> found;
    for (double round = roundAt(curve, from);; round += curve.length()) {
        const auto& corners = curve.corners();
        auto each = std::ranges::lower_bound(corners, from - round - onCorner, {}, &AlignmentCorner::station);
        for (; each != corners.end() && round + each->station <= to + onCorner; ++each) {
            if (!found.empty() && round + each->station - found.back().station <= onCorner) continue;
            found.push_back(*each);
            found.back().station += round;
        }
        if (!curve.isClosed() || round + curve.endStation() > to + onCorner) return found;
    }
}

/// Finds stations between which the road runs nearly straight: all corners, places in bends, and the middle of each leg
/// between two turns. There a place stays free of both turns, if there is any such.
std::vector<double> stationsOfTurns(const AlignmentCurve& curve, double from, double to, double width) {
    constexpr double greatestTurn = 0.1;
    const auto& elements = curve.path().elements;
    std::vector<double> stations;
    double leg = from; // where the last turn ends
    for (double round = roundAt(curve, from); round + curve.startStation() < to; round += curve.length()) {
        for (size_t i = 0; i < elements.size(); ++i) {
            const double start = round + *curve.stationAt({i, 0}), end = start + elements[i].length,
                         curvature = greatestCurvature(elements[i]);
            if (end < from || start > to) continue;
            const bool isTight = reachesBendCentre(-width, curvature);
            if (isTight || elements[i].corner != 0) {
                stations.push_back(std::midpoint(leg, start));
                leg = isTight ? end : start;
            }
            if (curvature > 0 || elements[i].corner != 0) stations.push_back(start);
            if (curvature == 0) continue;
            const double parts = std::ceil(curvature * (end - start) / greatestTurn);
            for (double part = 1; part < parts; ++part)
                stations.push_back(std::lerp(start, end, part / parts));
            stations.push_back(end);
        }
        if (!curve.isClosed()) break;
    }
    std::ranges::sort(stations);
    return stations;
}

/// Gives a section for each station, and places between two where the road turns.
std::vector<Section> sectionsAlong(const AlignmentCurve& curve, std::span<const double> stations, double width) {
    const std::vector<double> turns = stationsOfTurns(curve, stations.front(), stations.back(), width);
    std::vector<Section> sections;
    auto turn = turns.begin();
    for (size_t i = 0; i < stations.size(); ++i) {
        sections.push_back({.station = stations[i], .number = i});
        if (i + 1 == stations.size()) break;
        const double next = stations[i + 1];
        for (; turn != turns.end() && *turn < next - onCorner; ++turn)
            if (*turn > sections.back().station + onCorner)
                sections.push_back(
                    {.station = *turn, .number = i, .share = (*turn - stations[i]) / (next - stations[i])});
    }
    return sections;
}

std::vector<Section> placeSections(const AlignmentCurve& curve, std::span<const double> stations, double width) {
    std::vector<Section> sections = sectionsAlong(curve, stations, width);
    const std::vector<AlignmentCorner> corners = cornersBetween(curve, stations.front(), stations.back());
    const auto beginsRegion = [&](size_t i) {
        return i == 0 || sections[i].station - sections[i - 1].station <= onCorner;
    };
    auto corner = corners.begin();
    for (size_t i = 0; i < sections.size(); ++i) {
        Section& section = sections[i];
        const auto frame = curve.frameAt(inFirstRound(curve, section.station));
        section.centre = frame->point.inPlan();
        section.before = section.after = frame->direction.inPlan();
        while (corner != corners.end() && corner->station < section.station - onCorner)
            ++corner;
        if (corner != corners.end() && corner->station <= section.station + onCorner) {
            const bool hasRoadBefore = corner->station - onCorner > stations.front(),
                       hasRoadBehind = corner->station + onCorner < stations.back();
            section.isAtCorner = hasRoadBefore;
            section.before = hasRoadBefore ? corner->before : corner->after;
            section.after = hasRoadBehind ? corner->after : corner->before;
            if (hasRoadBefore && hasRoadBehind) section.turn = corner->turn;
        }
        if (i > 0) {
            const Section& last = sections[i - 1];
            section.heading = last.heading + last.turn + last.after.turnTo(section.before);
        }
        section.first = beginsRegion(i) ? i : sections[i - 1].first;
    }
    for (size_t i = sections.size(); i-- > 0;)
        sections[i].last = i + 1 == sections.size() || beginsRegion(i + 1) ? i : sections[i + 1].last;
    return sections;
}

/// Takes regions together that are equally wide on a side where they meet: its edge runs on there as within one region,
/// also where somebody has split that beside a corner while the road gets wider.
std::vector<Section> joinRegions(std::vector<Section> sections, std::span<const double> offsets) {
    constexpr double equal = 1e-6;
    const auto runsOn = [&](size_t i) {
        return sections[i].first < i || std::abs(offsets[i] - offsets[i - 1]) <= equal;
    };
    for (size_t i = 1; i < sections.size(); ++i)
        if (runsOn(i)) sections[i].first = sections[i - 1].first;
    for (size_t i = sections.size() - 1; i > 0; --i)
        if (sections[i].first < i) sections[i - 1].last = sections[i].last;
    return sections;
}

/// Ends sections of a region on that of its neighbour which leans over the border: the wider one does.
class Borders {
public:
    Borders(std::span<const Section> sections, std::span<const double> offsets, CornerRecords::Side& ends, bool isLeft)
        : sections_(sections),
          offsets_(offsets),
          ends_(ends),
          side_(isLeft ? 1 : -1) {}

    void keepApart() {
        std::vector<std::pair<size_t, size_t>> borders; // the wider one of two sections and its neighbour
        for (size_t next = 1; next < sections_.size(); ++next) {
            if (sections_[next].first != next) continue;
            const bool isWiderBefore = std::abs(offsets_[next - 1]) > std::abs(offsets_[next]);
            borders.emplace_back(isWiderBefore ? next - 1 : next, isWiderBefore ? next : next - 1);
        }
        std::ranges::stable_sort(borders, std::greater(),
                                 [&](const auto& each) { return std::abs(offsets_[each.first]); });
        for (const auto& [wide, next] : borders)
            endOn(wide, next, next > wide ? 1 : -1);
    }

private:
    CxGePoint2d endOf(size_t number) const {
        if (ends_[number]) return ends_[number]->point;
        return sections_[number].endAt(offsets_[number]);
    }

    /// A section that may lean over narrower ones before or behind it.
    struct Leaning {
        size_t number;
        CxGePoint2d centre;
        PlanVector line; // to its end
        double side;     // of the line, on which it leans over others

        /// How far a place lies on that side, times the length of the line.
        double over(const CxGePoint2d& place) const { return line.cross(place - centre) * side; }
        /// Whether the section itself leans over a place, not its line on the other side of the road.
        bool isOver(const CxGePoint2d& place) const {
            return over(place) > 1e-6 * line.length() && line.dot(place - centre) > 0;
        }
    };

    /// Ends sections on a wider one that leans over them: those of its neighbour, and of further regions that begin
    /// below it.
    void endOn(size_t number, size_t neighbour, int step) {
        const CxGePoint2d centre = sections_[number].centre;
        const Leaning wide{number, centre, endOf(number) - centre, side_ * step};
        for (size_t first = neighbour; isBelow(first, wide); first += step) { // below 0 it is greater than any number
            const size_t last = step > 0 ? sections_[first].last : sections_[first].first;
            endOn(wide, first, last, step);
            first = last;
        }
    }
    /// Whether a section is so near to a wider one that this may lean over it: two can meet that stand as far apart as
    /// both are long. Where the road itself has crossed the line of the wider one, as behind a bend beside which a far
    /// path ends, it only comes back to there.
    bool isBelow(size_t number, const Leaning& wide) const {
        return number < sections_.size() && std::abs(offsets_[number]) <= std::abs(offsets_[wide.number]) &&
               std::abs(sections_[number].station - sections_[wide.number].station) <= 2 * wide.line.length() &&
               !wide.isOver(sections_[number].centre);
    }
    /// The same for those of one region, up to the first that is not below the wider one: around a rounded corner those
    /// behind it may lie over its line again.
    void endOn(const Leaning& wide, size_t first, size_t last, int step) {
        size_t end = first;
        while (end != last + step && isBelow(end, wide) && wide.isOver(endOf(end)))
            end += step;
        if (end == first) return;
        const size_t before = end - step;
        // Of a region that is so short that it lies wholly below the wider one, the sections end where those before a
        // corner would: as far along its line as they are wide.
        CxGePoint2d meeting = wide.centre + wide.line * std::abs(offsets_[first] / offsets_[wide.number]);
        if (end != last + step && !wide.isOver(endOf(end))) meeting = crossing(wide, endOf(before), endOf(end));
        const auto [from, to] = std::minmax(sections_[wide.number].station, sections_[before].station);
        const CornerRecord record{sections_[wide.number].station, from, to, meeting};
        for (size_t i = first; i != end; i += step)
            ends_[i] = record;
    }
    /// The place between two others on different sides of its line where the line leads through.
    static CxGePoint2d crossing(const Leaning& wide, const CxGePoint2d& from, const CxGePoint2d& to) {
        return from + (to - from) * (wide.over(from) / (wide.over(from) - wide.over(to)));
    }

    std::span<const Section> sections_;
    std::span<const double> offsets_;
    CornerRecords::Side& ends_;
    const double side_;
};

/// How far one side of all sections would reach if none of them lacked a part that those before and behind it have, as
/// where a user has removed a path from one.
std::vector<double> completed(std::span<const Section> sections, const std::vector<double>& offsets) {
    constexpr double most = 0.5; // of its neighbours' width; slopes may end anywhere
    std::vector<double> whole = offsets;
    for (size_t place = 0; place < sections.size(); ++place) {
        const size_t i = sections[place].number;
        if (sections[place].share > 0 || place == sections[place].first || place == sections[place].last) continue;
        const double before = offsets[i - 1], behind = offsets[i + 1];
        if (std::abs(offsets[i]) < most * std::min(std::abs(before), std::abs(behind)))
            whole[i] = std::midpoint(before, behind);
    }
    return whole;
}

/// Leaves a section that lacks a part its own share of the way to where it would end if it were whole.
void shorten(const Section& section, double share, CornerRecord& end) {
    end.point = section.centre + (end.point - section.centre) * share;
    end.station = std::lerp(section.station, end.station, share);
    end.start = end.end = section.station;
}

} // namespace

double roundAt(const AlignmentCurve& curve, double station) {
    if (!curve.isClosed()) return 0;
    const double rounds = (station - curve.startStation()) / curve.length();
    return (rounds > 1 ? std::ceil(rounds) - 1 : std::min(std::floor(rounds), 0.0)) * curve.length();
}

double inFirstRound(const AlignmentCurve& curve, double station) {
    return std::clamp(station - roundAt(curve, station), curve.startStation(), curve.endStation());
}

bool mayCross(const AlignmentCurve& curve) {
    constexpr double tight = 200; // no road is as wide as such a radius, nor are its slopes
    const auto isTight = [](const AlignmentElement& element) { return greatestCurvature(element) * tight > 1; };
    return !curve.corners().empty() || std::ranges::any_of(curve.path().elements, isTight);
}

CornerRecords cornerRecords(const RvcDbAlignment& alignment, const IRvcCorridorCallbacks& corridor) {
    const AlignmentCurve& curve = alignment.curve();
    const std::span<const double> stations = corridor.stations();
    if (stations.empty() || !mayCross(curve)) return {};
    std::vector<double> leftOffsets, rightOffsets;
    double width = 0;
    for (size_t i = 0; i < stations.size(); ++i) {
        const IRvcCorridorCallbacks::Offsets offsets = corridor.getMaxMinOffset(i);
        leftOffsets.push_back(offsets.left);
        rightOffsets.push_back(offsets.right);
        width = std::max({width, -offsets.left, offsets.right});
    }
    const std::vector<Section> placed = placeSections(curve, stations, width);
    // Beside a curb return that runs on along its edges the corner ends, and the road there is built along its own
    // line.
    const auto& curbReturn = alignment.curbReturnData();
    const double start = curve.startStation(), first = curbReturn ? start + curbReturn->cornerStart : start,
                 last = curbReturn ? start + curbReturn->cornerEnd : curve.endStation();
    const bool begins = !curve.isClosed() && stations.front() <= first + onCorner,
               ends = !curve.isClosed() && stations.back() >= last - onCorner;
    const auto findEnds = [&](const std::vector<double>& offsets, bool isLeft) {
        if (std::ranges::count(offsets, 0) == std::ssize(offsets)) return CornerRecords::Side(offsets.size());
        const std::vector<double> complete = completed(placed, offsets);
        std::vector<double> whole;
        for (const Section& each : placed)
            whole.push_back(each.share > 0 ? std::lerp(complete[each.number], complete[each.number + 1], each.share)
                                           : complete[each.number]);
        const std::vector<Section> sections = joinRegions(placed, whole);
        CornerRecords::Side found(sections.size()), own;
        for (size_t first = 0; first < sections.size(); first = sections[first].last + 1)
            RegionEdge{sections, whole, first, sections[first].last, cornerReach * width, begins, ends, isLeft}
                .findEnds(found);
        Borders(sections, whole, found, isLeft).keepApart();
        for (size_t i = 0; i < found.size(); ++i) {
            if (sections[i].share > 0) continue;
            const double offset = offsets[sections[i].number];
            if (found[i] && whole[i] != offset) shorten(sections[i], offset / whole[i], *found[i]);
            own.push_back(found[i]);
        }
        return own;
    };
    return {findEnds(leftOffsets, true), findEnds(rightOffsets, false)};
}
