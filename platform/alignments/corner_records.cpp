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

/// Finds stations between which the road runs nearly straight. Each leg between two turns has a place of its own, which
/// may be free of both.
std::vector<double> stationsOfTurns(const AlignmentCurve& curve, double from, double to) {
    constexpr double greatestTurn = 0.1;
    std::vector<double> stations;
    for (double start = roundAt(curve, from) + curve.startStation(); start < to; start += curve.length()) {
        double end = start;
        for (const AlignmentElement& element : curve.path().elements) {
            const double parts = std::max(2.0, std::ceil(greatestCurvature(element) * element.length / greatestTurn));
            for (double part = 0; part < parts; ++part)
                stations.push_back(end + element.length * part / parts);
            end += element.length;
        }
        if (!curve.isClosed()) break;
    }
    return stations;
}

/// Gives a section for each station, and places between two where the road turns.
std::vector<Section> sectionsAlong(const AlignmentCurve& curve, std::span<const double> stations) {
    const std::vector<double> turns = stationsOfTurns(curve, stations.front(), stations.back());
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

std::vector<Section> placeSections(const AlignmentCurve& curve, std::span<const double> stations) {
    std::vector<Section> sections = sectionsAlong(curve, stations);
    for (size_t i = 0; i < sections.size(); ++i) {
        Section& section = sections[i];
        const double station = inFirstRound(curve, section.station);
        const auto frame = curve.frameAt(station);
        section.centre = frame->point.inPlan();
        section.before = section.after = frame->direction.inPlan();
        const auto corner =
            std::ranges::lower_bound(curve.corners(), station - onCorner, {}, &AlignmentCorner::station);
        if (corner != curve.corners().end() && corner->station <= station + onCorner) {
            const bool hasRoadBefore = section.station > stations.front() + onCorner,
                       hasRoadBehind = section.station < stations.back() - onCorner;
            section.isAtCorner = hasRoadBefore;
            section.before = hasRoadBefore ? corner->before : corner->after;
            section.after = hasRoadBehind ? corner->after : corner->before;
            if (hasRoadBefore && hasRoadBehind) section.turn = corner->turn;
        }
        if (i > 0) {
            const Section& last = sections[i - 1];
            section.heading = last.heading + last.turn + last.after.turnTo(section.before);
        }
    }
    return sections;
}

/// Finds the sections with which regions begin, and the end of the last one. Two that are equally wide where they meet
/// count as one: their edge runs on there, also where somebody has split a region beside a corner while it gets wider.
std::vector<size_t> regionStarts(std::span<const Section> sections, std::span<const double> offsets) {
    constexpr double equal = 1e-6;
    std::vector<size_t> starts{0};
    for (size_t i = 1; i < sections.size(); ++i)
        if (sections[i].station - sections[i - 1].station <= onCorner && std::abs(offsets[i] - offsets[i - 1]) > equal)
            starts.push_back(i);
    starts.push_back(sections.size());
    return starts;
}

/// Ends sections on that of a wider region which leans over them at its border: as far along it as they are wide.
void keepApart(std::span<const Section> sections, std::span<const double> offsets, std::span<const size_t> starts,
               CornerRecords::Side& ends) {
    const auto widthOf = [&](size_t i) { return std::abs(offsets[i]); };
    const auto endOf = [&](size_t i) { return ends[i] ? ends[i]->point : sections[i].endAt(offsets[i]); };
    for (const size_t next : starts.subspan(1, starts.size() - 2)) {
        const bool isWiderBefore = widthOf(next - 1) > widthOf(next);
        const size_t wide = isWiderBefore ? next - 1 : next;
        const int step = isWiderBefore ? 1 : -1;
        const CxGePoint2d centre = sections[wide].centre;
        const PlanVector line = endOf(wide) - centre;
        const double station = sections[wide].station, side = offsets[wide] < 0 ? step : -step;
        const auto isBelow = [&](size_t i) {
            return widthOf(i) <= widthOf(wide) && line.cross(endOf(i) - centre) * side > 1e-6 * line.length();
        };
        for (size_t i = wide + step; i < sections.size() && isBelow(i); i += step) { // below 0 it is greater
            const auto [from, to] = std::minmax(station, sections[i].station);
            ends[i] = {station, from, to, centre + line * (widthOf(i) / widthOf(wide))};
        }
    }
}

/// How far one side of all sections would reach if none of them lacked a part that those before and behind it have, as
/// where a user has removed a path from one.
std::vector<double> completed(std::vector<double> offsets) {
    constexpr double most = 0.5; // of its neighbours' width; slopes may end anywhere
    for (size_t i = 1; i + 1 < offsets.size(); ++i) {
        const double before = offsets[i - 1], behind = offsets[i + 1];
        if (std::abs(offsets[i]) < most * std::min(std::abs(before), std::abs(behind)))
            offsets[i] = std::midpoint(before, behind);
    }
    return offsets;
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
    const std::vector<Section> sections = placeSections(curve, stations);
    const auto findEnds = [&](const std::vector<double>& offsets, bool isLeft) {
        // Where there is no road, as beside one that lies wholly on the right, nothing ends at a corner.
        if (std::ranges::count(offsets, 0) == std::ssize(offsets)) return CornerRecords::Side(offsets.size());
        const std::vector<double> complete = completed(offsets);
        std::vector<double> whole;
        for (const Section& each : sections)
            whole.push_back(each.share > 0 ? std::lerp(complete[each.number], complete[each.number + 1], each.share)
                                           : complete[each.number]);
        const std::vector<size_t> starts = regionStarts(sections, whole);
        CornerRecords::Side found(sections.size()), own;
        for (size_t i = 1; i < starts.size(); ++i)
            RegionEdge{sections, whole, starts[i - 1], starts[i] - 1, cornerReach * width, isLeft}.findEnds(found);
        keepApart(sections, whole, starts, found);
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
