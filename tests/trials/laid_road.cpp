/*
 * Turns the links of a corridor that carry a given code into strips between neighbouring
 * cross-sections, and tells for a place in plan between which elevations the road must lie there.
 * The constructor walks the cross-sections of each region, and lay() joins each two neighbours:
 * link by link where they are alike, otherwise by thin strips beside both, with the ground between
 * them noted as changing and unknown. The queries only read the lists filled there. Nearly all of
 * them rest on layerOf(), which gives the band of elevations a strip allows at a place, or nothing
 * where the strip does not reach.
 */
#include "tests/trials/laid_road.h"

#include "platform/geometry/plan_box.h"
#include "platform/geometry/polygon.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <utility>

namespace {

constexpr double near = 0.002;       // so far beside a strip a place may be taken for one on it
constexpr double onSection = 0.0003; // a border may lie 0.2 mm before a station
constexpr double beside = 0.008;     // so far a road is known beside a cross-section behind which it changes
constexpr double rounding = 1e-3;    // "to a millimetre"

/// The place of a triangle that is nearest to another one in plan, with its elevation; and how steep it is.
struct Foot {
    // Distance is measured in plan and is 0 inside the triangle. Steepness is the rise per unit of
    // plan distance, or 1e9 where the triangle is too thin to have a slope.
    double distance, elevation, steepness;
};

// Inside the triangle or on its edge the elevation is interpolated from all three corners.
// Elsewhere the nearest point of the three sides is taken, with the elevation interpolated along
// that side.
Foot footOn(const std::array<CxGePoint3d, 3>& corners, const CxGePoint2d& place) {
    const auto& [a, b, c] = corners;
    const PlanVector ab = b.inPlan() - a.inPlan(), ac = c.inPlan() - a.inPlan(), ap = place - a.inPlan();
    const double area = ab.cross(ac), longest = std::max({ab.length(), ac.length(), (ab - ac).length(), 1e-9});
    double steepness = 1e9;
    // The cross product is the longest side times the height above it, so this asks whether the
    // triangle is wider than 1e-6. Thinner ones are treated as lines, which also keeps the
    // divisions below away from zero.
    if (std::abs(area) > 1e-6 * longest) {
        // u and v are the weights of b and c, and a has the rest. With u = 0.25, v = 0.5 and
        // elevations 10, 12 and 11 the result is 10 + 0.5 + 0.5 = 11.
        const double u = ap.cross(ac) / area, v = ab.cross(ap) / area;
        const PlanVector gradient{((b.z - a.z) * ac.y - (c.z - a.z) * ab.y) / area,
                                  ((c.z - a.z) * ab.x - (b.z - a.z) * ac.x) / area};
        steepness = gradient.length();
        if (u >= 0 && v >= 0 && u + v <= 1) return {0, a.z + u * (b.z - a.z) + v * (c.z - a.z), steepness};
    }
    Foot best{1e9, 0, steepness};
    for (size_t i = 0; i < 3; ++i) {
        const CxGePoint3d &from = corners[i], &to = corners[(i + 1) % 3];
        const PlanVector along = to.inPlan() - from.inPlan();
        const double square = along.dot(along);
        // Clamping keeps the foot between the ends of the side. A side without length in plan gets
        // share 0, that is its first corner, instead of a division by zero.
        const double share = square > 0 ? std::clamp(along.dot(place - from.inPlan()) / square, 0.0, 1.0) : 0;
        const double distance = (from.inPlan() + along * share).distanceTo(place);
        if (distance < best.distance) best = {distance, std::lerp(from.z, to.z, share), steepness};
    }
    return best;
}

// Giving the second end twice makes a triangle without area, so footOn() goes straight to the
// sides and measures to the piece from one end to the other, not to the endless line.
double distanceTo(const CxGePoint3d& from, const CxGePoint3d& to, const CxGePoint2d& place) {
    return footOn({from, to, to}, place).distance;
}

// Walks round the outline and notes to which side each corner turns; turning both ways means a
// dent or sides that cross. Nearly straight corners, within 1e-9, count for neither side.
bool isConvex(const CxGePoint2dArray& outline) {
    bool turnsLeft = false, turnsRight = false;
    for (size_t i = 0, count = outline.size(); i < count; ++i) {
        const PlanVector to = outline[(i + 1) % count] - outline[i], on = outline[(i + 2) % count] - outline[i];
        turnsLeft |= to.cross(on) > 1e-9;
        turnsRight |= to.cross(on) < -1e-9;
    }
    return !turnsLeft || !turnsRight;
}

} // namespace

