/*
 * Tests the data of one subassembly: points, links and shapes that refer to each other by index,
 * with parameters, marks and status beside them. Most tests start from the same small lane and
 * check that indices stay consistent after removals and that parameters of a run stay apart from
 * those of the layout. The last ones file the data through many versions, over used objects and
 * from damaged bytes.
 */
#include "roadway/sections/subassembly_data.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/hand_edits.h"

#include <gtest/gtest.h>

namespace {

/// A lane: top 0-1, right 1-2, bottom 2-3, left 3-0, and the shape that they bound.
RvcSubassemblyData lane() {
    RvcSubassemblyData data;
    data.addPoint(0, 0, "Crown");
    data.addPoint(4, -0.08, "ETW");
    data.addPoint(4, -0.28);
    data.addPoint(0, -0.2);
    data.addLinkWithCodes(0, 1, "Top");
    for (uint32_t i = 1; i < 4; ++i)
        data.addLink(i, (i + 1) % 4);
    data.addShape(0, "Pave1");
    for (uint32_t i = 1; i < 4; ++i)
        data.addLinkToShape(0, i);
    return data;
}

// Writes and reads in the same version and checks that the bytes are used up exactly. The target
// is what the data is read into, so a caller can pass one that already has contents.
RvcSubassemblyData refiled(const RvcSubassemblyData& data, uint16_t version, RvcSubassemblyData target = {}) {
    std::string bytes;
    FieldList out(bytes, false, version);
    // Files a copy, because fields is not const even when it writes.
    RvcSubassemblyData(data).fields(out);
    FieldList in(bytes, true, version);
    target.fields(in);
    EXPECT_EQ(in.status(), Crvx::eOk);
    EXPECT_EQ(in.bytesLeft(), 0u);
    return target;
}

constexpr auto real = ParamKind::real;

} // namespace

TEST(SubassemblyData, RefusesElementsThatDoNotExist) {
    RvcSubassemblyData data = lane();
    // Points and links count from 0 to 3, so 4 is the first index that does not exist. A refused
    // call must leave no half-made link or shape behind, as the counts below show.
    EXPECT_EQ(data.addLink(0, 4), noIndex);
    EXPECT_EQ(data.addShape(4, "Pave2"), noIndex);
    EXPECT_EQ(data.addPointToLink(0, 4), noIndex);
    EXPECT_FALSE(data.setAttachPoint(true, 4));
    EXPECT_EQ(data.linkCount(), 4u);
    EXPECT_EQ(data.shapeCount(), 1u);
    EXPECT_EQ(data.getAttachPoint(), (RvcSubassemblyData::AttachPoint{false, 0}));
}

TEST(SubassemblyData, RemovingAPointRenumbersWhatNamesIt) {
    RvcSubassemblyData data = lane();
    data.addLink(); // a link that has only this point goes with it, and so does its shape
    data.addPointToLink(4, 1);
    data.addShape(4);
    data.setAttachPoint(true, 2);

    // Later points move down by one: the links become {0}, {1}, {1, 2} and {2, 0}, and the
    // attachment point goes from 2 to 1. Link 4 had nothing but this point and is removed with its
    // shape.
    EXPECT_TRUE(data.removePoint(1, true));
    EXPECT_EQ(data.linkCount(), 4u);
    EXPECT_EQ(data.link(0)->pointIndices, (IndexList{0}));
    EXPECT_EQ(data.link(1)->pointIndices, (IndexList{1}));
    EXPECT_EQ(data.link(2)->pointIndices, (IndexList{1, 2}));
    EXPECT_EQ(data.shapeCount(), 1u);
    EXPECT_EQ(data.getAttachPoint(), (RvcSubassemblyData::AttachPoint{true, 1}));

    // With false, link 1 stays although it has lost its last point. The removed point was the
    // attachment point, so that is no longer set.
    data.removePoint(1, false);
    EXPECT_FALSE(data.isAttachPointSet());
    EXPECT_EQ(data.linkCount(), 4u);
    EXPECT_TRUE(data.link(1)->pointIndices.empty());
}

TEST(SubassemblyData, RemovingALinkRenumbersBoundariesAndHoles) {
    RvcSubassemblyData data = lane();
    data.addShape("without links");
    data.shape(0)->addInnerList(std::vector<uint32_t>{2, 3});
    data.shape(0)->addInnerList(std::vector<uint32_t>{1});

    // The boundary {0, 1, 2, 3} loses 1 and is renumbered to {0, 1, 2}; the hole {2, 3} becomes
    // {1, 2}. The hole that had only link 1 goes, and so does the shape without links.
    EXPECT_TRUE(data.removeLink(1, true));
    ASSERT_EQ(data.shapeCount(), 1u);
    EXPECT_EQ(data.shape(0)->linkIndices, (IndexList{0, 1, 2}));
    EXPECT_EQ(data.shape(0)->innerLinkLists, (std::vector<IndexList>{{1, 2}}));
}

