/*
 * Checks betweenResults, which mixes two results into the one that lies at a given share of the
 * way from the first to the second. What matches on both sides is interpolated; what has no
 * partner is left out with LooseParts::end and narrows with LooseParts::shrink. Most tests build
 * two small results by hand, mix them in both directions and compare the offsets that come out.
 * Where several subassemblies take part, transformAllSubassemblies has to run before places are
 * compared, since each section is drawn from its own origin.
 */
#include "roadway/roadwaystate/between_results.h"

#include "roadway/sections/shape_boundary.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

struct BetweenResults : RebuildTest {
    const CxDbObjectId inner = addLane(), outer = addLane();
};

/// A result to which one subassembly has drawn.
RvcRoadwayStateData resultOf(CxDbObjectId subassembly, const RvcSubassemblyData& section) {
    RvcRoadwayStateData result;
    RvcAssemblyData structure;
    structure.addGroup("Right");
    structure.addSubassembly(subassembly, "Right");
    result.setAssemblyData(structure);
    result.setSubassemblyData(subassembly, section);
    return result;
}

/// A slope that begins 4 beside the road, with a berm at each of some offsets.
RvcRoadwayStateData slopeWithBerms(CxDbObjectId slope, const std::vector<double>& berms) {
    // For {8} the points lie at the offsets 4, 8, 9 and 20, and the links are 0 slope, 1 berm, 2
    // slope; without berms, link 0 runs from (4, 0) to (20, -20). The tests below rely on these
    // indices. The berms must be given in rising order, or the section would fold back.
    RvcSubassemblyData section;
    uint32_t last = section.addPoint(4, 0, "Hinge");
    // last is captured by reference, so each call starts where the one before it ended.
    const auto goOn = [&](double offset, double elevation, const char* code) {
        const uint32_t next = section.addPoint(offset, elevation);
        section.addLinkWithCodes(last, next, code);
        last = next;
    };
    for (const double berm : berms) {
        goOn(berm, -berm, "Slope");
        goOn(berm + 1, -berm, "Berm");
    }
    goOn(20, -20, "Slope");
    return resultOf(slope, section);
}

/// The offsets at which the berms begin, and how wide they are.
std::vector<std::pair<double, double>> bermsOf(const RvcRoadwayStateData& result) {
    std::vector<std::pair<double, double>> berms;
    // Reads the first record only, which is enough as resultOf makes just one.
    const RvcSubassemblyData& section = result.records().at(0).second;
    for (const uint32_t link : section.getLinksWithCode("Berm")) {
        const auto& ends = section.links()[link].pointIndices;
        // In a point, y is the offset and z the elevation.
        const double start = section.points()[ends.front()].y;
        berms.emplace_back(start, section.points()[ends.back()].y - start);
    }
    return berms;
}

using Berms = std::vector<std::pair<double, double>>;

} // namespace

TEST_F(BetweenResults, PartsGoOnAsThoseThatAreNearest) {
    const RvcRoadwayStateData two = slopeWithBerms(outer, {8, 14}), three = slopeWithBerms(outer, {5, 9, 16});
    // 8 meets 10 and 14 meets 15, which gives 9 and 14.5 halfway.
    EXPECT_EQ(bermsOf(betweenResults(two, slopeWithBerms(outer, {10, 15}), 0.5, LooseParts::end)),
              (Berms{{9, 1}, {14.5, 1}}));
    // The first pair names its type, from which the braces after it take theirs.
    for (const auto& [from, to] : {std::pair(&two, &three), {&three, &two}}) {
        const Berms common = bermsOf(betweenResults(*from, *to, 0.5, LooseParts::end));
        // 8 finds 9 and 14 finds 16, so the berm at 5 is left without a partner. Pairing by index
        // would have put it with 8.
        EXPECT_EQ(common, (Berms{{8.5, 1}, {15, 1}})) << "the new one begins at its result";
        const Berms all = bermsOf(betweenResults(*from, *to, 0.5, LooseParts::shrink));
        ASSERT_EQ(all.size(), 3u);
        EXPECT_LT(all[0].second, 1) << "it grows";
    }
}

