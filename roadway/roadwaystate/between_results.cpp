/*
 * Makes the cross-sections that lie between two computed results, at a given share of the way.
 * betweenResults first gives both results the same assembly structure, then draws each set of
 * subassemblies from both into DrawnSections and has a Transition blend them. The Transition rests
 * on SectionPairs, which tells which points, links and shapes correspond, and on placesInOther,
 * which finds a target for points without a partner. Blending happens in the coordinates of the
 * assembly; the last step brings the points back to those of their subassembly.
 */
#include "roadway/roadwaystate/between_results.h"

#include "platform/geometry/pairing.h"
#include "roadway/sections/hand_edits.h"
#include "roadway/sections/shape_boundary.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <unordered_map>
#include <utility>

namespace {

// The box lies across the alignment, offset by elevation; the station plays no part in pairing.
PlanBox reachOf(const RvcSubassemblyData&, const RvcSubassemblyPointData& point) {
    const CxGePoint2d place{point.y, point.z};
    return {place, place};
}
// Indices that name no point are skipped, so a link without a valid point gives an empty box.
PlanBox reachOf(const RvcSubassemblyData& section, const RvcSubassemblyLinkData& link) {
    PlanBox reach;
    for (const uint32_t index : link.pointIndices)
        if (const auto* point = section.point(index)) reach.add(reachOf(section, *point));
    return reach;
}
PlanBox reachOf(const RvcSubassemblyData& section, const RvcSubassemblyShapeData& shape) {
    PlanBox reach;
    for (const uint32_t index : shape.linkIndices)
        if (const auto* link = section.link(index)) reach.add(reachOf(section, *link));
    return reach;
}

/// Elements of both results that are to be paired in their order.
struct Rows {
    // Parallel lists: reachHere[i] belongs to here[i]. pairInOrder answers with positions in them,
    // which pair turns back into numbers of elements.
    std::vector<uint32_t> here, there;
    std::vector<PlanBox> reachHere, reachThere;

    void pair(SectionPairs::Partners& partners) const {
        for (const auto& [a, b] : pairInOrder(reachHere, reachThere))
            partners.join(here[a], there[b]);
    }
};

/// Gives the numbers of points or shapes in the order in which these lie: they were drawn in it.
template <class Element> auto orderOf(const std::vector<Element>& elements) {
    return std::views::iota(0u, static_cast<uint32_t>(elements.size()));
}
/// Gives the numbers of links in the order in which these lead on from each other. The rest of a link that a user has
/// split has the last number of all.
std::vector<uint32_t> orderOf(const std::vector<RvcSubassemblyLinkData>& links) {
    std::vector<uint32_t> order;
    for (uint32_t i = 0; i < links.size(); ++i) {
        const auto leadsHere = [&](uint32_t other) {
            const IndexList &from = links[other].pointIndices, &to = links[i].pointIndices;
            return !from.empty() && !to.empty() && from.back() == to.front();
        };
        // Searches the links placed so far. With links 0 from point 0 to 1, 1 from 2 to 3 and 2
        // from 1 to 2, link 2 goes in right after link 0, and the order is 0, 2, 1. Without a
        // predecessor the link goes to the end.
        const auto before = std::ranges::find_if(order, leadsHere);
        order.insert(before == order.end() ? before : std::next(before), i);
    }
    return order;
}

/// Pairs the elements with the same codes that have no partner yet.
template <class Element>
void pairByCodes(const RvcSubassemblyData& here, const RvcSubassemblyData& there, const std::vector<Element>& elements,
                 const std::vector<Element>& others, SectionPairs::Partners& partners) {
    // Each element falls into the group of its exact codes, so the groups do not overlap and the
    // order in which the map yields them has no effect on the pairs.
    std::unordered_map<CodeList, Rows> alike;
    for (const uint32_t i : orderOf(elements)) {
        if (partners.ofHere[i] != noIndex) continue;
        Rows& rows = alike[elements[i].codes];
        rows.here.push_back(i);
        rows.reachHere.push_back(reachOf(here, elements[i]));
    }
    for (const uint32_t i : orderOf(others)) {
        if (partners.ofThere[i] != noIndex) continue;
        Rows& rows = alike[others[i].codes];
        rows.there.push_back(i);
        rows.reachThere.push_back(reachOf(there, others[i]));
    }
    for (const auto& [codes, rows] : alike)
        rows.pair(partners);
}

} // namespace

