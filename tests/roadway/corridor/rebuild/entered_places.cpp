// What users enter stays where it belongs, whatever happens to the road.
#include "platform/services/event_log.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/region_services.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"

namespace {

/// A road of 600 in two regions with everything that users enter at stations: straight up to 200 and from 300 on.
struct EnteredRoad : RebuildTest {
    const AlignmentPath course{{0, 0}, 0, 0, {{200}, {100, -0.002, -0.002}, {300}}};
    CxDbObjectId assembly, lane, line;

    explicit EnteredRoad(StationReferenceKind lock) {
        open<RvcDbAlignment>(road.alignment, Access::write)->setPath(course);
        open<RvcDbVAlignment>(road.profile, Access::write)->setPoints({{-2000, 10}, {3000, 10}});
        corridor->setStationReferenceKind(lock);
        assembly = addAssembly();
        lane = open<RvcDbAssembly>(assembly, Access::read)->getAssemblyData().getSubassemblyIds()[0];
        addBaseline(); // along the same line, and deleted by one of the changes
        addBaseline();
        RvcRegionFrequency frequency;
        frequency.tangentFrequency = frequency.curveFrequency = 25;
        for (const auto& [name, span] : std::map<std::string, StationSpan>{
                 {"East", {300, 580}}, {"Lead", {5, 20}}, {"West", {20, 300}}}) // not in the order of their stations
            corridor->setRegionName(1, corridor->insertRegionWithRange(1, assembly, frequency, span), name);
        RvcCorridorTransitionGroup widening;
        widening.baseline = model.baselines[1].guid;
        widening.saByRegion = {{region(1, 0).stations.guid, lane}};
        widening.transitions = {{.param = "Width",
                                 .startStation = 410,
                                 .endStation = 460,
                                 .startValue = 4.0,
                                 .endValue = 6.0,
                                 .transitionType = RvcTransitionType::parabolicIn}};
        corridor->setTransitionGroups(widening.baseline, {widening});
        corridor->setBaselineAddedStations(1, {{333, "Gate"}});
        rebuild(drawing);
        corridor->movePointsAtStation({1, 100, lane, 1}, {}, 0, 0.5);
        corridor->addCodeAtStation(ElementKind::point, {1, 375, lane, 1}, "Mine");
        corridor->overrideSubassemblyParamAtStation({1, 500, lane}, "Width", ParamKind::real)->set(7.0);
        const RvcFeatureLineReference edge{.address = {.baseline = 1, .code = "Edge"}, .span = {40, 150}};
        corridor->addSurfaceMask("Top", {.name = "Hole", .references = {edge}});
        corridor->imp().slopePatterns.push_back({.upper = edge, .lower = edge, .span = {320, 480}});
        corridor->imp().slopePatterns[0].fromStart = corridor->imp().slopePatterns[0].toEnd = false;
        rebuild(drawing);
        const FollowedStretch east{
            .line = {.baseline = 1, .code = "Edge"}, .pick = FollowedStretch::byRegion, .region = 0};
        line = drawing.add(std::make_unique<RvcDbAutoCorridorFeatureLine>(CxGePoint3dArray(), id, east))->objectId();
        open<RvcDbAutoCorridorFeatureLine>(line, Access::write)->updateFromCorridor();
        corridor.close();
        drawing.undo().clear();
    }
    void TestBody() override {}

    Opened<RvcDbCorridor> in(CxDbDatabase& file, Access access = Access::read) const {
        return open<RvcDbCorridor>(file.getCxDbObjectId(id.handle()), access);
    }
    void rebuild(CxDbDatabase& file) const {
        const CommandScope command(file, "REBUILD");
        in(file, Access::write)->rebuildAll(false);
    }

