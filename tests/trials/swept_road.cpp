#include "tests/trials/swept_road.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/outlines.h"
#include "platform/geometry/plan_box.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/section_area.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>
#include <span>

namespace {

using Amount = SweptRoad::Amount;
using Element = SweptRoad::Element;

/// The corners of a closed row of links, in their order. None: one was removed by hand, and the row is open.
std::optional<Element> cornersOf(const PlacedSection& section, const IndexList& links) {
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
        const auto &before = ends[(i + ends.size() - 1) % ends.size()], &behind = ends[(i + 1) % ends.size()];
        const bool isTurned = !meets(ends[i].second, behind) || !meets(ends[i].first, before);
        if (isTurned && !(meets(ends[i].first, behind) && meets(ends[i].second, before))) return {};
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
    for (size_t i = 1; i + 1 < from.size(); ++i)
        for (double& each : sixfold)
            each += over(origin, from[0], from[i], from[i + 1]) - over(origin, to[0], to[i], to[i + 1]);
    for (size_t i = 0; i < from.size(); ++i) {
        const size_t next = (i + 1) % from.size();
        const CxGePoint3d &a = from[i], &b = from[next], &c = to[next], &d = to[i];
        sixfold[0] += over(origin, a, c, b) + over(origin, a, d, c);
        sixfold[1] += over(origin, a, d, b) + over(origin, b, d, c);
    }
    return {std::copysign(1.0, -RvcGeUtils::polygonFacing(from).dot(way)) * (sixfold[0] + sixfold[1]) / 12, 0};
}

/// Twice the area of a triangle; negative when its corners run clockwise in plan. Where sections meet at a corner there
/// may be an upright step, which need not count.
Amount triangle(const CxGePoint3d& a, const CxGePoint3d& b, const CxGePoint3d& c, bool inPlan) {
    const CxGeVector3d normal = (b - a).cross(c - a);
    const double inSpace = normal.length();
    if (inPlan) return {normal.z, 0};
    const double upright = std::abs(normal.z) < 1e-3 * inSpace ? 2 * inSpace : 0;
    return {std::copysign(inSpace, normal.z), 0, upright};
}

/// The area between two links; negative where they turn it over, because it lies back over what came before.
Amount areaBetween(const Element& from, const Element& to, bool inPlan) {
    Amount one = triangle(from[0], from[1], to[0], inPlan), other = triangle(from[0], from[1], to[1], inPlan);
    one.add(triangle(from[1], to[1], to[0], inPlan));
    other.add(triangle(from[0], to[1], to[0], inPlan));
    return {(one.value + other.value) / 4, std::abs(one.value - other.value) / 4, one.atEnds + other.atEnds};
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

using Row = SweptRoad::Row;

double offsetOf(const Row& row, const CxGePoint3d& corner) {
    return AlignmentFrame{row.centre, row.way}.offsetOf(corner);
}

/// Whether both rows have the same elements.
bool isAlike(const Row& from, const Row& to) {
    const auto isSame = [](const auto& a, const auto& b) {
        return a.first == b.first && std::ranges::equal(a.second, b.second, {}, &Element::size, &Element::size);
    };
    return std::ranges::equal(from.elements, to.elements, isSame);
}

/// What the elements of a cross-section sweep on a part of the way to the next one.
class Sweep {
public:
    Sweep(const AlignmentCurve& line, const Row& from, const Row& to, const StationSpan& shares, ElementKind kind,
          bool inPlan)
        : line_(line),
          from_(from),
          to_(to),
          shares_(shares),
          kind_(kind),
          inPlan_(inPlan) {}

    Amount amount() {
        if (from_.before) addGapsAtBorder();
        for (const auto& [key, elements] : from_.elements) {
            const auto next = to_.elements.find(key);
            if (next == to_.elements.end())
                addLoose(elements);
            else if (std::ranges::equal(elements, next->second, {}, &Element::size, &Element::size))
                for (size_t i = 0; i < elements.size(); ++i)
                    add(elements[i], next->second[i], key.first > 0);
            else
                for (const auto* loose : {&elements, &next->second})
                    addLoose(*loose);
        }
        for (const auto& [key, elements] : to_.elements)
            if (!from_.elements.contains(key)) addLoose(elements);
        if (kind_ == ElementKind::link) {
            sum_.isFolded |= from_.isFolded || to_.isFolded;
            // Links go on in their order from the road outwards. Behind one that an edit has split or removed each goes
            // on as its neighbour, and the last one ends.
            if ((from_.isEdited || to_.isEdited) && !isAlike(from_, to_)) sum_.unknown += std::abs(sum_.value);
        }
        return sum_;
    }

private:
    Amount between(const Element& a, const Element& b) const { return amountBetween(a, b, kind_, inPlan_, from_.way); }
    bool isWhole() const { return shares_.start == 0 && shares_.end == 1; }
    double length() const { return to_.station - from_.station; }

    /// A line comes to a border where the region before has it, and goes on to where this one does.
    void addGapsAtBorder() {
        const Row* first = from_.elements.empty() ? &to_ : &from_;
        for (const auto& [row, other] : {std::pair(first, from_.before), {from_.before, first}})
            for (const auto& [key, points] : row->elements)
                for (const Element& point : points)
                    sum_.unknown += gapTo(*other, point);
    }
    /// How far the nearest point of a row lies from another one; 0: it has none.
    static double gapTo(const Row& row, const Element& point) {
        double gap = PlanBox::nowhere;
        for (const auto& [key, others] : row.elements)
            for (const Element& each : others)
                gap = std::min(gap, each[0].distanceTo(point[0]));
        return gap < PlanBox::nowhere ? gap : 0;
    }

    void add(const Element& a, const Element& b, bool isPath) {
        if (kind_ == ElementKind::point && isRepeated(a, b)) return;
        if (kind_ == ElementKind::point && changesSide(a, b)) sum_.unknown += between(a, b).value;
        if (kind_ == ElementKind::link) sum_.isFolded |= isFolded(a, b, isPath);
        // The shapes of a cross-section that is bent by more than a right angle face back.
        if (kind_ == ElementKind::shape)
            sum_.isFolded |=
                RvcGeUtils::polygonFacing(a).dot(from_.way) * RvcGeUtils::polygonFacing(b).dot(to_.way) < 0;
        const bool isBent = leadOf(a, from_.centre, from_.way) > 1e-6 || leadOf(b, to_.centre, to_.way) > 1e-6 ||
                            (isPath && !isBesideRoad(a, b));
        // Beside a cross-section that ends at a corner the ends of others lead straight there.
        const bool isStraight = isBent || kind_ == ElementKind::point || from_.endsAtCorner || to_.endsAtCorner;
        const auto at = [&](double share) { return isStraight ? ::between(a, b, share) : onRoad(a, b, share); };
        const Amount swept = between(at(shares_.start), at(shares_.end));
        sum_.add(swept);
        if (kind_ == ElementKind::shape) addTakenOff(at(shares_.start), at(shares_.end));
        // A path that runs back inside a sharp corner takes away from its solid, and alone is one itself.
        if (kind_ == ElementKind::shape) sum_.atEnds += 2 * std::max(-swept.value, 0.0);
        if (isWhole()) return;
        // Nobody knows where a cross-section turns beside a corner, and in a bend it may stand a little askew when one
        // beside it was cut off there.
        constexpr double atStation = 0.0002; // a stretch may end at a cross-section so near
        const Amount whole = between(a, b);
        const Element middle = at(0.5);
        const double twist = std::abs(whole.value - between(a, middle).value - between(middle, b).value);
        const double turn = from_.way.inPlan().turnTo(to_.way.inPlan()), size = std::abs(whole.value),
                     straight = std::abs(between(a, moved(a, from_.way * length())).value);
        // Where the road widens in a bend, it also matters whether people follow that or go straight on: for what
        // widens, and for what is moved aside.
        double aside = 0;
        for (size_t i = 0; i < a.size(); ++i)
            aside = std::max(aside, std::abs(offsetOf(from_, a[i]) - offsetOf(to_, b[i])) / length());
        const double slack = std::max(size, straight) * (turn * turn + atStation / length()) +
                             std::abs(turn) * (std::abs(size - straight) + size * aside);
        sum_.atEnds += whole.unknown + 2 * twist + (isBent ? size : slack);
    }

    /// Adds what the volume of a shape that crosses itself lacks: one of its parts was taken off the other.
    void addTakenOff(const Element& a, const Element& b) {
        constexpr int count = 50;
        double takenOff = 0, moves = 0;
        for (int i = 0; i < count; ++i) {
            const double share = (i + 0.5) / count;
            const CxGeVector3d way = from_.way + (to_.way - from_.way) * share;
            const AlignmentFrame across{from_.centre, way / way.length()};
            CxGePoint2dArray corners;
            for (const CxGePoint3d& corner : ::between(a, b, share))
                corners.push_back({across.offsetOf(corner), corner.z});
            if (!RvcGeUtils::isSimplePolygon(corners))
                takenOff += areaIn({.shapes = {{corners}}}).area -
                            std::abs(RvcGeUtils::polygonArea(RvcGeUtils::inSpace(corners), false));
        }
        for (size_t i = 0; i < a.size(); ++i)
            moves += a[i].planDistanceTo(b[i]);
        const double volume = takenOff / count * moves / double(a.size());
        sum_.value += volume;
        // The place where the outline crosses itself moves along a curve, and solids take that for straight.
        sum_.unknown += 0.75 * volume;
        if (!isWhole()) sum_.atEnds += 0.2 * volume;
    }

    /// Whether a point comes from one side of the road to the other, or to its centre: lines stay on their side, and
    /// this one may end there.
    bool changesSide(const Element& a, const Element& b) const {
        const double from = offsetOf(from_, a[0]), to = offsetOf(to_, b[0]);
        return std::min(from, to) < 1e-6 && std::max(from, to) > -1e-6 && std::abs(from - to) > 1e-6;
    }

    /// Whether a path keeps its distance from the road. Of others nobody knows where they are on the way.
    bool isBesideRoad(const Element& a, const Element& b) const {
        for (size_t i = 0; i < a.size(); ++i)
            if (std::abs(offsetOf(from_, a[i]) - offsetOf(to_, b[i])) > 1e-6) return false;
        return true;
    }
    /// An element between two cross-sections that stand square to the road, and so does this.
    Element onRoad(const Element& a, const Element& b, double share) const {
        const AlignmentFrame here = *line_.frameAt(from_.station + length() * share);
        Element element;
        for (size_t i = 0; i < a.size(); ++i) {
            element.push_back(here.pointAt(std::lerp(offsetOf(from_, a[i]), offsetOf(to_, b[i]), share)));
            element.back().z = std::lerp(a[i].z, b[i].z, share);
        }
        return element;
    }

    /// Whether an element was counted before: the centre line belongs to both lanes. Where an edit has moved one of
    /// them, nobody knows whether they count as one, and which.
    bool isRepeated(const Element& a, const Element& b) {
        double longest = a[0].distanceTo(b[0]);
        bool isSame = false, meets = false;
        for (const auto& [from, to] : counted_) {
            isSame |= from.isEqualTo(a[0], 1e-6) && to.isEqualTo(b[0], 1e-6);
            if (!from.isEqualTo(a[0], 1e-6) && !to.isEqualTo(b[0], 1e-6)) continue;
            meets = true;
            longest = std::max(longest, from.distanceTo(to));
        }
        counted_.emplace_back(a[0], b[0]);
        const bool comesFromEdit = from_.before && from_.before->isEdited; // over a border
        if (meets && (comesFromEdit || (!isSame && (from_.isEdited || to_.isEdited)))) sum_.unknown += longest;
        return isSame;
    }

    /// Whether an edge turns back, or jumps aside: nobody knows how much of that counts.
    bool isFolded(const Element& a, const Element& b, bool isPath) const {
        const PlanVector way = from_.way.inPlan();
        const auto turnsBack = [&](size_t end) {
            const PlanVector move = (b[end] - a[end]).inPlan();
            return way.dot(move) < (isPath ? std::abs(way.cross(move)) : 0) - 1e-6;
        };
        const auto leadsBack = [&](const Element& link) { return way.cross((link[1] - link[0]).inPlan()) > 0; };
        return turnsBack(0) || turnsBack(1) || leadsBack(a) || leadsBack(b);
    }

    /// Adds elements that may begin or end on the way, or go on as others.
    void addLoose(const std::vector<Element>& elements) {
        for (const Element& each : elements) {
            const double lead = 2 * (leadOf(each, from_.centre, from_.way) + leadOf(each, to_.centre, to_.way));
            double all = std::abs(between(each, moved(each, from_.way * std::max(lead, length()))).value);
            if (kind_ == ElementKind::point) all = std::max({all, gapTo(from_, each), gapTo(to_, each)});
            sum_.unknown += all;
            if (isWhole()) continue;
            // A shape ends at its cross-section or goes on to the next one, and only its bend is unknown.
            const double turn = from_.way.inPlan().turnTo(to_.way.inPlan());
            sum_.atEnds += kind_ == ElementKind::shape ? all * turn * turn : all;
        }
    }

    const AlignmentCurve& line_;
    const Row &from_, &to_;
    const StationSpan shares_;
    const ElementKind kind_;
    const bool inPlan_;
    Amount sum_;
    std::vector<std::pair<CxGePoint3d, CxGePoint3d>> counted_;
};

/// The lines of a region that run against the road.
std::set<uint32_t> linesAgainstRoad(const CorridorBaseline& baseline, uint32_t region) {
    std::map<uint32_t, double> starts;
    std::set<uint32_t> against;
    for (SectionWalk walk(baseline, region); walk.nextStation();)
        while (const PlacedSection* section = walk.nextSection()) {
            const double station = section->placement->station();
            if (station < starts.try_emplace(section->line, station).first->second) against.insert(section->line);
        }
    return against;
}

/// The ends of a link from left to right as the road runs. None: it stands upright, and nobody is paid for it.
std::optional<Element> endsOf(const PlacedSection& section, const RvcSubassemblyLinkData& link, bool isAgainstRoad) {
    const auto &start = *section.data->point(*link.pointIndices.begin()),
               &end = *section.data->point(*std::prev(link.pointIndices.end()));
    if (std::abs(start.y - end.y) < 1e-6) return {};
    Element ends{section.locationOf(start), section.locationOf(end)};
    if ((start.y > end.y) != isAgainstRoad) std::swap(ends[0], ends[1]);
    return ends;
}

/// What a cross-section covers along one line.
struct Width {
    StationSpan whole; // from the place at which it hangs to its outermost points
    std::vector<StationSpan> links;

    static void add(StationSpan& span, double offset) {
        span = {std::min(span.start, offset), std::max(span.end, offset)};
    }
    /// Notes whether links leave gaps, or lie over each other.
    void compare(Row& row) {
        links.push_back({whole.end, whole.end});
        std::ranges::sort(links, {}, &StationSpan::start);
        for (double end = whole.start; const StationSpan& link : links) {
            row.hasGap |= link.start > end + 1e-6;
            row.isFolded |= link.start < end - 1e-6;
            end = std::max(end, link.end);
        }
    }
};

} // namespace

SweptRoad::SweptRoad(const RvcDbCorridor& corridor, ElementKind kind, std::string_view code)
    : line_(open<RvcDbAlignment>(*corridor.baselineAlignmentId(0), Access::read)->curve()),
      kind_(kind) {
    const CorridorBaseline& baseline = corridor.imp().baselines[0];
    std::vector<uint32_t> regions(baseline.regions.size());
    std::iota(regions.begin(), regions.end(), 0);
    std::ranges::sort(regions, {}, [&](uint32_t region) { return baseline.regionSpan(region).start; });
    for (const uint32_t region : regions) {
        const std::set<uint32_t> against = linesAgainstRoad(baseline, region);
        std::vector<Row>& rows = regions_.emplace_back();
        for (SectionWalk walk(baseline, region); walk.nextStation();) {
            Row& row = rows.emplace_back();
            row.station = walk.station();
            row.isEdited = baseline.regions[region].dataAtStation(row.station)->isMarked();
            if (kind == ElementKind::point && rows.size() == 1 && regions_.size() > 1)
                row.before = &std::prev(regions_.end(), 2)->back();
            row.centre = walk.lines()[0].placement.at(0, 0, nullptr);
            row.way = walk.lines()[0].placement.direction();
            for (uint32_t line = 0; line < walk.lines().size(); ++line)
                if (walk.lines()[line].placement.isPlaced()) row.lines.push_back(line);
            std::map<uint32_t, Width> widths; // by line
            while (const PlacedSection* section = walk.nextSection()) {
                const RvcSubassemblyData& data = *section->data;
                Width& width = widths[section->line];
                for (const RvcSubassemblyPointData& point : data.points())
                    Width::add(width.whole, section->offsetOf(point));
                row.endsAtCorner |= section->bends != nullptr;
                const auto add = [&](Element element) {
                    row.elements[{section->line, section->subassembly}].push_back(std::move(element));
                };
                if (kind == ElementKind::shape)
                    for (const RvcSubassemblyShapeData& shape : data.shapes())
                        if (shape.codes.contains(code)) {
                            auto corners = cornersOf(*section, shape.linkIndices);
                            row.hasGap |= !corners;
                            if (corners) add(std::move(*corners));
                        }
                if (kind == ElementKind::link)
                    for (const RvcSubassemblyLinkData& link : data.links())
                        if (link.codes.contains(code))
                            if (auto ends = endsOf(*section, link, against.contains(section->line))) {
                                const double offset = section->offsetOf(*data.point(link.pointIndices.front()));
                                Width::add(width.links.emplace_back(StationSpan{offset, offset}),
                                           section->offsetOf(*data.point(link.pointIndices.back())));
                                add(std::move(*ends));
                            }
                if (kind == ElementKind::point && section->line == 0)
                    for (const RvcSubassemblyPointData& point : data.points())
                        if (point.codes.contains(code)) add({section->locationOf(point)});
            }
            if (kind != ElementKind::link || !row.isEdited) continue;
            for (auto& [line, width] : widths)
                width.compare(row);
        }
    }
}

SweptRoad::Amount SweptRoad::between(const StationSpan& stretch, bool inPlan) const {
    Amount all;
    for (const std::vector<Row>& rows : regions_) {
        Amount region;
        double laid = 0; // also where that runs back, and takes away from the value
        for (size_t i = 1; i < rows.size(); ++i) {
            const double start = rows[i - 1].station, length = rows[i].station - start;
            const StationSpan shares{std::clamp((stretch.start - start) / length, 0.0, 1.0),
                                     std::clamp((stretch.end - start) / length, 0.0, 1.0)};
            if (!(shares.end > shares.start)) continue;
            const Amount amount = Sweep(line_, rows[i - 1], rows[i], shares, kind_, inPlan).amount();
            laid += std::abs(amount.value);
            region.add(amount);
        }
        region.value = std::abs(region.value); // all of it may lie behind the centre of a tight bend
        if (region.isFolded) region.unknown += laid;
        all.add(region);
    }
    return all;
}

double SweptRoad::shareLaidTwice(const StationSpan& stretch) const {
    if (kind_ != ElementKind::link) return 0;
    double sum = 0, covered = 0;
    const auto areaOf = [](const RvcGeUtils::Outline& outline) {
        return RvcGeUtils::polygonArea(RvcGeUtils::inSpace(outline), true);
    };
    for (const std::vector<Row>& rows : regions_) {
        std::map<std::pair<decltype(Row::elements)::key_type, size_t>, std::vector<RvcGeUtils::Outline>> strips;
        for (size_t i = 1; i < rows.size(); ++i) {
            const Row &from = rows[i - 1], &to = rows[i];
            if (from.station >= stretch.end || to.station <= stretch.start || !isAlike(from, to)) continue;
            for (const auto& [key, links] : from.elements)
                for (size_t number = 0; number < links.size(); ++number) {
                    const Element &link = links[number], &next = to.elements.at(key)[number];
                    strips[{key, number}].push_back(
                        {link[0].inPlan(), link[1].inPlan(), next[1].inPlan(), next[0].inPlan()});
                }
        }
        for (const auto& [link, outlines] : strips) {
            for (const RvcGeUtils::Outline& outline : outlines)
                sum += areaOf(outline);
            for (const RvcGeUtils::GroundRing& ring : RvcGeUtils::uniteOutlines(outlines))
                covered += areaOf(ring.outline) * (ring.isHole ? -1 : 1);
        }
    }
    return sum > 0 ? 1 - covered / sum : 0;
}

/// Whether the road comes to a cross-section and leaves it on the same side, as a path does that runs across a sharp
/// corner: a line there only touches it.
static bool turnsBackAt(const Row& row, const Row& before, const Row& behind) {
    if (!isAlike(before, row) || !isAlike(row, behind)) return false;
    const auto aheadOf = [&](const CxGePoint3d& place) { return row.way.dot(place - row.centre); };
    for (const auto& [key, elements] : before.elements)
        for (size_t i = 0; i < elements.size(); ++i)
            for (size_t corner = 0; corner < elements[i].size(); ++corner)
                if (aheadOf(elements[i][corner]) * aheadOf(behind.elements.at(key)[i][corner]) > 1e-6) return true;
    return false;
}

std::optional<SweptRoad::Across> SweptRoad::across(double station, const StationSpan& offsets, double reach) const {
    std::vector<Row> here;
    for (const std::vector<Row>& rows : regions_) {
        const auto behind = std::ranges::lower_bound(rows, station - corridorTolerance, {}, &Row::station);
        if (behind == rows.end() || (behind == rows.begin() && behind->station > station + corridorTolerance)) continue;
        Row& row = here.emplace_back(*behind);
        const bool isHere = row.station <= station + corridorTolerance;
        if (row.hasGap && (!isHere || kind_ != ElementKind::shape)) return {}; // an open shape encloses nothing
        if (isHere && behind != rows.begin() && std::next(behind) != rows.end() &&
            turnsBackAt(row, *std::prev(behind), *std::next(behind)))
            return {};
        if (isHere) continue;
        const Row& before = *std::prev(behind);
        if (before.hasGap || !isAlike(before, row) || before.way.cross(row.way).length() > 1e-9) return {};
        // Where the road begins to end at a corner, people see whether a cross-section there would do so.
        if (before.endsAtCorner != row.endsAtCorner) return {};
        const double share = (station - before.station) / (row.station - before.station);
        row.centre = before.centre + (row.centre - before.centre) * share;
        for (auto& [key, elements] : row.elements)
            for (size_t i = 0; i < elements.size(); ++i)
                elements[i] = ::between(before.elements.at(key)[i], elements[i], share);
    }
    if (here.empty()) return {};
    const CxGePoint2d centre = here[0].centre.inPlan();
    const PlanVector way = here[0].way.inPlan();

    const auto isBeside = [&](const Row& from, const Row& to) {
        return from.station <= station + reach + corridorTolerance &&
               to.station >= station - reach - corridorTolerance &&
               isAlike(from, to); // what begins or ends there may lie anywhere along the line
    };
    const auto crosses = [&](std::span<const Row> rows) {
        PlanBox covered; // along the road and beside it
        for (const Row& row : rows)
            for (const auto& [key, elements] : row.elements)
                for (const Element& element : elements)
                    for (const CxGePoint3d& corner : element) {
                        const PlanVector away = corner.inPlan() - centre;
                        covered.add(CxGePoint2d{way.dot(away), -way.cross(away)});
                    }
        return covered.touches({{-reach, offsets.start}, {reach, offsets.end}});
    };
    for (const std::vector<Row>& rows : regions_)
        for (size_t i = 1; i < rows.size(); ++i) {
            if (isBeside(rows[i - 1], rows[i])) continue;
            size_t first = i - 1, last = i; // triangles span what an edit has removed
            while (first > 0 && rows[first].isEdited)
                --first;
            while (last + 1 < rows.size() && rows[last].isEdited)
                ++last;
            if (crosses(std::span(rows).subspan(first, last - first + 1))) return {};
        }

    Across across;
    for (const Row& row : here) {
        std::vector<Piece>& flat = across.emplace_back();
        if (kind_ == ElementKind::shape)
            for (const uint32_t line : row.lines)
                flat.emplace_back(line); // also where an edit has removed all that stood on it
        for (const auto& [key, elements] : row.elements)
            for (const Element& element : elements) {
                if (leadOf(element, row.centre, row.way) > 1e-6) return {};
                CxGePoint2dArray& corners = flat.emplace_back(key.first).corners;
                for (const CxGePoint3d& corner : element)
                    corners.emplace_back(-way.cross(corner.inPlan() - centre), corner.z);
            }
    }
    return across;
}

/// How much a surface may have more or less below the links of a cross-section because others end in the same places at
/// other elevations, as in a bend as tight as the road is wide: it has one of these there.
static double slackOfSharedEnds(const Row& row, const std::vector<Row>& rows) {
    double sum = 0;
    for (const auto& [key, links] : row.elements)
        for (size_t number = 0; number < links.size(); ++number)
            for (const size_t end : {0, 1}) {
                double step = 0;
                for (const Row& other : rows)
                    if (isAlike(row, other))
                        if (const CxGePoint3d& place = other.elements.at(key)[number][end];
                            place.planDistanceTo(links[number][end]) < 1e-6)
                            step = std::max(step, std::abs(place.z - links[number][end].z));
                sum += step * links[number][0].planDistanceTo(links[number][1]) / 2;
            }
    return sum;
}

double SweptRoad::foldAt(double station) const {
    double sum = 0;
    for (const std::vector<Row>& rows : regions_)
        for (const Row& row : rows)
            if (std::abs(row.station - station) <= corridorTolerance) sum += slackOfSharedEnds(row, rows);
    for (const std::vector<Row>& rows : regions_)
        for (size_t i = 1; i < rows.size(); ++i) {
            const Row &from = rows[i - 1], &to = rows[i];
            if (station <= from.station || station >= to.station || !isAlike(from, to)) continue;
            const double share = (station - from.station) / (to.station - from.station);
            for (const auto& [key, links] : from.elements)
                for (size_t number = 0; number < links.size(); ++number) {
                    const Element &link = links[number], &next = to.elements.at(key)[number];
                    const Element here = ::between(link, next, share);
                    const CxGeVector3d along = here[1] - here[0], twist = (next[1] - next[0]) - (link[1] - link[0]);
                    const double width = along.inPlan().length(), aside = twist.inPlan().dot(along.inPlan());
                    if (width > 0) sum += share * (1 - share) / 2 * std::abs(width * twist.z - along.z * aside / width);
                }
        }
    return sum;
}