// The order of the steps counts, since join keeps the first partner. Points come first because
// joinsSamePoints reads their partners; links follow by their points and then by codes; the pairs
// of links then yield further pairs of points. Shapes depend on none of these.
SectionPairs::SectionPairs(const RvcSubassemblyData& here, const RvcSubassemblyData& there)
    : points(here.pointCount(), there.pointCount()),
      links(here.linkCount(), there.linkCount()),
      shapes(here.shapeCount(), there.shapeCount()) {
    // With the same structure, numbers correspond directly and the search is spared. Equal counts
    // also keep the joins in range.
    if (areAlike(here, there)) {
        for (Partners* partners : {&points, &links, &shapes})
            for (uint32_t i = 0; i < partners->ofHere.size(); ++i)
                partners->join(i, i);
        return;
    }
    pairByCodes(here, there, here.points(), there.points(), points);
    // Several links can join the same two points, so a first pass insists on equal codes;
    // otherwise a link could take the partner that belongs to another. The second pass accepts
    // different codes.
    for (const bool byCodes : {true, false})
        for (uint32_t link = 0; link < here.linkCount(); ++link)
            for (uint32_t other = 0; other < there.linkCount(); ++other)
                if (joinsSamePoints(here.links()[link], there.links()[other]) &&
                    (!byCodes || here.links()[link].codes == there.links()[other].codes))
                    links.join(link, other);
    pairByCodes(here, there, here.links(), there.links(), links);
    joinLooseEnds(here, there);
    pairByCodes(here, there, here.shapes(), there.shapes(), shapes);
}

// Places and codes of points are not compared, just their number. Shared storage of links is taken
// to settle the shapes as well.
bool SectionPairs::areAlike(const RvcSubassemblyData& here, const RvcSubassemblyData& there) {
    const bool isShared = &here.links() == &there.links(); // as nearly always
    return here.pointCount() == there.pointCount() &&
           (isShared || (here.links() == there.links() && here.shapes() == there.shapes()));
}

// Keeps both lists inverse to each other, with at most one partner per element. A second attempt
// is ignored, so callers can offer pairs from the strongest reason to the weakest. Both numbers
// have to be in range.
void SectionPairs::Partners::join(uint32_t here, uint32_t there) {
    if (ofHere[here] != noIndex || ofThere[there] != noIndex) return;
    ofHere[here] = there;
    ofThere[there] = here;
}

// The points must correspond in the same order and number; a link drawn the opposite way does not
// match.
bool SectionPairs::joinsSamePoints(const RvcSubassemblyLinkData& link, const RvcSubassemblyLinkData& other) const {
    return std::ranges::equal(link.pointIndices, other.pointIndices, [this](uint32_t point, uint32_t next) {
        return point < points.ofHere.size() && points.ofHere[point] == next;
    });
}

/// Lets the ends of a link that have no partner go on as those of its partner: the slope of a fill ends in another
/// point than the one into which it leads in a cut.
void SectionPairs::joinLooseEnds(const RvcSubassemblyData& here, const RvcSubassemblyData& there) {
    for (uint32_t link = 0; link < links.ofHere.size(); ++link) {
        if (links.ofHere[link] == noIndex) continue;
        const auto &ends = here.links()[link].pointIndices, &others = there.links()[links.ofHere[link]].pointIndices;
        // Ends are matched by position, and just between links with equally many points. If a link
        // from 4 to 7 is paired with one from 4 to 9, points 7 and 9 become partners unless one
        // already has another.
        for (size_t i = 0; i < ends.size() && ends.size() == others.size(); ++i)
            if (ends[i] < here.pointCount() && others[i] < there.pointCount()) points.join(ends[i], others[i]);
    }
}

