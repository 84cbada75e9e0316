/*
 * Checks the result that holds an assembly structure together with a record of points and links
 * for each subassembly that has drawn. Most tests start from road(), change one thing and compare.
 * A subassembly's shift comes from following its parents up to the baseline, while the collectors
 * and extremes read the points as they were drawn. One function, fields(), serves writing, reading
 * and the exchange of ids, depending on the FieldList it gets. The last tests cover the tree and
 * the offset range of the region search.
 */
#include "roadway/roadwaystate/roadway_state_data.h"

#include "platform/host/db/field_list.h"
#include "roadway/roadwaystate/region_search.h"

#include <gtest/gtest.h>

namespace {

using Pair = RvcAssemblyReferencePair;

CxDbObjectId id(uint64_t number) { return CxDbObjectId(number); }
RvcObjectReference reference(uint64_t number) { return RvcObjectReference(id(number)); }

/// A lane (1) with a shoulder (2) at its last point and a ditch (3) at that; a path (4) on an offset baseline at (2,
/// 1).
RvcRoadwayStateData road() {
    RvcAssemblyBaseline main;
    main.groups = {
        {.name = "Right",
         .entries = {{.offset = 0.5, .subassembly = reference(1)},
                     {.subassembly = reference(2), .parent = reference(1), .pointIndex = Pair::lastPoint},
                     {.subassembly = reference(3), .parent = reference(2), .pointIndex = Pair::firstPoint}}}};
    RvcAssemblyBaseline path;
    path.name = "Path";
    path.offset = 2;
    path.elevation = 1;
    path.groups = {{.entries = {{.offset = 3, .subassembly = reference(4)}}}};
    RvcAssemblyData assembly;
    assembly.setMainBaseline(main);
    assembly.addOffsetBaseline("Path", 0, 0);
    assembly.setOffsetBaselineAt(0, path);

    RvcRoadwayStateData result;
    result.setAssemblyData(assembly);
    RvcSubassemblyData section;
    section.addPoint(0, 0, "In");
    section.addPoint(3, -0.25, "Out");
    section.addLinkWithCodes(0, 1, "Top");
    // All three get the same section from (0, 0) to (3, -0.25). Subassembly 4 is in the structure
    // but has no record, which the tests of missing data rely on.
    for (uint64_t each = 1; each <= 3; ++each)
        result.setSubassemblyData(id(each), section);
    return result;
}

// Needs a subassembly with a record and a point that exists, since getPoint gives null where there
// is no record.
CxGePoint2d placed(const RvcRoadwayStateData& result, uint64_t subassembly, uint32_t point) {
    const RvcSubassemblyPointData* found = result.getPoint(id(subassembly), point);
    return {found->y, found->z};
}

} // namespace

TEST(SubassemblyPlacement, FollowsTheChainToTheBaseline) {
    RvcRoadwayStateData result = road();
    EXPECT_EQ(result.subassemblyShift(id(1)), (CxGeVector3d{0, 0.5, 0}));
    // The shift of 1 plus its last point: 0.5 + 3 and 0 - 0.25. Subassembly 3 hangs at the first
    // point of 2, which is (0, 0), and so has the same shift.
    EXPECT_EQ(result.subassemblyShift(id(2)), (CxGeVector3d{0, 3.5, -0.25}));
    EXPECT_EQ(result.subassemblyShift(id(3)), (CxGeVector3d{0, 3.5, -0.25}));
    EXPECT_EQ(result.subassemblyShift(id(4)), (CxGeVector3d{0, 3, 0}));
    // With true the baseline's own place is added: 3 + 2 and 0 + 1.
    EXPECT_EQ(result.subassemblyShift(id(4), true), (CxGeVector3d{0, 5, 1}));
    EXPECT_EQ(result.subassemblyShift(id(9)), std::nullopt);

    // The attach point that the code has set goes before the entry's
    result.getSubassemblyData(id(2))->setAttachPoint(true, 1);
    // Now 3 starts at point 1 of 2: 3.5 + 3 and -0.25 - 0.25.
    EXPECT_EQ(result.subassemblyShift(id(3)), (CxGeVector3d{0, 6.5, -0.5}));
}

TEST(SubassemblyPlacement, ACircleHasNoPlace) {
    RvcRoadwayStateData result = road();
    RvcAssemblyData assembly = result.getAssemblyData();
    Pair first = *assembly.findSubassemblyEntry(id(1));
    // 1 now hangs on 3, 3 on 2 and 2 on 1, so the way to the baseline comes round again. The walk
    // has to notice this and end without a place.
    first.parent = reference(3);
    assembly.setSubassemblyEntry(id(1), first);
    result.setAssemblyData(assembly);
    EXPECT_EQ(result.subassemblyShift(id(1)), std::nullopt);
    EXPECT_EQ(result.subassemblyShift(id(2)), std::nullopt);
}

