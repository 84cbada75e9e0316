#include "platform/common/text.h"
#include "platform/geometry/outlines.h"
#include "platform/sections/earthwork.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/quantities/pay_item_quantities.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/transitions/transition.h"
#include "tests/trials/laid_road.h"
#include "tests/trials/random_job.h"
#include "tests/trials/swept_road.h"
#include "tests/trials/trials.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <set>
#include <tuple>

namespace {

const RvcPayItemId ofLinks{"401"}, ofPoints{"608"};
constexpr std::array shapes{"Pave1", "SubBase", "Curb", "Sidewalk"};

double paid(const RvcDbCorridor& corridor, const RvcPayItemId& item, const StationSpan& stretch, bool inPlan) {
    return getPayItemQuantityTotal(
        corridor, {.item = item, .alignment = *corridor.baselineAlignmentId(0), .span = stretch, .inPlan = inPlan});
}

// ---- Stretches

/// The volume of the solids with a code that a stretch of the road gives.
double solidsOf(const RvcDbCorridor& corridor, std::string_view code, const StationSpan& stretch) {
    double volume = 0;
    for (const GeneratedSolid& solid : solidsBetween(corridor, stretch))
        if (!solid.record.isLink && solid.record.codes.contains(code)) volume += solid.body.volume();
    return volume;
}

/// A place at which a stretch may end: anywhere, or at a cross-section or a hair beside it.
double placeOn(Choices& choices, const std::vector<double>& stations, double length) {
    constexpr std::array besides{0.0, 0.0, 0.00006, -0.00006, 0.0003, -0.0003, 0.002, -0.002, 1.7};
    if (choices.oneIn(3)) return choices.between(0, length, 991);
    return std::clamp(choices.oneOf(stations) + choices.oneOf(besides), 0.0, length);
}

/// Measures a stretch whole and in two parts, and compares that with its cross-sections: what lies between two of them
/// depends on these alone.
std::string compareStretch(const std::string& what, const SweptRoad& road, const StationSpan& stretch, double middle,
                           bool inPlan, const std::function<double(const StationSpan&)>& measure) {
    const StationSpan parts[]{{stretch.start, middle}, {middle, stretch.end}};
    const double whole = measure(stretch), sum = measure(parts[0]) + measure(parts[1]);
    const SweptRoad::Amount swept = road.between(stretch, inPlan);
    const double rounding = 1e-6 * (1 + swept.value), slack = swept.unknown + swept.atEnds;
    const auto agree = [&](double found, double expected, double within) {
        const double least = expected - within - rounding;
        return found <= expected + within + rounding &&
               (found >= least || found >= least - road.shareLaidTwice(stretch) * swept.value);
    };
    if (!agree(whole, swept.value, slack))
        return formatText("%s: %.6f, and %.6f by its cross-sections (within %.6f)", what, whole, swept.value, slack);
    const double atMiddle = road.between(parts[0], inPlan).atEnds + road.between(parts[1], inPlan).atEnds;
    if (!swept.isFolded && !agree(whole, sum, atMiddle))
        return formatText("%s: %.6f, and %.6f in two parts (within %.6f)", what, whole, sum, atMiddle);
    return {};
}

std::string compareStretches(Choices& choices, const RandomRoad& road, const std::vector<double>& stations) {
    const auto codeOf = [&](ElementKind kind) {
        const std::set<std::string> used = open<RvcDbCorridor>(road.corridor, Access::read)->getCodesUsed(kind);
        return *std::next(used.begin(), long(choices.below(used.size())));
    };
    const std::string shape = codeOf(ElementKind::shape), link = codeOf(ElementKind::link),
                      point = codeOf(ElementKind::point);
    {
        const auto corridor = open<RvcDbCorridor>(road.corridor, Access::write);
        corridor->setCodePayItems(point, {ofPoints});
        const auto styles = open<RvcDbRoadwayStyleSet>(corridor->codeSetStyleId(), Access::write);
        styles->editStyles().of(ElementKind::link).codes[link].payItems = {ofLinks};
    }
    const auto corridor = open<RvcDbCorridor>(road.corridor, Access::read);
    const SweptRoad solids(*corridor, ElementKind::shape, shape), strips(*corridor, ElementKind::link, link),
        lines(*corridor, ElementKind::point, point);
    const bool inPlan = choices.oneIn(2);
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        std::array<double, 3> places{};
        for (double& place : places)
            place = placeOn(choices, stations, road.length);
        std::ranges::sort(places);
        const StationSpan stretch{places[0], places[2]};
        choices.tell(formatText("The stretch from %.6f over %.6f to %.6f", places[0], places[1], places[2]));
        const auto paidFor = [&](const RvcPayItemId& item) {
            return [&](const StationSpan& part) { return paid(*corridor, item, part, inPlan); };
        };
        for (const std::string& fault :
             {compareStretch("The solids \"" + shape + "\"", solids, stretch, places[1], false,
                             [&](const StationSpan& part) { return solidsOf(*corridor, shape, part); }),
              compareStretch("The area paid for \"" + link + "\"", strips, stretch, places[1], inPlan,
                             paidFor(ofLinks)),
              compareStretch("The length paid for \"" + point + "\"", lines, stretch, places[1], inPlan,
                             paidFor(ofPoints))})
            if (!fault.empty()) return fault;
    }
    return {};
}

