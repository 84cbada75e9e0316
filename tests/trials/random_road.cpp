/*
 * Builds a road with its corridor in a drawing, each variation drawn from the choices and most of
 * them told in words. The constructor goes from the line over profile, ground and regions to
 * surfaces, edits and sample lines, and each step works on what the earlier ones left: hills and
 * paths are placed along the finished line, and sections can be edited only once the corridor is
 * built. The kind switches whole groups of draws on or off, so the same numbers give the same road
 * only with the same kind. Afterwards the road is cut by sample lines, asked for its stations, or
 * moved to a copy of its drawing.
 */
#include "tests/trials/random_road.h"

#include "platform/common/text.h"
#include "platform/profiles/profile.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/subassembly/subassembly.h"
#include "roadway/transitions/transition.h"
#include "sample/assembly_builder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

constexpr int32_t lastPoint = RvcAssemblyReferencePair::lastPoint;
constexpr std::string_view pathName = "Path";
// Drawn separately for either end. The zeros stand twice to make a path along the whole region
// more likely.
constexpr std::array pathGaps{0.0, 0.0, 6.1, 0.0007}; // between the ends of a region and those of its path

/// The line of a road: tangents and wide bends, and where the kind says so corners and bends tighter than its width. No
/// road goes around over itself, and all end straight.
AlignmentPath lineOf(const CxDbDatabase& drawing, Choices& choices, const RandomRoad::Kind& kind, double& length) {
    constexpr std::array curvatures{0.0, 1.0 / 300, -1.0 / 300, 1.0 / 120, -1.0 / 120, -1.0 / 60};
    constexpr std::array turns{0.0, 0.0, 0.0, 0.3, -0.3, 0.8, -0.8, 1.5, -1.5, 2.2};
    // Of lines that were drawn in another unit. No twentieth of them is a tolerance: rounding would decide there
    // whether two stations are one.
    constexpr std::array remainders{0.0, 0.0, 0.00037, 0.0019, -0.0003};
    struct Bend {
        double radius, turn;
    };
    // A turn is in radians, so 1.5 with a radius of 12 is an arc 18 long. The empty entries have a
    // turn of 0, which means no bend here.
    constexpr std::array<Bend, 9> tightBends{{{}, {}, {}, {}, {12, 1.5}, {12, -1.5}, {4, -0.8}, {7, 3.1}, {20, -2.5}}};
    AlignmentPath path{siteOfRoads};
    std::string told;
    double turned = 0;
    for (size_t count = 1 + choices.below(4); count > 0; --count) {
        // The declarators are evaluated from left to right, so the part is drawn before its
        // curvature; a replay relies on this order. Where drawingLength gives 3, a radius of 300
        // becomes 900.
        double part = choices.between(50, 200), curvature = choices.oneOf(curvatures) / drawingLength(&drawing, 1, 3);
        // A bend that would bring the sum of the wide bends beyond half a turn is made straight.
        // Three parts of 150 with a radius of 120 turn by 1.25 each: two make 2.5, the third would
        // make 3.75, more than pi.
        if (count == 1 || std::abs(turned + part * curvature) > std::numbers::pi) curvature = 0;
        turned += part * curvature;
        // A corner needs an element before it, so the first part has none, and neither does it
        // follow a tight bend. Nothing is drawn in these cases.
        const double corner = kind.hasCorners && length > 0 ? choices.oneOf(turns) : 0;
        if (const Bend bend = kind.hasTightBends && length > 0 ? choices.oneOf(tightBends) : Bend{}; bend.turn != 0) {
            const double bent = std::copysign(1 / bend.radius, bend.turn);
            path.elements.push_back({std::abs(bend.turn) * bend.radius, bent, bent});
            length += path.elements.back().length;
            told += formatText("; %g of a turn with a radius of %g", bend.turn, bend.radius);
        }
        // Only the last part gets a remainder, so the length of the road is seldom a round number.
        if (count == 1) part += choices.oneOf(remainders);
        path.elements.push_back({part, curvature, curvature, corner});
        length += part;
        if (corner != 0) told += formatText("; a corner of %g", corner);
        told += formatText(curvature == 0 ? "; %.4f straight on" : "; %.4f with a radius of %g", part, 1 / curvature);
    }
    choices.tell("A road" + told);
    return path;
}

