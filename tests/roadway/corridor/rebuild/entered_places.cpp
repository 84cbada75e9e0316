// What users enter stays where it belongs, whatever happens to the road.
#include "platform/attributes/attribute_ids.h"
#include "platform/labels/label_style.h"
#include "platform/sections/section_view.h"
#include "platform/services/event_log.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/reopened.h"
#include "tests/support/road_changes.h"

namespace {

/// A road of 600 in two regions with everything that users enter at stations: straight up to 200 and from 300 on.
struct EnteredRoad : RebuildTest {
    // The three lengths 200 + 100 + 300 make the 600 of the road. Other code relies on this split:
    // expectInPlace() shifts what lies past the first element, and the last test cuts the path
    // down to that element.
    const AlignmentPath course{{0, 0}, 0, 0, {{200}, {100, -0.002, -0.002}, {300}}};
    CxDbObjectId assembly, lane, line, sampleLine, labels;
    Guid baseline;
    // Key under which moveLabel() stores the dragged label and stations() looks for it again, so
    // both must use the same number.
    static constexpr int64_t edgeLabel = 2;

    const StationReferenceKind lock;

    // Entered edits need built sections to refer to, and what follows the corridor needs those
    // edits built in. Hence the order: regions and widening, a rebuild, edits at stations, a
    // second rebuild, then the followed line, the label and the solids.
    explicit EnteredRoad(StationReferenceKind lock) : lock(lock) {
        open<RvcDbAlignment>(road.alignment, Access::write)->setPath(course);
        open<RvcDbAlignment>(road.alignment, Access::write)->setStationEquations({{150, 2150}});
        // Level at 10 from -2000 to 3000, far beyond both ends of the road, so a road that is
        // renumbered or lengthened within that range still finds a height.
        open<RvcDbVAlignment>(road.profile, Access::write)->setPoints({{-2000, 10}, {3000, 10}});
        corridor->setStationReferenceKind(lock);
        assembly = addAssembly();
        lane = open<RvcDbAssembly>(assembly, Access::read)->getAssemblyData().getSubassemblyIds()[0];
        addBaseline(); // along the same line, and deleted by one of the changes
        // This one, index 1, carries everything that is entered. stations() reads it as the last
        // baseline, which still finds it once the one before it has been deleted.
        addBaseline();
        RvcRegionFrequency frequency;
        frequency.tangentFrequency = frequency.curveFrequency = 25;
        // A std::map is walked in the order of its names, so East goes in first, then Lead, then
        // West. East is therefore region 0, which the widening and the followed line below refer
        // to.
        for (const auto& [name, span] : std::map<std::string, StationSpan>{
                 {"East", {300, 580}}, {"Lead", {5, 20}}, {"West", {20, 300}}}) // not in the order of their stations
            corridor->setRegionName(1, corridor->insertRegionWithRange(1, assembly, frequency, span), name);
        RvcCorridorTransitionGroup widening;
        // The guid is also kept in the member, because an index would point elsewhere once the
        // first baseline is deleted. run() hands it to the changes and stations() finds the
        // transitions by it.
        widening.baseline = baseline = model.baselines[1].guid;
        widening.saByRegion = {{region(1, 0).stations.guid, lane}};
        // The width grows from 4 at 410 to 6 at 460, wholly within East. stations() recognises the
        // end value 6 as "full width".
        widening.transitions = {{.param = "Width",
                                 .startStation = 410,
                                 .endStation = 460,
                                 .startValue = 4.0,
                                 .endValue = 6.0,
                                 .transitionType = RvcTransitionType::parabolicIn}};
        corridor->setTransitionGroups(widening.baseline, {widening});
        corridor->setBaselineAddedStations(1, {{333, "Gate"}});
        // The edits below address sections at 100, 375 and 500. All three are multiples of the
        // frequency 25, so this rebuild has to come first to create them.
        rebuild(drawing);
        // Raises point 1, the edge of the lane, by 0.5. stations() knows the moved point by its z
        // above 0.
        corridor->movePointsAtStation({1, 100, lane, 0}, 1, 0, 0.5);
        corridor->addCodeAtStation(ElementKind::point, {1, 375, lane, 1}, "Mine");
        // Neither end of the widening has the width 7, so an edge at exactly 7 marks this
        // override.
        corridor->overrideSubassemblyParamAtStation({1, 500, lane}, "Width", ParamKind::real)->set(7.0);
        // One reference serves twice: the mask uses its span of 40 to 150, while the pattern takes
        // only its address and has a span of its own, 320 to 480.
        const RvcFeatureLineReference edge{.address = {.baseline = 1, .code = "Edge"}, .span = {40, 150}};
        corridor->addSurface("Top");
        corridor->addSurfaceMask("Top", {.name = "Hole", .references = {edge}});
        corridor->imp().slopePatterns.push_back({.upper = edge, .lower = edge, .span = {320, 480}});
        corridor->imp().slopePatterns[0].fromStart = corridor->imp().slopePatterns[0].toEnd = false;
        rebuild(drawing);
        const FollowedStretch east{
            .line = {.baseline = 1, .code = "Edge"}, .pick = FollowedStretch::byRegion, .region = 0};
        // The line starts without points and gets its vertices from updateFromCorridor() below.
        // Until then there is nothing on which to place an elevation point.
        line = drawing.add(std::make_unique<RvcDbAutoCorridorFeatureLine>(CxGePoint3dArray(), id, east))->objectId();
        {
            const auto followed = open<RvcDbAutoCorridorFeatureLine>(line, Access::write);
            followed->updateFromCorridor();
            // At 342 the lane still has its width of 4, as the widening starts at 410, so offset 4
            // lies on the followed edge. 342 is no multiple of 25, which puts the point between
            // sections.
            const CxGePoint3d place = *open<RvcDbAlignment>(road.alignment, Access::read)->pointAt(342, 4);
            FeatureLineEdit(*followed).addElevationPoint({*followed->parameterOf(place), 99});
        }
        corridor.close();
        moveLabel(70);
        chooseSolids({60, 80});
        // The tests undo until nothing is left. Clearing here makes them stop at the finished road
        // instead of taking its construction apart.
        drawing.undo().clear();
    }
    // The tests create this fixture as a plain object, several times within one test. googletest
    // declares TestBody() pure virtual, so it needs a body for that, even an empty one.
    void TestBody() override {}

