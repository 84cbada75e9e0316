#include "platform/common/text.h"
#include "platform/sections/earthwork.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/quantities/criteria.h"
#include "roadway/quantities/name_mapping.h"
#include "roadway/quantities/pay_item_quantities.h"
#include "roadway/solids/solid_generation.h"
#include "roadway/styles/code_set_style.h"
#include "tests/trials/random_road.h"
#include "tests/trials/swept_road.h"
#include "tests/trials/trials.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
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
    RvcCorridorSolidBaselineEntry entry = buildBaselineEntry(corridor, 0, {});
    for (RvcCorridorSolidRegionGroup& group : entry.groups)
        std::erase_if(group.regions, [&](RvcCorridorSolidRegionEntry& region) {
            region.span = {std::max(region.span.start, stretch.start), std::min(region.span.end, stretch.end)};
            return region.span.end - region.span.start < corridorTolerance;
        });
    double volume = 0;
    for (const GeneratedSolid& solid : generateSolids(corridor, {entry}).solids)
        if (!solid.record.isLink && solid.record.codes.contains(code)) volume += solid.body.volume();
    return volume;
}

/// A place at which a stretch may end: anywhere, or at a cross-section or a hair beside it.
double placeOn(Choices& choices, const std::vector<double>& stations, double length) {
    constexpr std::array besides{0.0, 0.0, 0.00006, -0.00006, 0.0003, -0.0003, 0.002, -0.002, 1.7};
    if (choices.oneIn(3)) return choices.between(0, length, 991);
    return std::clamp(choices.oneOf(stations) + choices.oneOf(besides), 0.0, length);
}