namespace {

CodeList commonCodes(const CodeList& codes, const CodeList& others) {
    // Otherwise the result keeps the order of the first list, and may be empty.
    if (codes == others) return codes;
    CodeList common;
    for (const std::string& code : codes)
        if (others.contains(code)) common.add(code);
    return common;
}

/// The place in the other result of a point that links join to just two others: as far on the way from one to the other
/// as it is here. None: it has other neighbours, or only one has a partner.
std::optional<CxGePoint3d> placeOnTheWay(uint32_t point, const DrawnSection& here, const DrawnSection& there,
                                         const std::vector<uint32_t>& partners) {
    // A neighbour is listed once per link, so two links between the same points count twice and
    // the point fails the test for exactly two.
    std::vector<uint32_t> neighbours;
    for (const RvcSubassemblyLinkData& link : here.data.links())
        if (std::ranges::count(link.pointIndices, point))
            for (const uint32_t other : link.pointIndices)
                if (other != point) neighbours.push_back(other);
    const auto isKnown = [&](uint32_t other) { return other < partners.size() && partners[other] != noIndex; };
    if (neighbours.size() != 2 || !std::ranges::all_of(neighbours, isKnown)) return {};
    const double before = here.points[point].distanceTo(here.points[neighbours[0]]),
                 behind = here.points[point].distanceTo(here.points[neighbours[1]]);
    // A point that coincides with both neighbours has no share of the way, and the division below
    // would be by zero.
    if (before + behind == 0) return {};
    const CxGePoint3d start = there.points[partners[neighbours[0]]], end = there.points[partners[neighbours[1]]];
    // A point 2 away from the first neighbour and 6 from the second gets the share 0.25; if their
    // partners lie 8 apart, it is placed 2 from the first.
    return start + (end - start) * (before / (before + behind));
}

} // namespace

// Gives one place per point of `here`, in three steps: from partners or the way between
// neighbours, then by spreading along links, and last from the origin of the subassembly.
// `partners` needs an entry for each point of `here`, so a call with swapped sections has to pass
// the opposite list.
CxGePoint3dArray placesInOther(const DrawnSection& here, const DrawnSection& there,
                               const std::vector<uint32_t>& partners) {
    std::vector<std::optional<CxGePoint3d>> places(partners.size());
    // A point stays together with that of another subassembly, to which no link leads: the foot of a slope with the end
    // of the ditch before it.
    const auto setPlace = [&](uint32_t point, const CxGePoint3d& place) {
        places[point] = place;
        for (uint32_t i = 0; i < places.size(); ++i)
            if (!places[i] && partners[i] == noIndex && here.owners[i] != here.owners[point] &&
                here.points[i].isEqualTo(here.points[point]))
                places[i] = place;
    };
    for (uint32_t i = 0; i < partners.size(); ++i)
        if (const auto place =
                partners[i] != noIndex ? there.points[partners[i]] : placeOnTheWay(i, here, there, partners))
            setPlace(i, *place);
    // Repeats until a pass places nothing new. Each repeated pass has placed at least one point,
    // so the loop ends.
    for (bool isFound = true; std::exchange(isFound, false);)
        for (const RvcSubassemblyLinkData& link : here.data.links()) {
            const auto known = std::ranges::find_if(
                link.pointIndices, [&](uint32_t point) { return point < places.size() && places[point]; });
            for (const uint32_t point : link.pointIndices) {
                if (known == link.pointIndices.end() || point >= places.size() || places[point]) continue;
                // The point falls onto the known one, and so does what hangs further out: in a
                // chain 3, 4, 5 with just 3 known, 4 and 5 both get its place. That makes a loose
                // part shrink into the point it hangs from.
                setPlace(point, *places[*known]);
                isFound = true;
            }
        }
    CxGePoint3dArray all;
    // What no link ties to a known point shrinks to where its subassembly hangs. The owner of a
    // point here indexes the origins there, so both sections have to be drawn from the same
    // subassemblies in the same order.
    for (size_t i = 0; i < places.size(); ++i)
        all.push_back(places[i].value_or(there.origins[here.owners[i]]));
    return all;
}

namespace {

/// Leads the cross-section of one subassembly over into that of the other result.
class Transition {
public:
    /// `share` is the part of the way from `here` to `there`.
    Transition(const DrawnSection& here, const DrawnSection& there, double share, LooseParts loose)
        : here_(here),
          there_(there),
          share_(share),
          loose_(loose),
          pairs_(here.data, there.data) {}