    /// Drags the label of the road's edge in a section.
    void moveLabel(double station) {
        const CxDbObjectId group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
        // The corridor becomes a source before the sample line is made, since the line's first
        // section is fetched below and at(0) needs one to be there.
        open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{id}, RvcSampledObjectInfo::corridor});
        sampleLine = drawing.add(std::make_unique<RvcDbSampleLine>(group, station, 10, 10))->objectId();
        const CxDbObjectId view = drawing.add(std::make_unique<RvcDbSectionView>(sampleLine))->objectId();
        const CxDbObjectId style = defaultStyle(styles::label(attr::sectionPointLabel), &drawing, true);
        const CxDbObjectId section = open<RvcDbSampleLine>(sampleLine, Access::read)->sections().at(0);
        labels = createSectionCorridorPointLabeling(nullptr, style, section, view);
        open<RvcDbSectionCorridorPointLabeling>(labels, Access::write)
            ->setLabelAttribute(edgeLabel, {attr::dragOffset, CxGeVector3d{0, 3, 0}});
    }
    void chooseSolids(const StationSpan& span) {
        RvcCorridorSolidExportRequest request(id);
        request.selectAll({.span = span});
        exportSolids(request);
        open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing, true), Access::write)
            ->keep(id, request.settings, request.results);
    }

    // An object id belongs to one database, but a handle is kept when a drawing is saved. Looking
    // up by handle lets the same code read the drawing and its reopened copy.
    Opened<RvcDbCorridor> in(CxDbDatabase& file, Access access = Access::read) const {
        return open<RvcDbCorridor>(file.getCxDbObjectId(id.handle()), access);
    }
    void run(const RoadChange& change) {
        // The scope makes the whole change one step for undo, as the one in rebuild() does for a
        // rebuild. The test with two changes counts on this when it undoes exactly two steps.
        const CommandScope command(drawing, "EDIT");
        change.apply({road.alignment, id, assembly, baseline, "West", "Lead"});
    }
    void rebuild(CxDbDatabase& file) const {
        const CommandScope command(file, "REBUILD");
        in(file, Access::write)->rebuildAll(false);
    }

    /// The stations of everything, as users see them.
    std::map<std::string, double> stations(CxDbDatabase& file) const {
        // Whatever can't be found gets no entry, so a lost item shows up as a missing name. Where
        // several sections or solids match one name, the last one visited sets the value.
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
                    if (edge.z > 0) all["moved point"] = edge.x; // by which sections draw it
                    if (edge.codes.contains("Mine")) all["added code"] = edge.x;
                    // The exact comparison works because the width is the entered number itself,
                    // not the result of a calculation.
                    if (edge.y == 7) all["overruled width"] = station;
                    if (edge.y == 6) all["full width"] = station;
                }
        }
        for (const AddedStation& added : baseline.addedStations.stations())
            if (added.description == "Gate") all["added station"] = added.station;
        for (const auto& group : built->getTransitionGroups(baseline.guid))
            for (const RvcCorridorTransition& each : group.transitions)
                note("transition", *each.startStation, *each.endStation);
        const auto followed = open<RvcDbAutoCorridorFeatureLine>(file.getCxDbObjectId(line.handle()), Access::read);
        const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read);
        const auto& vertices = followed->imp().vertices();
        const auto stationOf = [&](const CxGePoint3d& point) {
            // Rounds to thousandths, as projecting a point onto the alignment leaves small errors:
            // 341.99996 becomes 342. Without this the maps could not be compared for equality.
            return std::round(alignment->stationOffsetOf(point)->station * 1000) / 1000;
        };
        if (!vertices.empty())
            note("followed line", stationOf(vertices.front().point), stationOf(vertices.back().point));
        for (const ElevationPoint& point : followed->imp().elevationPoints())
            all["elevation point of followed line"] = stationOf(*followed->pointAt(point.parameter));
        const StationSpan mask = built->surfaceMaskAt("Top", 0)->references[0].span;
        note("mask", mask.start, mask.end);
        note("pattern", built->slopePatterns()[0].span.start, built->slopePatterns()[0].span.end);
        // The label's station is that of its sample line, so it is noted only while the dragged
        // offset still exists. A label that fell back to its default place counts as gone.
        if (open<RvcDbSectionCorridorPointLabeling>(file.getCxDbObjectId(labels.handle()), Access::read)
                ->hasLabelOverride(edgeLabel))
            all["moved label"] =
                open<RvcDbSampleLine>(file.getCxDbObjectId(sampleLine.handle()), Access::read)->station();
        const auto manager = open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(file, true), Access::read);
        for (const RvcCorridorSolidRecord& solid : manager->solidsOf(built->objectId())) {
            std::set<double> reached;
            // The opened entity is a temporary that ends before the loop's first pass. The copy
            // into a vector keeps the edges alive for the loop.
            for (const Kgm::Edge& edge : std::vector(open<BodyEntity>(solid.solidId, Access::read)->body().edges()))
                reached.insert({stationOf(edge.start.position), stationOf(edge.end.position)});
            // The set is sorted, so its first and last values are the ends of the solid. It must
            // not be empty, which means that a kept solid needs at least one edge.
            note("solid", *reached.begin(), *reached.rbegin());
        }
        return all;
    }
};