    /// The stations of everything, as users see them.
    std::map<std::string, double> stations(CxDbDatabase& file) const {
        std::map<std::string, double> all;
        const auto built = in(file);
        const CorridorBaseline& baseline = built->imp().baselines.back();
        const auto note = [&](const std::string& what, double start, double end) {
            all["start of " + what] = start;
            all["end of " + what] = end;
        };
        for (const CorridorRegion& region : baseline.regions) {
            note(region.name, region.stations.range.start(), region.stations.range.end());
            for (const auto& [station, result] : region.stationData())
                for (const auto& [subassembly, section] : result.records()) {
                    const RvcSubassemblyPointData& edge = *section.point(1);
                    if (edge.z > 0) all["moved point"] = station;
                    if (edge.codes.contains("Mine")) all["added code"] = station;
                    if (edge.y == 7) all["overruled width"] = station;
                    if (edge.y == 6) all["full width"] = station;
                }
        }
        for (const AddedStation& added : baseline.addedStations.getStations())
            if (added.description == "Gate") all["added station"] = added.station;
        for (const auto& group : built->getTransitionGroups(baseline.guid))
            for (const RvcCorridorTransition& each : group.transitions)
                note("transition", *each.startStation, *each.endStation);
        const auto followed = open<RvcDbAutoCorridorFeatureLine>(file.getCxDbObjectId(line.handle()), Access::read);
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        const auto& vertices = followed->imp().vertices();
        const auto stationOf = [&](const FeatureVertex& vertex) {
            return std::round(alignment->stationOffsetOf(vertex.point)->station * 1000) / 1000;
        };
        if (!vertices.empty()) note("followed line", stationOf(vertices.front()), stationOf(vertices.back()));
        const StationSpan mask = built->surfaceMaskAt("Top", 0)->references[0].span;
        note("mask", mask.start, mask.end);
        note("pattern", built->slopePatterns()[0].span.start, built->slopePatterns()[0].span.end);
        return all;
    }
};

struct RoadChange {
    const char* what;
    AlignmentPath (*course)(AlignmentPath); // null: the alignment stays
    void (*structure)(EnteredRoad&) = nullptr;
    CxGeVector3d shift = {}; // of the ground behind the first tangent
};

/// Has the path run from its end to its start.
AlignmentPath turned(AlignmentPath path) { return AlignmentCurve(std::move(path)).reversed(); }

const RoadChange changes[] = {
    {"longer at its end",
     [](AlignmentPath path) {
         path.elements.back().length += 40;
         return path;
     }},
    {"longer at its start",
     [](AlignmentPath path) {
         path.start.x -= 40;
         path.elements.front().length += 40;
         return path;
     }},
    {"shorter at its end",
     [](AlignmentPath path) {
         path.elements.back().length -= 15;
         return path;
     }},
    {"shorter at its start",
     [](AlignmentPath path) {
         path.start.x += 15;
         path.elements.front().length -= 15;
         return path;
     }},
    {"longer in the middle",
     [](AlignmentPath path) {
         path.elements.front().length += 50;
         return path;
     },
     {},
     {50, 0, 0}},
    {"another start station",
     [](AlignmentPath path) {
         path.startStation = 1000;
         return path;
     }},
    {"reversed", turned},
    {"region split",
     {},
     [](EnteredRoad& road) {
         for (const auto& range : collectBaselineRegionStationRanges(road.id, 1, false))
             if (range.span.start == 20) splitRegionAtStation(range, 250);
     }},
    {"region inserted",
     {},
     [](EnteredRoad& road) {
         road.in(road.drawing, Access::write)->insertRegionWithRange(1, road.assembly, {}, {0, 5}, 0);
     }},
    {"region deleted", {}, [](EnteredRoad& road) { road.in(road.drawing, Access::write)->deleteRegion(1, 1); }},
    {"baseline deleted", {}, [](EnteredRoad& road) { road.in(road.drawing, Access::write)->deleteBaseline(0); }},
    {"other distances and back",
     {},
     [](EnteredRoad& road) {
         for (const double distance : {40, 25})
             for (uint32_t region = 0; region < 3; ++region) {
                 road.in(road.drawing, Access::write)->setRegionTangentFrequency(1, region, distance);
                 road.rebuild(road.drawing);
             }
     }},
};

TEST(EnteredPlaces, StayWhenTheRoadChanges) {
    for (const auto lock : {StationReferenceKind::geometryLocations, StationReferenceKind::plainStations})
        for (const RoadChange& change : changes) {
            const bool keepsNumbers = lock == StationReferenceKind::plainStations;
            const testing::ScopedTrace trace(__FILE__, __LINE__,
                                             change.what + std::string(keepsNumbers ? ", by station" : ""));
            EnteredRoad road(lock);
            const auto before = road.stations(road.drawing);
            const AlignmentCurve old(road.course);
            {
                const CommandScope command(road.drawing, "EDIT");
                if (change.course)
                    open<RvcDbAlignment>(road.road.alignment, Access::write)->setPath(change.course(road.course));
                if (change.structure) change.structure(road);
            }
            const auto saved = reopened(road.drawing);
            EXPECT_EQ(road.stations(*saved), road.stations(road.drawing)) << "saved before it was built";
            road.rebuild(road.drawing);
            road.rebuild(*saved);
            const auto after = road.stations(road.drawing);
            EXPECT_EQ(road.stations(*saved), after) << "saved, and built";

            // Where the road runs the other way, the start of a stretch is its end.
            const auto nameNow = [&](std::string what) {
                if (change.course != turned || keepsNumbers) return what;
                if (what.starts_with("start")) return "end" + what.substr(5);
                return what.starts_with("end") ? "start" + what.substr(3) : what;
            };
            const AlignmentCurve now(open<RvcDbAlignment>(road.road.alignment, Access::read)->curve());
            for (const auto& [name, station] : before) {
                const std::string what = nameNow(name);
                if (name.ends_with("Lead") || (name == "end of West" && change.what == std::string("region split")))
                    continue;
                if (!after.contains(what)) {
                    EXPECT_TRUE(keepsNumbers && !now.pointAt(station)) << what << " is gone";
                    continue;
                }
                if (keepsNumbers) {
                    const bool isKept =
                        name.ends_with("followed line") && !now.pointAt(station); // as there is no other
                    EXPECT_TRUE(isKept || after.at(what) == station) << what << " is at " << after.at(what);
                    continue;
                }
                CxGePoint3d place = *old.pointAt(station);
                if (station > 200) place = place + change.shift;
                const auto there = now.pointAt(after.at(what));
                EXPECT_TRUE(there && there->isEqualTo(place, 1e-5)) << what << " is at " << after.at(what);
            }
            while (road.drawing.undo().undoCount() > 0)
                road.drawing.undo().undo();
            road.rebuild(road.drawing);
            EXPECT_EQ(road.stations(road.drawing), before) << "undone";
        }
}

// The last stretch is drawn anew in two steps, and the drawing saved in between.
TEST(EnteredPlaces, WaitWhileTheRoadIsShorter) {
    EnteredRoad road(StationReferenceKind::geometryLocations);
    const auto before = road.stations(road.drawing);
    const auto draw = [&](CxDbDatabase& file, size_t elements) {
        AlignmentPath path = road.course;
        path.elements.resize(elements);
        open<RvcDbAlignment>(file.getCxDbObjectId(road.road.alignment.handle()), Access::write)->setPath(path);
    };
    draw(road.drawing, 1);
    const auto saved = reopened(road.drawing);
    for (CxDbDatabase* file : {&road.drawing, saved.get()}) {
        draw(*file, 3);
        road.rebuild(*file);
        EXPECT_EQ(road.stations(*file), before);
    }
    draw(road.drawing, 1);
    road.rebuild(road.drawing);
    EXPECT_EQ(road.stations(road.drawing).at("end of West"), 200);
    EXPECT_FALSE(road.stations(road.drawing).contains("added code")) << "its place is gone";
    EXPECT_FALSE(eventLog(&road.drawing).empty()) << "and the user was told";
    while (road.drawing.undo().undoCount() > 0)
        road.drawing.undo().undo();
    road.rebuild(road.drawing);
    EXPECT_EQ(road.stations(road.drawing), before) << "undone";
}

} // namespace
