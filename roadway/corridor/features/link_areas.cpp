#include "roadway/corridor/features/link_areas.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

bool isLess(double a, double b) { return RvcGeUtils::fuzzyLessThan(a, b, CxGeContext::gTol.equalPoint); }

/// The points of a link that lie outermost on each side, by their numbers; of equal ones the first.
struct LinkEnds {
    uint32_t left, right;
};
/// None: the link has no points.
std::optional<LinkEnds> endsOf(const RvcSubassemblyData& section, uint32_t link) {
    std::optional<LinkEnds> ends;
    const auto& points = section.points();
    for (const uint32_t point : section.links()[link].pointIndices) {
        if (point >= points.size()) continue;
        if (!ends) ends = {point, point};
        if (isLess(points[point].y, points[ends->left].y)) ends->left = point;
        if (isLess(points[ends->right].y, points[point].y)) ends->right = point;
    }
    return ends;
}

/// The place of a link in the order in which areas begin: from left to right, those above each other from below. One
/// that crosses the baseline of the assembly lies between those of both sides; an upright one there counts to the
/// right.
using PlaceInOrder = std::tuple<uint32_t, bool, double, double>;
/// `hangsAt` is the place of the section in the assembly.
PlaceInOrder placeInOrder(uint32_t line, const RvcSubassemblyData& section, const CxGeVector3d& hangsAt,
                          const LinkEnds& ends) {
    const RvcSubassemblyPointData &left = section.points()[ends.left], &right = section.points()[ends.right];
    const bool isLeft = isLess(hangsAt.y + left.y, 0) && !isLess(0, hangsAt.y + right.y);
    const RvcSubassemblyPointData& inner = isLeft ? right : left;
    return {line, !isLeft, hangsAt.y + inner.y, hangsAt.z + inner.z};
}

} // namespace

/// What a link sweeps on the way from one station to the next.
struct LinkCodeAreas::Swept {
    struct End {
        CxGePoint3d left, right;
        const Drawn* drawn;
        uint32_t* area = nullptr; // that reaches the link; null: this station has no such link

        bool isPoint() const { return left.isEqualTo(right); }
    };
    End before, now;
    std::string_view code; // "": that of the area which goes on
    PlaceInOrder place;
};

/// What a subassembly has drawn that draws something else at the neighbouring station.
struct LinkCodeAreas::Changed : DrawnPart {
    Drawn* drawn;

    explicit Changed(Drawn& drawn)
        : DrawnPart{drawn.placed.group, {*drawn.placed.data, drawn.placed.origin, drawn.hangsAt, placesOf(drawn)}},
          drawn(&drawn) {}

private:
    static CxGePoint3dArray placesOf(const Drawn& drawn) {
        CxGePoint3dArray places;
        for (uint32_t point = 0; point < drawn.placed.data->pointCount(); ++point)
            places.push_back(drawn.placeOf(point));
        return places;
    }
};

/// One such subassembly at one station, or several that take turns.
struct LinkCodeAreas::Side {
    DrawnSection section;
    const Drawn& first;                             // whose station is that of all
    std::vector<std::pair<Drawn*, uint32_t>> links; // by the subassemblies that drew them; `noIndex`: none did

    explicit Side(const Changed& changed) : section(changed.section), first(*changed.drawn) {
        addLinks(*changed.drawn);
    }
    void add(const Changed& changed) {
        section.add(changed.section);
        addLinks(*changed.drawn);
    }
    /// Divides links that the other side has divided. The areas that reach them end there, and new ones begin.
    void divideLike(const Side& other) {
        const uint32_t known = section.data.pointCount();
        section.divideLike(other.section);
        if (section.data.pointCount() == known) return;
        links.resize(section.data.linkCount(), {links.front().first, noIndex});
        for (uint32_t i = 0; i < links.size(); ++i)
            if (std::ranges::any_of(section.data.links()[i].pointIndices,
                                    [&](uint32_t point) { return point >= known; }))
                links[i].second = noIndex;
    }
    Swept::End endAt(uint32_t link, const LinkEnds& ends) const {
        const auto [drawn, number] = links[link];
        return {section.points[ends.left], section.points[ends.right], drawn,
                number == noIndex ? nullptr : &drawn->areas[number]};
    }

private:
    void addLinks(Drawn& drawn) {
        for (uint32_t i = 0; i < drawn.areas.size(); ++i)
            links.emplace_back(&drawn, i);
    }
};

/// What goes on as what from one station to another one, forwards or back.
struct LinkCodeAreas::Way {
    const Side &own, &other;
    const std::vector<uint32_t>&pointPartners, &partners;
    CxGePoint3dArray places = placesInOther(own.section, other.section, pointPartners); // of all points