// Low and high are the box in plan round all four corners. layerOf() and doOverlap() use it to
// drop distant strips early, so it has to be made anew if a corner changes.
LaidRoad::Strip LaidRoad::strip(const Link& before, const Link& behind) {
    Strip strip{before, behind, before.from.inPlan(), before.from.inPlan()};
    for (const CxGePoint3d& place : {before.to, behind.from, behind.to}) {
        strip.low = {std::min(strip.low.x, place.x), std::min(strip.low.y, place.y)};
        strip.high = {std::max(strip.high.x, place.x), std::max(strip.high.y, place.y)};
    }
    return strip;
}

// Fills the lists of the object region by region. Cross-sections are joined only within one
// region, never across a border, because the list of sections starts afresh for each region.
LaidRoad::LaidRoad(const RvcDbCorridor& corridor, std::string_view code) {
    for (const CorridorBaseline& baseline : corridor.imp().baselines) {
        const std::vector<uint32_t> startOwners = baseline.startOwners();
        for (uint32_t region = 0; region < baseline.regions.size(); ++region) {
            const bool isBehindBorder = startOwners[region] != region;
            const CorridorRegion& before = baseline.regions[startOwners[region]];
            // The last station of the region before is the border. One offset baseline there with
            // a station at it is enough, whichever line it belongs to.
            const auto reachesBorder = [&](const OffsetBaseline& path) {
                return path.stationValues.contains(before.stationData().rbegin()->first);
            };
            const bool hasPathBefore = isBehindBorder && std::ranges::any_of(before.offsetBaselines, reachesBorder);
            std::vector<Section> sections;
            SectionWalk walk(baseline, region);
            walk.includeMissing();
            while (walk.nextStation()) {
                Section& added = sections.emplace_back(Section{walk.station()});
                while (const PlacedSection* placed = walk.nextSection()) {
                    // Places are collected for subassemblies without the wanted code too:
                    // continuationOf() falls back on them where a line has no such links, and
                    // lay() draws the unknown area round them.
                    added.places[placed->line].push_back(placed->locationOf({}));
                    for (const RvcSubassemblyPointData& point : placed->data->points())
                        added.places[placed->line].push_back(placed->locationOf(point));
                    added.ways[placed->line] = placed->placement->direction();
                    const Row::key_type key(placed->line, placed->subassembly);
                    // A link of several points is cut into pieces between neighbouring points:
                    // three points give the pieces 0-1 and 1-2, a single point gives none.
                    for (const RvcSubassemblyLinkData& link : placed->data->links())
                        if (link.codes.contains(code))
                            for (size_t i = 1; i < link.pointIndices.size(); ++i)
                                added.links[key].push_back(
                                    {placed->locationOf(*placed->data->point(link.pointIndices[i - 1])),
                                     placed->locationOf(*placed->data->point(link.pointIndices[i]))});
                    // Counts are stored just for keys that have links, so both maps hold the same
                    // keys. areAlike() depends on that, as it compares keys through the counts
                    // alone.
                    if (added.links.contains(key)) added.pointCounts[key] = placed->data->pointCount();
                }
            }
            for (size_t i = 0; i < sections.size(); ++i) {
                for (const auto& [line, way] : sections[i].ways)
                    if (const auto whole = wholeOf(sections[i], line)) {
                        // The first cross-section of a region has none before it and is paired
                        // with itself. That strip has no length, but layerOf() still finds places
                        // within 2 mm of it.
                        const auto before = i > 0 ? wholeOf(sections[i - 1], line) : std::nullopt;
                        wholes_.push_back(strip(before.value_or(*whole), *whole));
                    }
                if (i > 0) lay(sections[i - 1], sections[i], isBehindBorder && i == 1);
                for (const auto& [key, links] : sections[i].links) {
                    const bool isPath = key.first > 0;
                    if (i == 0 && isBehindBorder && (!isPath || hasPathBefore)) continue;
                    for (size_t link = 0; link < links.size(); ++link)
                        if (isPassed(sections, i, key, link)) sections_.push_back(links[link]);
                }
            }
        }
    }
}

