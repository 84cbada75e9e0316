#include "sample/junctions.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/host/db/text.h"
#include "platform/profiles/profile.h"
#include "platform/settings/settings.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region_frequency.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/creation.h"
#include "roadway/quantities/criteria.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double mainLaneWidth = 3.5, mainLaneSlope = -0.025, radius = 8;

void addProfile(CxDbDatabase& drawing, CxDbObjectId road, std::vector<ProfilePoint> points, std::string_view name) {
    drawing.add(std::make_unique<RvcDbVAlignment>(road, std::move(points)))->setName(name);
}

/// Moves assemblies that came into the drawing, and their captions, from its corner to those of the sample.
void bringNear(CxDbDatabase& drawing, const CxDbObjectIdArray& known) {
    constexpr CxGePoint3d lowest{60, -158, 0};
    std::optional<CxGeVector3d> way;
    for (const CxDbObjectId id : objectsOf<RvcDbAssembly>(&drawing)) {
        if (std::ranges::find(known, id) != known.end()) continue;
        const auto assembly = open<RvcDbAssembly>(id, Access::write);
        if (!way) way = lowest - assembly->location();
        assembly->setLocation(assembly->location() + *way);
        assembly->updateSubassemblyLayouts();
    }
    for (const CxDbObjectId id : objectsOf<CxDbMText>(&drawing))
        if (const auto caption = open<CxDbMText>(id, Access::write); way) caption->location = caption->location + *way;
}

/// Cuts the junction out of the last region of a baseline; the rest behind it is a region of its own.
void leaveOut(RvcDbCorridor& corridor, uint32_t baseline, const StationSpan& junction, CxDbObjectId ground) {
    const uint32_t last = *corridor.regionCount(baseline) - 1;
    const double end = corridor.regionEndStation(baseline, last)->station;
    corridor.setRegionEndStation(baseline, last, junction.start, false);
    if (end - junction.end <= corridorTolerance) return;
    const uint32_t rest =
        corridor.insertRegionWithRange(baseline, *corridor.regionAssembly(baseline, last),
                                       *corridor.regionFrequency(baseline, last), {junction.end, end});
    const auto besides = corridor.getRegionOffsetBaselineNames(baseline, last);
    for (const std::string& name : *besides) {
        corridor.setOffsetBaselineAlignment(baseline, rest, name,
                                            *corridor.getOffsetBaselineAlignmentRef(baseline, last, name));
        corridor.setOffsetBaselineProfile(baseline, rest, name,
                                          *corridor.getOffsetBaselineProfileRef(baseline, last, name));
    }
    aimAtGround(corridor, baseline, rest, ground);
}

/// Gives the junctions a formation, and counts what is dug and filled for it among the earthworks of the road.
void addFormation(CxDbDatabase& drawing, RvcDbCorridor& junctions) {
    using Data = RvcDbQuantityTakeoffCriteriaData;
    const uint32_t surface = junctions.addSurface("Formation of the junctions") - 1;
    const std::string name = junctions.surfaces()[surface].name; // it has a number when another one is called so
    junctions.addSurfaceCode(surface, RvcDbCorridor::SurfaceCodes::ofLinks, "Datum", true);
    junctions.addSurfaceExtentsMask(name, "Edge of the works");
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(&drawing, true);
    const auto materials = open<RvcDbQuantityTakeoffCriteria>(criteria, Access::write);
    Data::MATERIAL_CRITERIA& earthworks = materials->editData().materials.front();
    earthworks.usesGroups = true; // each bounds an area of its own
    earthworks.groups.front().name = "Road";
    earthworks.groups.push_back({"Junctions", {{"Ground", Data::below}, {name, Data::above}}});
}

/// Lets the cycle path of the main road run on beside a junction, which cuts it out together with the road.
void continueCyclePath(RvcDbCorridor& corridor, const SampleCorridor& sample, const StationSpan& junction) {
    const auto main = open<RvcDbCorridor>(sample.corridor, Access::read);
    const uint32_t last = *main->regionCount(0) - 1;
    const std::string path = main->getRegionOffsetBaselineNames(0, last)->front();
    const auto road = open<RvcDbAlignment>(sample.road.alignment, Access::read);
    const auto beside = open<RvcDbAlignment>(*main->getOffsetBaselineAlignmentId(0, last, path), Access::read);
    const uint32_t line = corridor.addBaseline(beside->objectId());
    corridor.setBaselineProfile(line, *main->getOffsetBaselineProfileId(0, last, path));
    corridor.insertRegionWithRange(
        line, addCyclePathAssembly(*corridor.database()), RvcRegionFrequency::ofDrawing(corridor.database()),
        {*road->stationOn(*beside, junction.start), *road->stationOn(*beside, junction.end)});
    aimAtGround(corridor, line, 0, sample.road.ground);
}

} // namespace