/// One side of a street, up to a place that is chosen.
std::vector<AssemblyBuilder::Part> sideOf(Choices& choices, double width, double slope) {
    const AssemblyBuilder::Part lane{"Lane", 0, {{"Width", width}, {"DefaultSlope", slope}}};
    const std::array<std::vector<AssemblyBuilder::Part>, 5> whole{{
        {lane, {"ShoulderWidening", 1}, {"DaylightSlope", 2}},
        {lane, {"ShoulderWidening", 1}, {"Ditch", 2}, {"DaylightSlope", lastPoint}},
        {lane, {"CurbAndGutter", 1}, {"Sidewalk", 3}, {"DaylightSlope", 1}},
        {lane, {"ShoulderWidening", 1}, {"DaylightRockCut", 2}},
        {lane,
         {"ShoulderWidening", 1},
         {"ConditionalCutOrFill", 2}, // a branch for cuts, and one for fills
         {"Ditch", lastPoint},
         {"DaylightSlope", lastPoint},
         {"ConditionalCutOrFill", 2, {{"Type", 1}}, 4},
         {"DaylightSlope", lastPoint}},
    }};
    std::vector<AssemblyBuilder::Part> parts = choices.oneOf(whole);
    // Cuts the side off behind its first, second or third part; a 4 keeps all of it, even the
    // seven parts of the longest. Parts are dropped only from the end, since later ones are
    // attached to earlier ones.
    if (const size_t length = 1 + choices.below(4); length < 4) parts.resize(std::min(parts.size(), length));
    return parts;
}

CxDbObjectId assemblyOf(CxDbDatabase& drawing, Choices& choices, const RandomRoad::Kind& kind, int number) {
    const double width = choices.between(3.5, 5.5, 4), slope = choices.between(-0.025, 0.025, 4);
    const std::vector<AssemblyBuilder::Part> parts = sideOf(choices, width, slope);
    // Each street has a place of its own in the drawing, 50 below the one before: number 1 at
    // -1050, number 2 at -1100.
    AssemblyBuilder street(drawing, formatText("Street %d", number), {0, -1000.0 - 50 * number, 0});
    street.addSide(AssemblyBuilder::right, parts);
    const bool isTwoSided = choices.oneIn(2);
    if (isTwoSided) street.addSide(AssemblyBuilder::left, parts);
    std::string told = formatText("Street %d: a lane of %g falling by %g", number, width, slope);
    for (size_t i = 1; i < parts.size(); ++i)
        told += ", " + std::string(parts[i].className);
    choices.tell(told + (isTwoSided ? ", on both sides" : ", on the right"));
    if (kind.hasPaths && choices.oneIn(3)) {
        // The factor is negative, so a drawn 35 becomes -35, or -105 where the factor is -3. The
        // offset baseline has to exist before a side can be attached to it by name.
        const double besides = drawingLength(&drawing, -1, -3) * choices.between(30, 40, 2);
        street.addOffsetBaseline(pathName, besides);
        const AssemblyBuilder::Part walk[]{{"Sidewalk", 0}};
        street.addSide(AssemblyBuilder::left, walk, pathName);
        choices.tell(formatText("A path lies %g beside it", besides));
    }
    return street.finish();
}

// Makes a plane that tilts to the east. The level is drawn anew for each call, so rock may lie
// above the ground in spite of its 2 below: ground at 8, rock at 14 - 2 = 12.
CxDbObjectId addGround(CxDbDatabase& drawing, Choices& choices, const std::string& name, double below) {
    const double level = choices.between(8, 14, 6) - below, rise = choices.between(0, 0.02, 4);
    const CxDbObjectId ground = RvcDbSurfaceTin::create(drawing, name);
    open<RvcDbSurfaceTin>(ground, Access::write)->editSurface().addPointArray(groundOfSite(level, rise));
    choices.tell(formatText("%s lies at %g and rises by %g to the east", name, level, rise));
    return ground;
}

/// Raises hills and hollows beside the road and on it.
void addHills(Choices& choices, const SampleRoad& road, double length) {
    const auto ground = open<RvcDbSurfaceTin>(road.ground, Access::write);
    const auto alignment = open<RvcDbAlignment>(road.alignment, Access::read);
    for (size_t count = choices.below(9); count > 0; --count) {
        const double station = choices.between(0, length, 37), beside = choices.between(0, 30, 7) - 15,
                     height = choices.between(0, 5) - 2;
        // The height counts from the ground as it stands, with the hills added before, so it must
        // be read before the point goes in. Places reach 15 to either side, and heights from -2 to
        // 3.
        CxGePoint3d top = *alignment->pointAt(station, beside);
        top.z = ground->elevationAt(top).value_or(0) + height;
        ground->editSurface().addPointArray(std::span(&top, 1));
        choices.tell(
            formatText("The ground changes by %g at station %.4f, %.4f beside the road", height, station, beside));
    }
}

