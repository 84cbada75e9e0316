#include "roadway/assembly/structure/assembly_data.h"

#include "platform/host/db/field_list.h"
#include "roadway/sections/subassembly_data.h"

#include <gtest/gtest.h>

namespace {

using Pair = RvcAssemblyReferencePair;

CxDbObjectId id(uint64_t number) { return CxDbObjectId(number); }
RvcObjectReference reference(uint64_t number) { return RvcObjectReference(id(number)); }

RvcAssemblyData withGroup(std::vector<Pair> entries) {
    RvcAssemblyBaseline main;
    main.groups = {{.name = "Right", .entries = std::move(entries)}};
    RvcAssemblyData assembly;
    assembly.setMainBaseline(main);
    return assembly;
}

} // namespace

TEST(AssemblyData, NumbersTakenNames) {
    struct Case {
        std::vector<std::string> taken;
        std::string asked, given;
    };
    for (const Case& names :
         {Case{{}, "Lane", "Lane"}, Case{{"Lane"}, "Lane", "Lane (2)"},
          Case{{"Lane", "Lane (2)"}, "Lane (2)", "Lane (3)"}, Case{{"Lane (7)", "Lane (8)"}, "Lane (7)", "Lane (9)"},
          Case{{"X (abc)"}, "X (abc)", "X (2)"}, Case{{"Lane (left side)"}, "Lane (left side)", "Lane (left side) (2)"},
          Case{{"Lane(2)"}, "Lane(2)", "Lane(2) (2)"}, Case{{"Lane (2147483648)"}, "Lane (2147483648)", "Lane (2)"}}) {
        RvcAssemblyBaseline baseline;
        for (const std::string& name : names.taken)
            baseline.groups.push_back({.name = name});
        EXPECT_EQ(baseline.addGroup(names.asked), names.given);
    }
    RvcAssemblyData assembly;
    EXPECT_EQ(assembly.addOffsetBaseline("Offset", 1, 2), "Offset");
    EXPECT_EQ(assembly.addOffsetBaseline("Offset", 1, 2), "Offset.2");
    EXPECT_EQ(assembly.addOffsetBaseline("Offset", 1, 2), "Offset.3");
}

TEST(AssemblyData, GroupsMoveAndRenameWithinTheirBaseline) {
    RvcAssemblyData assembly;
    assembly.addOffsetBaseline("Ramp", 0, 0);
    for (const char* name : {"A", "B"})
        assembly.addGroup(name, "Ramp");
    EXPECT_EQ(assembly.groupCount(), 0u);
    EXPECT_FALSE(assembly.renameGroup("A", "B", "Ramp"));
    EXPECT_EQ(assembly.moveGroupUp("A", "Ramp"), RvcAssemblyBaseline::notMoved);
    EXPECT_EQ(assembly.moveGroupDown("A", "Ramp"), 1u);
    EXPECT_EQ(assembly.moveGroupDown("A", "Ramp"), RvcAssemblyBaseline::notMoved);
    EXPECT_EQ(assembly.getGroupNames("Ramp"), (std::vector<std::string>{"B", "A"}));
    EXPECT_EQ(assembly.addGroup("A", "no such baseline"), "");
}

TEST(AssemblyData, InsertsIntoAChain) {
    // 2 hangs from point 5 of 1
    RvcAssemblyData assembly = withGroup(
        {{.subassembly = reference(1)}, {.subassembly = reference(2), .parent = reference(1), .pointIndex = 5}});
    EXPECT_FALSE(assembly.insertSubassemblyAfter(id(2), id(1)));
    EXPECT_FALSE(assembly.insertSubassemblyAfter(id(3), id(9)));
    EXPECT_TRUE(assembly.insertSubassemblyAfter(id(3), id(1)));
    EXPECT_EQ(assembly.getSubassemblyIds(), (CxDbObjectIdArray{id(1), id(3), id(2)}));
    EXPECT_EQ(*assembly.findSubassemblyEntry(id(3)),
              (Pair{.subassembly = reference(3), .parent = reference(1), .pointIndex = 5}));
    EXPECT_EQ(assembly.findSubassemblyEntry(id(2))->parent, reference(3));

    EXPECT_TRUE(assembly.insertSubassemblyAfter(id(4), id(2)));
    EXPECT_EQ(assembly.findSubassemblyEntry(id(4))->pointIndex, Pair::lastPoint);
}

