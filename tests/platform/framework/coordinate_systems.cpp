/*
 * Checks the service that turns map coordinates into longitude and latitude and keeps a drawing's
 * code. Known points are transformed to LL84 in place and compared within 1e-8 degrees, about a
 * millimetre on the ground. The code itself must survive saving, since it belongs to the drawing
 * and not to the service.
 */
#include "platform/framework/coordinate_systems.h"

#include "platform/host/rx/services.h"
#include "tests/support/reopened.h"

TEST(CoordSysService, FindsPlacesOnEarth) {
    const auto* systems = service<RvcCoordSysService>();
    ASSERT_TRUE(systems);
    struct Place {
        const char* code;
        double x, y, longitude, latitude;
    };
    // In UTM the middle meridian has x = 500000, and southern zones add 10,000,000 to y. The fifth
    // row mirrors the first: 10,000,000 - 5673135.241182 = 4326864.758818, again 1.5 degrees west
    // of the middle meridian, now -177. LL84 takes longitude first.
    const Place places[] = {
        {"EPSG:32632", 395201.310381, 5673135.241182, 7.5, 51.2},
        {"EPSG:25832", 340000, 5710000, 6.693877487, 51.518429593},
        {"EPSG:32632", 500000, 0, 9, 0},
        {"EPSG:32733", 500000, 10000000, 15, 0},
        {"EPSG:32701", 395201.310381, 4326864.758818, -178.5, -51.2},
        {"LL84", 11.5, 48.1, 11.5, 48.1},
    };
    for (const Place& place : places) {
        double x = place.x, y = place.y;
        const auto toEarth = systems->transformer(place.code, "LL84");
        ASSERT_TRUE(toEarth) << place.code;
        EXPECT_TRUE(toEarth->transform(x, y));
        EXPECT_NEAR(x, place.longitude, 1e-8) << place.code;
        EXPECT_NEAR(y, place.latitude, 1e-8) << place.code;
    }
    double far = 9e6, north = 0;
    // So far from its zone the projection gives no usable place, and transform says so by its
    // result.
    EXPECT_FALSE(systems->transformer("EPSG:32632", "LL84")->transform(far, north));
    for (const char* unknown : {"EPSG:32661", "EPSG:25839", "EPSG:", "LL84 ", ""})
        EXPECT_FALSE(systems->transformer(unknown, "LL84")) << unknown;
}

TEST(CoordSysService, IsKeptByTheDrawing) {
    const auto* systems = service<RvcCoordSysService>();
    CxDbDatabase drawing;
    EXPECT_EQ(systems->code(drawing), std::nullopt);
    EXPECT_FALSE(systems->setCode(drawing, "nowhere"));
    EXPECT_TRUE(systems->setCode(drawing, "EPSG:25832"));
    // Reading from a reopened copy shows that the code was saved with the drawing.
    EXPECT_EQ(systems->code(*reopened(drawing)), "EPSG:25832");
    EXPECT_TRUE(systems->setCode(drawing, ""));
    EXPECT_EQ(systems->code(drawing), std::nullopt);
}