/// Aims those subassemblies of a region at a surface that ask for one of this name.
void aim(RvcDbCorridor& corridor, uint32_t region, std::string_view name, CxDbObjectId surface,
         std::initializer_list<std::string_view> asking) {
    for (const CxDbObjectId part : corridor.imp().baselines[0].regions[region].assemblyData.getSubassemblyIds()) {
        const std::string called = open<RvcDbSubassembly>(part, Access::read)->subassemblyName();
        // Only the beginning of the name has to match, so a name with something behind it is found
        // too.
        if (std::ranges::any_of(asking, [&](std::string_view each) { return called.starts_with(each); }))
            corridor.setRegionTarget({0, region, part, ParamKind::surface}, name, {surface});
    }
}

/// The line of a path beside a road: its parallel, or where that has none a line that was drawn from place to place and
/// cuts the bends that are too tight. None: the road comes back there, or the path would run against it or end on
/// another leg of it.
std::optional<AlignmentPath> lineBeside(const AlignmentCurve& road, double from, double to, double besides) {
    constexpr double apart = 20, rounding = 1e-6;
    const auto isOnOtherLeg = [&](const CxGePoint3d& place) {
        // The nearest leg of the road decides: a place meant to be 35 beside it but only 12 from
        // its nearest point lies on another leg. The rounding keeps a place at just the right
        // distance from failing.
        return std::abs(road.stationOffsetOf(place)->offset) < std::abs(besides) - rounding;
    };
    if (isOnOtherLeg(*road.pointAt(from, besides)) || isOnOtherLeg(*road.pointAt(to, besides))) return {};
    if (auto parallel = road.parallel(from, to, besides)) return parallel;
    double turn = 0;
    // Adds up all turning, left and right alike, so that bends do not cancel out. The start
    // curvature is enough for the arcs that lineOf makes, which are equally curved throughout.
    for (const AlignmentElement& element : road.part(from, to).elements)
        turn += std::abs(element.corner) + element.length * std::abs(element.startCurvature);
    if (turn > AlignmentCorner::largestTurn) return {};
    std::vector<PlanVertex> places;
    CxGeVector3d before;
    // Goes one step beyond the end and clamps it, so that the end itself is a place too: from 0 to
    // 50 the stations are 0, 20, 40 and 50. Places on another leg are left out, and this is what
    // cuts a tight bend.
    for (double station = from; station < to + apart; station += apart) {
        const AlignmentFrame frame = *road.frameAt(std::min(station, to));
        const CxGePoint3d place = frame.pointAt(besides);
        if (isOnOtherLeg(place)) continue;
        if (!places.empty()) {
            // The step from the last place has to go forward as seen from the road at both places.
            // Otherwise the path would run back on itself.
            const PlanVector way = place.inPlan() - places.back().point;
            if (way.dot(before.inPlan()) <= 0 || way.dot(frame.direction.inPlan()) <= 0) return {};
        }
        places.push_back({place.inPlan()});
        before = frame.direction;
    }
    if (places.size() < 2) return {};
    return AlignmentPath::through(places);
}

/// Lets the path beside a region run on a line of its own, along all of it or a part, if there is such a line.
void layPath(RvcDbCorridor& corridor, Choices& choices, uint32_t region, const SampleRoad& road) {
    CxDbDatabase& drawing = *corridor.database();
    const OffsetBaseline* path = corridor.imp().baselines[0].regions[region].findOffsetBaseline(pathName);
    // Where nothing is laid, here or for want of a line below, the path keeps following the road
    // at its fixed offset. The choice is drawn only if the region has a path.
    if (!path || choices.oneIn(2)) return;
    const double besides =
        corridor.imp().baselines[0].regions[region].assemblyData.findOffsetBaseline(pathName)->offset;
    const StationSpan span = corridor.imp().baselines[0].regionSpan(region);
    const double from = span.start + choices.oneOf(pathGaps), to = span.end - choices.oneOf(pathGaps);
    const auto line = lineBeside(open<RvcDbAlignment>(road.alignment, Access::read)->curve(), from, to, besides);
    if (!line) return;
    const CxDbObjectId own = drawing.add(std::make_unique<RvcDbAlignment>(*line))->objectId();
    // These stations count along the path's own line from 0, not along the road.
    const std::vector<ProfilePoint> level{{0, 12}, {AlignmentCurve(*line).endStation(), 13}};
    const CxDbObjectId profile = drawing.add(std::make_unique<RvcDbVAlignment>(own, level))->objectId();
    corridor.setOffsetBaselineAlignment(0, region, pathName, {own});
    corridor.setOffsetBaselineProfile(0, region, pathName, {profile});
    choices.tell(formatText("The path runs on its own line from %.4f to %.4f", from, to));
}

