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
std::optional<LinkEnds> endsOf(const DrawnSection& section, uint32_t link) {
    std::optional<LinkEnds> ends;
    const auto offset = [&](uint32_t point) { return section.data.points()[point].y; };
    for (const uint32_t point : section.data.links()[link].pointIndices) {
        if (point >= section.data.pointCount()) continue;
        if (!ends) ends = {point, point};
        if (isLess(offset(point), offset(ends->left))) ends->left = point;
        if (isLess(offset(ends->right), offset(point))) ends->right = point;
    }
    return ends;
}

/// The place of a link in the order in which areas begin: from left to right, those above each other from below. One
/// that crosses the baseline of the assembly lies between those of both sides; an upright one there counts to the
/// right.
using PlaceInOrder = std::tuple<uint32_t, bool, double, double>;
PlaceInOrder placeInOrder(uint32_t line, const DrawnSection& section, const LinkEnds& ends) {
    const auto place = [&](uint32_t point) {
        const RvcSubassemblyPointData& at = section.data.points()[point];
        return CxGePoint2d{section.place.y + at.y, section.place.z + at.z};
    };
    const CxGePoint2d left = place(ends.left), right = place(ends.right);
    const bool isLeft = isLess(left.x, 0) && !isLess(0, right.x);
    const CxGePoint2d& inner = isLeft ? right : left;
    return {line, !isLeft, inner.x, inner.y};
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
    std::string_view code;
    PlaceInOrder place;
};

/// What one subassembly has drawn at a station, or several that take turns.
struct LinkCodeAreas::Side {
    DrawnSection section;
    const Drawn& first;                             // whose station is that of all
    std::vector<std::pair<Drawn*, uint32_t>> links; // by the subassemblies that drew them

    explicit Side(Drawn& drawn) : section(drawn.section), first(drawn) { addLinks(drawn); }
    void add(Drawn& drawn) {
        section.add(drawn.section);
        addLinks(drawn);
    }
    Swept::End endAt(uint32_t link, const LinkEnds& ends) const {
        const auto [drawn, number] = links[link];
        return {section.points[ends.left], section.points[ends.right], drawn, &drawn->areas[number]};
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
    const auto locate = [&](const PlacedSection::Point& point) { return section.locationOf(point); };
    now_.emplace(SubassemblyOnLine(section.line, section.subassembly),
                 Drawn{{section.group, {*section.data, section.origin, locate}},
                       section,
                       section.placement->station(),
                       section.placement->direction().inPlan(),
                       std::vector<uint32_t>(section.data->linkCount())});
}

std::vector<LinkCodeAreas::Swept> LinkCodeAreas::sweep() {
    std::vector<Swept> all;
    for (const std::vector<SubassemblyOnLine>& together : findTurns(before_, now_)) {
        Side before(before_.at(together[0])), now(now_.at(together[0]));
        for (const SubassemblyOnLine& further : std::span(together).subspan(1)) {
            before.add(before_.at(further));
            now.add(now_.at(further));
        }
        if (before.section.data.pointCount() > 0 && now.section.data.pointCount() > 0) addSwept(before, now, all);
    }
    std::ranges::stable_sort(all, {}, &Swept::place);
    return all;
}

void LinkCodeAreas::addSwept(const Side& before, const Side& now, std::vector<Swept>& all) {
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
    const auto ends = isMeant_(codes) && !way.isRemoved(link) ? endsOf(way.own.section, link) : std::nullopt;
    if (!ends) return {};
    const auto isMeant = [&](const std::string& code) { return isMeant_.codes().contains(code); };
    auto code = codes.end();
    if (partner != noIndex)
        code = std::ranges::find_if(codes, [&](const std::string& each) {
            return isMeant(each) && way.other.section.data.links()[partner].codes.contains(each);
        });
    if (code == codes.end()) code = std::ranges::find_if(codes, isMeant);
    Swept swept{way.own.endAt(link, *ends),
                {way.places[ends->left], way.places[ends->right], &way.other.first},
                *code,
                placeInOrder(way.own.links[link].first->placed.line, way.own.section, *ends)};
    if (const auto ofPartner = partner != noIndex ? endsOf(way.other.section, partner) : std::nullopt)
        if (const Swept::End end = way.other.endAt(partner, *ofPartner); !way.isDivided(link, end.left, end.right))
            swept.now = end;
    return swept;
}

std::vector<LinkCodeArea> LinkCodeAreas::endStation(const Part& part) {
    for (const Swept& swept : sweep())
        extend(swept, part);
    std::vector<LinkCodeArea> ended;
    std::erase_if(areas_, [&](auto& each) {
        if (extended_.contains(each.first)) return false;
        ended.push_back(std::move(each.second));
        return true;
    });
    extended_.clear();
    before_.swap(now_);
    now_.clear();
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
    const auto goesOn = before.area ? areas_.find(*before.area) : areas_.end();
    const bool isNew = goesOn == areas_.end() || goesOn->second.code != code;
    const uint32_t number = isNew ? next_++ : *before.area;
    LinkCodeArea& area = areas_[number];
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
    extended_.insert(number);
    if (now.area) *now.area = number;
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