// ---- Earthworks

/// Reports what is cut and filled between ground and formation, and the shapes with a code.
CxDbObjectId addSampleLines(CxDbDatabase& drawing, const RandomRoad& road, const std::string& shape) {
    using Data = RvcDbQuantityTakeoffCriteriaData;
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(&drawing, true);
    open<RvcDbQuantityTakeoffCriteria>(criteria, Access::write)
        ->editData()
        .materials.push_back({.name = shape, .kind = Data::structure, .shapes = {{shape, Data::added}}});
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.road.alignment))->objectId();
    const auto group = open<RvcDbSampleLineGroup>(id, Access::write);
    group->addSource({{road.road.ground}});
    group->addSource({{road.corridor}, RvcSampledObjectInfo::corridor});
    for (const CorridorSurface& surface : open<RvcDbCorridor>(road.corridor, Access::read)->surfaces())
        group->addSource({{road.corridor}, RvcSampledObjectInfo::corridorSurface, surface.guid});
    group->setMaterialLists({makeMaterialList(criteria, id)});
    return id;
}

/// The area within an outline between two offsets.
double areaBetween(const RvcGeUtils::Outline& outline, const StationSpan& offsets) {
    double area = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const CxGePoint2d &from = outline[i], &to = outline[(i + 1) % outline.size()];
        const double start = std::clamp(from.x, offsets.start, offsets.end),
                     end = std::clamp(to.x, offsets.start, offsets.end);
        if (start != end)
            area += (end - start) * std::lerp(from.y, to.y, ((start + end) / 2 - from.x) / (to.x - from.x));
    }
    return std::abs(area);
}

/// The area that shapes cover, and how much more they have in sum: an edit may have moved one over another.
struct ShapesArea {
    double covered = 0, twice = 0;
};
/// The area of shapes, as far as they lie between two offsets. At a border it is that of the earlier region, and of
/// paths that begin there.
ShapesArea areaOfShapes(const SweptRoad::Across& across, const StationSpan& offsets) {
    ShapesArea sum;
    std::set<uint32_t> known;
    for (const std::vector<SweptRoad::Piece>& region : across) {
        std::set<uint32_t> lines{0};
        std::vector<RvcGeUtils::Outline> outlines;
        for (const auto& [line, shape] : region) {
            lines.insert(line);
            if (known.contains(line)) continue;
            outlines.push_back(shape);
            sum.twice += areaBetween(shape, offsets);
        }
        for (const auto& [shape, isHole] : RvcGeUtils::uniteOutlines(outlines)) {
            const double area = areaBetween(shape, offsets) * (isHole ? -1 : 1);
            sum.covered += area;
            sum.twice -= area;
        }
        known.merge(lines);
    }
    return sum;
}