/// Lets the road lean more and more up to a station, and less behind it.
void lean(Choices& choices, const SampleRoad& road, double length) {
    // Lies at least 1 before the end and behind the middle, so the three stations of the
    // superelevation stay in ascending order.
    const double station = choices.between(length / 2, length - 1, 9), slope = choices.between(0.02, 0.06, 4);
    constexpr std::pair<int, const char*> axes[]{{AxisOfRotation::centre, "its centre"},
                                                 {AxisOfRotation::leftEdge, "its left edge"},
                                                 {AxisOfRotation::rightEdge, "its right edge"}};
    const auto& [axis, told] = choices.oneOf(axes);
    // The crown falls to both sides. At the station the lanes have opposite slopes, so with 0.04
    // the left one falls by 0.04, the right one rises by 0.04, and the road is one plane.
    const CrossSlopes crown{.outsideLane = -0.02}, left{.outsideLane = -slope}, right{.outsideLane = slope};
    open<RvcDbAlignment>(road.alignment, Access::write)
        ->setSuperelevation(
            {.stations = {{0, 0, crown, crown}, {station, 0, left, right}, {length, 0, crown, crown}}, .mode = axis});
    choices.tell(formatText("It turns about %s and leans by %g at %.4f", told, slope, station));
}

/// Lets the first lane of a region change its width along a stretch.
void widen(RvcDbCorridor& corridor, Choices& choices) {
    const auto region = static_cast<uint32_t>(choices.below(*corridor.regionCount(0)));
    const CorridorBaseline& baseline = corridor.imp().baselines[0];
    const StationSpan span = baseline.regionSpan(region);
    // The stretch is at least 5 long and stays in the region, which must be more than 10 long for
    // that. In a region from 0 to 60 the start is at most 50, and the end then lies between 55 and
    // 60.
    const double start = choices.between(span.start, span.end - 10, 7), end = choices.between(span.end, start + 5, 5),
                 width = choices.between(3, 7, 8);
    constexpr std::array forms{RvcTransitionType::linear, RvcTransitionType::parabolicIn};
    RvcCorridorTransitionGroup group;
    group.baseline = baseline.guid;
    group.saByRegion.emplace(baseline.regions[region].stations.guid,
                             baseline.regions[region].assemblyData.getSubassemblyIds().front());
    // The change starts from 4 whatever width the lane was given, which may be anything from 3.5
    // to 5.5.
    group.transitions = {{.param = "Width",
                          .startStation = start,
                          .endStation = end,
                          .startValue = 4.0,
                          .endValue = width,
                          .transitionType = choices.oneOf(forms)}};
    corridor.setTransitionGroups(baseline.guid, {group});
    choices.tell(formatText("The first lane of region %u widens from 4 to %g between %.4f and %.4f", region + 1, width,
                            start, end));
}