TEST(SubassemblyPlacement, MovesTheWholeSectionOnce) {
    RvcRoadwayStateData result = road();
    result.getSubassemblyData(id(2))->setAttachPoint(true, 1);
    // Each shift has to come from points that have not been moved yet. If 1 were moved and its
    // last point read afterwards, 2 would get the 0.5 twice and start at 4 instead of 3.5.
    EXPECT_TRUE(result.transformAllSubassemblies());
    EXPECT_EQ(placed(result, 1, 0), (CxGePoint2d{0.5, 0}));
    EXPECT_EQ(placed(result, 2, 1), (CxGePoint2d{6.5, -0.5}));
    EXPECT_EQ(placed(result, 3, 1), (CxGePoint2d{9.5, -0.75}));
    EXPECT_FALSE(RvcRoadwayStateData().transformAllSubassemblies());
}

TEST(SubassemblyPlacement, ARayFindsTheSectionWhereItLies) {
    const RvcRoadwayStateData result = road();
    // The lane lies between the offsets 0.5 and 3.5, the shoulder behind it
    const auto hit = result.findLinkIntersection({10, 2, -5}, true, 1e4, "Top");
    ASSERT_TRUE(hit);
    EXPECT_NEAR(hit->y, 2, 1e-3);
    EXPECT_NEAR(hit->z, -0.125, 1e-4);
    EXPECT_FALSE(result.findLinkIntersection({10, 2, -5}, true, 1e4, "Datum"));
}

TEST(RoadwayStateData, AnswersForAMissingRecord) {
    RvcRoadwayStateData result = road();
    EXPECT_EQ(result.getPointCount(id(1)), 2u);
    EXPECT_EQ(result.getPointCount(id(4)), noIndex);
    EXPECT_EQ(result.getPoint(id(4), 0), nullptr);
    EXPECT_EQ(result.getSubassemblyData(id(4)), nullptr);
    // Counts as removed although there was no record, as the entry in the structure goes too; the
    // second call finds neither.
    EXPECT_TRUE(result.removeSubassemblyData(id(4))); // it was in the structure
    EXPECT_FALSE(result.removeSubassemblyData(id(4)));
}

TEST(RoadwayStateData, ParametersOfARunCountOnlyWhenAllowed) {
    RvcRoadwayStateData result = road();
    RvcSubassemblyData& lane = *result.getSubassemblyData(id(1));
    // The last argument tells the value of a run from the subassembly's own. Both are kept side by
    // side, and usesRunParams decides which of them the merged parameters show.
    lane.setRunParam("Width", ParamKind::real, false)->set(3.5);
    lane.setRunParam("Width", ParamKind::real, true)->set(4.0);
    const auto width = [&] {
        RvcVantrelScriptParamDoubleMap reals;
        EXPECT_TRUE(result.getParams(id(1), reals, ParamKind::real, RvcRoadwayStateData::ParamSource::merged));
        return reals.find("Width")->get<double>();
    };
    EXPECT_EQ(width(), 4.0);
    result.set(RvcRoadwayStateData::usesRunParams, false);
    EXPECT_EQ(width(), 3.5);
}

TEST(RoadwayStateData, CollectsOverAllSections) {
    RvcRoadwayStateData result = road();
    result.getSubassemblyData(id(2))->addPoint(5, 9);
    using Elements = RvcRoadwayStateData::ElementsBySubassembly;
    EXPECT_EQ(result.getAllPointCodes(), (std::vector<std::string>{"In", "Out"}));
    EXPECT_EQ(result.collectPointsWithCode("Out"), (Elements{{id(1), {1}}, {id(2), {1}}, {id(3), {1}}}));
    EXPECT_EQ(result.collectLinksWithCode("Datum"), Elements());
    EXPECT_EQ(result.collectUncodedPoints(), (Elements{{id(2), {2}}}));
    const auto extremes = result.getExtremePoints();
    // Extremes are taken without the shift; at its place in the road this point would lie at 8.5.
    EXPECT_EQ(extremes.right, (CxGePoint2d{5, 9}));
    EXPECT_EQ(extremes.left, (CxGePoint2d{0, 0}));
    EXPECT_EQ(extremes.low, (CxGePoint2d{3, -0.25}));
    EXPECT_EQ(extremes.high, (CxGePoint2d{5, 9}));
}

