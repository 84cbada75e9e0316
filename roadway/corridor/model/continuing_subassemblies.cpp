#include "roadway/corridor/model/continuing_subassemblies.h"

#include "platform/geometry/fuzzy.h"
#include "platform/geometry/polyline.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>

using Line = RvcCorridorFeatureLine;

namespace {

/// The second station of a region, where there are two: at the first one it may still look like the one before it.
double workingStation(const CorridorRegion& region) {
    const auto& results = region.stationData();
    return results.size() > 1 ? std::next(results.begin())->first : results.begin()->first;
}

/// Whether a region has cross-sections to look at. It has none where only parameters were entered.
bool isDrawn(const CorridorRegion& region) {
    return !region.stationData().empty() &&
           std::ranges::any_of(region.dataAtStation(workingStation(region))->records(),
                               [](const auto& record) { return record.second.pointCount() > 0; });
}

bool doMeet(const CorridorRegion& a, const CorridorRegion& b) {
    const auto goesOnIn = [](const CorridorRegion& first, const CorridorRegion& second) {
        return RvcGeUtils::fuzzyEqual(first.stationData().rbegin()->first, second.stationData().begin()->first,
                                      corridorTolerance);
    };
    return isDrawn(a) && isDrawn(b) && (goesOnIn(a, b) || goesOnIn(b, a));
}

} // namespace

const RvcSubassemblyMatcher::CodePoints& RvcSubassemblyMatcher::codePointsAt(uint32_t region,
                                                                             CxDbObjectId subassembly) {
    const auto [entry, isNew] = points_.try_emplace({region, subassembly});
    if (!isNew) return entry->second;
    const double station = workingStation(baseline_.regions[region]);
    for (SectionWalk walk(baseline_, region, {station, station}); walk.nextStation();)
        while (const PlacedSection* section = walk.nextSection()) {
            if (section->subassembly != subassembly) continue;
            const CodeList all(section->data->getAllPointCodes());
            for (const RvcSubassemblyPointData& point : section->data->points())
                for (const std::string& code : point.codes.empty() ? all : point.codes)
                    entry->second.emplace(code, section->locationOf(point));
        }
    return entry->second;
}

size_t RvcSubassemblyMatcher::vertexAt(const Line& line, const CxGePoint3d& place) {
    const auto [entry, isNew] = vertices_.try_emplace(&line);
    if (isNew) {
        std::vector<PlanBox> vertices;
        for (const Line::Point& point : line.points)
            vertices.push_back({point.location.inPlan(), point.location.inPlan()});
        entry->second = PlanBoxTree(vertices);
    }
    const double tolerance = RvcGeUtils::pointToleranceAt(place.inPlan());
    PlanBox around{place.inPlan(), place.inPlan()};
    around.expandBy(tolerance);
    for (const size_t vertex : boxesTouching(entry->second, around))
        if (line.points[vertex].location.distanceTo(place) <= tolerance) return vertex;
    return line.points.size();
}

bool RvcSubassemblyMatcher::runsInto(const Line& line, const Line& other, size_t vertex) {
    const size_t start = vertexAt(other, line.points.front().location);
    return (start >= vertex && start < other.points.size()) || vertexAt(other, line.points.back().location) <= vertex;
}

bool RvcSubassemblyMatcher::areJoined(const std::string& code, const CxGePoint3d& here, const CxGePoint3d& there) {
    for (const BaselineFeatureLines& lines : baseline_.featureLines) {
        const auto ofCode = lines.linesByCode.find(code);
        if (ofCode == lines.linesByCode.end()) continue;
        for (const Line& first : ofCode->second) {
            const size_t from = vertexAt(first, here);
            if (from == first.points.size()) continue;
            for (const Line& second : ofCode->second) {
                const size_t to = vertexAt(second, there);
                if (to == second.points.size()) continue;
                if (&first == &second || runsInto(first, second, to) || runsInto(second, first, from)) return true;
            }
        }
    }
    return false;
}

bool RvcSubassemblyMatcher::continues(const CodePoints& here, const CodePoints& there) {
    constexpr double apart = 0.001;
    std::optional<std::pair<CxGePoint3d, CxGePoint3d>> first;
    bool areApartHere = false, areApartThere = false;
    for (const auto& [code, point] : here) {
        const auto [begin, end] = there.equal_range(code);
        for (auto other = begin; other != end; ++other) {
            if (!areJoined(code, point, other->second)) continue;
            if (!first) first.emplace(point, other->second);
            areApartHere |= first->first.planDistanceTo(point) > apart;
            areApartThere |= first->second.planDistanceTo(other->second) > apart;
        }
    }
    return areApartHere && areApartThere;
}

std::optional<CxDbObjectIdArray>
RvcSubassemblyMatcher::findContinuingSubassemblies(uint32_t from, const CxDbObjectIdArray& subassemblies, uint32_t to) {
    const auto& regions = baseline_.regions;
    if (from == to || std::max(from, to) >= regions.size()) return {};
    if (!doMeet(regions[from], regions[to])) return {};
    const RvcRoadwayStateData* next = regions[to].dataAtStation(workingStation(regions[to]));
    CxDbObjectIdArray found;
    for (const CxDbObjectId subassembly : subassemblies) {
        // The same one need not have drawn anything: a ditch is not needed everywhere.
        if (next->getAssemblyData().findSubassembly(subassembly)) {
            if (!std::ranges::count(found, subassembly)) found.push_back(subassembly);
            continue;
        }
        const CodePoints& here = codePointsAt(from, subassembly);
        bool goesOn = false;
        for (const CxDbObjectId candidate : next->getSubassemblyIds()) {
            const auto opened = open<RvcDbSubassembly>(candidate, Access::read);
            if (!opened || !key_.matches(*opened) || !continues(here, codePointsAt(to, candidate))) continue;
            goesOn = true;
            if (!std::ranges::count(found, candidate)) found.push_back(candidate);
        }
        if (!goesOn) return {};
    }
    return found;
}

std::map<uint32_t, CxDbObjectIdArray> propagateAcrossRegions(const CorridorBaseline& baseline, uint32_t start,
                                                             CxDbObjectId subassembly, bool byCode) {
    std::map<uint32_t, CxDbObjectIdArray> chain{{start, {subassembly}}};
    RvcSubassemblyMatcher matcher(baseline, describeSubassembly(subassembly, byCode));
    const std::vector<uint32_t> places = baseline.regionsByStation();
    const auto first = std::ranges::find(places, start) - places.begin();
    for (const int step : {-1, 1})
        for (auto next = first + step; next >= 0 && next < std::ssize(places); next += step) {
            const uint32_t from = places[next - step], to = places[next];
            auto continuing = matcher.findContinuingSubassemblies(from, chain.at(from), to);
            if (!continuing) break;
            chain[to] = std::move(*continuing);
        }
    return chain;
}