    /// Gives the section with its points in their places in the assembly.
    RvcSubassemblyData section() const {
        // Starts as a copy of `here`, so its numbers of points, links and shapes stay valid in the
        // pairs while the section is changed.
        RvcSubassemblyData section = here_.data;
        if (loose_ == LooseParts::shrink) section.clearMarks(); // solids have to know which links were split
        const CxGePoint3dArray places = placesInOther(here_, there_, pairs_.points.ofHere);
        for (uint32_t i = 0; i < section.pointCount(); ++i) {
            const CxGePoint3d from = here_.points[i];
            // A point at offset 10 with its target at 14 lies at 11 for a share of 0.25.
            section.point(i)->setLocation(from + (places[i] - from) * share_);
            const uint32_t partner = pairs_.points.ofHere[i];
            CodeList& codes = section.point(i)->codes;
            const CodeList common =
                partner != noIndex ? commonCodes(codes, there_.data.points()[partner].codes) : CodeList();
            // With nothing in common, shrinking parts keep their own codes, while LooseParts::end
            // leaves the point without codes. A point without a partner is treated the same way.
            if (!common.empty() || loose_ == LooseParts::end) codes = common;
        }
        for (uint32_t i = 0; i < pairs_.links.ofHere.size(); ++i) {
            const uint32_t partner = pairs_.links.ofHere[i];
            // Links without a partner are left for the steps below: they keep their codes when
            // shrinking and lose them otherwise.
            if (partner == noIndex || section.links()[i].codes == there_.data.links()[partner].codes) continue;
            const CodeList common = commonCodes(section.links()[i].codes, there_.data.links()[partner].codes);
            if (!common.empty() || loose_ == LooseParts::end) section.link(i)->codes = common;
        }
        if (loose_ == LooseParts::shrink) {
            addLooseOfThere(section);
            return section;
        }
        for (uint32_t i = 0; i < pairs_.links.ofHere.size(); ++i) // they stay, so that the others keep their numbers
            if (pairs_.links.ofHere[i] == noIndex) section.link(i)->codes.clear();
        // Goes from the last shape to the first, because removing one shifts the numbers behind it
        // and the pairs still use the old ones.
        for (uint32_t i = section.shapeCount(); i-- > 0;)
            if (!isClosedInBoth(i)) section.removeShape(i);
        return section;
    }

private:
    /// Whether a shape goes on, and is closed at both results: an open one has no solid.
    bool isClosedInBoth(uint32_t shape) const {
        const uint32_t partner = pairs_.shapes.ofHere[shape];
        return partner != noIndex && isClosed(here_, shape) && isClosed(there_, partner);
    }
    static bool isClosed(const DrawnSection& section, uint32_t shape) {
        return isClosedBoundary(section.data, section.data.shapes()[shape].linkIndices);
    }

    /// Adds what only the other result has.
    void addLooseOfThere(RvcSubassemblyData& section) const {
        // The roles are swapped here: the targets are the places in `here` for points of `there`.
        const CxGePoint3dArray places = placesInOther(there_, here_, pairs_.points.ofThere);
        // Both lists start with the partners, whose numbers hold in the section too, as it is a
        // copy of `here`. Entries that are still noIndex are filled in as elements are added.
        std::vector<uint32_t> points = pairs_.points.ofThere,
                              links = pairs_.links.ofThere; // their numbers in the section
        // Adds a point at its first use and returns the same number afterwards, so links that meet
        // in a point still meet in the section. An index out of range gives noIndex.
        const auto pointOf = [&](uint32_t index) {
            if (index >= points.size() || points[index] != noIndex)
                return index < points.size() ? points[index] : noIndex;
            // Loose parts of `there` grow as those of `here` shrink, hence 1 - share: a point at 8
            // with its target at 4 lies at 5 for a share of 0.25, and at 8 for a share of 1.
            const CxGePoint3d from = there_.points[index], place = from + (places[index] - from) * (1 - share_);
            points[index] = section.addPoint(place.x, place.y, place.z, "");
            section.point(points[index])->codes = there_.data.points()[index].codes;
            return points[index];
        };
        // Points with codes are added even if no link uses them; one without codes comes in just
        // when a link needs it.
        for (uint32_t i = 0; i < points.size(); ++i)
            if (!there_.data.points()[i].codes.empty()) pointOf(i);
        // Links come before shapes, since linkOf relies on their new numbers being in the list.
        for (uint32_t i = 0; i < links.size(); ++i) {
            if (links[i] != noIndex) continue;
            RvcSubassemblyLinkData link = there_.data.links()[i];
            for (uint32_t& point : link.pointIndices)
                point = pointOf(point);
            links[i] = section.addLink();
            section.setLink(links[i], link);
        }
        const auto linkOf = [&](uint32_t index) { return index < links.size() ? links[index] : noIndex; };
        for (uint32_t i = 0; i < pairs_.shapes.ofThere.size(); ++i) {
            const uint32_t partner = pairs_.shapes.ofThere[i]; // from which a user may have removed a link
            // A pair of shapes is normally done with already. The exception is one open in `here`
            // and closed in `there`: the closed outline then replaces the open one under the same
            // number.
            if (partner != noIndex && (isClosed(here_, partner) || !isClosed(there_, i))) continue;
            RvcSubassemblyShapeData shape = there_.data.shapes()[i];
            for (uint32_t& link : shape.linkIndices)
                link = linkOf(link);
            for (IndexList& hole : shape.innerLinkLists)
                for (uint32_t& link : hole)
                    link = linkOf(link);
            section.setShape(partner != noIndex ? partner : section.addShape(), shape);
        }
    }

