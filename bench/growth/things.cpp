#include "bench/growth/things.h"

#include "platform/alignments/alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/clone.h"
#include "platform/host/db/polyline.h"
#include "platform/labels/label.h"
#include "platform/profiles/offset_profile.h"
#include "platform/profiles/profile.h"
#include "platform/sections/section_view.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/intersection/assembly_set.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/subassembly/subassembly.h"
#include "roadway/transitions/transition.h"
#include "sample/assembly_builder.h"
#include "sample/junctions.h"

#include <string>

Work::Work() {
    road.alignment = drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{{0, 0}, 0, 0, {{length}}}))->objectId();
    const std::vector<ProfilePoint> points{{0, 10}, {length / 2, 60, 200}, {length, 20}};
    road.profile = drawing.add(std::make_unique<RvcDbVAlignment>(road.alignment, points))->objectId();
    road.ground = RvcDbSurfaceTin::create(drawing, "Ground");
    const CxGePoint3dArray corners{{0, -99, 9}, {length, -99, 9}, {length, 99, 9}, {0, 99, 9}};
    open<RvcDbSurfaceTin>(road.ground, Access::write)->editSurface().addPointArray(corners);
    AssemblyBuilder street(drawing, "Street", {0, -1000, 0});
    const AssemblyBuilder::Part parts[]{{"Lane", 0}};
    lane = street.addSide(AssemblyBuilder::right, parts);
    assembly = street.finish();
}

void Work::addCorridor(int regions, double distance) {
    const auto made = drawing.add(std::make_unique<RvcDbCorridor>());
    corridor = made->objectId();
    made->addBaseline(road.alignment);
    made->setBaselineProfile(0, road.profile);
    RvcRegionFrequency frequency;
    frequency.tangentFrequency = distance;
    for (int i = 0; i < regions; ++i)
        made->insertRegionWithRange(0, assembly, frequency, {length * i / regions, length * (i + 1) / regions});
    made->rebuildAll(true);
}