TEST(AssemblyData, WhatHungFromARemovedSubassemblyStaysInPlace) {
    RvcAssemblyData assembly = withGroup(
        {{.subassembly = reference(1)},
         {.offset = 1, .elevation = 0.5, .subassembly = reference(2), .parent = reference(1), .pointIndex = 3},
         {.offset = 0.25, .subassembly = reference(4), .parent = reference(2), .pointIndex = Pair::lastPoint}});
    RvcSubassemblyData layout;
    layout.addPoint(0, 0);
    layout.addPoint(3.5, -0.07);
    EXPECT_TRUE(assembly.removeSubassembly(id(2), &layout));
    const Pair& left = *assembly.findSubassemblyEntry(id(4));
    EXPECT_EQ(left.parent, reference(1));
    EXPECT_EQ(left.pointIndex, 3);
    EXPECT_DOUBLE_EQ(left.offset, 4.75);
    EXPECT_DOUBLE_EQ(left.elevation, 0.43);

    EXPECT_TRUE(assembly.removeSubassembly(id(1)));
    EXPECT_TRUE(assembly.removeSubassembly(id(4)));
    EXPECT_EQ(assembly.groupCount(), 0u);
    EXPECT_FALSE(assembly.removeSubassembly(id(4)));
}

// An entry without a subassembly stands for one that got lost. What has no parent hangs from the baseline, not from
// that.
TEST(AssemblyData, NothingHangsFromALostSubassembly) {
    RvcAssemblyData assembly = withGroup({{.subassembly = reference(1)},
                                          {.offset = 1, .parent = reference(1), .pointIndex = 3},
                                          {.subassembly = reference(2)}});
    const Pair first = *assembly.findSubassemblyEntry(id(1)), second = *assembly.findSubassemblyEntry(id(2));
    EXPECT_TRUE(assembly.removeSubassembly({}));
    EXPECT_EQ(*assembly.findSubassemblyEntry(id(1)), first);
    EXPECT_EQ(*assembly.findSubassemblyEntry(id(2)), second);
}

TEST(AssemblyData, CopiesChangeAlone) {
    RvcAssemblyData assembly = withGroup({{.subassembly = reference(1)}});
    assembly.addOffsetBaseline("Ramp", 2, 1);
    RvcAssemblyData copy = assembly;
    EXPECT_EQ(copy.getMainBaseline().guid, assembly.getMainBaseline().guid);
    EXPECT_NE(RvcAssemblyData().getMainBaseline().guid, RvcAssemblyData().getMainBaseline().guid);

    copy.renameOffsetBaseline("Ramp", "Path");
    copy.removeSubassembly(id(1));
    EXPECT_TRUE(assembly.findSubassembly(id(1)));
    EXPECT_EQ(assembly.getOffsetBaselineNames(), (std::vector<std::string>{"Ramp"}));
    EXPECT_EQ(copy.getOffsetBaselineByGuid(assembly.offsetBaselineAt(0)->guid)->name, "Path");
}

TEST(AssemblyData, FilesOldAndNewReferences) {
    RvcAssemblyData assembly = withGroup({{.offset = 1, .subassembly = reference(1)},
                                          {.subassembly = reference(2), .parent = reference(1), .pointIndex = -2}});
    assembly.addOffsetBaseline("Ramp", 2, 1);
    for (const uint16_t version : {537, 538}) {
        std::string bytes;
        FieldList out(bytes, false, version);
        assembly.fields(out);
        RvcAssemblyData read = withGroup({{.subassembly = reference(7)}});
        read.addOffsetBaseline("Old", 0, 0);
        FieldList in(bytes, true, version);
        read.fields(in);
        EXPECT_EQ(in.bytesLeft(), 0u);
        EXPECT_EQ(read, assembly);
    }
}