/// Changes a cross-section by hand.
void changeSection(RvcDbCorridor& corridor, Choices& choices) {
    // One way to edit a section: the words that end the sentence told below, and the call that
    // does it.
    struct Change {
        const char* told;
        void (*make)(RvcDbCorridor& corridor, const RvcDbCorridor::StationElement& link);
    };
    static constexpr Change changes[]{
        {"has another point on link %u", [](auto& corridor, auto& link) { corridor.splitLinkAtStation(link, "Mine"); }},
        {"has link %u 0.3 higher", [](auto& corridor, auto& link) { corridor.movePointsAtStation(link, {}, 0, 0.3); }},
        {"has link %u farther to the right",
         [](auto& corridor, auto& link) { corridor.movePointsAtStation(link, {}, 0.4, 0); }},
        {"lacks link %u", [](auto& corridor, auto& link) { corridor.removeLinkAtStation(link); }},
        {"is removed", [](auto& corridor, auto& link) { corridor.removeSubassemblyAtStation(link); }},
    };
    const auto number = static_cast<uint32_t>(choices.below(*corridor.regionCount(0)));
    const CorridorRegion& region = corridor.imp().baselines[0].regions[number];
    const CxDbObjectIdArray parts = region.assemblyData.getSubassemblyIds();
    // Needs a region with sections, so the corridor must have been built before.
    const double station = std::next(region.stationData().begin(), choices.below(region.stationData().size()))->first;
    const size_t part = choices.below(parts.size());
    const Change& change = choices.oneOf(changes);
    const RvcSubassemblyData* drawn = region.dataAtStation(station)->getSubassemblyData(parts[part]);
    // A part may have drawn nothing at this station. Then the number of links counts as 1 for the
    // draw, which leaves link 0.
    const uint32_t links = drawn ? drawn->linkCount() : 0,
                   link = static_cast<uint32_t>(choices.below(std::max(links, 1u)));
    // May change the sections that the references above lead into, so the message afterwards uses
    // only copied values and the table.
    change.make(corridor, {0, station, parts[part], link, number});
    choices.tell(formatText("At %.6f in region %u part %zu ", station, number + 1, part + 1) +
                 formatText(change.told, link + 1));
}

/// Gives a corridor the surfaces of its pavement and of the formation, as wide as the works. Links that are no
/// breaklines are only points: where a road changes, triangles pass over them.
void addSurfaces(RvcDbCorridor& corridor, Choices& choices, const RandomRoad::Kind& kind) {
    // With edits the links are breaklines without a draw.
    const bool areBreaklines = kind.hasEdits || !choices.oneIn(2);
    choices.tell(areBreaklines ? "Links are breaklines" : "Links are no breaklines");
    for (const auto& [name, code] : {std::pair{"Finished road", "Top"}, {"Formation", "Datum"}}) {
        // The finished road comes first and so gets index 0 in a corridor without surfaces, which
        // the edges below rely on.
        const uint32_t surface = corridor.addSurface(name) - 1;
        corridor.addSurfaceCode(surface, RvcDbCorridor::SurfaceCodes::ofLinks, code, areBreaklines);
        corridor.addSurfaceExtentsMask(corridor.surfaces()[surface].name, "Edge of the works");
    }
    // These lines are breaklines even where the links are none, so the finished road keeps its
    // edges.
    for (const char* edge :
         {"Crown", "ETW", "EPS", "Hinge", "Hinge_Cut", "Ditch_In", "Ditch_Out", "Ditch_Back", "Bench_In", "Bench_Out",
          "Flange", "Flowline_Gutter", "Top_Curb", "Back_Curb", "Sidewalk_In", "Sidewalk_Out", "Daylight"})
        corridor.addSurfaceCode(0, RvcDbCorridor::SurfaceCodes::ofFeatureLines, edge, true);
}

} // namespace

// Four corners of a plane with the given level at the site itself. With a level of 10 and a rise
// of 0.02 the west edge lies at 10 - 60 = -50 and the east edge at 70. The metre scales only
// places and reach, so the level must come in units of the drawing.
CxGePoint3dArray groundOfSite(double level, double rise, double metre) {
    const double far = 3000 * metre, x = siteOfRoads.x * metre, y = siteOfRoads.y * metre;
    return {{x - far, y - far, level - rise * far},
            {x + far, y - far, level + rise * far},
            {x + far, y + far, level + rise * far},
            {x - far, y + far, level - rise * far}};
}

