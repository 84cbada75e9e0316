// Drawings that releases have saved. Each release that stores something anew adds the one that the test below leaves
// beside the programs, build/release/bin/version_N.road, to tests/drawings.
#include "platform/alignments/alignment.h"
#include "platform/files/environment.h"
#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/block_reference.h"
#include "platform/profiles/profile.h"
#include "platform/sections/sample_line.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/intersection/assembly_set.h"
#include "roadway/intersection/intersection.h"
#include "roadway/solids/solid_export.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/subassembly/subassembly.h"
#include "sample/cross_sections.h"
#include "sample/junctions.h"
#include "tests/support/reopened.h"
#include "tests/support/sample_drawing.h"

namespace {

/// The points of all cross-sections of the drawing's corridors.
std::vector<CxGePoint3d> pointsOf(CxDbDatabase& drawing) {
    // Collected in a fixed order, from corridor down to point, with no mark of where each came
    // from. Two such lists can therefore be compared place by place, and a difference in order
    // counts as a difference.
    std::vector<CxGePoint3d> points;
    for (const CxDbObjectId id : RvcDbCorridor::getAllCorridorIds(&drawing))
        for (const CorridorBaseline& baseline : open<RvcDbCorridor>(id, Access::read)->imp().baselines)
            for (const CorridorRegion& region : baseline.regions)
                for (const auto& [station, result] : region.stationData())
                    for (const auto& [subassembly, section] : result.records())
                        for (const auto& point : section.points())
                            points.push_back(point.position());
    return points;
}

// Builds all corridors anew, both before a drawing is saved and after one was read, so that its
// points can be compared with those stored.
void rebuild(CxDbDatabase& drawing) {
    for (const CxDbObjectId id : RvcDbCorridor::getAllCorridorIds(&drawing))
        open<RvcDbCorridor>(id, Access::write)->rebuildAll(true);
}

/// Saves a drawing beside the programs: some 30 of the sample road up to a side street that has a corner, with their
/// junction, sections, a solid and a feature line of the road, and with the ground of another drawing, which is missing
/// wherever this one is opened.
std::filesystem::path drawingOfThisRelease() {
    SampleDrawing host;
    CxDbDatabase& drawing = host.drawing;
    const auto& [road, corridorId, country, village, lane, villageLane] = host.sample;
    const CxDbObjectId side = addSideRoad(drawing, road.alignment, 390, 90, 0, 25, "Station Street");
    {
        const auto street = open<RvcDbAlignment>(side, Access::write);
        AlignmentPath path = street->path();
        // Appended to a copy of the path, which is then set as a whole.
        path.elements.push_back({.length = 15, .corner = 0.3});
        street->setPath(path);
    }
    // Falls by 1 over 40, so halfway, at 20, the street is at 106.5.
    const CxDbObjectId sideProfile =
        drawing.add(std::make_unique<RvcDbVAlignment>(side, std::vector<ProfilePoint>{{0, 107}, {40, 106}}))
            ->objectId();
    {
        const auto corridor = open<RvcDbCorridor>(corridorId, Access::write);
        corridor->setRegionStartStation(0, 0, 350, false);
        // The road has baseline 0; the street becomes baseline 1, which the next two lines count
        // on.
        corridor->setBaselineProfile(corridor->addBaseline(side), sideProfile);
        corridor->insertRegionWithRange(1, country, {}, {20, 30});
        aimAtGround(*corridor, 1, 0, road.ground);
    }
    CxDbObjectId junctions;
    const CxDbObjectId junction = addJunction(drawing, road, side, stockJunctionAssemblies(), junctions);
    // The road's region ends where the junction begins. That station is known once the junction is
    // there, so this can't move up.
    open<RvcDbCorridor>(corridorId, Access::write)
        ->setRegionEndStation(
            0, 1, open<RvcDbIntersection>(junction, Access::read)->getStationRange(road.alignment)->start, false);
    const CxDbObjectId sections = addSampleSections(drawing, road, std::array{corridorId}, 360);
    // Everything below takes from what is built: the feature line its points, the slope pattern
    // its line, the export its solids.
    rebuild(drawing);

    // Starts without points and gets them from the corridor, along the code Crown.
    drawing
        .add(std::make_unique<RvcDbAutoCorridorFeatureLine>(
            std::vector<CxGePoint3d>(), corridorId,
            FollowedStretch{.line = {.code = "Crown"}, .pick = FollowedStretch::all}))
        ->updateFromCorridor();
    {
        const auto corridor = open<RvcDbCorridor>(corridorId, Access::write);
        const BaselineFeatureLines& cyclePath = corridor->imp().baselines[0].featureLines.back();
        // Takes the first code of the last set of feature lines, so both lists must not be empty.
        const RvcFeatureLineReference edge{{0, cyclePath.owner, cyclePath.linesByCode.begin()->first}};
        // The same line serves as upper and lower edge, which is enough to have a slope pattern
        // stored.
        corridor->imp().slopePatterns.push_back({.upper = edge, .lower = edge});
    }
    RvcCorridorSolidExportRequest request(corridorId);
    request.selectAll({.subassembly = lane, .required = {"Pave1"}});
    exportSolids(request);
    // Hands settings and results to the manager, so that the drawing keeps them with the corridor.
    open<RvcDbCorridorSolidMgr>(RvcDbCorridorSolidMgr::getManagerId(drawing, true), Access::write)
        ->keep(corridorId, request.settings, request.results);

    for (const CxDbObjectId id : objectsOf<RvcDbSubassembly>(&drawing)) {
        RvcFilename& code = open<RvcDbSubassembly>(id, Access::write)->imp().code.assemblyPath;
        // Just the folder is replaced: lane.so in any folder becomes /opt/roadway/lane.so.
        code = RvcFilename("/opt/roadway") / code.name(); // the same on each machine
    }

    const ScratchFolder folder;
    CxDbDatabase plan;
    const CxDbObjectId ground = addSampleRoad(plan).ground;
    // Both drawings go into one folder before the attachment, because that names the ground by its
    // bare file name.
    EXPECT_EQ(plan.save(folder.path() / "ground.road"), Crvx::eOk);
    EXPECT_EQ(drawing.save(folder.path() / "piece.road"), Crvx::eOk);
    const CxDbObjectId block = attachDrawing(drawing, "ground.road"),
                       insert = drawing.add(std::make_unique<BlockReference>(block, CxGeMatrix3d()))->objectId();
    // The ground's id belongs to the database in plan, while the attachment has a database of its
    // own. The handle is the same in both, so the object is looked up by that.
    const CxDbObjectId there =
        open<AttachedDrawing>(block, Access::read)->xrefDatabase()->getCxDbObjectId(ground.handle());
    // The path to the ground names the surface first and then the insert through which it is seen.
    open<RvcDbSampleLineGroup>(sections, Access::write)->addSource({.object = {there, insert}});
    const std::filesystem::path programs = *RvcWin32Utils::environment("INSTALL_DIR");
    // The version in the name keeps the files of different releases apart; one of the same version
    // is written anew.
    const auto file = programs / ("version_" + std::to_string(currentObjectVersion) + ".road");
    EXPECT_EQ(drawing.save(file), Crvx::eOk);
    return file;
}

} // namespace