    // Held by reference, so both sections have to outlive the Transition.
    const DrawnSection &here_, &there_;
    const double share_;
    const LooseParts loose_;
    const SectionPairs pairs_;
};

/// Gives the subassemblies that only another result has a place in this one: where they would hang.
void addPlaces(RvcRoadwayStateData& result, const RvcRoadwayStateData& other) {
    // Has to run for both results before anything looks up groups, since the functions below use
    // what findSubassembly returns without testing it.
    RvcAssemblyData structure = result.getAssemblyData();
    structure.addMissing(other.getAssemblyData());
    result.setAssemblyData(structure);
}

CxGeVector3d placeIn(const RvcRoadwayStateData& result, CxDbObjectId subassembly) {
    return result.subassemblyShift(subassembly).value_or(CxGeVector3d());
}

/// The elevation offset of a subassembly in a result. One that has no section there would have that of its group.
double elevationOffsetIn(const RvcRoadwayStateData& result, const RvcRoadwayStateData& other,
                         CxDbObjectId subassembly) {
    if (const auto* section = result.getSubassemblyData(subassembly)) return section->elevationOffset();
    const auto place = result.getAssemblyData().findSubassembly(subassembly);
    // Reads the section of the other result without a test, so at least one of the two must have a
    // section for the subassembly; betweenResults skips the others first.
    return result.elevationOffsetOfGroup(place.group->name)
        .value_or(other.getSubassemblyData(subassembly)->elevationOffset());
}

/// What subassemblies have drawn for a result.
DrawnSection drawnBy(const CxDbObjectIdArray& subassemblies, const RvcRoadwayStateData& result) {
    static const RvcSubassemblyData nothing;
    std::optional<DrawnSection> all;
    for (const CxDbObjectId id : subassemblies) {
        const RvcSubassemblyData* data = result.getSubassemblyData(id);
        const CxGeVector3d place = placeIn(result, id);
        // A subassembly without a section still adds its origin, through an empty drawing. Both
        // results therefore list the same origins in the same order, as placesInOther requires.
        DrawnSection drawn(data ? *data : nothing, place,
                           [&](const RvcSubassemblyPointData& point) { return point.position() + place; });
        if (all)
            all->add(drawn);
        else
            all = std::move(drawn);
    }
    // Needs at least one subassembly; the sets that findTurns makes are not empty.
    return *all;
}

/// The subassemblies of two results, those together that take turns.
std::vector<CxDbObjectIdArray> subassembliesOf(const RvcRoadwayStateData& before, const RvcRoadwayStateData& behind) {
    const CxDbObjectIdArray ids = before.getSubassemblyIds(); // what hangs from another one stands behind that
    std::map<const RvcAssemblySAGroup*, uint32_t> groups;
    std::vector<DrawnWhere> drawn;
    for (const CxDbObjectId id : ids) {
        // Groups get numbers in the order in which they first appear; a known group keeps its
        // number.
        const auto group = groups.try_emplace(before.getAssemblyData().findSubassembly(id).group, groups.size()).first;
        const auto isIn = [&](const RvcRoadwayStateData& result) {
            return result.of(id, false, [](const auto& section) { return section.pointCount() > 0; });
        };
        // The first half of the key is constant because both results share one assembly structure,
        // so the group alone tells them apart.
        drawn.push_back({{0, group->second}, isIn(before), isIn(behind)});
    }
    std::vector<CxDbObjectIdArray> all;
    for (const std::vector<size_t>& together : findTurns(drawn)) {
        CxDbObjectIdArray& added = all.emplace_back();
        for (const size_t place : together)
            added.push_back(ids[place]);
    }
    return all;
}

} // namespace