// Equal here means the same subassemblies on the same lines, with as many points and as many link
// pieces each; where they lie does not matter. Only then may lay() pair links by their index.
bool LaidRoad::areAlike(const Section& a, const Section& b) {
    const auto haveAsMany = [](const auto& one, const auto& other) { return one.second.size() == other.second.size(); };
    return a.pointCounts == b.pointCounts && std::ranges::equal(a.links, b.links, haveAsMany);
}

// Finds what a link may go on to, from the most exact match to the loosest: the link with the same
// index, else all links of the same subassembly, else all links on the line, else its bare places
// as links without length. The result is empty if the line is absent from the next cross-section.
std::vector<LaidRoad::Link> LaidRoad::continuationOf(const Section& next, const Row::key_type& key, size_t place,
                                                     size_t count) {
    const auto same = next.links.find(key);
    if (same != next.links.end()) return same->second.size() == count ? std::vector{same->second[place]} : same->second;
    std::vector<Link> all;
    for (const auto& [other, links] : next.links)
        if (other.first == key.first) all.insert(all.end(), links.begin(), links.end());
    if (const auto places = next.places.find(key.first); all.empty() && places != next.places.end())
        for (const CxGePoint3d& place : places->second)
            all.push_back({place, place});
    return all;
}

// A link is passed if the road leaves it to opposite sides towards the two neighbours. With the
// link along x, one neighbour at y = -5 and the other at y = 5, the sides have opposite signs and
// it counts; if both lie at y = 5 the road turns back and it does not. At the end of a road one
// neighbour is enough.
bool LaidRoad::isPassed(const std::vector<Section>& sections, size_t number, const Row::key_type& key, size_t place) {
    const std::vector<Link>& own = sections[number].links.at(key);
    const Link& link = own[place];
    const PlanVector along = link.to.inPlan() - link.from.inPlan();
    double last = 0;
    // For the first cross-section number - 1 wraps round to the largest size_t, which the test
    // against the size then skips.
    for (const size_t neighbour : {number - 1, number + 1}) {
        if (neighbour >= sections.size()) continue;
        const std::vector<Link> next = continuationOf(sections[neighbour], key, place, own.size());
        if (next.empty()) continue;
        double side = 0; // on which they lie
        for (const Link& each : next)
            for (const CxGePoint3d& end : {each.from, each.to}) {
                // In tight bends many sections end in one place.
                if (end.distanceTo(link.from) < 1e-6 || end.distanceTo(link.to) < 1e-6) continue;
                // This is the signed distance from the endless line through the link. Ends within
                // 2 mm of that line, or on different sides of it, leave no clear direction, so the
                // link is not passed.
                const double here = along.cross(end.inPlan() - link.from.inPlan()) / along.length();
                if (std::abs(here) <= near || here * side < 0) return false;
                side = here;
            }
        // Side is still 0 if all ends coincide with those of the link; then the road does not go
        // on here at all.
        if (side == 0 || side * last > 0) return false;
        last = side;
    }
    return true;
}

// Between alike cross-sections the links are paired into full strips. Otherwise the surface is
// known only right beside each of the two, and the rest goes to changing_ and unknown_.
void LaidRoad::lay(const Section& before, const Section& behind, bool beginsRegion) {
    if (areAlike(before, behind)) {
        for (const auto& [key, links] : before.links)
            for (size_t i = 0; i < links.size(); ++i) {
                strips_.push_back(strip(links[i], behind.links.at(key)[i]));
                strips_.back().beginsRegion = beginsRegion;
            }
        return;
    }
    // Half the length keeps the two thin strips from reaching past each other: stations 0.01 apart
    // get 0.005 each, stations 1 apart get the full 0.008.
    const double length = behind.station - before.station, way = std::min(beside, length / 2);
    thicken(before, behind, way);
    thicken(behind, before, -way);
    // Here the whole width, from the outermost left to the outermost right, stands for the road
    // between the two, as single links cannot be paired. Lines with links on just one of them are
    // left out.
    for (const auto& [line, along] : before.ways) {
        const auto from = wholeOf(before, line), to = wholeOf(behind, line);
        if (from && to) changing_.push_back(strip(*from, *to));
    }
    CxGePoint2dArray around;
    for (const Section* section : {&before, &behind})
        for (const auto& [line, places] : section->places)
            std::ranges::transform(places, std::back_inserter(around), &CxGePoint3d::inPlan);
    // Empty lists must stay out, because at() takes the first corner of each without asking.
    if (!around.empty()) unknown_.push_back(around);
}

