// Drawings that earlier releases have saved. Each release that files something anew adds one to tests/drawings.
#include "platform/files/environment.h"
#include "roadway/corridor/model/baseline.h"
#include "tests/support/reopened.h"
#include "tests/support/sample_drawing.h"

#include <gtest/gtest.h>

namespace {

/// The points of all cross-sections of the drawing's corridor.
std::vector<CxGePoint3d> pointsOf(CxDbDatabase& drawing) {
    std::vector<CxGePoint3d> points;
    const auto corridor = open<RvcDbCorridor>(RvcDbCorridor::getAllCorridorIds(&drawing).at(0), Access::read);
    for (const CorridorRegion& region : corridor->imp().baselines.at(0).regions)
        for (const auto& [station, result] : region.stationData())
            for (const auto& [subassembly, section] : result.records())
                for (const auto& point : section.points())
                    points.push_back(point.position());
    return points;
}

} // namespace

TEST(EarlierReleases, TheirDrawingsOpenAsTheyWere) {
    const HostedDrawing host;
    const RvcFilename installation = *RvcWin32Utils::environment("INSTALL_DIR");
    for (const char* name : {"version_1219.road"}) {
        SCOPED_TRACE(name);
        CxDbDatabase drawing;
        ASSERT_EQ(drawing.read((installation / "drawings" / name).text()), Crvx::eOk);
        const WorkingDatabase working(&drawing);
        const std::vector<CxGePoint3d> opened = pointsOf(drawing);
        EXPECT_EQ(opened.size(), 13u * 7);
        EXPECT_EQ(pointsOf(*reopened(drawing)), opened) << "saved by this release";
        open<RvcDbCorridor>(RvcDbCorridor::getAllCorridorIds(&drawing).at(0), Access::write)->rebuildAll(true);
        EXPECT_EQ(pointsOf(drawing), opened) << "built by this release";
    }
}