struct Link {
    CxGePoint2d left, right;
};
/// The links that form one surface across the road, from left to right. At a border that of the earlier region leads
/// from its edges straight to the next corners of the later one. None: links lie above each other, or the later region
/// begins with a step, which its surface has from some millimetres behind the border on.
std::optional<std::vector<Link>> surfaceOf(const SweptRoad::Across& across) {
    constexpr double same = 1e-6, narrow = 0.002;
    const auto byPlace = [](const Link& link) { return link.left.x; };
    std::vector<Link> surface;
    for (const std::vector<SweptRoad::Piece>& region : across) {
        std::vector<Link> runs, added; // what is known from here to there, and what comes to that
        for (const Link& link : surface)
            if (!runs.empty() && link.left.x <= runs.back().right.x + same)
                runs.back().right = link.right;
            else
                runs.push_back(link);
        for (const auto& [line, ends] : region) {
            Link link{ends[0], ends[1]};
            if (link.left.x > link.right.x) std::swap(link.left, link.right); // the line of a path may run back
            for (const Link& run : runs) {
                if (link.left.x >= run.left.x - same && link.left.x <= run.right.x + same) link.left = run.right;
                if (link.right.x >= run.left.x - same && link.right.x <= run.right.x + same) link.right = run.left;
            }
            if (link.right.x <= link.left.x + same) continue;
            if (!runs.empty() && link.right.x < link.left.x + narrow) return {}; // nearly a step
            added.push_back(link);
        }
        std::ranges::sort(added, {}, byPlace);
        for (size_t i = 1; i < added.size(); ++i) {
            const CxGePoint2d &end = added[i - 1].right, &next = added[i].left;
            if (!runs.empty() && std::abs(end.x - next.x) < same && std::abs(end.y - next.y) > same) return {};
        }
        surface.insert(surface.end(), added.begin(), added.end());
        std::ranges::sort(surface, {}, byPlace);
    }
    for (size_t i = 1; i < surface.size(); ++i)
        if (surface[i].left.x < surface[i - 1].right.x - same) return {};
    return surface;
}

/// What lies between two offsets below the ground and above a surface (a cut), and the other way round.
struct CutAndFill {
    double cut = 0, fill = 0;
};
CutAndFill cutAndFill(const std::vector<Link>& surface, const std::function<double(double)>& ground,
                      const StationSpan& offsets) {
    constexpr double step = 0.03; // so far the ground counts as straight
    CutAndFill sum;
    for (const Link& link : surface) {
        const double first = std::max(link.left.x, offsets.start), last = std::min(link.right.x, offsets.end);
        if (first >= last) continue;
        const auto height = [&](double x) {
            return ground(x) - std::lerp(link.left.y, link.right.y, (x - link.left.x) / (link.right.x - link.left.x));
        };
        const int count = static_cast<int>(std::ceil((last - first) / step));
        for (int i = 0; i < count; ++i) {
            const double start = std::lerp(first, last, double(i) / count),
                         end = std::lerp(first, last, double(i + 1) / count);
            const double before = height(start), after = height(end);
            const double crossing = before * after < 0 ? std::lerp(start, end, before / (before - after)) : start;
            for (const double area :
                 {(crossing - start) * before / 2, (end - crossing) * (crossing == start ? before + after : after) / 2})
                (area > 0 ? sum.cut : sum.fill) += std::abs(area);
        }
    }
    return sum;
}

/// A line across the road.
struct Line {
    double station;
    StationSpan offsets;
    double turn; // from the right angle
};