namespace {

std::string numbered(const char* what, int number) { return what + std::to_string(number); }
auto corridorOf(Work& work) { return open<RvcDbCorridor>(work.corridor, Access::write); }

// ---- Objects of the drawing

template <class T> void keep(Work& work, std::unique_ptr<T> object, const std::string& name) {
    const auto added = work.drawing.add(std::move(object));
    if constexpr (requires { added->setName(name); }) added->setName(name);
    work.made.push_back(added->objectId());
}
template <class T> void rename(Work& work, int number) {
    open<T>(work.made[number], Access::write)->setName(numbered("New ", number));
}
void moveObject(Work& work, int number) {
    open<CxDbEntity>(work.made[number], Access::write)->subTransformBy(CxGeMatrix3d::translation({0, 1, 0}));
}
void eraseObject(Work& work, int number) { open<CxDbObject>(work.made[number], Access::write)->erase(); }

void addPolyline(Work& work, int number) {
    const CxGePoint3dArray points{{10.0 * number, -4, 0}, {10.0 * number + 9, -4, 0}};
    keep(work, std::make_unique<CxDb3dPolyline>(points), "");
}
void addAlignment(Work& work, int number) {
    const AlignmentPath path{{0, 10.0 * number}, 0, 0, {{500}}};
    keep(work, std::make_unique<RvcDbAlignment>(path), numbered("Path ", number));
}
void bendAlignment(Work& work, int number) {
    open<RvcDbAlignment>(work.made[number], Access::write)->setPath({{0, 5}, 0, 0, {{400}, {100, 0.01, 0.01}}});
}
void addProfile(Work& work, int number) {
    const std::vector<ProfilePoint> points{{0, 10}, {500, 20}};
    keep(work, std::make_unique<RvcDbVAlignment>(work.road.alignment, points), numbered("Level ", number));
}
void liftProfile(Work& work, int number) {
    open<RvcDbVAlignment>(work.made[number], Access::write)->setPoints({{0, 11}, {500, 20}});
}
void addFeatureLine(Work& work, int number) {
    const CxGePoint3dArray points{{10.0 * number, -40, 0}, {10.0 * number + 9, -40, 1}};
    keep(work, std::make_unique<RvcDbFeatureLine>(points), numbered("Ditch ", number));
}
void addNote(Work& work, int number) {
    keep(work, std::make_unique<RvcDbNoteLabel>(), "");
    open<RvcDbNoteLabel>(work.made.back(), Access::write)->setNote(numbered("Note ", number), {10.0 * number, 50, 0});
}
void addGround(Work& work, int number) {
    work.made.push_back(RvcDbSurfaceTin::create(work.drawing, numbered("Ground ", number)));
}
void addAssembly(Work& work, int number) {
    AssemblyBuilder street(work.drawing, numbered("Street ", number), {20.0 * number, -2000, 0});
    const AssemblyBuilder::Part parts[]{{"Lane", 0}};
    street.addSide(AssemblyBuilder::right, parts);
    work.made.push_back(street.finish());
}
void copyAssembly(Work& work, int) { work.made.push_back(cloneObjects({work.assembly}).find(work.assembly)); }
/// Adds an edge beside a stretch of the road, and its profile: all of them ask for the same names.
void addEdge(Work& work, int number) {
    RvcOffsetAlignmentCreationData edge;
    edge.name = "Edge";
    edge.offset = {.parent = work.road.alignment, .offset = 5, .range = {.start = 10.0 * number, .end = Work::length}};
    work.made.push_back(createOffsetAlignment(edge));
    RvcOffsetProfileCreationData profile;
    profile.name = "Level";
    profile.alignment = work.made.back();
    profile.offset = {.parent = work.road.profile, .range = edge.offset.range};
    createOffsetProfile(profile);
}
void shiftEdge(Work& work, int number) {
    const auto edge = open<RvcDbAlignment>(work.made[number], Access::write);
    OffsetAlignmentData data = *edge->offsetData();
    data.offset += 1;
    edge->setOffsetData(data);
}
/// Adds a subassembly at the end of an assembly.
void addSubassembly(Work& work, int number) {
    const auto subassembly = work.drawing.add(std::make_unique<RvcDbSubassembly>());
    subassembly->setAssemblyAndClassName({RvcFilename("VTRStockSubassemblies.dll"), "Subassembly.Lane"});
    subassembly->upgradeSubassemblyParams();
    subassembly->setSubassemblyName(numbered("Lane ", number));
    const auto assembly = open<RvcDbAssembly>(work.assembly, Access::write);
    assembly->attachSubassembly(subassembly->objectId(), work.made.empty() ? work.lane : work.made.back(),
                                RvcAssemblyData::AttachTo::givenPoint);
    work.made.push_back(subassembly->objectId());
}
void widenSubassembly(Work& work, int number) {
    open<RvcDbSubassembly>(work.made[number], Access::write)->setDoubleParam("Width", 3.25);
}
void eraseSubassembly(Work& work, int number) {
    open<RvcDbAssembly>(work.assembly, Access::write)->removeSubassembly(work.made[number]);
}
void addWholeCorridor(Work& work, int number) {
    work.addCorridor(1, 4000);
    work.made.push_back(work.corridor);
    corridorOf(work)->setName(numbered("Road ", number));
}

void addJunctionWithRoad(Work& work, int number) {
    static const RvcIntersectionAssemblySet assemblies = stockJunctionAssemblies();
    const double station = 75 + 150 * number;
    const CxDbObjectId side =
        addSideRoad(work.drawing, work.road.alignment, station, 90, 60, 0, numbered("Side road ", number));
    const double level = *open<RvcDbVAlignment>(work.road.profile, Access::read)->elevationAt(station);
    work.drawing.add(std::make_unique<RvcDbVAlignment>(side, std::vector<ProfilePoint>{{0, level - 1}, {60, level}}));
    work.made.push_back(addJunction(work.drawing, work.road, side, assemblies, work.junctionCorridor));
}

// ---- Cross-sections

void prepareSections(Work& work) {
    work.addCorridor(40, 1000);
    const auto group = work.drawing.add(std::make_unique<RvcDbSampleLineGroup>(work.road.alignment));
    work.sampleLineGroup = group->objectId();
    group->addSource({.object = {work.road.ground}});
    group->addSource({.object = {work.corridor}, .kind = RvcSampledObjectInfo::corridor});
}
void addSampleLine(Work& work, int number) {
    keep(work, std::make_unique<RvcDbSampleLine>(work.sampleLineGroup, 9 * number, 20, 20), numbered("", number));
}
void moveSampleLine(Work& work, int number) {
    open<RvcDbSampleLine>(work.made[number], Access::write)->setPlace(9 * number + 1, 15, 15);
}
void prepareSampleLines(Work& work) {
    prepareSections(work);
    for (int number = 0; number < 100; ++number)
        addSampleLine(work, number);
    work.made.clear();
}
/// Adds a surface that all sections show.
void addSampledGround(Work& work, int number) {
    addGround(work, number);
    open<RvcDbSampleLineGroup>(work.sampleLineGroup, Access::write)->addSource({.object = {work.made.back()}});
}
void addSectionView(Work& work, int number) {
    addSampleLine(work, number);
    const CxGePoint2d place(0, 20 * number);
    work.made.back() = work.drawing.add(std::make_unique<RvcDbSectionView>(work.made.back(), place))->objectId();
}
void moveSectionView(Work& work, int number) {
    open<RvcDbSectionView>(work.made[number], Access::write)->setPlace({30, 20.0 * number});
}

// ---- Parts of a corridor

void prepareRegions(Work& work) { work.addCorridor(0, 0); }
void prepareBuilt(Work& work) { work.addCorridor(40, 40); } // with 1,000 cross-sections
void prepareManyRegions(Work& work) { work.addCorridor(1600, 25); }

void addBaseline(Work& work, int) {
    const auto corridor = corridorOf(work);
    corridor->setBaselineProfile(corridor->addBaseline(work.road.alignment), work.road.profile);
}
void renameBaseline(Work& work, int number) { corridorOf(work)->setBaselineName(number, numbered("New ", number)); }
void eraseBaseline(Work& work, int number) { corridorOf(work)->deleteBaseline(number); }

void addRegion(Work& work, int number) {
    const StationSpan span{10.0 * number, 10.0 * number + 10};
    corridorOf(work)->insertRegionWithRange(0, work.assembly, {}, span);
}
void changeRegion(Work& work, int number) { corridorOf(work)->setRegionTangentFrequency(0, number, 7); }
void eraseRegion(Work& work, int number) { corridorOf(work)->deleteRegion(0, number); }

/// Makes a corridor without regions that gives a solid for each layer of those to come.
void prepareSolids(Work& work) {
    work.addCorridor(1, 1000);
    RvcCorridorSolidExportRequest request(work.corridor);
    request.selectAll();
    request.settings.selection.refreshFlag = 0; // new regions get solids too
    exportSolids(request);
    const CxDbObjectId manager = RvcDbCorridorSolidMgr::getManagerId(work.drawing, true);
    open<RvcDbCorridorSolidMgr>(manager, Access::write)->keep(work.corridor, request.settings, request.results);
    corridorOf(work)->deleteRegion(0, 0);
}
void addSolidRegion(Work& work, int number) {
    addRegion(work, number);
    corridorOf(work)->rebuildAll(false);
}
void changeSolidRegion(Work& work, int number) {
    corridorOf(work)->setRegionTangentFrequency(0, number, 5);
    corridorOf(work)->rebuildAll(false);
}
void eraseSolidRegion(Work& work, int number) {
    eraseRegion(work, number);
    corridorOf(work)->rebuildAll(false);
}

/// Changes the transitions of the road as a whole, as the dialogue does.
template <class Change> void changeTransitions(Work& work, Change change) {
    const auto corridor = corridorOf(work);
    const Guid baseline = *corridor->getBaselineGuid(0);
    RvcCorridorTransitionGroupVector groups = corridor->getTransitionGroups(baseline);
    change(groups);
    corridor->setTransitionGroups(baseline, std::move(groups));
}
void addTransition(Work& work, int number, const StationSpan& span) {
    changeTransitions(work, [&](RvcCorridorTransitionGroupVector& groups) {
        RvcCorridorTransitionGroup& group = groups.emplace_back();
        group.baseline = *open<RvcDbCorridor>(work.corridor, Access::read)->getBaselineGuid(0);
        group.name = numbered("Widening ", number);
        for (const CorridorRegion& region :
             open<RvcDbCorridor>(work.corridor, Access::read)->imp().baselines[0].regions)
            group.saByRegion.emplace(region.stations.guid, work.lane);
        group.transitions = {
            {.param = "Width", .startStation = span.start, .endStation = span.end, .startValue = 3.0, .endValue = 5.0}};
    });
}
void addShortTransition(Work& work, int number) { addTransition(work, number, {40.0 * number, 40.0 * number + 40}); }
void addLongTransition(Work& work, int number) { addTransition(work, number, {1.0 * number, Work::length - number}); }
void changeTransition(Work& work, int number) {
    changeTransitions(work, [&](auto& groups) { groups[number].transitions[0].endValue = 4.5; });
}
void eraseTransition(Work& work, int number) {
    changeTransitions(work, [&](auto& groups) { groups.erase(number); });
}

template <class Change> void changeStations(Work& work, Change change) {
    const auto corridor = corridorOf(work);
    AddedStations stations = *corridor->getBaselineAdditionalStations(0);
    change(stations);
    corridor->setBaselineAddedStations(0, stations);
}
void addStation(Work& work, int number) {
    changeStations(work, [&](auto& stations) { stations.push_back({10.0 * number + 5, "Gate"}); });
}
void changeStation(Work& work, int number) {
    changeStations(work, [&](auto& stations) { stations[number].description = "Door"; });
}
void eraseStation(Work& work, int number) {
    changeStations(work, [&](auto& stations) { stations.erase(number); });
}

void liftPoints(Work& work, int number) {
    corridorOf(work)->movePointsAtStation({0, 40.0 * number, work.lane}, {}, 0, 0.25);
}
void forgetHandEdit(Work& work, int number) { corridorOf(work)->clearMarks({.baseline = 0, .station = 40.0 * number}); }

void addTargetLine(Work& work, int number) {
    addPolyline(work, number);
    RvcVantrelParamValue target(ParamType::objects);
    target.set(std::vector<TesObjectReference>(work.made.begin(), work.made.end()));
    corridorOf(work)->setRegionTarget({0, 0, work.lane, ParamKind::offsetTargets}, "Lane Edge", target);
}

/// Lets the lane of one region after the other aim at the ground.
void aimAtGround(Work& work, int number) {
    RvcVantrelParamValue ground(ParamType::object);
    ground.set(work.road.ground);
    corridorOf(work)->setRegionTarget({0, static_cast<uint32_t>(number), work.lane, ParamKind::surface}, "Ground",
                                      ground);
}
void aimAtNothing(Work& work, int number) {
    corridorOf(work)->setRegionTargets({0, static_cast<uint32_t>(number), work.lane, ParamKind::surface},
                                       RvcVantrelScriptParamMap(ParamType::object));
}

void addSlopePattern(Work& work, int) {
    const auto corridor = corridorOf(work);
    const auto pick = [&](const char* code) {
        return corridor->addMarker(1, false, {CorridorMarker::Line{FeatureLineAddress{.code = code}}});
    };
    const int64_t upper = pick("Crown"), lower = pick("ETW");
    corridor->addSlopePattern(upper, lower, {});
}
void endSlopePattern(Work& work, int number) { corridorOf(work)->setSlopePatternEnd(number, false, 100); }
void eraseSlopePattern(Work& work, int number) { corridorOf(work)->removeSlopePattern(number); }

constexpr const char* surface = "Top";
void prepareSurface(Work& work) {
    work.addCorridor(40, 1000);
    corridorOf(work)->addSurface(surface);
}
void addMask(Work& work, int number) {
    const double x = 10 * number;
    corridorOf(work)->addSurfacePolygonMask(surface, numbered("Hole ", number),
                                            {{x, -2, 0}, {x + 2, -2, 0}, {x + 2, 2, 0}, {x, 2, 0}}, 0);
}
void renameMask(Work& work, int number) {
    corridorOf(work)->setSurfaceMaskName(surface, number, numbered("New ", number));
}
void eraseMask(Work& work, int number) { corridorOf(work)->removeSurfaceMask(surface, number); }

void prepareNothing(Work&) {}

constexpr Thing things[]{
    {"polyline", 1000, prepareNothing, addPolyline, moveObject, eraseObject},
    {"alignment", 1000, prepareNothing, addAlignment, bendAlignment, eraseObject},
    {"profile", 1000, prepareNothing, addProfile, liftProfile, eraseObject},
    {"feature line", 1000, prepareNothing, addFeatureLine, moveObject, eraseObject},
    {"note", 1000, prepareNothing, addNote, moveObject, eraseObject},
    {"surface", 1000, prepareNothing, addGround, rename<RvcDbSurfaceTin>, eraseObject},
    {"assembly", 1000, prepareNothing, addAssembly, moveObject, eraseObject},
    {"copied assembly", 1000, prepareNothing, copyAssembly, moveObject, eraseObject},
    {"edge", 1000, prepareNothing, addEdge, shiftEdge, eraseObject},
    {"subassembly", 64, prepareNothing, addSubassembly, widenSubassembly, eraseSubassembly},
    {"corridor", 1000, prepareNothing, addWholeCorridor, rename<RvcDbCorridor>, eraseObject},
    {"junction", 200, prepareNothing, addJunctionWithRoad, rename<RvcDbEntity>, eraseObject, 7},
    {"sample line", 1000, prepareSections, addSampleLine, moveSampleLine, eraseObject},
    {"sampled ground", 64, prepareSampleLines, addSampledGround, rename<RvcDbSurfaceTin>, eraseObject},
    {"section view", 1000, prepareSections, addSectionView, moveSectionView, eraseObject},
    {"baseline", 1000, prepareRegions, addBaseline, renameBaseline, eraseBaseline},
    {"region", 1000, prepareRegions, addRegion, changeRegion, eraseRegion},
    {"region with solids", 250, prepareSolids, addSolidRegion, changeSolidRegion, eraseSolidRegion}, // 4 solids each
    {"transition", 1000, prepareBuilt, addShortTransition, changeTransition, eraseTransition},
    {"long transition", 100, prepareBuilt, addLongTransition, changeTransition, eraseTransition},
    {"transition in 1,600 regions", 64, prepareManyRegions, addShortTransition, changeTransition, eraseTransition},
    {"added station", 1000, prepareBuilt, addStation, changeStation, eraseStation},
    {"hand edit", 1000, prepareBuilt, liftPoints, liftPoints, forgetHandEdit},
    {"target line", 1000, prepareBuilt, addTargetLine, moveObject, eraseObject},
    {"region target", 1600, prepareManyRegions, aimAtGround, aimAtNothing, aimAtNothing},
    {"slope pattern", 1000, prepareBuilt, addSlopePattern, endSlopePattern, eraseSlopePattern},
    {"mask", 1000, prepareSurface, addMask, renameMask, eraseMask},
};

} // namespace

std::span<const Thing> allThings() { return things; }
