#include "roadway/corridor/features/point_pairs.h"

#include <algorithm>

namespace {

/// What those subassemblies have drawn at a station that go on together.
struct Together {
    std::optional<DrawnSection> drawn; // none: nothing
    std::vector<DrawnPoint> points;    // in the order in which they stand there

    void add(std::span<const DrawnHere> station, uint32_t subassembly) {
        if (subassembly == noIndex) return;
        const DrawnHere& added = station[subassembly];
        const DrawnSection section(*added.data, added.place, [&](const RvcSubassemblyPointData& point) {
            return point.position() + added.place;
        });
        if (drawn)
            drawn->add(section);
        else
            drawn = section;
        for (uint32_t i = 0; i < added.data->pointCount(); ++i)
            points.push_back({subassembly, i});
    }
    /// The point at a place; null: there is none.
    const DrawnPoint* pointAt(const CxGePoint3d& place) const {
        const auto isThere = [&](const CxGePoint3d& each) { return each.isEqualTo(place); };
        const auto found = std::ranges::find_if(drawn->points, isThere);
        return found == drawn->points.end() ? nullptr : &points[size_t(found - drawn->points.begin())];
    }
};

/// The places that a subassembly has at two stations; `noIndex`: the station has nothing of it.
struct InBoth {
    uint32_t before, now;
};

} // namespace

void pairPoints(std::span<const DrawnHere> before, std::span<const DrawnHere> now,
                const std::function<void(const DrawnPoint&, const DrawnPoint&)>& join) {
    std::vector<InBoth> all;
    std::vector<DrawnWhere> where;
    const auto add = [&](const DrawnHere& drawn, const InBoth& places) {
        const auto isDrawn = [](std::span<const DrawnHere> station, uint32_t place) {
            return place != noIndex && station[place].data->pointCount() > 0;
        };
        all.push_back(places);
        where.push_back(
            {{drawn.subassembly.first, drawn.group}, isDrawn(before, places.before), isDrawn(now, places.now)});
    };
    const auto placeIn = [](std::span<const DrawnHere> station, const DrawnHere& drawn) {
        const auto there = std::ranges::find(station, drawn.subassembly, &DrawnHere::subassembly);
        return there == station.end() ? noIndex : static_cast<uint32_t>(there - station.begin());
    };
    for (uint32_t i = 0; i < now.size(); ++i)
        add(now[i], {placeIn(before, now[i]), i});
    for (uint32_t i = 0; i < before.size(); ++i)
        if (placeIn(now, before[i]) == noIndex) add(before[i], {i, noIndex});
    for (const std::vector<size_t>& together : findTurns(where)) {
        Together from, to;
        for (const size_t each : together) {
            from.add(before, all[each].before);
            to.add(now, all[each].now);
        }
        if (!from.drawn || !to.drawn) continue;
        from.drawn->divideLike(*to.drawn);
        from.points.resize(from.drawn->points.size()); // no line leads to the new ones
        const SectionPairs::Partners partners = SectionPairs(from.drawn->data, to.drawn->data).points;
        const CxGePoint3dArray places = placesInOther(*from.drawn, *to.drawn, partners.ofHere),
                               placesBefore = placesInOther(*to.drawn, *from.drawn, partners.ofThere);
        for (size_t i = 0; i < partners.ofHere.size(); ++i)
            if (from.points[i] == DrawnPoint())
                continue;
            else if (partners.ofHere[i] != noIndex)
                join(from.points[i], to.points[partners.ofHere[i]]);
            else if (const DrawnPoint* grown = to.pointAt(places[i]))
                join(from.points[i], *grown);
        for (size_t i = 0; i < partners.ofThere.size(); ++i)
            if (partners.ofThere[i] == noIndex)
                if (const DrawnPoint* grown = from.pointAt(placesBefore[i])) join(*grown, to.points[i]);
    }
}