/// What earthworks should find, by the cross-sections of the road.
class Earthworks {
public:
    Earthworks(const RandomRoad& road, const std::string& shape, const std::vector<double>& stations)
        : corridor_(open<RvcDbCorridor>(road.corridor, Access::read)),
          ground_(open<RvcDbSurfaceTin>(road.road.ground, Access::read)),
          alignment_(open<RvcDbAlignment>(road.road.alignment, Access::read)),
          formation_(*corridor_, ElementKind::link, "Datum"),
          laid_(*corridor_, "Datum"),
          shapes_(*corridor_, ElementKind::shape, shape),
          stations_(stations) {}

    /// The areas of a cut, a fill and the shapes, as seen along the road. Those that nobody knows are no numbers.
    using Areas = std::array<double, 3>;
    Areas areasAt(const Line& line) const {
        // An askew line finds the same where the road stays the same as far as that reaches.
        const double slant = std::tan(line.turn);
        Areas areas = squareAreas(line.station, line.offsets,
                                  std::abs(slant) * std::max(std::abs(line.offsets.start), line.offsets.end));
        if (line.turn == 0) return areas;
        const auto [first, last] =
            std::minmax({line.station + line.offsets.start * slant, line.station + line.offsets.end * slant});
        if (!runsStraightOn(first, last)) return {NAN, NAN, NAN};
        constexpr int count = 16; // a hollow in the ground may lie anywhere between
        for (int i = 0; i <= count; ++i) {
            const Areas there = squareAreas(std::lerp(first, last, double(i) / count), line.offsets);
            for (size_t i = 0; i < areas.size(); ++i)
                if (!(std::abs(areas[i] - there[i]) < 1e-6)) areas[i] = NAN;
        }
        return areas;
    }

    double foldAt(double station) const { return formation_.foldAt(station); }

    /// The volume of the shapes between two lines. None: the road changes on the way, or bends too much.
    std::optional<SweptRoad::Amount> volumeBetween(const Line& from, const Line& to) const {
        const auto isBetween = [&](double each) { return each > from.station && each < to.station; };
        const auto turn = alignment_->frameAt(from.station)
                              ->direction.inPlan()
                              .turnTo(alignment_->frameAt(to.station)->direction.inPlan());
        if (std::ranges::any_of(stations_, isBetween) || isAtBorder(from.station) || isAtBorder(to.station) ||
            std::abs(turn) > 0.5)
            return {};
        SweptRoad::Amount volume = shapes_.between({from.station, to.station}, false);
        volume.unknown += volume.atEnds + turn * turn / 4 * volume.value;
        for (const Line& line : {from, to}) // what lies in one place counts once
            if (const auto shapes = shapes_.across(line.station, line.offsets))
                volume.unknown += areaOfShapes(*shapes, line.offsets).twice * (to.station - from.station) / 2;
        return volume;
    }

private:
    bool isAtBorder(double station) const { return std::ranges::count(stations_, station) > 1; }
    /// Whether the road has neither a border nor a turn between two stations.
    bool runsStraightOn(double first, double last) const {
        const auto start = alignment_->frameAt(first);
        return start && std::ranges::none_of(stations_, [&](double station) {
                   return station > first && station < last &&
                          (isAtBorder(station) ||
                           start->direction.cross(alignment_->frameAt(station)->direction).length() > 1e-9);
               });
    }
    /// Whether a station lies between two cross-sections where the road widens: people see what the assembly draws
    /// there, and not the straight way from one to the other.
    bool isWidening(double station) const {
        const auto behind = std::ranges::lower_bound(stations_, station - corridorTolerance);
        if (behind == stations_.begin() || behind == stations_.end() || *behind <= station + corridorTolerance)
            return false;
        const StationSpan around{*std::prev(behind), *behind};
        const auto isWithin = [&](const RvcCorridorTransition& each) {
            return each.startStation <= around.end && each.endStation >= around.start;
        };
        return std::ranges::any_of(corridor_->getTransitionGroups(corridor_->imp().baselines[0].guid),
                                   [&](const auto& group) { return std::ranges::any_of(group.transitions, isWithin); });
    }
    Areas squareAreas(double station, const StationSpan& offsets, double reach = 0) const {
        // A surface goes on as the next region some millimetre behind the border, a cross-section 0.1 mm behind it.
        const auto isNear = [station](double other) { return other != station && std::abs(other - station) < 0.002; };
        const auto shapes = shapes_.across(station, offsets, reach);
        if (!shapes || isWidening(station) || std::ranges::any_of(stations_, isNear)) return {NAN, NAN, NAN};
        const double area = areaOfShapes(*shapes, offsets).covered;
        const auto across = formation_.across(station, offsets, reach);
        const auto surface = across ? surfaceOf(*across) : std::nullopt;
        const bool areBreaklines = corridor_->surfaces()[1].linkCodes.begin()->second;
        const auto isCovered = [&](const Link& link) {
            const double middle = std::midpoint(link.left.x, link.right.x);
            return laid_.liesOverItselfAround(alignment_->pointAt(station, middle)->inPlan(), areBreaklines);
        };
        if (!surface || std::ranges::any_of(*surface, isCovered)) return {NAN, NAN, area};
        const auto groundAt = [&](double offset) {
            return *ground_->elevationAt(*alignment_->pointAt(station, offset));
        };
        const auto [cut, fill] = cutAndFill(*surface, groundAt, offsets);
        return {cut, fill, area};
    }

