/*
 * Checks that an intersection written to a drawing and read back keeps its data, in the current
 * object version and in three older ones, and hands the same object to the damage check. The
 * fixture first fills fields of the shared junction, so that losing one shows. The round trip
 * files the object, reopens the drawing, files what it finds there and compares the bytes, then
 * opens the object to look at fields whose content depends on the version.
 */
#include "tests/roadway/intersection/intersection_fixture.h"
#include "tests/support/damaged.h"
#include "tests/support/reopened.h"

namespace {

struct IntersectionFiling : IntersectionTest {
    IntersectionFiling() {
        RvcImpIntersection& data = junction->imp();
        data.quadrantLayout = QuadrantLayout::tee;
        data.quadrants[0].position = 244; // as the roads run
        data.quadrants[0].setAngle(std::numbers::pi / 2);
        data.roads[1].profileId = road.profile;
        data.roads[1].right = {side, road.profile, OffsetLineOrigin::assigned, OffsetLineOrigin::made};
        data.text = "C:\\Sets\\Town.xml";
        data.corridorRegions.baselines[0].regions[0].parts = {Guid::create(), Guid::create()};
        // One target is enough here: the round trip counts it and expects none below version 750.
        data.regionAssemblies = {{RegionType::throughRoad, side, {{side, 2, "Width"}}}};
        corridor.close();
    }
};

TEST_F(IntersectionFiling, KeepsItsBytesInEveryVersion) {
    // Each older version drops one thing more. 750 loses the added stations, 749 also the targets,
    // and 748 also the layout, which then reads as a crossing although a tee was written.
    for (const uint16_t version : {currentObjectVersion, uint16_t{750}, uint16_t{749}, uint16_t{748}}) {
        // Stays in force until the end of the pass, so both filings use the same version and their
        // bytes can be compared.
        const ObjectVersionScope older(version);
        const std::string written = filedBytes(junctionId);
        const auto read = reopened(drawing);
        // The reopened drawing is another database, so the object is found by its handle and not
        // by the old id.
        const CxDbObjectId again = read->getCxDbObjectId(junctionId.handle());
        EXPECT_TRUE(filedBytes(again) == written) << version;

        const auto opened = open<RvcDbIntersection>(again, Access::read);
        ASSERT_TRUE(opened) << version;
        const IntersectionQuadrant& corner = opened->getQuadrants()[0];
        const auto& region = opened->getCorridorRegionData().baselines[0].regions[0];
        EXPECT_EQ(opened->getQuadrantLayoutCode(), version < 749 ? QuadrantLayout::crossing : QuadrantLayout::tee);
        EXPECT_TRUE(corner.isIncomingForward);
        EXPECT_FALSE(corner.isOutgoingForward) << "old drawings do not say so, but their roads do";
        EXPECT_EQ(opened->imp().regionAssemblies[0].targets.size(), version < 750 ? 0 : 1);
        EXPECT_EQ(region.addedStations.size(), version < 751 ? 0 : 1);
        EXPECT_EQ(opened->getIntersectionType(), IntersectionType::trafficOnTheLeft);
    }
}

TEST_F(IntersectionFiling, DamagedDataGivesAStatus) { expectDamageIsSurvived(*junction); }

} // namespace
