#include "tests/trials/laid_road.h"

#include "platform/geometry/plan_box.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

namespace {

constexpr double near = 0.002;    // so far beside a strip a place may be taken for one on it
constexpr double beside = 0.008;  // so far a road is known beside a cross-section behind which it changes
constexpr double rounding = 1e-3; // "to a millimetre"

/// The place of a triangle that is nearest to another one in plan, with its elevation; and how steep it is.
struct Foot {
    double distance, elevation, steepness;
};

Foot footOn(const std::array<CxGePoint3d, 3>& corners, const CxGePoint2d& place) {
    const auto& [a, b, c] = corners;
    const PlanVector ab = b.inPlan() - a.inPlan(), ac = c.inPlan() - a.inPlan(), ap = place - a.inPlan();
    const double area = ab.cross(ac), longest = std::max({ab.length(), ac.length(), (ab - ac).length(), 1e-9});
    double steepness = 1e9;
    if (std::abs(area) > 1e-6 * longest) {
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
        const double share = square > 0 ? std::clamp(along.dot(place - from.inPlan()) / square, 0.0, 1.0) : 0;
        const double distance = (from.inPlan() + along * share).distanceTo(place);
        if (distance < best.distance) best = {distance, std::lerp(from.z, to.z, share), steepness};
    }
    return best;
}

/// Whether two straight lines cross between their ends.
bool doCross(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c, const CxGePoint3d& d) {
    const auto side = [](const CxGePoint3d& from, const CxGePoint3d& to, const CxGePoint3d& place) {
        return (to.inPlan() - from.inPlan()).cross(place.inPlan() - from.inPlan());
    };
    return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

} // namespace

LaidRoad::Strip LaidRoad::strip(const Link& before, const Link& behind) {
    Strip strip{before, behind, before.from.inPlan(), before.from.inPlan()};
    for (const CxGePoint3d& place : {before.to, behind.from, behind.to}) {
        strip.low = {std::min(strip.low.x, place.x), std::min(strip.low.y, place.y)};
        strip.high = {std::max(strip.high.x, place.x), std::max(strip.high.y, place.y)};
    }
    strip.isTwisted = doCross(before.from, before.to, behind.from, behind.to) ||
                      doCross(before.from, behind.from, before.to, behind.to);
    return strip;
}

double LaidRoad::widthOf(uint32_t line, std::initializer_list<const Row*> rows, const PlanVector& along) {
    double left = PlanBox::nowhere, right = -PlanBox::nowhere;
    for (const Row* row : rows)
        for (const auto& [key, links] : *row)
            for (const Link& link : links)
                for (const CxGePoint3d& end : {link.from, link.to}) {
                    if (key.first != line) continue;
                    const double offset = (end.inPlan() - CxGePoint2d()).cross(along);
                    left = std::min(left, offset);
                    right = std::max(right, offset);
                }
    return right - left;
}

LaidRoad::LaidRoad(const RvcDbCorridor& corridor, std::string_view code) {
    for (const CorridorBaseline& baseline : corridor.imp().baselines)
        for (uint32_t region = 0; region < baseline.regions.size(); ++region) {
            Row before;
            std::map<uint32_t, CxGeVector3d> waysBefore;
            bool isFirst = true;
            double stationBefore = 0;
            for (SectionWalk walk(baseline, region); walk.nextStation(); isFirst = false) {
                Row row;
                std::map<uint32_t, CxGeVector3d> ways; // in which the lines run
                while (const PlacedSection* section = walk.nextSection()) {
                    ways[section->line] = section->placement->direction();
                    for (const RvcSubassemblyLinkData& link : section->data->links())
                        if (link.codes.contains(code))
                            for (size_t i = 1; i < link.pointIndices.size(); ++i)
                                row[{section->line, section->subassembly}].push_back(
                                    {section->locationOf(*section->data->point(link.pointIndices[i - 1])),
                                     section->locationOf(*section->data->point(link.pointIndices[i]))});
                }
                const bool isSame = std::ranges::equal(row, before, [](const auto& a, const auto& b) {
                    return a.first == b.first && a.second.size() == b.second.size();
                });
                CxGePoint2dArray around;
                const double length = walk.station() - stationBefore;
                // A path that ends here does not go on towards the next cross-section.
                const auto thicken = [&](const Row& links, const Row& others, std::map<uint32_t, CxGeVector3d>& along,
                                         double way) {
                    for (const auto& [key, all] : links)
                        for (const Link& link : all) {
                            around.insert(around.end(), {link.from.inPlan(), link.to.inPlan()});
                            const bool goesOn = std::ranges::any_of(
                                others, [&](const auto& other) { return other.first.first == key.first; });
                            if (!goesOn) continue;
                            const CxGeVector3d ahead = along[key.first] * way;
                            strips_.push_back(strip(link, {link.from + ahead, link.to + ahead}));
                            strips_.back().drift =
                                widthOf(key.first, {&links, &others}, along[key.first].inPlan()) / length;
                        }
                };
                if (!isFirst && isSame)
                    for (auto a = before.begin(), b = row.begin(); a != before.end(); ++a, ++b)
                        for (size_t i = 0; i < a->second.size(); ++i)
                            strips_.push_back(strip(a->second[i], b->second[i]));
                else if (!isFirst) {
                    const double way = std::min(beside, length / 2);
                    thicken(before, row, waysBefore, way);
                    thicken(row, before, ways, -way);
                    if (!around.empty()) unknown_.push_back(around);
                }
                before = std::move(row);
                waysBefore = std::move(ways);
                stationBefore = walk.station();
            }
        }
}

std::optional<LaidRoad::Layer> LaidRoad::layerOf(const Strip& strip, const CxGePoint2d& place) {
    if (place.x < strip.low.x - near || place.x > strip.high.x + near || place.y < strip.low.y - near ||
        place.y > strip.high.y + near)
        return {};
    const auto& [a, b] = strip.before;
    const auto& [c, d] = strip.behind;
    const double toBefore = footOn({a, b, b}, place).distance, toBehind = footOn({c, d, d}, place).distance;
    const double drift = strip.drift * toBefore;
    std::optional<Layer> layer;
    double lowest = PlanBox::nowhere, highest = -PlanBox::nowhere;
    const std::array<std::array<CxGePoint3d, 3>, 4> triangles{{{a, b, c}, {b, d, c}, {a, b, d}, {a, d, c}}};
    for (const auto& triangle : triangles) {
        const Foot foot = footOn(triangle, place);
        if (foot.distance > near) continue;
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
    // A line crosses a twisted strip in a curve, for which people see a straight piece.
    layer->low -= highest - lowest;
    layer->high += highest - lowest;
    layer->isSure = !strip.isTwisted;
    layer->isOnSection = std::min(toBefore, toBehind) <= near;
    layer->endsHere = layer->isOnSection && toBehind <= toBefore && c.inPlan().distanceTo(place) > near &&
                      d.inPlan().distanceTo(place) > near;
    const double margin = near + drift;
    for (const PlanVector& way : {PlanVector{margin, 0}, {-margin, 0}, {0, margin}, {0, -margin}})
        layer->isSure = layer->isSure && std::ranges::any_of(triangles, [&](const auto& triangle) {
                            return footOn(triangle, place + way).distance == 0;
                        });
    return layer;
}

LaidRoad::Answer LaidRoad::at(const CxGePoint2d& place) const {
    Answer answer;
    for (const Strip& strip : strips_)
        if (const auto layer = layerOf(strip, place)) answer.layers.push_back(*layer);
    for (const CxGePoint2dArray& around : unknown_) {
        CxGePoint2d low = around.front(), high = low;
        for (const CxGePoint2d& corner : around) {
            low = {std::min(low.x, corner.x), std::min(low.y, corner.y)};
            high = {std::max(high.x, corner.x), std::max(high.y, corner.y)};
        }
        answer.isUnknown |= place.x > low.x - 1 && place.x < high.x + 1 && place.y > low.y - 1 && place.y < high.y + 1;
    }
    return answer;
}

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