TEST(SubassemblyData, MarksAreThoseOfPointsLinksAndTheWhole) {
    RvcSubassemblyData data = lane();
    data.shape(0)->setMarked(true);
    // A mark on a shape alone does not count.
    EXPECT_FALSE(data.hasMarks());
    data.link(2)->setMarked(true);
    EXPECT_TRUE(data.hasMarks());
    data.setMarked(true);
    // Clears the mark of the whole and that of link 2 in one call.
    data.clearMarks();
    EXPECT_FALSE(data.hasMarks());
}

TEST(SubassemblyData, PointsThatWereMovedByAnUnknownWayStayInTheirPlace) {
    RvcSubassemblyData edited = lane(), again = lane();
    edited.point(1)->setLocation({0, 5, 1});
    edited.point(1)->setMarked(true); // by a release that did not note the way
    // With no note of how the point was moved, the edit cannot be worked out anew on the fresh
    // data, so the position itself is carried over.
    EXPECT_TRUE(repeatEdits(edited, again));
    EXPECT_EQ(again.point(1)->position(), edited.point(1)->position());
}

TEST(SubassemblyData, OthersHangFromThePointWithTheSameNumberWhenCodesHaveOtherNames) {
    RvcSubassemblyData other;
    for (const char* code : {"A", "B", "C"})
        other.addPoint(other.pointCount(), 0, code);
    // Point 1 of the lane has the code ETW, which is not among A, B and C, so its number decides.
    EXPECT_EQ(other.attachmentPoint(1, lane().identityOfPoint(1)), other.point(1));
}

TEST(SubassemblyData, RunParametersOverruleAndCanBeTakenApart) {
    RvcSubassemblyData data;
    // The last argument chooses the set: false for the layout's parameters, true for those of a
    // run.
    data.setRunParam("Width", real, false)->set(3.5);
    RvcVantrelRoadwayParams copy;
    copy.addParam("Depth", real)->set(0.2);
    // There are no run parameters yet, so the call returns false and leaves the target's Depth as
    // it was.
    EXPECT_FALSE(data.copyParams(copy, RvcSubassemblyData::ParamSource::run));
    EXPECT_TRUE(copy.findParam("Depth", real));

    data.setRunParam("Width", real, true)->set(4.0);
    EXPECT_TRUE(data.hasRunParams());
    EXPECT_TRUE(data.findParam("Width", real).isRunParam);
    // Both sets now hold a Width. A plain search finds the run's 4.0; the last argument passes
    // over the run and finds the layout's 3.5.
    EXPECT_EQ(data.findParam("Width", real, true).value->get<double>(), 3.5);
    EXPECT_TRUE(data.copyParams(copy, RvcSubassemblyData::ParamSource::merged));
    EXPECT_EQ(copy.findParam("Width", real)->get<double>(), 4.0);

    EXPECT_TRUE(data.removeParam("Width", real, true));
    EXPECT_FALSE(data.removeParam("Width", real, true));
    EXPECT_FALSE(data.hasRunParams());
}

TEST(SubassemblyData, WhatWaitsForATransitionGoesWithTheRunParameters) {
    RvcSubassemblyData data;
    // Stands for a run in which a transition sets the width, so the value is marked as driven.
    const auto drive = [&] {
        data.setRunParam("Width", real, true)->set(6.0);
        data.setRunParam("Width", real, true)->isDriven = true;
    };
    RvcVantrelRoadwayParams entered;
    entered.addParam("Width", real)->set(3.0);
    drive();
    EXPECT_FALSE(data.hasEnteredParams());
    // The entered 3.0 meets a driven parameter and is set aside to wait instead of replacing it.
    repeatEntered(entered, data);
    EXPECT_TRUE(data.hasEnteredParams());
    // Clearing the run parameters must drop the waiting value too, or it would turn up again in
    // the next run, which drive starts below.
    data.clearParams(true);
    drive();
    EXPECT_FALSE(data.hasEnteredParams());
}

TEST(SubassemblyData, ANewRunReplacesOnlyTheParametersAskedFor) {
    const auto withValues = [](double value) {
        RvcSubassemblyData data;
        for (const uint32_t usage : {Usage::input, Usage::output}) {
            RvcVantrelParamValue* param = data.setRunParam(usage == Usage::input ? "in" : "out", real, false);
            param->usage = usage;
            param->set(value);
        }
        return data;
    };
    for (const RvcSubassemblyData::TakeOver& take :
         {RvcSubassemblyData::TakeOver{false, false}, {true, false}, {false, true}, {true, true}}) {
        RvcSubassemblyData layout = withValues(1);
        RvcSubassemblyData run = withValues(2);
        // The layout has no points, so a point count of 1 shows that the geometry is taken over in
        // all four combinations, whatever is asked for the parameters.
        run.addPoint(1, 0);
        layout.resetRunData(run, take);
        EXPECT_EQ(layout.pointCount(), 1u);
        EXPECT_EQ(layout.findParam("in", real).value->get<double>(), take.inputs ? 2 : 1);
        EXPECT_EQ(layout.findParam("out", real).value->get<double>(), take.outputs ? 2 : 1);
    }
}

