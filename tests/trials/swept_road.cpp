#include "tests/trials/swept_road.h"

#include "platform/geometry/plan_box.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>
#include <cmath>

namespace {

using Amount = SweptRoad::Amount;
using Element = CxGePoint3dArray;

/// The corners of a closed row of links, in their order.
Element cornersOf(const PlacedSection& section, const IndexList& links) {
    Element corners;
    std::vector<std::pair<uint32_t, uint32_t>> ends;
    for (const uint32_t link : links) {
        const IndexList& points = section.data->link(link)->pointIndices;
        ends.emplace_back(*points.begin(), *std::prev(points.end()));
    }
    const auto placeOf = [&](uint32_t point) { return section.locationOf(*section.data->point(point)); };
    const auto meets = [&](uint32_t point, const std::pair<uint32_t, uint32_t>& link) {
        return placeOf(point).isEqualTo(placeOf(link.first), 1e-6) ||
               placeOf(point).isEqualTo(placeOf(link.second), 1e-6);
    };
    for (size_t i = 0; i < ends.size(); ++i) {
        // A link leads from the one before to the one behind.
        const bool isTurned = !meets(ends[i].second, ends[(i + 1) % ends.size()]) ||
                              !meets(ends[i].first, ends[(i + ends.size() - 1) % ends.size()]);
        corners.push_back(placeOf(isTurned ? ends[i].second : ends[i].first));
    }
    return corners;
}

double tripleProduct(const CxGeVector3d& a, const CxGeVector3d& b, const CxGeVector3d& c) { return a.dot(b.cross(c)); }

/// Six times the volume over a face with three corners, seen from the origin.
double over(const CxGePoint3d& origin, const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c) {
    return tripleProduct(a - origin, b - origin, c - origin);
}

/// The volume between two outlines with straight edges from corner to corner; negative where the second one lies
/// behind the first one, as beside a corner that is too sharp for the road.
Amount volumeBetween(const Element& from, const Element& to, const CxGeVector3d& way) {
    const CxGePoint3d origin = from[0];
    double sixfold[2]{};
    CxGeVector3d facing;
    for (size_t i = 1; i + 1 < from.size(); ++i) {
        facing = facing + (from[i] - origin).cross(from[i + 1] - origin);
        for (double& each : sixfold)
            each += over(origin, from[0], from[i], from[i + 1]) - over(origin, to[0], to[i], to[i + 1]);
    }
    for (size_t i = 0; i < from.size(); ++i) {
        const size_t next = (i + 1) % from.size();
        const CxGePoint3d &a = from[i], &b = from[next], &c = to[next], &d = to[i];
        sixfold[0] += over(origin, a, c, b) + over(origin, a, d, c);
        sixfold[1] += over(origin, a, d, b) + over(origin, b, d, c);
    }
    return {std::copysign(1.0, -facing.dot(way)) * (sixfold[0] + sixfold[1]) / 12, 0};
}

/// Twice the area of a triangle. Where sections meet at a corner there may be a step, which need not count.
Amount triangle(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c, bool inPlan) {
    const CxGeVector3d normal = (b - a).cross(c - a);
    const double inSpace = normal.length(), plan = std::abs(normal.z);
    return {inPlan ? plan : inSpace, !inPlan && plan < 1e-3 * inSpace ? 2 * inSpace : 0};
}

Amount areaBetween(const Element& from, const Element& to, bool inPlan) {
    Amount one = triangle(from[0], from[1], to[0], inPlan), other = triangle(from[0], from[1], to[1], inPlan);
    one.add(triangle(from[1], to[1], to[0], inPlan));
    other.add(triangle(from[0], to[1], to[0], inPlan));
    return {(one.value + other.value) / 4, std::abs(one.value - other.value) / 4 + one.slack + other.slack};
}

Amount amountBetween(const Element& from, const Element& to, ElementKind kind, bool inPlan, const CxGeVector3d& way) {
    if (kind == ElementKind::shape) return volumeBetween(from, to, way);
    if (kind == ElementKind::link) return areaBetween(from, to, inPlan);
    return {inPlan ? from[0].planDistanceTo(to[0]) : from[0].distanceTo(to[0]), 0};
}

Element between(const Element& from, const Element& to, double share) {
    Element element;
    for (size_t i = 0; i < from.size(); ++i)
        element.push_back(from[i] + (to[i] - from[i]) * share);
    return element;
}

Element moved(Element element, const CxGeVector3d& by) {
    for (CxGePoint3d& corner : element)
        corner = corner + by;
    return element;
}

/// How far an element reaches along the road from where its cross-section stands.
double leadOf(const Element& element, const CxGePoint3d& centre, const CxGeVector3d& way) {
    double lead = 0;
    for (const CxGePoint3d& corner : element)
        lead = std::max(lead, std::abs((corner - centre).inPlan().dot(way.inPlan())));
    return lead;
}

} // namespace