// Makes a short strip from each link by moving it along the direction of its line; a negative way
// goes back towards the cross-section before. How far the true surface may have shifted sideways
// meanwhile is kept as drift.
void LaidRoad::thicken(const Section& section, const Section& next, double way) {
    for (const auto& [key, links] : section.links) {
        // A path that ends here does not go on towards the next cross-section.
        const auto isOnLine = [&](const auto& other) { return other.first.first == key.first; };
        if (std::ranges::none_of(next.links, isOnLine)) continue;
        const CxGeVector3d& along = section.ways.at(key.first);
        const PlanVector onwards = along.inPlan() * (way < 0 ? -1 : 1);
        double left = PlanBox::nowhere, right = -PlanBox::nowhere; // how far both reach
        double here = -PlanBox::nowhere, there = PlanBox::nowhere; // where this one ends, and where the next one begins
        for (const Section* each : {&section, &next})
            for (const auto& [other, all] : each->links)
                for (const Link& link : all)
                    for (const CxGePoint3d& end : {link.from, link.to}) {
                        if (other.first != key.first) continue;
                        const PlanVector place = end.inPlan() - CxGePoint2d();
                        // The cross product with the direction grows to the right, so the smallest
                        // is the leftmost place and the largest the rightmost.
                        left = std::min(left, place.cross(along.inPlan()));
                        right = std::max(right, place.cross(along.inPlan()));
                        if (each == &section)
                            here = std::max(here, place.dot(onwards));
                        else
                            there = std::min(there, place.dot(onwards));
                    }
        // In a tight bend cross-sections end in one place, or cross each other: there the road does not go on at all.
        constexpr double least = 1e-6;
        // Drift is the sideways shift possible per unit of way onwards. A width of 10 with 5
        // between the cross-sections gives 2, so 1 mm away from the section a point may be 2 mm
        // aside. Where the sections touch or cross, the floor of 1e-6 makes drift huge: layerOf()
        // then allows the full range of heights of each triangle and is no longer sure.
        const double drift = (right - left) / std::max(there - here, least);
        for (const Link& link : links) {
            strips_.push_back(strip(link, {link.from + along * way, link.to + along * way}));
            strips_.back().drift = drift;
            strips_.back().isThin = true;
        }
    }
}

// The link from the leftmost to the rightmost end of all links on a line, seen along its
// direction. It is empty if the line has no links with the code here.
std::optional<LaidRoad::Link> LaidRoad::wholeOf(const Section& section, uint32_t line) {
    const auto way = section.ways.find(line);
    std::vector<CxGePoint3d> places;
    for (const auto& [key, links] : section.links)
        if (key.first == line)
            for (const Link& link : links)
                places.insert(places.end(), {link.from, link.to});
    if (places.empty() || way == section.ways.end()) return {};
    const auto [left, right] = std::ranges::minmax_element(places, {}, [&](const CxGePoint3d& place) {
        // Taking the first place as origin does not change the order, but keeps the numbers small
        // when coordinates are large.
        return (place - places.front()).inPlan().cross(way->second.inPlan());
    });
    return Link{*left, *right};
}