/// Expects all to be where it was on the ground, or, with the lock "Station", at the same numbers.
void expectInPlace(EnteredRoad& road, const std::map<std::string, double>& before,
                   std::initializer_list<const RoadChange*> changes) {
    const bool keepsNumbers = road.lock == StationReferenceKind::plainStations;
    const auto after = road.stations(road.drawing);
    const AlignmentCurve old(road.course), now(open<RvcDbAlignment>(road.road.alignment, Access::read)->curve());
    // Where the road runs the other way, the start of a stretch is its end.
    const auto nameNow = [&, isReversed = moveAlong(now, old).isReversed](std::string what) {
        if (!isReversed || keepsNumbers) return what;
        // "start of West" becomes "end of West": the first five letters are replaced and the rest
        // is kept.
        if (what.starts_with("start")) return "end" + what.substr(5);
        return what.starts_with("end") ? "start" + what.substr(3) : what;
    };
    double shift = 0;
    std::set<std::string> others{"start of Lead", "end of Lead"};
    if (keepsNumbers) others.insert("moved label"); // sample lines stay on the ground
    for (const RoadChange* change : changes) {
        shift += change->shift;
        // After a split, West no longer covers its whole former stretch, so its ends can't be
        // compared. The std::string makes this a comparison of text rather than of pointers.
        if (change->what == std::string("region split")) others.insert({"start of West", "end of West"});
    }
    for (const auto& [name, station] : before) {
        const std::string what = nameNow(name);
        if (others.contains(name)) continue;
        if (!after.contains(what)) {
            // An entry may vanish only if stations are locked by number and the changed road no
            // longer has that number. With the other lock it must always be found.
            EXPECT_TRUE(keepsNumbers && !now.pointAt(station)) << what << " is gone";
            continue;
        }
        if (keepsNumbers) {
            const bool isKept = name.ends_with("followed line") && !now.pointAt(station); // as there is no other
            EXPECT_TRUE(isKept || after.at(what) == station) << what << " is at " << after.at(what);
            continue;
        }
        CxGePoint3d place = *old.pointAt(station);
        // The changes move what lies beyond the first straight along x. With a shift of 10, the
        // place of station 342 is expected 10 further on, while that of station 100 stays.
        if (station > road.course.elements[0].length) place.x += shift;
        const auto there = now.pointAt(after.at(what));
        EXPECT_TRUE(there && there->isEqualTo(place, 1e-5)) << what << " is at " << after.at(what);
    }
}