// The line has to come first: lineOf adds up the length, on which the profile, the hills and the
// regions depend.
RandomRoad::RandomRoad(CxDbDatabase& drawing, Choices& choices, const Kind& kind) {
    road.alignment = drawing.add(std::make_unique<RvcDbAlignment>(lineOf(drawing, choices, kind, length)))->objectId();
    // The grade is at most 1 in 25: a road of 200 ends between 10 and 18.
    const std::vector<ProfilePoint> levels{{0, 10}, {length, choices.between(10, 10 + length / 25)}};
    road.profile = drawing.add(std::make_unique<RvcDbVAlignment>(road.alignment, levels))->objectId();
    road.ground = addGround(drawing, choices, "Ground", 0);
    if (kind.hasHills) addHills(choices, road, length);
    const CxDbObjectId rock = addGround(drawing, choices, "Rock", 2);

    auto made = drawing.add(std::make_unique<RvcDbCorridor>());
    corridor = made->objectId();
    made->addBaseline(road.alignment);
    made->setBaselineProfile(0, road.profile);
    RvcRegionFrequency frequency = RvcRegionFrequency::ofDrawing(&drawing);
    frequency.tangentFrequency = choices.between(25, 5, 4);
    frequency.curveFrequency = frequency.tangentFrequency;
    const size_t regions = 1 + choices.below(3);
    // The shifts of a border. Behind a line of another length none may leave the border of a reversed road exactly as
    // far from a round station as two stations may lie apart and be one: then rounding decides how many there are.
    constexpr std::array shifts{0.0, 0.0, 0.00053, 3.3, -0.00023};
    double start = 0;
    for (uint32_t i = 0; i < regions; ++i) {
        assemblies.push_back(assemblyOf(drawing, choices, kind, static_cast<int>(i + 1)));
        double end = length;
        // Inner borders are rounded and then shifted; the last region ends with the road. A length
        // of 250 in three regions gives 83 and 167, and a shift of 3.3 makes the first 86.3. Each
        // region starts where the one before ends, so there are neither gaps nor overlaps.
        if (i + 1 < regions) end = std::round(length * (i + 1) / double(regions)) + choices.oneOf(shifts);
        made->insertRegionWithRange(0, assemblies.back(), frequency, {start, end});
        choices.tell(formatText("It lies between %.4f and %.4f", start, end));
        start = end;
        aim(*made, i, "Ground", road.ground, {"ConditionalCutOrFill", "Ditch", "DaylightSlope", "DaylightRockCut"});
        aim(*made, i, "Rock", rock, {"DaylightRockCut"});
        layPath(*made, choices, i, road);
    }
    if (kind.hasSurfaces) addSurfaces(*made, choices, kind);
    if (kind.hasEdits && choices.oneIn(2)) lean(choices, road, length);
    if (kind.hasEdits && choices.oneIn(2)) widen(*made, choices);
    // Surfaces, leaning and widening are set by now and go into this build. It also makes the
    // sections from which changeSection picks.
    made->rebuildAll(true);
    for (size_t count = kind.hasEdits ? choices.below(3) : 0; count > 0; --count) {
        changeSection(*made, choices);
        // Built after each change, so that the next one picks among the links as they are then.
        made->rebuildAll(false);
    }
    // Ends the write access, since the corridor is opened again below to read its surfaces.
    made.close();

    sampleLines_ = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
    const auto group = open<RvcDbSampleLineGroup>(sampleLines_, Access::write);
    group->addSource({{corridor}, RvcSampledObjectInfo::corridor});
    for (const CorridorSurface& surface : open<RvcDbCorridor>(corridor, Access::read)->surfaces())
        group->addSource({{corridor}, RvcSampledObjectInfo::corridorSurface, surface.guid});
}

std::vector<double> RandomRoad::stations() const {
    std::vector<double> stations;
    for (const CorridorRegion& region : open<RvcDbCorridor>(corridor, Access::read)->imp().baselines[0].regions) {
        // One region without sections makes the whole answer empty, so a caller never gets the
        // stations of only a part of the road.
        if (region.stationData().empty()) return {};
        for (const auto& [station, result] : region.stationData())
            stations.push_back(station);
    }
    return stations;
}

// Each id that the road keeps must be listed here, or it would go on pointing into the old
// drawing. The handles have to be the same in the copy.
void RandomRoad::moveTo(const CxDbDatabase& copy) {
    for (CxDbObjectId* id : {&road.alignment, &road.profile, &road.ground, &corridor, &sampleLines_})
        *id = copy.getCxDbObjectId(id->handle());
    for (CxDbObjectId& id : assemblies)
        id = copy.getCxDbObjectId(id.handle());
}

CxDbObjectId RandomRoad::cut(double station, double turn) const {
    CxDbDatabase& drawing = *corridor.database();
    // Reaches as far to either side, and beyond the farthest offset of a path: 45 against 40, or
    // 150 against 120.
    const double reach = drawingLength(&drawing, 45, 150);
    const CxDbObjectId line =
        drawing.add(std::make_unique<RvcDbSampleLine>(sampleLines_, station, reach, reach))->objectId();
    if (turn != 0) open<RvcDbSampleLine>(line, Access::write)->setSkew(turn);
    // The first section of the new line is what the caller gets, not the line itself.
    return open<RvcDbSampleLine>(line, Access::read)->sections().at(0);
}
