#include "roadway/exchange/surface_kml.h"

#include "platform/common/text_reading.h"
#include "platform/files/files.h"
#include "platform/framework/coordinate_systems.h"
#include "platform/host/rx/services.h"
#include "platform/settings/units.h"
#include "platform/xml/document.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

struct SurfaceKml : RebuildTest {
    const RvcFilename file = folder / "road.kml";

    SurfaceKml() {
        addRoad({addAssembly()});
        corridor->addSurface("Top");
        corridor->addSurfaceCode(0, Imp::SurfaceCodes::ofLinks, "Top", true);
        corridor->rebuildAll(false);
    }
    /// The corners of each triangle.
    std::vector<std::string> rings() {
        EXPECT_TRUE(exportCorridorSurfaceToKml(*corridor, file));
        XmlDocument document;
        EXPECT_TRUE(document.load(file));
        std::vector<std::string> rings;
        for (const XmlNode& ring : document.findAll("//*[local-name()='coordinates']"))
            rings.emplace_back(RvcWin32Utils::trimmed(ring.text()));
        return rings;
    }
};

TEST_F(SurfaceKml, HasTheTrianglesInTheirPlacesOnEarth) {
    EXPECT_TRUE(rings().empty()) << "nobody knows where the drawing lies";
    service<RvcCoordSysService>()->setCode(drawing, "EPSG:32631"); // the road starts west of the zone, on the equator
    const auto all = rings();
    ASSERT_EQ(all.size(), 4u);
    for (const std::string& ring : all) {
        const auto corners = RvcWin32Utils::split(ring, ' ');
        ASSERT_EQ(corners.size(), 4u) << ring;
        EXPECT_EQ(corners.front(), corners.back());
        EXPECT_TRUE(ring.starts_with("-1.48")) << ring;
    }
    EXPECT_NE(RvcWin32Utils::readFile(file)->find("<LinearRing id=\"khLinearRing4\">"), std::string::npos);

    corridor->addSurface("Bottom");
    corridor->addSurfaceCode(1, Imp::SurfaceCodes::ofLinks, "Top", true);
    corridor->setSurfaceKeepsSurface(0, false, true);
    EXPECT_EQ(rings().size(), 4u) << "the first that is there";
}

TEST_F(SurfaceKml, LeavesDegreesAsTheyAreInAnyUnit) {
    service<RvcCoordSysService>()->setCode(drawing, "LL84");
    ASSERT_FALSE(rings().empty());
    EXPECT_NE(rings().front().find("0.000000,0.000000,10.000000"), std::string::npos);
    setLinearUnit(drawing, unit::foot);
    EXPECT_NE(rings().front().find("0.000000,0.000000,3.048000"), std::string::npos)
        << "heights on earth are in metres";
}

TEST_F(SurfaceKml, SaysWhenTheFileCannotBeWritten) {
    EXPECT_FALSE(exportCorridorSurfaceToKml(*corridor, folder / "missing\\road.kml"));
}

} // namespace