TEST(SubassemblyData, CopiesOfParametersChangeAlone) {
    RvcVantrelRoadwayParams stock;
    stock.addParam("Width", real)->set(3.5);
    RvcSubassemblyData data;
    data.setParams(stock, Usage::both, Usage::both, false);
    const RvcSubassemblyData copy = data;
    // Changes the value in data alone. If the stock or the earlier copy shared the parameter, they
    // would show 4.0 too.
    data.changeParam("Width", real)->set(4.0);
    EXPECT_EQ(stock.findParam("Width", real)->get<double>(), 3.5);
    EXPECT_EQ(copy.findParam("Width", real).value->get<double>(), 3.5);
}

TEST(SubassemblyData, FilesThroughAllVersions) {
    RvcSubassemblyData data = lane();
    data.setAttachPoint(true, 1);
    data.setNormal({1, 0, 0});
    data.setElevationOffset(0.5);
    data.setLayoutKind(3);
    data.setFlagBit2(true);
    data.setRunStatus({.code = 0x80040011, .severity = 3, .message = "not filed"});
    data.setRunParam("Width", real, true)->set(4.0);

    // Several of these are neighbours on either side of a change in the format, such as 198 and
    // 199 for the attachment point, 301 and 302 for run parameters, or 922 and 923 for the
    // elevation offset.
    for (const uint16_t version :
         {165, 166, 198, 199, 225, 301, 302, 311, 312, 436, 437, 537, 538, 810, 811, 922, 923, 1210}) {
        SCOPED_TRACE(version);
        const RvcSubassemblyData read = refiled(data, version);
        EXPECT_EQ(read.points().back().position(), data.points().back().position());
        EXPECT_EQ(read.links().size(), 4u);
        EXPECT_EQ(read.shapes().size(), 1u);
        EXPECT_EQ(read.normal(), data.normal());
        EXPECT_EQ(read.elevationOffset(), version < 923 ? 0 : 0.5);
        EXPECT_EQ(read.layoutKind(), 3u);
        EXPECT_EQ(read.flagBit2(), version >= 312);
        EXPECT_EQ(read.getAttachPoint(),
                  version < 199 ? (RvcSubassemblyData::AttachPoint{false, noIndex}) : data.getAttachPoint());
        // Only the code of the status is filed; severity and message come back as their defaults.
        EXPECT_EQ(read.getRunStatus(), (RvcSubassemblyRunStatus{.code = 0x80040011}));
        EXPECT_EQ(read.hasRunParams(), version >= 302);
    }
}

TEST(SubassemblyData, ReadingReplacesAllThatWasThere) {
    RvcSubassemblyData used = lane();
    used.setRunStatus({.code = 0x8004000D});
    used.setRunParam("Width", real, true)->set(4.0);
    used.setNormal({1, 0, 0});
    // Version 300 has no run parameters in the file, so reading has to clear those of the used
    // object itself and not just overwrite what the file contains.
    for (const uint16_t version : {300, 810, 1210}) {
        const RvcSubassemblyData read = refiled(RvcSubassemblyData(), version, used);
        EXPECT_EQ(read.pointCount(), 0u);
        EXPECT_EQ(read.normal(), (CxGeVector3d{0, 0, 1}));
        EXPECT_EQ(read.getRunStatus().code, 0u);
        EXPECT_FALSE(
            read.copyParams(*std::make_unique<RvcVantrelRoadwayParams>(), RvcSubassemblyData::ParamSource::run));
    }
}

TEST(SubassemblyData, DamagedCountsEndInAStatus) {
    std::string bytes;
    FieldList out(bytes, false);
    lane().fields(out);
    // Puts the largest positive 32-bit number, 2147483647, at each byte offset in turn, so that
    // any count in the file is hit at some point. The length stays the same.
    for (size_t i = 0; i + 4 <= bytes.size(); ++i) {
        std::string damaged = bytes;
        damaged.replace(i, 4, "\xFF\xFF\xFF\x7F");
        FieldList in(damaged, true);
        RvcSubassemblyData read;
        read.fields(in);
        // An element takes at least one byte, so more elements than bytes would mean that a
        // damaged count was believed.
        EXPECT_LE(read.pointCount() + read.linkCount() + read.shapeCount(), bytes.size());
    }
}