    const Opened<RvcDbCorridor> corridor_;
    const Opened<RvcDbSurfaceTin> ground_;
    const Opened<RvcDbAlignment> alignment_;
    const SweptRoad formation_;
    const LaidRoad laid_; // the same
    const SweptRoad shapes_;
    const std::vector<double>& stations_;
};

/// Compares the earthworks between some sample lines with what the cross-sections have there.
std::string compareEarthwork(Choices& choices, const RandomRoad& road, const std::vector<double>& stations) {
    CxDbDatabase& drawing = *road.corridor.database();
    const std::string shape = choices.oneOf(shapes);
    const CxDbObjectId id = addSampleLines(drawing, road, shape);
    const std::array widths{drawingLength(&drawing, 45, 150), 4.3, 1.1, -0.6};
    const StationSpan whole{-widths[0], widths[0]};
    constexpr std::array turns{0.0, 0.0, 0.3, -0.5};
    std::vector<Line> lines;
    const auto add = [&](const Line& line) {
        const auto& [station, offsets, turn] = lines.emplace_back(line);
        choices.tell(formatText("A line across station %.6f from %.2f to %.2f, turned by %g", station, offsets.start,
                                offsets.end, turn));
        const double longer = 1 / std::cos(turn);
        const auto made =
            drawing.add(std::make_unique<RvcDbSampleLine>(id, station, -offsets.start * longer, offsets.end * longer));
        if (turn != 0) made->setSkew(turn);
    };
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        const double left = choices.oneOf(widths), right = std::max(choices.oneOf(widths), 0.7);
        add({placeOn(choices, stations, road.length), {-left, right}, choices.oneOf(turns)});
    }
    if (choices.oneIn(2)) { // two neighbours that reach over the whole road
        const double station = choices.oneOf(stations);
        const auto next = std::ranges::upper_bound(stations, station + 1);
        add({station, whole, 0});
        if (next != stations.end()) add({*next, whole, 0});
    }
    std::ranges::stable_sort(lines, {}, &Line::station);

    const Earthworks earthworks(road, shape, stations);
    const auto group = open<RvcDbSampleLineGroup>(id, Access::read);
    const std::vector<EarthworkMaterial> materials = computeEarthwork(*group, group->materialLists().at(0));
    double last = NAN; // the area of the shapes on the line before
    for (size_t i = 0; i < lines.size(); ++i) {
        const Line& line = lines[i];
        const Earthworks::Areas areas = earthworks.areasAt(line);
        const double slack = line.turn == 0 ? 0.002 : 0.01, fold = earthworks.foldAt(line.station);
        const bool areKnown = !std::isnan(std::exchange(last, areas[2]) + areas[2]);
        for (size_t m = 0; m < materials.size(); ++m)
            if (const double found = materials[m].stations[i].area;
                std::abs(found - areas[m]) > slack * (1 + areas[m]) + fold)
                return formatText("%s at %.6f: %.6f, and %.6f by its cross-section", materials[m].name, line.station,
                                  found, areas[m]);
        if (!areKnown || materials.size() < 3 || line.offsets != whole || lines[i - 1].offsets != whole) continue;
        const auto& [before, now] = std::tie(materials[2].stations[i - 1], materials[2].stations[i]);
        const auto swept = earthworks.volumeBetween(lines[i - 1], line);
        const double growth = std::abs(now.area - before.area) * (line.station - lines[i - 1].station) / 2;
        if (swept && !(std::abs(now.volume - swept->value) <= swept->unknown + growth + 0.002 * (1 + swept->value)))
            return formatText("%s before %.6f: %.6f, and %.6f by its cross-sections", shape, line.station, now.volume,
                              swept->value);
    }
    return {};
}