TEST(EnteredPlaces, StayWhenTheRoadChanges) {
    for (const auto lock : {StationReferenceKind::geometryLocations, StationReferenceKind::plainStations})
        for (const RoadChange& change : roadChanges) {
            const char* const locked = lock == StationReferenceKind::plainStations ? ", by station" : "";
            const testing::ScopedTrace trace(__FILE__, __LINE__, change.what + std::string(locked));
            EnteredRoad road(lock);
            const auto before = road.stations(road.drawing);
            // 23 is 6 ends of regions, 4 finds in sections, the added station, 2 ends each of
            // transition, followed line, mask, pattern and solid, the elevation point and the
            // moved label. Fewer would mean that the fixture itself lost something before any
            // change.
            ASSERT_EQ(before.size(), 23u) << testing::PrintToString(before);
            road.run(change);
            // Saved before the rebuild, so the copy has to carry all that a later rebuild needs to
            // put things back in place.
            const auto saved = reopened(road.drawing);
            EXPECT_EQ(road.stations(*saved), road.stations(road.drawing)) << "saved before it was built";
            road.rebuild(road.drawing);
            road.rebuild(*saved);
            EXPECT_EQ(road.stations(*saved), road.stations(road.drawing)) << "saved, and built";
            expectInPlace(road, before, {&change});
            while (road.drawing.undo().undoCount() > 0)
                road.drawing.undo().undo();
            road.rebuild(road.drawing);
            EXPECT_EQ(road.stations(road.drawing), before) << "undone";
        }
}

TEST(EnteredPlaces, StayThroughTwoChangesAndWhenTheSecondIsUndone) {
    const std::set<std::string> seconds{"shorter at its end", "another start station", "reversed", "region split"};
    for (const RoadChange& first : roadChanges)
        for (const RoadChange& second : roadChanges) {
            // Both loops run over references to the same list, so equal addresses mean the same
            // change, which is not combined with itself.
            if (&first == &second || !seconds.contains(second.what)) continue;
            const testing::ScopedTrace trace(__FILE__, __LINE__, first.what + std::string(", then ") + second.what);
            EnteredRoad road(StationReferenceKind::geometryLocations);
            const auto before = road.stations(road.drawing);
            road.run(first);
            road.run(second);
            const auto saved = reopened(road.drawing);
            road.rebuild(road.drawing);
            road.rebuild(*saved);
            // The line that follows the corridor has not been told of the first change before all was saved.
            auto inSaved = road.stations(*saved), inDrawing = road.stations(road.drawing);
            for (auto* all : {&inSaved, &inDrawing})
                all->erase("elevation point of followed line");
            EXPECT_EQ(inSaved, inDrawing) << "saved, and built";
            expectInPlace(road, before, {&first, &second});
            // The first undo takes back the rebuild, the second one the second change. The first
            // change remains, and the rebuild below must find everything from there.
            road.drawing.undo().undo();
            road.drawing.undo().undo();
            road.rebuild(road.drawing);
            expectInPlace(road, before, {&first});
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
    // Leaves 200 of the road. The gate at 333, the code at 375 and all of East have no ground now,
    // but nothing is rebuilt until the road is back.
    draw(road.drawing, 1);
    const auto saved = reopened(road.drawing);
    for (CxDbDatabase* file : {&road.drawing, saved.get()}) {
        draw(*file, 3);
        road.rebuild(*file);
        EXPECT_EQ(road.stations(*file), before);
    }
    // This time the road is rebuilt while it is short, so the loss of the code at 375 becomes real
    // and must be reported.
    draw(road.drawing, 1);
    road.rebuild(road.drawing);
    EXPECT_FALSE(road.stations(road.drawing).contains("added code")) << "its place is gone";
    EXPECT_FALSE(eventLog(&road.drawing).empty()) << "and the user was told";
    draw(road.drawing, 3);
    road.rebuild(road.drawing);
    // After that rebuild only the ends of the regions are expected back at 300 and 580, not all
    // that was entered. The rest returns with the undo below.
    for (const char* const end : {"end of West", "start of East", "end of East"})
        EXPECT_EQ(road.stations(road.drawing).at(end), before.at(end)) << end;
    while (road.drawing.undo().undoCount() > 0)
        road.drawing.undo().undo();
    road.rebuild(road.drawing);
    EXPECT_EQ(road.stations(road.drawing), before) << "undone";
}

} // namespace