TEST(Releases, TheirDrawingsOpenAsTheyWere) {
    // The drawing made just now comes first, and its folder tells where those of earlier releases
    // lie.
    std::vector files{drawingOfThisRelease()};
    std::ranges::copy(std::filesystem::directory_iterator(files[0].parent_path() / "drawings"),
                      std::back_inserter(files));
    const HostedDrawing host;
    for (const std::filesystem::path& file : files) {
        SCOPED_TRACE(file);
        CxDbDatabase drawing;
        // A file that can't be read ends the whole test, while the checks below go on to the next
        // file.
        ASSERT_EQ(drawing.read(file), Crvx::eOk);
        const WorkingDatabase working(&drawing);
        // Taken before anything is rebuilt, so these are the points as the file has them.
        const std::vector<CxGePoint3d> opened = pointsOf(drawing);
        // Without this, a drawing that lost its sections would pass the comparisons below, as two
        // empty lists are equal.
        EXPECT_FALSE(opened.empty());
        // Compared exactly: saving and opening must not change a coordinate at all.
        EXPECT_EQ(pointsOf(*reopened(drawing)), opened) << "saved by this release";
        rebuild(drawing);
        // Points that are calculated anew may differ by rounding, hence a tolerance here and none
        // above. Lists of different length still count as unequal.
        const auto isThere = [](const CxGePoint3d& now, const CxGePoint3d& then) { return now.isEqualTo(then, 1e-9); };
        EXPECT_TRUE(std::ranges::equal(pointsOf(drawing), opened, isThere)) << "built by this release";
    }
}