SweptRoad::SweptRoad(const RvcDbCorridor& corridor, ElementKind kind, std::string_view code) : kind_(kind) {
    const CorridorBaseline& baseline = corridor.imp().baselines[0];
    for (uint32_t region = 0; region < baseline.regions.size(); ++region) {
        std::vector<Row>& rows = regions_.emplace_back();
        for (SectionWalk walk(baseline, region); walk.nextStation();) {
            Row& row = rows.emplace_back();
            row.station = walk.station();
            if (kind == ElementKind::point && rows.size() == 1 && region > 0) row.before = &regions_[region - 1].back();
            row.centre = walk.lines()[0].placement.at(0, 0, nullptr);
            row.way = walk.lines()[0].placement.direction();
            while (const PlacedSection* section = walk.nextSection()) {
                const RvcSubassemblyData& data = *section->data;
                const auto add = [&](Element element) {
                    row.elements[{section->line, section->subassembly}].push_back(std::move(element));
                };
                if (kind == ElementKind::shape)
                    for (const RvcSubassemblyShapeData& shape : data.shapes())
                        if (shape.codes.contains(code)) add(cornersOf(*section, shape.linkIndices));
                if (kind == ElementKind::link)
                    for (const RvcSubassemblyLinkData& link : data.links())
                        if (link.codes.contains(code)) {
                            const auto &start = *data.point(*link.pointIndices.begin()),
                                       &end = *data.point(*std::prev(link.pointIndices.end()));
                            if (std::abs(start.y - end.y) < 1e-6) continue; // nobody is paid for upright ones
                            const bool isTurned = start.y > end.y;
                            add({section->locationOf(isTurned ? end : start),
                                 section->locationOf(isTurned ? start : end)});
                        }
                if (kind == ElementKind::point && section->line == 0)
                    for (const RvcSubassemblyPointData& point : data.points())
                        if (point.codes.contains(code)) add({section->locationOf(point)});
            }
        }
    }
}

SweptRoad::Amount SweptRoad::between(const StationSpan& stretch, bool inPlan) const {
    Amount all;
    for (const std::vector<Row>& rows : regions_) {
        Amount region;
        for (size_t i = 1; i < rows.size(); ++i) {
            const double start = rows[i - 1].station, length = rows[i].station - start;
            const StationSpan shares{std::clamp((stretch.start - start) / length, 0.0, 1.0),
                                     std::clamp((stretch.end - start) / length, 0.0, 1.0)};
            if (shares.end > shares.start) region.add(between(rows[i - 1], rows[i], shares, inPlan));
        }
        if (region.isFolded) region.slack += region.value;
        all.add(region);
    }
    return all;
}