// For a place right on a cross-section, between the ends of a link. Within 2 mm of an end there is
// no answer, as the neighbouring link could be meant.
std::optional<LaidRoad::Layer> LaidRoad::layerOf(const Link& onSection, const CxGePoint2d& place) {
    const CxGePoint3d &from = onSection.from, &to = onSection.to;
    const Foot foot = footOn({from, to, to}, place);
    constexpr double exactly = 1e-8;
    if (foot.distance > exactly || from.inPlan().distanceTo(place) < near || to.inPlan().distanceTo(place) < near)
        return {};
    // The slack grows with the slope, since a millimetre sideways changes the height too: a rise
    // of 0.5 over 2 gives 1.25 mm. The length cannot be 0 here, because the place is on the link
    // and yet 2 mm from both ends.
    const double slack = rounding * (1 + std::abs(to.z - from.z) / from.planDistanceTo(to));
    return Layer{foot.elevation - slack, foot.elevation + slack, true, true, true};
}

// Gathers the elevations from all triangles the strip can be split into, then widens the band
// where the surface is less certain. The flags tell how far a caller may rely on it.
std::optional<LaidRoad::Layer> LaidRoad::layerOf(const Strip& strip, const CxGePoint2d& place) {
    if (place.x < strip.low.x - near || place.x > strip.high.x + near || place.y < strip.low.y - near ||
        place.y > strip.high.y + near)
        return {};
    const CxGePoint3d &a = strip.before.from, &b = strip.before.to, &c = strip.behind.from, &d = strip.behind.to;
    const double toBefore = distanceTo(a, b, place), toBehind = distanceTo(c, d, place);
    const double drift = strip.drift * toBefore;
    std::optional<Layer> layer;
    double lowest = PlanBox::nowhere, highest = -PlanBox::nowhere, away = near;
    // Four corners can be split along either diagonal, b-c or a-d, and the first two triangles
    // belong to one, the last two to the other. Both are tried, so the band holds whichever
    // surface was built.
    const std::array<std::array<CxGePoint3d, 3>, 4> triangles{{{a, b, c}, {b, d, c}, {a, b, d}, {a, d, c}}};
    for (const auto& triangle : triangles) {
        const Foot foot = footOn(triangle, place);
        if (foot.distance > near) continue;
        away = std::min(away, foot.distance);
        // Rounding, the distance to the triangle and the drift are all shifts in plan, which the
        // slope turns into height. With slope 0.5, 2 mm beside and no drift this is 1 + 0.5 * (1 +
        // 2) = 2.5 mm. The limits below cap it at the heights of the corners, which matters for
        // thin triangles with steepness 1e9.
        const double slack = rounding + foot.steepness * (rounding + foot.distance + drift);
        const double low = std::min({triangle[0].z, triangle[1].z, triangle[2].z}) - rounding,
                     high = std::max({triangle[0].z, triangle[1].z, triangle[2].z}) + rounding;
        const Layer found{std::max(foot.elevation - slack, low), std::min(foot.elevation + slack, high)};
        lowest = std::min(lowest, foot.elevation);
        highest = std::max(highest, foot.elevation);
        if (!layer) layer = found;
        layer->low = std::min(layer->low, found.low);
        layer->high = std::max(layer->high, found.high);
    }
    if (!layer) return {};
    // Before is taken forwards and behind backwards, so the outline runs round the strip; in
    // another order its sides would cross.
    const CxGePoint2dArray outline{a.inPlan(), b.inPlan(), d.inPlan(), c.inPlan()};
    if (isConvex(outline)) {
        // A line crosses a twisted strip in a curve, for which people see a straight piece.
        layer->low -= highest - lowest;
        layer->high += highest - lowest;
    } else { // beside a sharp corner it may be folded
        layer->low = std::min({a.z, b.z, c.z, d.z}) - rounding;
        layer->high = std::max({a.z, b.z, c.z, d.z}) + rounding;
    }
    const bool beginsHere = strip.beginsRegion && toBefore <= near; // a surface still climbs to it from the border
    layer->isSure = !beginsHere;
    layer->isOnSection = std::min(toBefore, toBehind) <= onSection;
    // On a tie between the two cross-sections the one behind wins. Its ends are left out, as other
    // strips may meet there.
    layer->endsHere = layer->isOnSection && !beginsHere && toBehind <= toBefore &&
                      c.inPlan().distanceTo(place) > near && d.inPlan().distanceTo(place) > near;
    constexpr double exactly = 1e-6;
    // In the seam means on the cross-section behind, yet outside all triangles by more than 1e-6.
    layer->isInSeam = layer->endsHere && away > exactly;
    for (const CxGePoint3d& end : {c, d}) // from there the surface may climb already
        if (layer->isInSeam && end.inPlan().distanceTo(place) < beside) {
            layer->low = std::min(layer->low, end.z - rounding);
            layer->high = std::max(layer->high, end.z + rounding);
        }
    // Sure only if the place could move this far along both axes, either way, without leaving the
    // strip. Near its sides a neighbouring strip may apply instead.
    const double margin = near + drift;
    for (const PlanVector& way : {PlanVector{margin, 0}, {-margin, 0}, {0, margin}, {0, -margin}})
        layer->isSure = layer->isSure && RvcGeUtils::isInPolygon(place + way, outline);
    return layer;
}