/// Whether a road is everywhere as wide and as thick as its assemblies draw it.
bool isAsDrawn(const RvcDbCorridor& corridor) {
    const CorridorBaseline& baseline = corridor.imp().baselines[0];
    return corridor.getTransitionGroups(baseline.guid).empty() &&
           std::ranges::none_of(baseline.regions, [](const CorridorRegion& region) {
               return std::ranges::any_of(region.stationData(),
                                          [](const auto& each) { return each.second.isMarked(); });
           });
}

/// Lets a road run the other way. Its pavement stays as large when it is straight and as its assemblies draw it: in a
/// bend a lane on one side gets longer or shorter, and cross-sections between which it changes stand at other places.
std::string reverse(const RandomRoad& road) {
    const StationSpan whole{0, road.length};
    const auto pavement = [&] { return solidsOf(*open<RvcDbCorridor>(road.corridor, Access::read), "Pave1", whole); };
    const double before = pavement();
    const bool staysAsLarge = isAsDrawn(*open<RvcDbCorridor>(road.corridor, Access::read));
    auto alignment = open<RvcDbAlignment>(road.road.alignment, Access::write);
    const bool isStraight = alignment->pointAt(0)->distanceTo(*alignment->pointAt(road.length)) > road.length - 1e-6;
    alignment->reverse();
    alignment.close(); // its profile turns, too
    open<RvcDbCorridor>(road.corridor, Access::write)->rebuildAll(true);
    const double after = pavement();
    if (!isStraight || !staysAsLarge || std::abs(after - before) < 1e-6 * (1 + before)) return {};
    return formatText("The solids \"Pave1\" had %.6f and have %.6f", before, after);
}

} // namespace

std::string playAmounts(Choices& choices) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    if (choices.oneIn(5)) {
        setLinearUnit(drawing, unit::foot);
        choices.tell("The drawing is in feet");
    }
    // Where a tight bend follows a sharp corner all of a road may lie over itself.
    const bool hasCorners = choices.oneIn(2), hasTightBends = !hasCorners && choices.oneIn(2);
    const RandomRoad road(drawing, choices,
                          {.hasCorners = hasCorners,
                           .hasTightBends = hasTightBends,
                           .hasPaths = !hasTightBends,
                           .hasSurfaces = true,
                           .hasHills = choices.oneIn(2),
                           .hasEdits = choices.oneIn(2)});
    if (choices.oneIn(4)) {
        choices.tell("It is reversed and built again");
        if (std::string fault = reverse(road); !fault.empty()) return fault;
    }
    std::vector<double> stations = road.stations();
    if (stations.empty()) return "A region was not built.";
    std::ranges::sort(stations);
    const std::string fault = compareStretches(choices, road, stations);
    return fault.empty() ? compareEarthwork(choices, road, stations) : fault;
}