    const IndexList& pointsOf(uint32_t link) const { return own.section.data.links()[link].pointIndices; }
    /// Whether the other station has the points of a link, but has lost the link itself.
    bool isRemoved(uint32_t link) const {
        return partners[link] == noIndex && std::ranges::all_of(pointsOf(link), [&](uint32_t point) {
                   return point >= pointPartners.size() || pointPartners[point] != noIndex;
               });
    }
    bool leadsTo(uint32_t link, const CxGePoint3d& place) const {
        return std::ranges::any_of(
            pointsOf(link), [&](uint32_t point) { return point < places.size() && places[point].isEqualTo(place); });
    }
    /// Whether a link shares the ground between the ends of its partner with others that have none.
    bool isDivided(uint32_t link, const CxGePoint3d& left, const CxGePoint3d& right) const {
        if (leadsTo(link, left) && leadsTo(link, right)) return false;
        const auto isTaken = [&](const CxGePoint3d& end) {
            for (uint32_t i = 0; i < partners.size(); ++i)
                if ((i == link || partners[i] == noIndex) && leadsTo(i, end)) return true;
            return false;
        };
        return isTaken(left) && isTaken(right);
    }
};

void LinkCodeAreas::addSection(const PlacedSection& section) {
    Drawn& drawn = now_.add();
    drawn.placed = section;
    drawn.station = section.placement->station();
    drawn.way = section.placement->direction().inPlan();
    drawn.hangsAt = section.locationOf({});
    drawn.points.clear();
    if (section.bends || section.placement->hasOwnAlignment()) {
        for (const PlacedSection::Point& point : section.data->points())
            drawn.points.push_back(section.locationOf(point));
    } else {
        constexpr double far = 1000; // for an exact direction
        drawn.across = (section.locationOf({0, far, 0}) - drawn.hangsAt) * (1 / far);
    }
    drawn.areas.assign(section.data->linkCount(), 0);
}

std::vector<LinkCodeAreas::Swept> LinkCodeAreas::sweep() {
    std::vector<Swept> all;
    std::map<SubassemblyOnLine, Changed> before, now;
    const std::span<Drawn> known = before_.drawn();
    for (size_t i = 0; i < now_.count; ++i) {
        Drawn& drawn = now_.drawn()[i];
        const auto isIt = [&](const Drawn& each) {
            return each.placed.line == drawn.placed.line && each.placed.subassembly == drawn.placed.subassembly;
        };
        const auto there = i < known.size() && isIt(known[i]) ? known.begin() + ptrdiff_t(i) // as nearly always
                                                              : std::ranges::find_if(known, isIt);
        if (there == known.end()) continue;
        if (SectionPairs::areAlike(*there->placed.data, *drawn.placed.data)) {
            addAlike(*there, drawn, all);
            continue;
        }
        before.emplace(SubassemblyOnLine(drawn.placed.line, drawn.placed.subassembly), *there);
        now.emplace(SubassemblyOnLine(drawn.placed.line, drawn.placed.subassembly), drawn);
    }
    for (const std::vector<SubassemblyOnLine>& together : findTurns(before, now)) {
        Side from(before.at(together[0])), to(now.at(together[0]));
        for (const SubassemblyOnLine& further : std::span(together).subspan(1)) {
            from.add(before.at(further));
            to.add(now.at(further));
        }
        from.divideLike(to);
        if (from.section.data.pointCount() > 0 && to.section.data.pointCount() > 0) addChanged(from, to, all);
    }
    if (!std::ranges::is_sorted(all, {}, &Swept::place)) std::ranges::stable_sort(all, {}, &Swept::place);
    return all;
}

/// The first of the codes that is meant, and that the others have, too; null: there is none.
const std::string* LinkCodeAreas::firstMeant(const CodeList& codes, const CodeList* others) const {
    for (const std::string& code : codes)
        if (isMeant_.codes().contains(code) && (!others || others->contains(code))) return &code;
    return nullptr;
}

/// Adds what the links of a subassembly sweep that draws the same at both stations: each goes on as itself.
void LinkCodeAreas::addAlike(Drawn& before, Drawn& now, std::vector<Swept>& all) {
    const RvcSubassemblyData &from = *before.placed.data, &to = *now.placed.data;
    for (uint32_t link = 0; link < from.linkCount(); ++link) {
        const CodeList& codes = from.links()[link].codes;
        if (!isMeant_(codes)) continue;
        const auto ends = endsOf(from, link), endsNow = endsOf(to, link);
        if (!ends || !endsNow) continue;
        const auto endAt = [link](Drawn& drawn, const LinkEnds& at) {
            return Swept::End{drawn.placeOf(at.left), drawn.placeOf(at.right), &drawn, &drawn.areas[link]};
        };
        const std::string_view code = before.areas[link] ? std::string_view() : *firstMeant(codes);
        all.push_back({endAt(before, *ends), endAt(now, *endsNow), code,
                       placeInOrder(before.placed.line, from, before.placed.origin, *ends)});
    }
}