SweptRoad::Amount SweptRoad::between(const Row& from, const Row& to, const StationSpan& shares, bool inPlan) const {
    constexpr double atStation = 0.0002; // a stretch may end at a cross-section so near
    const double turn = from.way.inPlan().turnTo(to.way.inPlan());
    const bool isWhole = shares.start == 0 && shares.end == 1;
    Amount sum;
    std::vector<std::pair<Element, Element>> counted;
    // A line comes to a border where the region before has it.
    const auto gapAtBorder = [&](const Element& a) {
        double gap = from.before ? PlanBox::nowhere : 0;
        if (from.before)
            for (const auto& [key, elements] : from.before->elements)
                for (const Element& each : elements)
                    gap = std::min(gap, each[0].distanceTo(a[0]));
        return gap;
    };
    const auto add = [&](const Element& a, const Element& b, bool isPath) {
        if (kind_ == ElementKind::point) { // both lanes have the centre line
            const auto isSame = [&](const auto& other) {
                return other.first[0].isEqualTo(a[0], 1e-6) && other.second[0].isEqualTo(b[0], 1e-6);
            };
            if (std::ranges::any_of(counted, isSame)) return;
            counted.emplace_back(a, b);
            sum.slack += gapAtBorder(a);
        }
        const double whole = std::abs(amountBetween(a, b, kind_, inPlan, from.way).value);
        // Where an edge turns back, or jumps aside, nobody knows how much of that counts.
        if (kind_ == ElementKind::link)
            for (size_t end = 0; end < a.size(); ++end) {
                const PlanVector move = (b[end] - a[end]).inPlan(), way = from.way.inPlan();
                sum.isFolded |= way.dot(move) < (isPath ? std::abs(way.cross(move)) : 0) - 1e-6 ||
                                way.cross((a[1] - a[0]).inPlan()) > 0 || way.cross((b[1] - b[0]).inPlan()) > 0;
            }
        sum.add(amountBetween(::between(a, b, shares.start), ::between(a, b, shares.end), kind_, inPlan, from.way));
        if (isWhole) return;
        // Lines run straight from one cross-section to the next, but what lies in between stands on the road; and
        // nobody knows where a cross-section turns beside a corner.
        const bool isBent = leadOf(a, from.centre, from.way) > 1e-6 || leadOf(b, to.centre, to.way) > 1e-6;
        sum.slack += whole * (isBent ? 1 : turn * turn / 4 + atStation / (to.station - from.station));
    };
    const auto mayHave = [&](const std::vector<Element>& elements) {
        for (const Element& each : elements)
            sum.slack +=
                std::abs(amountBetween(each, moved(each, to.centre - from.centre), kind_, inPlan, from.way).value);
    };
    const auto isSame = [](const std::vector<Element>& a, const std::vector<Element>& b) {
        return std::ranges::equal(a, b, {}, &Element::size, &Element::size);
    };
    for (const auto& [key, elements] : from.elements) {
        const auto next = to.elements.find(key);
        if (next != to.elements.end() && isSame(elements, next->second)) {
            for (size_t i = 0; i < elements.size(); ++i)
                add(elements[i], next->second[i], key.first > 0);
            continue;
        }
        mayHave(elements);
        if (next != to.elements.end()) mayHave(next->second);
    }
    for (const auto& [key, elements] : to.elements)
        if (!from.elements.contains(key)) mayHave(elements);
    return sum;
}

std::optional<SweptRoad::Across> SweptRoad::across(double station, const StationSpan& offsets) const {
    Across across;
    const Row* here = nullptr;
    for (const std::vector<Row>& rows : regions_)
        for (const Row& row : rows)
            if (std::abs(row.station - station) <= corridorTolerance) {
                here = &row;
                std::vector<CxGePoint2dArray>& elements = across.emplace_back();
                for (const auto& [key, all] : row.elements)
                    for (const Element& element : all) {
                        if (leadOf(element, row.centre, row.way) > 1e-6) return {};
                        CxGePoint2dArray& flat = elements.emplace_back();
                        for (const CxGePoint3d& corner : element)
                            flat.emplace_back(row.way.inPlan().cross(row.centre.inPlan() - corner.inPlan()), corner.z);
                    }
            }
    if (!here) return {};
    // What begins or ends at the line may lie anywhere along it.
    const auto isBeside = [&](const Row& from, const Row& to) {
        return (std::abs(from.station - station) <= corridorTolerance ||
                std::abs(to.station - station) <= corridorTolerance) &&
               std::ranges::equal(
                   from.elements, to.elements, {}, [](const auto& each) { return each.first; },
                   [](const auto& each) { return each.first; });
    };
    const auto crosses = [&](const Row& from, const Row& to) {
        PlanBox reach; // along the road and beside it
        for (const Row* row : {&from, &to})
            for (const auto& [key, all] : row->elements)
                for (const Element& element : all)
                    for (const CxGePoint3d& corner : element) {
                        const PlanVector away = corner.inPlan() - here->centre.inPlan();
                        reach.add(CxGePoint2d{here->way.inPlan().dot(away), -here->way.inPlan().cross(away)});
                    }
        return reach.touches({{0, offsets.start}, {0, offsets.end}});
    };
    for (const std::vector<Row>& rows : regions_)
        for (size_t i = 1; i < rows.size(); ++i)
            if (!isBeside(rows[i - 1], rows[i]) && crosses(rows[i - 1], rows[i])) return {};
    return across;
}
