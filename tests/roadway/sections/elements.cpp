/*
 * Tests the small value types from which cross sections are built: code lists, points, links,
 * shapes and index lists. It covers their rules for comparing and adding, and the exact byte
 * layout in which links and shapes are filed by different versions.
 */
#include "roadway/sections/elements.h"

#include "platform/host/db/field_list.h"

#include <gtest/gtest.h>

namespace {

// Takes the record by value, because fields serves reading as well as writing and so needs an
// object that it may change.
template <class Record> std::string written(Record record, uint16_t version) {
    std::string bytes;
    FieldList file(bytes, false, version);
    record.fields(file);
    return bytes;
}

} // namespace

TEST(CodeList, KeepsOrderAndNoRepeats) {
    // The repeated and the empty name are dropped without an error, as add also refuses them.
    // Names differ by case, so "top" is a new one further down.
    CodeList codes{"Top", "Pave", "Top", ""};
    EXPECT_EQ(codes.names(), (std::vector<std::string>{"Top", "Pave"}));
    EXPECT_FALSE(codes.add("Top"));
    EXPECT_FALSE(codes.add(""));
    EXPECT_TRUE(codes.add("top"));
    EXPECT_FALSE(codes.remove("Datum"));
    EXPECT_TRUE(codes.remove("Top"));
    EXPECT_EQ(codes, (CodeList{"Pave", "top"}));
    EXPECT_NE(codes, (CodeList{"top", "Pave"}));
    codes.remove("Pave");
    codes.remove("top");
    EXPECT_EQ(codes, CodeList());

    CodeList added;
    std::vector<std::string> many;
    for (int i = 0; i < 20; ++i) {
        // Twenty rounds give fifteen names, the last five repeated. Building the list at once must
        // give the same as adding one by one.
        many.push_back("Code " + std::to_string(i % 15));
        added.add(many.back());
    }
    EXPECT_EQ(CodeList(many), added);
}

TEST(CrossSectionElements, PointsCompareWithinTheTolerance) {
    const ToleranceScope scope(1e-6);
    // The points differ by 5e-7, within the tolerance of 1e-6 that holds until the scope ends.
    // Codes have no tolerance: one more makes the points unequal.
    RvcSubassemblyPointData a(0, 3.5, -0.07), b(0, 3.5 + 5e-7, -0.07);
    EXPECT_EQ(a, b);
    b.addCode("ETW");
    EXPECT_NE(a, b);
    a.x = std::numeric_limits<double>::quiet_NaN();
    // NaN is unequal to itself in plain comparison, but a point that holds it must still equal
    // itself.
    EXPECT_EQ(a, a);
}

TEST(CrossSectionElements, HolesBeginWithTheNextPosition) {
    RvcSubassemblyShapeData shape;
    // A hole can be started only at the next free position. There is none yet, so 1 is refused and
    // 0 starts the first; the results 1 and 2 are its length after each link.
    EXPECT_EQ(shape.addLinkToInnerList(1, 4), noIndex);
    EXPECT_EQ(shape.addLinkToInnerList(0, 4), 1u);
    EXPECT_EQ(shape.addLinkToInnerList(0, 5), 2u);
    EXPECT_EQ(shape.addInnerList({}), noIndex);
    EXPECT_EQ(shape.innerLinkLists, (std::vector<IndexList>{{4, 5}}));
}

TEST(CrossSectionElements, FileInTheLayoutOfEachVersion) {
    RvcSubassemblyLinkData link;
    link.addCode("Top"); // count, length and text: 11 bytes
    link.flags = 0x40000005;
    link.pointIndices = {3, 4, 9};
    RvcSubassemblyShapeData shape;
    shape.linkIndices = {1, 2};
    shape.addInnerList(std::vector<uint32_t>{5, 6, 7});

    struct Layout {
        uint16_t version;
        size_t linkBytes, shapeBytes;
        uint32_t linkFlags;
        bool keepsHoles;
    };
    // Sizes in bytes: a count of 4 and three indices of 4 make 16. In version 215 the link takes
    // 11 + 1 + 8 + 16 = 36, and in 1002 the shape takes 4 + 16 + 20 = 40.
    constexpr size_t indices = 4 + 3 * 4, flags = 4, option = 1, unused = 8, outer = 4 + 4 + 2 * 4,
                     holes = 4 + 4 + 3 * 4;
    for (const Layout& layout : {Layout{215, 11 + option + unused + indices, outer, 0x4, false},
                                 Layout{216, 11 + flags + option + unused + indices, flags + outer, 0x40000005, false},
                                 Layout{567, 11 + flags + option + indices, flags + outer, 0x40000005, false},
                                 Layout{811, 11 + flags + indices, flags + outer, 0x40000005, false},
                                 Layout{1002, 11 + flags + indices, flags + outer + holes, 0x40000005, true}}) {
        SCOPED_TRACE(layout.version);
        std::string linkBytes = written(link, layout.version), shapeBytes = written(shape, layout.version);
        EXPECT_EQ(linkBytes.size(), layout.linkBytes);
        EXPECT_EQ(shapeBytes.size(), layout.shapeBytes);

        RvcSubassemblyLinkData readLink;
        FieldList linkFile(linkBytes, true, layout.version);
        readLink.fields(linkFile);
        EXPECT_EQ(readLink.codes, link.codes);
        // Version 215 has no field for the flags, so of 0x40000005 only 0x4 comes back.
        EXPECT_EQ(readLink.flags, layout.linkFlags);
        EXPECT_EQ(readLink.pointIndices, link.pointIndices);

        RvcSubassemblyShapeData readShape;
        FieldList shapeFile(shapeBytes, true, layout.version);
        readShape.fields(shapeFile);
        EXPECT_EQ(readShape.linkIndices, shape.linkIndices);
        EXPECT_EQ(readShape.innerLinkLists.size(), layout.keepsHoles ? 1u : 0u);
        EXPECT_EQ(shapeFile.bytesLeft(), 0u);
    }
}

TEST(IndexList, GrowsBeyondWhatItKeepsInPlace) {
    IndexList list;
    for (uint32_t i = 0; i < 20; ++i)
        list.push_back(i);
    // The insertion moves the rest up: 21 entries, with 19 still last.
    list.insert(3, 99);
    IndexList copy = list;
    list = IndexList{7};
    EXPECT_EQ(copy.size(), 21u);
    EXPECT_EQ(copy[3], 99u);
    EXPECT_EQ(copy.back(), 19u);
    const IndexList taken = std::move(copy);
    // Assigns to a list that was moved from, which must be usable again.
    copy = taken;
    copy.resize(2);
    // The entry gained by growing is 0, not the 2 that stood there before the list was cut.
    copy.resize(3);
    EXPECT_EQ(copy, (IndexList{0, 1, 0}));
    EXPECT_EQ(list, IndexList{7});
}