// Keeps two sets of coordinates: `data` stays as drawn, relative to `place`, while `points` holds
// the located ones. The owners start as 0, the index of the single origin.
DrawnSection::DrawnSection(const RvcSubassemblyData& drawn, const CxGeVector3d& hangsAt, const Locate& locate)
    : data(drawn),
      place(hangsAt),
      origins{locate({})},
      owners(drawn.pointCount()) {
    std::ranges::transform(drawn.points(), std::back_inserter(points), locate);
}

// The places have to match the points of `drawn` in number and order, since both are read by the
// same index.
DrawnSection::DrawnSection(const RvcSubassemblyData& drawn, const CxGeVector3d& hangsAt, const CxGePoint3d& origin,
                           CxGePoint3dArray places)
    : data(drawn),
      place(hangsAt),
      points(std::move(places)),
      origins{origin},
      owners(drawn.pointCount()) {}

void DrawnSection::add(const DrawnSection& other) {
    // Taken before anything is added, since these counts are what the numbers of the other section
    // move up by.
    const uint32_t firstPoint = data.pointCount(), firstLink = data.linkCount();
    const auto moveUp = [](IndexList& indices, uint32_t by) {
        for (uint32_t& index : indices)
            index += by;
    };
    for (RvcSubassemblyPointData point : other.data.points()) {
        // Makes the point relative to the place of this section: if the other hangs 3 further out,
        // its point at offset 1 is stored at 4.
        point.setLocation(point.position() + (other.place - place));
        *data.point(data.addPoint(0, 0)) = point;
    }
    for (RvcSubassemblyLinkData link : other.data.links()) {
        moveUp(link.pointIndices, firstPoint);
        data.setLink(data.addLink(), link);
    }
    for (RvcSubassemblyShapeData shape : other.data.shapes()) {
        moveUp(shape.linkIndices, firstLink);
        for (IndexList& hole : shape.innerLinkLists)
            moveUp(hole, firstLink);
        data.setShape(data.addShape(), shape);
    }
    // Runs before the origins are appended, as their old number is the shift: with one origin
    // here, owner 0 of the other becomes 1.
    for (const uint32_t owner : other.owners)
        owners.push_back(owner + static_cast<uint32_t>(origins.size()));
    points.insert(points.end(), other.points.begin(), other.points.end());
    origins.insert(origins.end(), other.origins.begin(), other.origins.end());
}

// Repeats on this section the splits that a user made in the links of the other, so that both have
// the same pieces to pair. It relies on a split appending one point and one link at the end of the
// lists.
void DrawnSection::divideLike(const DrawnSection& other) {
    const std::vector<RvcSubassemblyLinkData>& split = other.data.links();
    // The numbers from which on points and links come from splits: 6 points and 5 links with 2
    // splits give 4 and 3.
    const uint32_t firstPoint = other.data.pointCount() - splitCount(other.data),
                   firstLink = other.data.linkCount() - splitCount(other.data);
    // Nothing is split there, or the two differ even without their splits, so that numbers of
    // links would not correspond.
    if (split.size() == firstLink || data.pointCount() - splitCount(data) != firstPoint ||
        data.linkCount() - splitCount(data) != firstLink)
        return;
    for (uint32_t link = 0; link < firstLink; ++link) {
        if (split[link].pointIndices.size() < 2 || data.links()[link].pointIndices.size() < 2) continue;
        std::vector<uint32_t> way{split[link].pointIndices[0], split[link].pointIndices[1]}; // of the whole link
        // An added point leads to the rest of its link, which has the same place among the added
        // ones. With 4 and 3 as first numbers, link 1 from 1 to 4 leads on to link 3 and its end
        // 2: the way is 1, 4, 2. The bound on the length stops a way that runs in circles.
        while (way.back() >= firstPoint && way.back() < other.data.pointCount() && way.size() <= split.size())
            way.push_back(split[firstLink + way.back() - firstPoint].pointIndices[1]);
        const uint32_t start = way.front(), end = way.back();
        // Leaves out links that are whole there, that do not end in original points, or that join
        // other points here, as one already split here does.
        if (way.size() == 2 || std::max(start, end) >= firstPoint || data.links()[link].pointIndices[0] != start ||
            data.links()[link].pointIndices[1] != end)
            continue;
        double length = 0, passed = 0;
        for (size_t i = 1; i < way.size(); ++i)
            length += other.points[way[i - 1]].distanceTo(other.points[way[i]]);
        for (size_t i = 1; i + 1 < way.size(); ++i) {
            passed += other.points[way[i - 1]].distanceTo(other.points[way[i]]);
            // The share is measured along the divided link of the other section; with no length,
            // the new points fall on the start.
            const double share = length > 0 ? passed / length : 0;
            const auto between = [&](const CxGePoint3d& from, const CxGePoint3d& to) {
                return from + (to - from) * share;
            };
            // The first split cuts the link itself, each further one the rest, which the split
            // before it appended as the last link. So the points follow from start to end.
            RvcSubassemblyPointData& added = *data.point(data.splitLink(i == 1 ? link : data.linkCount() - 1, ""));
            added.codes = other.data.points()[way[i]].codes;
            added.setLocation(between(data.points()[start].position(), data.points()[end].position()));
            // `points` and `owners` grow along with the points of `data`, or their indices would
            // no longer agree.
            points.push_back(between(points[start], points[end]));
            owners.push_back(owners[start]);
        }
    }
}