TEST_F(BetweenResults, ASlopeThatGetsABermOrIsSplitIsThereOnce) {
    const RvcRoadwayStateData plain = slopeWithBerms(outer, {}), stepped = slopeWithBerms(outer, {8});
    RvcRoadwayStateData split = stepped, splitElsewhere = stepped; // by hand
    // Link 0 is the slope above the berm and link 2 the one below it, so the two results have
    // their extra point in different links.
    split.getSubassemblyData(outer)->splitLink(0, "Mine");
    splitElsewhere.getSubassemblyData(outer)->splitLink(2, "Mine");
    for (const auto& [from, to] :
         {std::pair(&plain, &stepped), {&stepped, &plain}, {&split, &splitElsewhere}, {&splitElsewhere, &split}}) {
        const RvcRoadwayStateData between = betweenResults(*from, *to, 0.5, LooseParts::shrink);
        const RvcSubassemblyData& section = between.records().at(0).second;
        // The links of each result cover the offsets from 4 to 20 once. A part taken over from
        // both sides would bring the sum above 16, and a gap would bring it below.
        double width = 0;
        for (uint32_t link = 0; link < section.linkCount(); ++link) {
            const double own = section.linkPointLocations(link).back().y - section.linkPointLocations(link).front().y;
            EXPECT_GE(own, 0) << "no fold";
            width += own;
        }
        EXPECT_NEAR(width, 16, 1e-9);
    }
}

// The ditch behind a cut grows out of the foot of the fill.
TEST_F(BetweenResults, AFillGoesOverIntoACutWithoutAFold) {
    struct Corner {
        double offset, elevation;
        const char* code;
    };
    const auto slope = [&](const std::vector<Corner>& corners) {
        RvcSubassemblyData section;
        for (const auto& [offset, elevation, code] : corners) {
            const uint32_t point = section.addPoint(offset, elevation, code);
            // The first corner has no predecessor to be linked to.
            if (point > 0) section.addLinkWithCodes(point - 1, point, "Slope");
        }
        return resultOf(outer, section);
    };
    const RvcRoadwayStateData fill = slope({{4, 0, "Hinge"}, {8, -2, "Fill"}}),
                              cut = slope({{4, 0, "Hinge"}, {6, -0.5, "In"}, {7, -0.5, "Out"}, {12, 2, "Cut"}});
    // A quarter of the way from fill to cut is three quarters of the way back, so both runs have
    // to agree.
    for (const auto& [from, to, share] : {std::tuple(&fill, &cut, 0.25), {&cut, &fill, 0.75}}) {
        const RvcRoadwayStateData between = betweenResults(*from, *to, share, LooseParts::shrink);
        std::vector<double> offsets;
        for (const RvcSubassemblyPointData& point : between.records().at(0).second.points())
            offsets.push_back(point.y);
        // The hinge stays at 4. The foot of the fill at 8 stands for three corners of the cut, at
        // 6, 7 and 12: 8 - 0.25 * 2, 8 - 0.25 * 1 and 8 + 0.25 * 4.
        EXPECT_EQ(offsets, (std::vector<double>{4, 7.5, 7.75, 9}));
    }
}

// In a cut there is a ditch and a slope behind it, on a fill the slope of another branch.
TEST_F(BetweenResults, ABranchGoesOverIntoTheOneThatTakesItsPlace) {
    const CxDbObjectId ditch = inner, cutSlope = outer, fillSlope = addLane();
    RvcAssemblyData structure;
    structure.addGroup("Right");
    structure.addSubassembly(ditch, "Right");
    structure.attachSubassembly(cutSlope, ditch, RvcAssemblyData::AttachTo::lastPoint);
    structure.addSubassembly(fillSlope, "Right");
    RvcRoadwayStateData cut, fill;
    // Both results have the whole structure and a record for each subassembly, which stays empty
    // where nothing is drawn below. So only the geometry tells which branch is in use.
    for (RvcRoadwayStateData* result : {&cut, &fill}) {
        result->setAssemblyData(structure);
        for (const CxDbObjectId id : structure.getSubassemblyIds())
            result->provideSubassemblyData(id);
    }
    const auto draw = [](RvcSubassemblyData& section, const std::vector<CxGePoint2d>& corners,
                         const std::string& code) {
        for (const CxGePoint2d& corner : corners) {
            // The count is taken before the point is added, so the codes run from 0, as in Ditch0,
            // Ditch1 and Ditch2, and differ within a section.
            const uint32_t point = section.addPoint(corner.x, corner.y, code + std::to_string(section.pointCount()));
            if (point > 0) section.addLinkWithCodes(point - 1, point, code);
        }
    };
    draw(*cut.getSubassemblyData(ditch), {{0, 0}, {1, -0.5}, {2, 0}}, "Ditch");
    draw(*cut.getSubassemblyData(cutSlope), {{0, 0}, {2, 1}}, "Slope");
    draw(*fill.getSubassemblyData(fillSlope), {{0, 0}, {4, -2}}, "Slope");
    for (const auto& [from, to] : {std::pair(&cut, &fill), {&fill, &cut}}) {
        RvcRoadwayStateData between = betweenResults(*from, *to, 0.5, LooseParts::shrink);
        // Without this the slope would still be measured from its own origin and not from the
        // place where it is attached.
        between.transformAllSubassemblies();
        std::vector<CxGePoint3dArray> slopes;
        for (const auto& [subassembly, section] : between.records())
            for (const uint32_t link : section.getLinksWithCode("Slope"))
                slopes.push_back(section.linkPointLocations(link));
        // Exactly one slope may be left. That of the cut runs from (2, 0) behind the ditch to (4,
        // 1), that of the fill from (0, 0) to (4, -2); halfway between them lies (1, 0) to (4,
        // -0.5).
        EXPECT_EQ(slopes, (std::vector<CxGePoint3dArray>{{{0, 1, 0}, {0, 4, -0.5}}}));
    }
}

