#include "roadway/quantities/pay_item_quantities.h"

#include "platform/attributes/attribute_definitions.h"
#include "roadway/styles/code_set_style.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"
#include "tests/support/sample_drawing.h"

#include <algorithm>
#include <numbers>

namespace {

const RvcPayItemId kerb{"608"}, pavement{"401"};

void payFor(RvcDbCorridor& corridor, std::string_view pointCode, const std::string& linkCode) {
    corridor.setCodePayItems(pointCode, {kerb});
    const auto style = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::write);
    style->editStyles().of(ElementKind::link).codes[linkCode].payItems = {pavement};
}

/// A straight road along the x axis, which climbs by 3 %. Its lanes are 4 wide and fall by 2 % to the right.
struct Quantities : RebuildTest {
    void build(const CxDbObjectIdArray& assemblies) {
        addRoad(assemblies);
        corridor->rebuildAll(false);
        payFor(*corridor, "Edge", "Top");
    }
    std::vector<RvcPayItemQuantity> records(const PayItemQuery& query) {
        return getPayItemQuantities(*corridor, query).records;
    }
};

TEST_F(Quantities, EndWhereTheSpanDoes) {
    build({addAssembly(), addAssembly(2)});
    PayItemQuery query{.item = kerb, .alignment = road.alignment, .span = {4, 33}, .inPlan = true};
    EXPECT_EQ(getPayItemQuantities(*corridor, query).measure, PayItemMeasure::length);
    const auto lines = records(query);
    ASSERT_EQ(lines.size(), 2u) << "the outer lane has one too";
    EXPECT_NEAR(lines[0].quantity, 29, 1e-9);
    EXPECT_EQ(lines[0].code, "Edge");
    EXPECT_NE(lines[0].description.find("Edge"), std::string::npos);
    EXPECT_NEAR(lines[0].start.station, 4, 1e-9);
    EXPECT_NEAR(lines[0].start.offset, 4, 1e-9);
    EXPECT_NEAR(lines[1].start.station, 20, 1e-9) << "where its region begins";
    EXPECT_NEAR(lines[1].end.station, 33, 1e-9);
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 29 + 13, 1e-9);

    query.item = pavement;
    const auto areas = records(query);
    EXPECT_EQ(getPayItemQuantities(*corridor, query).measure, PayItemMeasure::area);
    ASSERT_EQ(areas.size(), 3u) << "each region has its own, also at the station that they share";
    EXPECT_NEAR(areas[0].quantity, 16 * 4, 1e-9);
    EXPECT_NEAR(areas[0].start.station, 12, 1e-9);
    EXPECT_NEAR(areas[0].end.offset, 2, 1e-9);
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 16 * 4 + 13 * 8, 1e-9);

    query.inPlan = false;
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 168 * std::sqrt(1 + 0.03 * 0.03 + 0.02 * 0.02), 1e-9);
    query.span = {11, 13};
    EXPECT_NEAR(records(query).at(0).quantity, 8 * std::sqrt(1.0013), 1e-9);
    query.span = {50, 60};
    EXPECT_EQ(getPayItemQuantityTotal(*corridor, query), 0);
}

// Where the inner lane ends, the area of its link goes on as that of the outer one.
TEST_F(Quantities, AreAsLargeInPartsWhereALaneIsMissing) {
    const CxDbObjectId assembly = addAssembly(2);
    const CxDbObjectId inner =
        open<RvcDbAssembly>(assembly, Access::read)->getAssemblyData().getSubassemblyIds().front();
    open<RvcDbSubassembly>(inner, Access::write)->setDoubleParam("Width", 6);
    build({assembly});
    corridor->removeSubassemblyAtStation({0, 10, inner});
    const auto paid = [&](const StationSpan& span) {
        return getPayItemQuantityTotal(*corridor,
                                       {.item = pavement, .alignment = road.alignment, .span = span, .inPlan = true});
    };
    for (const double middle : {1, 9, 10, 11, 19})
        EXPECT_NEAR(paid({0, middle}) + paid({middle, 20}), paid({0, 20}), 1e-9) << middle;
}

TEST_F(Quantities, AreThoseOfOneAlignmentOrOfAll) {
    build({addAssembly()});
    const SampleRoad other = addShortRoad(drawing);
    RvcRegionFrequency frequency;
    const uint32_t baseline = corridor->addBaseline(other.alignment);
    corridor->setBaselineProfile(baseline, other.profile);
    corridor->insertRegionWithRange(baseline, addAssembly(), frequency, {0, 50});
    corridor->rebuildAll(false);
    for (const auto& [item, width] : {std::pair(kerb, 1), {pavement, 4}}) {
        const PayItemQuery all{.item = item, .span = {5, 6}, .inPlan = true};
        EXPECT_NEAR(getPayItemQuantityTotal(*corridor, all), 70 * width, 1e-9) << "the span does not count";
        PayItemQuery one = all;
        one.alignment = other.alignment;
        EXPECT_NEAR(getPayItemQuantityTotal(*corridor, one), width, 1e-9);
        one.alignment = corridor->codeSetStyleId();
        EXPECT_TRUE(records(one).empty());
    }
    const PayItemQuery fenced{.item = kerb, .inPlan = true, .boundary = {{3, -9}, {8, -9}, {8, 9}, {3, 9}}};
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, fenced), 10, 1e-9);
    EXPECT_EQ(getPayItemQuantityTotal(*corridor, {.item = {"none"}}), 0);
}