// Puts together the subassemblies of a group that are drawn in just one result, if another of the
// group is drawn in just the other one. With A before, B behind and C in both, the sets are A with
// B, and C alone. A subassembly that vanishes without a counterpart stays alone too.
std::vector<std::vector<size_t>> findTurns(std::span<const DrawnWhere> subassemblies) {
    const auto takesTurns = [&](const DrawnWhere& each) {
        return each.before != each.behind && std::ranges::any_of(subassemblies, [&](const DrawnWhere& other) {
                   return other.group == each.group && other.before == each.behind && other.behind == each.before;
               });
    };
    std::vector<std::vector<size_t>> all;
    std::map<std::pair<uint32_t, uint32_t>, size_t> changing; // by their group
    for (size_t i = 0; i < subassemblies.size(); ++i) {
        const size_t next = all.size();
        // The first of a group that takes turns opens a set and notes its number; later ones find
        // that number and join it.
        const size_t together =
            takesTurns(subassemblies[i]) ? changing.try_emplace(subassemblies[i].group, next).first->second : next;
        if (together == next) all.emplace_back();
        all[together].push_back(i);
    }
    return all;
}

// Both results are taken by value because addPlaces changes them.
RvcRoadwayStateData betweenResults(RvcRoadwayStateData before, RvcRoadwayStateData behind, double share,
                                   LooseParts loose) {
    addPlaces(before, behind);
    addPlaces(behind, before);
    RvcRoadwayStateData result;
    result.setAssemblyData(before.getAssemblyData());
    result.set(RvcRoadwayStateData::usesRunParams, before.has(RvcRoadwayStateData::usesRunParams));
    for (const CxDbObjectIdArray& together : subassembliesOf(before, behind)) {
        const CxDbObjectId id = together.front();
        DrawnSection from = drawnBy(together, before);
        const DrawnSection to = drawnBy(together, behind);
        from.divideLike(to);
        // A set of several takes turns, so none of its members counts as drawn in both, even if
        // the set as a whole has points on either side.
        const bool isInBoth = together.size() == 1 && from.data.pointCount() > 0 && to.data.pointCount() > 0;
        if ((!before.getSubassemblyData(id) && !behind.getSubassemblyData(id)) ||
            (loose == LooseParts::end && !isInBoth))
            continue;
        // The side with more points serves as the base, whose numbers the section keeps. Swapping
        // the sides mirrors the share: 0.25 of the way forwards is 0.75 of the way back.
        const bool isReversed = to.data.pointCount() > from.data.pointCount();
        RvcSubassemblyData section = isReversed ? Transition(to, from, 1 - share, loose).section()
                                                : Transition(from, to, share, loose).section();
        section.setElevationOffset(
            std::lerp(elevationOffsetIn(before, behind, id), elevationOffsetIn(behind, before, id), share));
        const CxGeVector3d place = placeIn(result, id);
        // The blended points are in the coordinates of the assembly; without this step the shift
        // of the subassembly would count twice once the result is placed.
        for (uint32_t i = 0; i < section.pointCount(); ++i)
            section.point(i)->setLocation(section.point(i)->position() - place);
        // A set is stored as a whole under its first subassembly; the others of the set get no
        // section in the result.
        result.setSubassemblyData(id, std::move(section));
    }
    return result;
}