// Several layers are usual, for instance where strips meet or the road crosses itself; they are
// returned unmerged.
LaidRoad::Answer LaidRoad::at(const CxGePoint2d& place) const {
    Answer answer;
    for (const Strip& strip : strips_)
        if (const auto layer = layerOf(strip, place)) answer.layers.push_back(*layer);
    for (const Link& link : sections_)
        if (const auto layer = layerOf(link, place)) answer.layers.push_back(*layer);
    for (const CxGePoint2dArray& around : unknown_) {
        CxGePoint2d low = around.front(), high = low;
        for (const CxGePoint2d& corner : around) {
            low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
            high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
        }
        // The box round the places is widened by 1 on each side, so unknown covers more than the
        // ground between the cross-sections.
        answer.isUnknown |= place.x > low.x - 1 && place.x < high.x + 1 && place.y > low.y - 1 && place.y < high.y + 1;
    }
    return answer;
}

bool LaidRoad::isBetweenEnds(const CxGePoint2d& place) const {
    return std::ranges::any_of(wholes_, [&](const Strip& whole) { return layerOf(whole, place).has_value(); });
}

// Looks at the middle of each strip for another strip whose band of elevations does not touch its
// own. Overlaps that miss the middle, or lie at the same height, are not found here.
bool LaidRoad::liesOverItself() const {
    return std::ranges::any_of(strips_, [&](const Strip& strip) {
        CxGePoint3d middle;
        for (const CxGePoint3d& corner : {strip.before.from, strip.before.to, strip.behind.from, strip.behind.to})
            middle = middle + (corner - CxGePoint3d()) * 0.25;
        const auto own = layerOf(strip, middle.inPlan());
        return own && std::ranges::any_of(strips_, [&](const Strip& other) {
                   const auto layer = layerOf(other, middle.inPlan());
                   return layer && (layer->high < own->low || layer->low > own->high);
               });
    });
}

// For breaklines only strips at the place itself are looked at, otherwise also those whose box is
// nearer than the widest link there. Off the road the width is 0 and no strip is near, so the
// answer is false.
bool LaidRoad::liesOverItselfAround(const CxGePoint2d& place, bool areBreaklines) const {
    const double distance = areBreaklines ? 0 : widthAt(place);
    return std::ranges::any_of(strips_, [&](const Strip& strip) {
        const bool isNear = distance > 0 ? PlanBox{strip.low, strip.high}.distanceTo(place) < distance
                                         : layerOf(strip, place).has_value();
        const auto isOver = [&](const Strip& other) { return doOverlap(strip, other) || meetsAtStep(strip, other); };
        return isNear &&
               (std::ranges::any_of(strips_, isOver) || (!strip.isThin && std::ranges::any_of(changing_, isOver)));
    });
}