TEST(RoadwayStateData, FilesThroughAllVersions) {
    RvcRoadwayStateData result = road();
    result.setFlagWord(0x4C);
    const RvcSectionSideTransforms sides{.right = RvcSectionTransform{.point = {1, 2, 3}}, .excludes = true};
    result.setSectionPlacement(&sides);

    // Pairs of neighbouring versions, to try both sides of a change. The checks below see changes
    // at 326 and 400 for the flag word and at 1210 for the placement.
    for (const uint16_t version : {325, 326, 399, 400, 537, 538, 1101, 1102, 1209, 1210}) {
        SCOPED_TRACE(version);
        std::string bytes;
        FieldList out(bytes, false, version);
        result.fields(out);
        // Starts filled, so reading has to replace what is there and not add to it.
        RvcRoadwayStateData read = road();
        FieldList in(bytes, true, version);
        read.fields(in);
        // Bytes left over would mean that writing and reading disagree about the fields of this
        // version.
        EXPECT_EQ(in.bytesLeft(), 0u);
        EXPECT_EQ(read.getAssemblyData(), result.getAssemblyData());
        EXPECT_EQ(read.getKeyedSubassemblyIds(), result.getKeyedSubassemblyIds());
        EXPECT_EQ(read.flagWord(), version < 326 ? 3u : version < 400 ? 2u : 0x4Cu);
        ASSERT_EQ(read.sectionPlacement() != nullptr, version >= 1210);
        if (version < 1210) continue;
        EXPECT_FALSE(read.sectionPlacement()->left);
        EXPECT_EQ(read.sectionPlacement()->right->point, (CxGePoint3d{1, 2, 3}));
        EXPECT_TRUE(read.sectionPlacement()->excludes);
        EXPECT_FALSE(read.sectionPlacement()->isAbsolute);
    }
}

TEST(RoadwayStateData, ATransformOfAWholeSectionIsReadForBothSides) {
    std::string bytes;
    FieldList out(bytes, false, 1102);
    // At this version an empty result ends with the byte that says whether a transform follows.
    // Setting it to 1 and writing a transform behind it gives the bytes of a result with a single
    // one for the whole section.
    RvcRoadwayStateData().fields(out);
    bytes.back() = 1; // there is one
    RvcSectionTransform{.matrix = CxGeMatrix2d::translation({5, 0})}.fields(out);

    RvcRoadwayStateData read;
    FieldList in(bytes, true, 1102);
    read.fields(in);
    ASSERT_TRUE(read.sectionPlacement());
    EXPECT_EQ(read.sectionPlacement()->left->matrix(0, 2), 5);
    EXPECT_EQ(read.sectionPlacement()->right->matrix(0, 2), 5);
}

TEST(RoadwayStateData, FollowsItsSubassembliesIntoAnotherDrawing) {
    RvcRoadwayStateData result = road();
    // The clones have their handles in another order
    const FieldList::Visitor exchange = [](CxDbObjectId& object, bool) {
        if (!object.isNull()) object = id(100 - object.value());
    };
    FieldList file(exchange);
    result.fields(file);
    EXPECT_EQ(result.getKeyedSubassemblyIds(), (CxDbObjectIdArray{id(97), id(98), id(99)}));
    EXPECT_EQ(result.getSubassemblyData(id(98))->subassemblyId(), id(98));
    EXPECT_EQ(result.getPointCount(id(98)), 2u);
    // 4 has no record, but its reference in the structure has to follow as well.
    EXPECT_TRUE(result.getAssemblyData().findSubassembly(id(96)));
}

TEST(RegionSearch, PairsNeighbours) {
    std::vector<std::unique_ptr<RvcCorridorRegionSearch::Node>> leaves;
    for (int32_t i = 0; i < 5; ++i) {
        auto leaf = std::make_unique<RvcCorridorRegionSearch::Node>();
        leaf->index = i;
        leaf->box = {{-10.0 - i, 0, 0}, {-9.0 - i, 1, 0}};
        leaves.push_back(std::move(leaf));
    }
    const auto root = RvcCorridorRegionSearch::buildTree(std::move(leaves));
    // Each round joins neighbours: 0 with 1 and 2 with 3, while 4 is left over and moves up as it
    // is. Then the two pairs are joined, and the root takes them on its left and 4 on its right.
    EXPECT_EQ(root->right->index, 4);
    EXPECT_EQ(root->left->left->right->index, 1);
    EXPECT_EQ(root->left->right->left->index, 2);
    EXPECT_EQ(root->index, -1);
    EXPECT_EQ(root->box.minPoint(), (CxGePoint3d{-14, 0, 0}));
    // All boxes lie at negative x, so a union that began at the origin would show here as 0
    // instead of -9.
    EXPECT_EQ(root->box.maxPoint(), (CxGePoint3d{-9, 1, 0}));
    EXPECT_EQ(RvcCorridorRegionSearch::buildTree({}), nullptr);
}

TEST(RegionSearch, MeasuresTheChosenSubassemblies) {
    using Range = RvcCorridorRegionSearch::OffsetRange;
    RvcRoadwayStateData result = road();
    result.getSubassemblyData(id(2))->addPoint(-3.5, 0);
    // Measured on the points as drawn, without the shifts: -3.5 is the added point, 3 the outer
    // end of both sections.
    EXPECT_EQ(RvcCorridorRegionSearch::offsetRange(result, CxDbObjectIdArray{id(1), id(2)}), (Range{-3.5, 3}));
    EXPECT_EQ(RvcCorridorRegionSearch::offsetRange(result, CxDbObjectIdArray{id(4)}), std::nullopt);
}