void LinkCodeAreas::addChanged(const Side& before, const Side& now, std::vector<Swept>& all) {
    const SectionPairs pairs(before.section.data, now.section.data);
    const Way onwards{before, now, pairs.points.ofHere, pairs.links.ofHere},
        back{now, before, pairs.points.ofThere, pairs.links.ofThere};
    // The links of the station that has more points say what lies in between: they may divide one of the other. Of that
    // only those count further that grow out of a point.
    const bool isNowRicher = now.section.data.pointCount() > before.section.data.pointCount();
    for (const Way* way : {&onwards, &back}) {
        const bool isRicher = (way == &back) == isNowRicher;
        for (uint32_t link = 0; link < way->own.links.size(); ++link) {
            if (!isRicher && way->partners[link] != noIndex) continue;
            auto swept = sweptBy(*way, link);
            if (!swept || (!isRicher && !swept->now.isPoint())) continue;
            if (way == &back) std::swap(swept->before, swept->now);
            all.push_back(*swept);
        }
    }
}

/// What a link sweeps on its way, at the end of which is `now`. None: it has none of the codes, or the other station
/// has its points, but no link between them.
std::optional<LinkCodeAreas::Swept> LinkCodeAreas::sweptBy(const Way& way, uint32_t link) {
    const CodeList& codes = way.own.section.data.links()[link].codes;
    const uint32_t partner = way.partners[link];
    const auto ends = isMeant_(codes) && !way.isRemoved(link) ? endsOf(way.own.section.data, link) : std::nullopt;
    if (!ends) return {};
    const std::string* code =
        partner == noIndex ? nullptr : firstMeant(codes, &way.other.section.data.links()[partner].codes);
    if (!code) code = firstMeant(codes);
    Swept swept{way.own.endAt(link, *ends),
                {way.places[ends->left], way.places[ends->right], &way.other.first},
                *code,
                placeInOrder(way.own.first.placed.line, way.own.section.data, way.own.section.place, *ends)};
    if (const auto ofPartner = partner != noIndex ? endsOf(way.other.section.data, partner) : std::nullopt)
        if (const Swept::End end = way.other.endAt(partner, *ofPartner); !way.isDivided(link, end.left, end.right))
            swept.now = end;
    return swept;
}

std::vector<LinkCodeArea> LinkCodeAreas::endStation(const Part& part) {
    for (const Swept& swept : sweep())
        extend(swept, part);
    std::vector<LinkCodeArea> ended;
    for (auto each = areas_.begin(); each != areas_.end();) {
        if (std::exchange(each->second.reachesStation, false)) {
            ++each;
            continue;
        }
        ended.push_back(std::move(each->second.area));
        each = areas_.erase(each);
    }
    std::swap(before_, now_);
    now_.count = 0;
    return ended;
}

std::vector<LinkCodeArea> LinkCodeAreas::endRegion() {
    std::vector<LinkCodeArea> ended = endStation();
    std::ranges::move(endStation(), std::back_inserter(ended)); // nothing goes on to a station without sections
    return ended;
}

void LinkCodeAreas::extend(const Swept& swept, const Part& part) {
    const auto& [before, now, code, place] = swept;
    if (part.start >= part.end || (before.isPoint() && now.isPoint())) return;
    auto growing = before.area ? areas_.find(*before.area) : areas_.end();
    const bool isNew = growing == areas_.end() || (!code.empty() && growing->second.area.code != code);
    if (isNew) growing = areas_.try_emplace(next_++).first;
    LinkCodeArea& area = growing->second.area;
    const auto addEnd = [&](double share) {
        const auto between = [share](const CxGePoint3d& a, const CxGePoint3d& b) {
            return CxGePoint3d{std::lerp(a.x, b.x, share), std::lerp(a.y, b.y, share), std::lerp(a.z, b.z, share)};
        };
        area.add(between(before.left, now.left), between(before.right, now.right),
                 share < 1 ? before.drawn->way : now.drawn->way);
        return std::lerp(before.drawn->station, now.drawn->station, share);
    };
    if (isNew) {
        const PlacedSection& drawn = (now.area ? now : before).drawn->placed;
        area.code = code;
        area.subassembly = drawn.subassembly;
        area.section = drawn.data;
        area.usesRunParams = drawn.usesRunParams;
        area.span.start = addEnd(part.start);
    }
    area.span.end = addEnd(part.end);
    growing->second.reachesStation = true;
    if (now.area) *now.area = growing->first;
}

bool visitLinkAreas(const CorridorBaseline& baseline, const std::set<std::string>& codes,
                    const std::function<bool(const LinkCodeArea&)>& visit) {
    LinkCodeAreas areas(codes);
    std::optional<uint32_t> region;
    SectionWalk walk(baseline);
    walk.includeMissing();
    while (walk.nextStation()) {
        while (const PlacedSection* section = walk.nextSection()) {
            const bool isOfAnother = std::exchange(region, section->region) != section->region;
            if (isOfAnother && !std::ranges::all_of(areas.endRegion(), visit)) return false;
            areas.addSection(*section);
        }
        if (!std::ranges::all_of(areas.endStation(), visit)) return false;
    }
    return std::ranges::all_of(areas.endRegion(), visit);
}