// The ditch in front of the slope of a cut becomes the verge in front of that of a fill.
TEST_F(BetweenResults, BranchesOfTwoPartsGoOverIntoEachOtherWithoutAGap) {
    const CxDbObjectId verge = addLane(), fillSlope = addLane();
    RvcAssemblyData structure;
    structure.addGroup("Right");
    // Two branches that both start at the group, each with a slope at the last point of its first
    // part.
    for (const auto& [first, second] : {std::pair(inner, outer), {verge, fillSlope}}) {
        structure.addSubassembly(first, "Right");
        structure.attachSubassembly(second, first, RvcAssemblyData::AttachTo::lastPoint);
    }
    const auto drawnBy = [&](CxDbObjectId first, double width, CxDbObjectId second, double rise) {
        RvcRoadwayStateData result;
        result.setAssemblyData(structure);
        for (const CxDbObjectId id : structure.getSubassemblyIds())
            result.provideSubassemblyData(id);
        const auto draw = [&](CxDbObjectId id, const char* start, const char* code, double y, double z) {
            RvcSubassemblyData& section = *result.getSubassemblyData(id);
            const uint32_t hinge = section.addPoint(0, 0, start);
            section.addLinkWithCodes(hinge, section.addPoint(y, z, code), code);
        };
        draw(first, "Hinge", first == inner ? "Ditch" : "Verge", width, 0);
        draw(second, "Foot", "Slope", 4, rise);
        return result;
    };
    const RvcRoadwayStateData cut = drawnBy(inner, 3, outer, 2), fill = drawnBy(verge, 1, fillSlope, -2);
    RvcRoadwayStateData between = betweenResults(cut, fill, 0.5, LooseParts::shrink);
    between.transformAllSubassemblies();
    // A set, since the end of the first part and the start of its slope share an offset; a gap
    // between them would add a further value.
    std::set<double> corners;
    for (const auto& [subassembly, section] : between.records())
        for (const RvcSubassemblyPointData& point : section.points())
            corners.insert(point.y);
    // The first parts are 3 and 1 wide and so end at 2; the slopes end at 7 and 5 and so at 6.
    EXPECT_EQ(corners, (std::set<double>{0, 2, 6}));
}

// A user has split a link of a road that leans more and more.
TEST_F(BetweenResults, APointThatWasAddedToALinkStaysOnIt) {
    const auto slopeDownTo = [&](double elevation) {
        RvcRoadwayStateData result = slopeWithBerms(outer, {});
        // Point 1 is the end of the only slope; the hinge stays at (4, 0).
        result.getSubassemblyData(outer)->point(1)->z = elevation;
        return result;
    };
    RvcRoadwayStateData before = slopeDownTo(-20), split = slopeDownTo(20);
    // The split adds point 2 in the middle, at (12, 10). The same place on the other slope is (12,
    // -10), so halfway lies (12, 0); mixing with an end of that link would pull the point off the
    // line.
    split.getSubassemblyData(outer)->splitLink(0, "Mine");
    for (const auto& [from, to] : {std::pair(&before, &split), {&split, &before}})
        EXPECT_EQ(betweenResults(*from, *to, 0.5, LooseParts::end).getSubassemblyData(outer)->point(2)->position(),
                  (CxGePoint3d{0, 12, 0}));
}

TEST_F(BetweenResults, ALinkGoesOnWhereAUserHasGivenItAnotherCode) {
    RvcRoadwayStateData plain = slopeWithBerms(outer, {}), coded = plain;
    // The link now has the codes Slope and Mine against Slope alone. If the codes had to be equal
    // for a match, it would have no partner, and LooseParts::end would drop it.
    coded.getSubassemblyData(outer)->link(0)->addCode("Mine");
    for (const auto& [from, to] : {std::pair(&plain, &coded), {&coded, &plain}}) {
        const RvcRoadwayStateData between = betweenResults(*from, *to, 0.5, LooseParts::end);
        EXPECT_EQ(between.getSubassemblyData(outer)->getLinksWithCode("Slope").size(), 1u);
    }
}