/// Measures some stretches of the road: what lies between two cross-sections depends on these alone.
std::string compareStretches(Choices& choices, const RandomRoad& road, const std::vector<double>& stations) {
    constexpr std::array links{"Pave", "Top", "Datum", "Sidewalk"};
    constexpr std::array points{"ETW", "Crown", "EPS", "Daylight", "Back_Curb"};
    const std::string shape = choices.oneOf(shapes), link = choices.oneOf(links), point = choices.oneOf(points);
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
        const double a = placeOn(choices, stations, road.length), b = placeOn(choices, stations, road.length);
        const StationSpan stretch{std::min(a, b), std::max(a, b)};
        choices.tell(formatText("The stretch from %.6f to %.6f", stretch.start, stretch.end));
        const std::tuple<std::string, double, SweptRoad::Amount> amounts[]{
            {"The solids \"" + shape + "\"", solidsOf(*corridor, shape, stretch), solids.between(stretch, false)},
            {"The area paid for \"" + link + "\"", paid(*corridor, ofLinks, stretch, inPlan),
             strips.between(stretch, inPlan)},
            {"The length paid for \"" + point + "\"", paid(*corridor, ofPoints, stretch, inPlan),
             lines.between(stretch, inPlan)}};
        for (const auto& [what, found, swept] : amounts)
            if (!(std::abs(found - swept.value) <= swept.slack + 1e-6 * (1 + swept.value)))
                return formatText("%s: %.6f, and %.6f by its cross-sections (within %.6f)", what, found, swept.value,
                                  swept.slack);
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

/// The area of shapes, as far as they lie between two offsets.
double areaOfShapes(const std::vector<CxGePoint2dArray>& shapes, const StationSpan& offsets) {
    double sum = 0;
    for (const CxGePoint2dArray& shape : shapes) {
        double area = 0;
        for (size_t i = 0; i < shape.size(); ++i) {
            const CxGePoint2d &from = shape[i], &to = shape[(i + 1) % shape.size()];
            const double start = std::clamp(from.x, offsets.start, offsets.end),
                         end = std::clamp(to.x, offsets.start, offsets.end);
            if (start != end)
                area += (end - start) * std::lerp(from.y, to.y, ((start + end) / 2 - from.x) / (to.x - from.x));
        }
        sum += std::abs(area);
    }
    return sum;
}

/// What lies between the ground and the formation, below the one (a cut) or above it. None: the formation has several
/// layers.
struct CutAndFill {
    double cut = 0, fill = 0;
    double slack = 0; // at a border the formation leads from the edge of one region to that of the other
};
std::optional<CutAndFill> cutAndFill(const SweptRoad::Across& formation, const std::function<double(double)>& ground,
                                     const StationSpan& offsets) {
    std::vector<double> ends{offsets.start, offsets.end};
    for (const auto& region : formation)
        for (const CxGePoint2dArray& link : region)
            for (const CxGePoint2d& end : link)
                if (end.x > offsets.start && end.x < offsets.end) ends.push_back(end.x);
    std::ranges::sort(ends);
    CutAndFill sum;
    double later = 0, jump = 0;
    for (size_t i = 1; i < ends.size(); ++i) {
        const double middle = (ends[i - 1] + ends[i]) / 2;
        if (ends[i] - ends[i - 1] < 1e-6) continue;
        std::optional<std::array<double, 2>> heights; // of the ground above the formation, at both ends
        for (const auto& region : formation) {
            const CxGePoint2dArray* found = nullptr;
            for (const CxGePoint2dArray& link : region)
                if (std::min(link[0].x, link[1].x) < middle && std::max(link[0].x, link[1].x) > middle) {
                    if (found) return {};
                    found = &link;
                }
            if (!found) {
                later += ends[i] - ends[i - 1];
                continue;
            }
            const auto height = [&](double x) {
                const CxGePoint2d &a = (*found)[0], &b = (*found)[1];
                return ground(x) - std::lerp(a.y, b.y, (x - a.x) / (b.x - a.x));
            };
            const std::array here{height(ends[i - 1]), height(ends[i])};
            if (heights)
                jump = std::max({jump, std::abs(here[0] - (*heights)[0]), std::abs(here[1] - (*heights)[1])});
            else
                heights = here;
        }
        if (!heights) continue;
        const auto [before, after] = *heights;
        double crossing = ends[i];
        if (before * after < 0) crossing = std::lerp(ends[i - 1], ends[i], before / (before - after));
        const double first = (crossing - ends[i - 1]) * (crossing == ends[i] ? before + after : before) / 2,
                     second = (ends[i] - crossing) * after / 2;
        for (const double area : {first, second})
            (area > 0 ? sum.cut : sum.fill) += std::abs(area);
    }
    if (formation.size() > 1) sum.slack = later * jump;
    return sum;
}

/// Compares the areas on some sample lines with those that the cross-sections have there.
std::string compareEarthwork(Choices& choices, const RandomRoad& road, const std::vector<double>& stations) {
    CxDbDatabase& drawing = *road.corridor.database();
    const std::string shape = choices.oneOf(shapes);
    const auto corridor = open<RvcDbCorridor>(road.corridor, Access::read);
    const SweptRoad formation(*corridor, ElementKind::link, "Datum"), solids(*corridor, ElementKind::shape, shape);
    const CxDbObjectId id = addSampleLines(drawing, road, shape);
    const std::array widths{drawingLength(&drawing, 45, 150), 4.3, 1.1, -0.6};
    std::vector<std::pair<double, StationSpan>> lines;
    for (size_t count = 1 + choices.below(3); count > 0; --count) {
        const double station = choices.oneOf(stations), left = choices.oneOf(widths),
                     right = std::abs(choices.oneOf(widths)) + 0.1;
        choices.tell(formatText("A line across station %.6f from %.2f to %.2f", station, -left, right));
        drawing.add(std::make_unique<RvcDbSampleLine>(id, station, left, right));
        lines.push_back({station, {-left, right}});
    }
    std::ranges::stable_sort(lines, {}, &std::pair<double, StationSpan>::first);

    const auto ground = open<RvcDbSurfaceTin>(road.road.ground, Access::read);
    const auto alignment = open<RvcDbAlignment>(road.road.alignment, Access::read);
    const auto group = open<RvcDbSampleLineGroup>(id, Access::read);
    const std::vector<EarthworkMaterial> materials = computeEarthwork(*group, group->materialLists().at(0));
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto& [station, offsets] = lines[i];
        const auto across = formation.across(station, offsets), shapes = solids.across(station, offsets);
        if (!across || !shapes) continue;
        const auto groundAt = [&](double offset) { return *ground->elevationAt(*alignment->pointAt(station, offset)); };
        const auto own = cutAndFill(*across, groundAt, offsets);
        if (!own) continue;
        const double areas[]{own->cut, own->fill, areaOfShapes(shapes->front(), offsets)};
        for (size_t m = 0; m < materials.size(); ++m)
            if (const double found = materials[m].stations[i].area;
                !(std::abs(found - areas[m]) < own->slack + 0.002 * (1 + areas[m])))
                return formatText("%s at %.6f: %.6f, and %.6f by its cross-section", materials[m].name, station, found,
                                  areas[m]);
    }
    return {};
}

} // namespace

std::string playAmounts(Choices& choices) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    if (choices.oneIn(5)) {
        setLinearUnit(drawing, unit::foot);
        choices.tell("The drawing is in feet");
    }
    // Paths end somewhere inside sharp corners.
    const bool hasCorners = choices.oneIn(2);
    const RandomRoad road(drawing, choices, {.hasCorners = hasCorners, .hasPaths = !hasCorners, .hasSurfaces = true});
    std::vector<double> stations;
    for (const CorridorRegion& region : open<RvcDbCorridor>(road.corridor, Access::read)->imp().baselines[0].regions) {
        if (region.stationData().empty()) return "A region was not built.";
        for (const auto& [station, result] : region.stationData())
            stations.push_back(station);
    }
    const std::string fault = compareStretches(choices, road, stations);
    return fault.empty() ? compareEarthwork(choices, road, stations) : fault;
}