TEST_F(Quantities, LieOnTheirOwnLegOfAHairpin) {
    constexpr double halfTurn = std::numbers::pi;
    open<RvcDbAlignment>(road.alignment, Access::write)
        ->setPath({{}, 0, 0, {{100}, {5 * halfTurn, -0.2, -0.2}, {100}}});
    build({addAssembly(2)});
    const auto areas = records({.item = pavement, .inPlan = true});
    ASSERT_EQ(areas.size(), 2u);
    EXPECT_NEAR(areas[1].start.station, 10, 1e-9) << "the other leg lies 4 from its middle";
    EXPECT_NEAR(areas[1].start.offset, 6, 1e-9);
}

TEST_F(Quantities, CountALineOnceThatTwoSubassembliesReport) {
    build({addAssembly(), addAssembly()});
    const PayItemQuery query{.item = kerb, .inPlan = true};
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 40, 1e-9);
    auto& edges = model.baselines[0].featureLines[0].linesByCode["Edge"];
    RvcCorridorFeatureLine again = edges[0];
    again.points.pop_back();
    edges.insert(edges.begin(), again);
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 40, 1e-9);
    edges[0].points.front().location.z += 0.1;
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 40, 1e-9) << "one comes from the level of another region";
    edges[0].points.front().location.z -= 0.1;
    edges[0].points[1].location.z += 0.1;
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 40, 1e-9) << "a user has lifted one at a section";
    for (auto& point : edges[0].points)
        point.location.z += 1;
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, query), 70, 1e-9) << "one runs along the top of a wall";
}

TEST_F(Quantities, OfAreasSayWhatTheirSubassemblyIsLike) {
    const RvcAttributeInitializer initializer("QuantityTest", {{0x02FFF001, "Width"}, {0x02FFF002, "Crop"}});
    RvcAttributeInitializer::run("QuantityTest");
    build({addAssembly()});
    PayItemQuery query{.item = pavement};
    query.attributes.set({0x02FFF001, 0.0});
    query.attributes.set({0x02FFF002, 0.0});
    const auto areas = records(query);
    ASSERT_EQ(areas.size(), 1u);
    EXPECT_EQ(areas[0].depth, 0) << "a lane has none";
    ASSERT_EQ(areas[0].attributes.values().size(), 1u);
    EXPECT_EQ(areas[0].attributes.find(0x02FFF001)->get<double>(), 4);

    const CxDbObjectId lane = region(0, 0).assemblyData.getSubassemblyIds().front();
    for (const double station : {0, 10, 20}) {
        corridor->overrideSubassemblyParamAtStation({0, station, lane}, "Width", ParamKind::real)->set(9.0);
        corridor->setStationFlag(0, station, RvcDbCorridor::StationFlag::usesRunParams, false);
    }
    corridor->rebuildAll(false);
    EXPECT_EQ(records(query).at(0).attributes.find(0x02FFF001)->get<double>(), 4) << "9 is switched off";
}

struct SampleQuantities : testing::Test, SampleDrawing {};

/// The code "EPS" is the edge of the shoulders; lanes and shoulders have a "Pave1".
TEST_F(SampleQuantities, AgreeWithHandWorkOnTheTangentAndOnTheArc) {
    build();
    const auto corridor = open<RvcDbCorridor>(sample.corridor, Access::write);
    payFor(*corridor, "EPS", "Pave1");
    PayItemQuery line{.item = kerb, .alignment = sample.road.alignment, .span = {12, 47}};
    PayItemQuery area{.item = pavement, .alignment = sample.road.alignment, .span = {12, 47}};

    // The road climbs by 4 %; lanes of 3.5 fall by 2.5 % and shoulders of 1.5 by 4 %
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, line), 2 * 35 * std::hypot(1, 0.04), 1e-6);
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, area),
                2 * 35 * (3.5 * std::hypot(1, 0.04, 0.025) + 1.5 * std::hypot(1, 0.04, 0.04)), 1e-6);

    // Between two stations on the arc, radius 300, runs a chord.
    const std::set<double> stations = *corridor->baselineStations(0);
    const auto start = stations.upper_bound(215);
    line.span = area.span = {*start, *std::next(start)};
    line.inPlan = area.inPlan = true;
    const double angle = (area.span.end - area.span.start) / 300;
    const double widened = 4 + 1.5; // inside the bend
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, line), 2 * std::sin(angle / 2) * (300 - widened + 305), 1e-6);
    EXPECT_NEAR(getPayItemQuantityTotal(*corridor, area),
                std::sin(angle) / 2 * (305 * 305 - (300 - widened) * (300 - widened)), 1e-6);
}

} // namespace