TEST_F(BetweenResults, AShapeEndsAtTheResultFromWhichAUserHasRemovedOneOfItsLinks) {
    RvcRoadwayStateData closed = slopeWithBerms(outer, {});
    RvcSubassemblyData& section = *closed.getSubassemblyData(outer);
    // Point 2 lies 1 below the end of the slope, so that links 0, 1 and 2 form a triangle.
    const uint32_t below = section.addPoint(20, -21);
    section.addLinkWithCodes(1, below, "");
    section.addLinkWithCodes(below, 0, "");
    RvcSubassemblyShapeData shape;
    shape.linkIndices = {0, 1, 2};
    section.setShape(section.addShape(), shape);
    // Copied once the shape is complete, so the two differ only by what the removal of link 0
    // changes.
    RvcRoadwayStateData open = closed;
    open.getSubassemblyData(outer)->removeLink(0, true);
    const auto closedBetween = [&](const RvcRoadwayStateData& from, const RvcRoadwayStateData& to, LooseParts loose) {
        const RvcRoadwayStateData between = betweenResults(from, to, 0.5, loose);
        const RvcSubassemblyData& data = *between.getSubassemblyData(outer);
        return std::ranges::count_if(data.shapes(),
                                     [&](const auto& each) { return isClosedBoundary(data, each.linkIndices); });
    };
    // A result mixed with itself keeps its shape closed, so the zeros below come from the removed
    // link.
    EXPECT_EQ(closedBetween(closed, closed, LooseParts::end), 1);
    for (const auto& [from, to] : {std::pair(&closed, &open), {&open, &closed}}) {
        EXPECT_EQ(closedBetween(*from, *to, LooseParts::end), 0);
        EXPECT_EQ(closedBetween(*from, *to, LooseParts::shrink), 1);
    }
    RvcRoadwayStateData tapered = closed;
    // All points fall on the hinge, but links and shape remain and still find their partners,
    // unlike the removed link above.
    for (uint32_t i = 0; i < section.pointCount(); ++i)
        tapered.getSubassemblyData(outer)->point(i)->setLocation({0, 4, 0});
    EXPECT_EQ(closedBetween(closed, tapered, LooseParts::end), 1) << "a layer may end in a point";
}

// A lane was taken out at one station, and what hangs from it has moved inwards.
TEST_F(BetweenResults, SubassembliesLieBetweenTheirPlaces) {
    RvcSubassemblyData lane;
    const uint32_t crown = lane.addPoint(0, 0), edge = lane.addPoint(4, 0);
    lane.addLinkWithCodes(crown, edge, "Top");
    const auto lanes = [&](const CxDbObjectIdArray& ids) {
        RvcAssemblyData structure;
        structure.addGroup("Right");
        structure.addSubassembly(ids.front(), "Right");
        if (ids.size() > 1) structure.attachSubassembly(ids[1], ids[0], RvcAssemblyData::AttachTo::lastPoint);
        RvcRoadwayStateData result;
        result.setAssemblyData(structure);
        for (const CxDbObjectId id : ids)
            result.setSubassemblyData(id, lane);
        return result;
    };
    // The first ends at 8, as outer hangs at the end of inner; the second ends at 4, as outer
    // starts at the group.
    RvcRoadwayStateData both = lanes({inner, outer}), one = lanes({outer});
    // Takes its argument by value, because the transform moves the points.
    const auto endOf = [](RvcRoadwayStateData result) {
        result.transformAllSubassemblies();
        return result.getExtremePoints().right.x;
    };
    for (const LooseParts loose : {LooseParts::end, LooseParts::shrink}) {
        // 8 - 0.25 * 4 = 7 and, the other way, 4 + 0.25 * 4 = 5, whether or not inner itself is
        // kept.
        EXPECT_EQ(endOf(betweenResults(both, one, 0.25, loose)), 7);
        EXPECT_EQ(endOf(betweenResults(one, both, 0.25, loose)), 5);
    }
    EXPECT_FALSE(betweenResults(both, one, 0.25, LooseParts::end).getSubassemblyData(inner));
    // inner has no record in the second result, so its offset there has to come from what is left
    // on that side: halfway between 0.1 and 0.3 lies 0.2, while counting the missing one as 0
    // would give 0.05.
    for (const CxDbObjectId id : {inner, outer})
        both.setSubassemblyElevationOffset(id, 0.1);
    one.setSubassemblyElevationOffset(outer, 0.3);
    const RvcRoadwayStateData between = betweenResults(both, one, 0.5, LooseParts::shrink);
    ASSERT_TRUE(between.getSubassemblyData(inner));
    EXPECT_NEAR(between.getSubassemblyData(inner)->elevationOffset(), 0.2, 1e-9) << "the road leans as a whole";
    // This result has just the group Right; asked for Left, it answers with the offset of the side
    // it has.
    EXPECT_EQ(one.elevationOffsetOfGroup("Left"), 0.3) << "also where a whole side was taken out";
}
