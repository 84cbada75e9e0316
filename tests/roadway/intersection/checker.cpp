#include "roadway/intersection/checker.h"

#include "tests/roadway/intersection/creation_fixture.h"

/// The check finds each line that is bent away from its rule, and nothing else.
TEST_F(IntersectionCreation, IsCheckedForLinesThatLeftTheirRoads) {
    auto wanted = request(addStraight("Main", 0), addStraight("Side", 70));
    for (auto& curbReturn : wanted.curbReturns) {
        curbReturn.form.incoming.widening = true;
        curbReturn.form.incoming.widenedOffset = 6;
    }
    ASSERT_EQ(create(wanted), Crvx::eOk) << eventLog().back().message;
    RvcIntersectionChecker checker(RvcIntersectionChecker::kCheckAll, 1e-3);
    checker.object = intersectionId();
    EXPECT_EQ(checker.run(), Crvx::eOk) << checker.results().front().text;

    const auto road = open<RvcDbIntersection>(intersectionId(), Access::read)->getRoads()[0];
    const auto corner = open<RvcDbIntersection>(intersectionId(), Access::read)->getQuadrants()[1];
    const auto raise = [](CxDbObjectId id) {
        const auto profile = open<RvcDbVAlignment>(id, Access::write);
        auto points = profile->points();
        for (ProfilePoint& point : points)
            point.elevation += 0.01;
        profile->setPoints(std::move(points));
    };
    const struct {
        const char* begins;
        CxDbObjectId bent;
    } faults[]{{"offset va", road.left.profileId}, {"curb return va", corner.curbReturnProfileId()}};
    for (const auto& [begins, bent] : faults) {
        const Transaction tried(drawing);
        raise(bent);
        EXPECT_EQ(checker.run(), Crvx::eInvalidInput) << begins;
        const auto isMeant = [&](const auto& message) { return message.text.starts_with(begins); };
        EXPECT_TRUE(std::ranges::any_of(checker.results(), isMeant)) << begins;
    }

    const CxDbObjectId middle = addRoad("Bend", {{0, 900}, 0, 0, {{40}}}, 50, 50);
    const CxDbObjectId edge = createOffsetAlignment({{}, {middle, -9, {0, 0, true, true}}});
    RvcIntersectionChecker ofEdge(RvcIntersectionChecker::kCheckOffsetAlignment, 1e-3);
    ofEdge.object = edge;
    EXPECT_EQ(ofEdge.run(), Crvx::eOk);
    // It stays where it is as long as the bend is too tight for it.
    open<RvcDbAlignment>(middle, Access::write)->setPath({{0, 899.9}, 0, 0, {{40}, {5, 0.5, 0.5}}});
    ASSERT_EQ(ofEdge.run(), Crvx::eInvalidInput);
    EXPECT_NE(ofEdge.results()[0].text.find("Actual Distance: 9.100000, Offset Distance: 9.0"), std::string::npos)
        << ofEdge.results()[0].text;
    ofEdge.reset();
    EXPECT_TRUE(ofEdge.results().empty());
}