CxDbObjectId addSideRoad(CxDbDatabase& drawing, CxDbObjectId main, double station, double degrees, double before,
                         double after, std::string_view name) {
    const auto frame = *open<RvcDbAlignment>(main, Access::read)->frameAt(station);
    const double direction = std::atan2(frame.direction.y, frame.direction.x) + degrees * std::numbers::pi / 180;
    const CxGePoint2d start{frame.point.x - before * std::cos(direction), frame.point.y - before * std::sin(direction)};
    const auto road =
        drawing.add(std::make_unique<RvcDbAlignment>(AlignmentPath{start, direction, 0, {{before + after}}}));
    road->setName(name);
    return road->objectId();
}

CxDbObjectId addJunction(CxDbDatabase& drawing, const SampleRoad& road, CxDbObjectId side,
                         const RvcIntersectionAssemblySet& assemblies, CxDbObjectId& corridor) {
    const CxGePoint3d place = RvcDbAlignment::crossings({road.alignment, side}).front();
    auto request = RvcIntersectionCreationData::ofDrawing({road.alignment, side}, place);
    request.roads[0].left.offset = request.roads[0].right.offset = mainLaneWidth;
    request.offsetProfiles[0].left.slope = request.offsetProfiles[0].right.slope = mainLaneSlope;
    for (auto& curbReturn : request.curbReturns)
        curbReturn.form.radius = radius;
    request.assemblySet = assemblies;
    request.regionOption = road.ground;
    request.newCorridor = corridor.isNull();
    request.corridorId = corridor;
    const auto settings = open<RvcDbSettings>(commandSettings(&drawing, createIntersectionSettings), Access::read);
    if (RvcIntersectionCreator::createIntersection(request, *settings, &drawing)) return {};
    corridor = request.corridorId;
    return RvcDbIntersection::getIntersectionIds(&drawing).back();
}

RvcIntersectionAssemblySet stockJunctionAssemblies() {
    RvcIntersectionAssemblySet assemblies;
    assemblies.resetToDefaults();
    if (const auto stock = RvcIntersectionAssemblySet::FindDefaultAssemblySetFiles(); !stock.empty()) {
        assemblies.filePath = stock.front();
        assemblies.loadFromXml(false);
    }
    return assemblies;
}

SampleJunctions addSampleJunctions(CxDbDatabase& drawing, const SampleCorridor& sample) {
    SampleJunctions made;
    made.crossingRoad = addSideRoad(drawing, sample.road.alignment, 500, 75, 90, 90, "Mill Lane");
    made.teeRoad = addSideRoad(drawing, sample.road.alignment, 560, 90, 80, 0, "Station Street");
    addProfile(drawing, made.crossingRoad, {{0, 106}, {90, 105}, {180, 104.5}}, "Mill Lane");
    addProfile(drawing, made.teeRoad, {{0, 104.5}, {80, 103.8}}, "Station Street");
    const CxDbObjectIdArray known = objectsOf<RvcDbAssembly>(&drawing);
    const RvcIntersectionAssemblySet assemblies = stockJunctionAssemblies();
    made.crossing = addJunction(drawing, sample.road, made.crossingRoad, assemblies, made.junctionCorridor);
    made.tee = addJunction(drawing, sample.road, made.teeRoad, assemblies, made.junctionCorridor);
    bringNear(drawing, known);

    const auto main = open<RvcDbCorridor>(sample.corridor, Access::write);
    const auto streets = drawing.add(std::make_unique<RvcDbCorridor>());
    made.sideRoadCorridor = streets->objectId();
    streets->setName("Side streets");
    streets->setCodeSetStyleId(main->codeSetStyleId());
    const auto junctions = open<RvcDbCorridor>(made.junctionCorridor, Access::write);
    junctions->setName("Junctions");
    junctions->setCodeSetStyleId(main->codeSetStyleId());
    addFormation(drawing, *junctions);
    const CxDbObjectId streetAssembly = RvcDbAssembly::FindAssemblyByName("Street", &drawing);
    for (const CxDbObjectId id : {made.crossing, made.tee}) {
        const auto intersection = open<RvcDbIntersection>(id, Access::read);
        const auto& side = intersection->getRoads()[1];
        leaveOut(*main, 0, *intersection->getStationRange(sample.road.alignment), sample.road.ground);
        const uint32_t line = streets->addBaseline(side.alignmentId);
        streets->setBaselineProfile(line, side.profileId);
        streets->insertRegionWithRange(line, streetAssembly, RvcRegionFrequency::ofDrawing(&drawing),
                                       {0, open<RvcDbAlignment>(side.alignmentId, Access::read)->endStation()});
        aimAtGround(*streets, line, 0, sample.road.ground);
        leaveOut(*streets, line, *intersection->getStationRange(side.alignmentId), sample.road.ground);
    }
    continueCyclePath(*streets, sample,
                      *open<RvcDbIntersection>(made.tee, Access::read)->getStationRange(sample.road.alignment));
    return made;
}