// True if a corner of the other strip lies within this one in plan but outside its band of
// elevations. A corner on exactly one of its cross-sections is excused if the other link runs
// along that same cross-section.
bool LaidRoad::meetsAtStep(const Strip& strip, const Strip& other) {
    // The next strip of the road, and the first one behind a border, have their corners on a cross-section of this one.
    const auto goesOnAt = [](const Link& section, const Link& link) {
        const PlanVector along = link.to.inPlan() - link.from.inPlan();
        return std::ranges::all_of(std::array{section.from, section.to}, [&](const CxGePoint3d& end) {
            // Multiplying by the length instead of dividing lets a link without length pass, with
            // 0 <= 0.
            return std::abs(along.cross(end.inPlan() - link.from.inPlan())) <= near * along.length();
        });
    };
    return std::ranges::any_of(std::array{other.before, other.behind}, [&](const Link& link) {
        return std::ranges::any_of(std::array{link.from, link.to}, [&](const CxGePoint3d& corner) {
            const auto isOn = [&](const Link& section) {
                return distanceTo(section.from, section.to, corner.inPlan()) <= near;
            };
            const auto layer = layerOf(strip, corner.inPlan());
            if (!layer || (corner.z >= layer->low && corner.z <= layer->high)) return false;
            return isOn(strip.before) == isOn(strip.behind) ||
                   !goesOnAt(isOn(strip.before) ? strip.before : strip.behind, link);
        });
    });
}

// The longest single link of the strips at the place, not the width of the whole road; 0 if there
// is no strip.
double LaidRoad::widthAt(const CxGePoint2d& place) const {
    double widest = 0;
    for (const Strip& strip : strips_)
        if (layerOf(strip, place))
            for (const Link& link : {strip.before, strip.behind})
                widest = std::max(widest, link.from.planDistanceTo(link.to));
    return widest;
}

// Tells whether two strips share ground in plan, whatever their heights. Neighbours that merely
// touch along a side must not count, hence the millimetre that is ignored throughout.
bool LaidRoad::doOverlap(const Strip& a, const Strip& b) {
    constexpr double least = 0.001;
    if (&a == &b || a.low.x > b.high.x - least || b.low.x > a.high.x - least || a.low.y > b.high.y - least ||
        b.low.y > a.high.y - least)
        return false;
    const auto cornersOf = [](const Strip& strip) {
        return CxGePoint2dArray{strip.before.from.inPlan(), strip.before.to.inPlan(), strip.behind.to.inPlan(),
                                strip.behind.from.inPlan()};
    };
    const CxGePoint2dArray one = cornersOf(a), other = cornersOf(b);
    // Only the sign of the result has a meaning; 0 stands for a place within a millimetre of the
    // line.
    const auto sideOf = [](const CxGePoint2d& from, const CxGePoint2d& to, const CxGePoint2d& place) {
        const double length = from.distanceTo(to), side = (to - from).cross(place - from);
        return std::abs(side) > least * length ? side : 0;
    };
    for (size_t i = 0; i < 4; ++i)
        for (size_t j = 0; j < 4; ++j) {
            const CxGePoint2d &from = one[i], &to = one[(i + 1) % 4], &start = other[j], &end = other[(j + 1) % 4];
            // Two sides cross if each has its ends clearly on both sides of the other. A product
            // of 0, from an end on the line, is no crossing.
            if (sideOf(from, to, start) * sideOf(from, to, end) < 0 &&
                sideOf(start, end, from) * sideOf(start, end, to) < 0)
                return true;
        }
    // Two that end on the same cross-sections may reach into each other without any sides that cross.
    const auto middleOf = [](std::initializer_list<CxGePoint2d> places) {
        CxGePoint2d middle;
        for (const CxGePoint2d& place : places)
            middle = middle + (place - CxGePoint2d()) * (1.0 / static_cast<double>(places.size()));
        return middle;
    };
    // With strips from x = 0 to 2 and from 1 to 3 on the same cross-sections no sides cross, but
    // the middle of the side at x = 2 lies inside the second.
    const auto reachesInto = [&](const CxGePoint2dArray& strip, const CxGePoint2dArray& into) {
        const auto isInside = [&](const CxGePoint2d& place) {
            for (size_t i = 0; i < 4; ++i)
                if (sideOf(into[i], into[(i + 1) % 4], place) == 0) return false;
            return RvcGeUtils::isInPolygon(place, into);
        };
        for (size_t i = 0; i < 4; ++i)
            if (isInside(middleOf({strip[i], strip[(i + 1) % 4]}))) return true;
        return RvcGeUtils::isInPolygon(middleOf({strip[0], strip[1], strip[2], strip[3]}), into);
    };
    // Both ways are needed: if a small strip lies within a large one, the large one's middles may
    // all be outside the small one.
    return reachesInto(one, other) || reachesInto(other, one);
}
