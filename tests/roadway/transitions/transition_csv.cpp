#include "roadway/transitions/transition_csv.h"

#include "platform/common/text_reading.h"
#include "roadway/transitions/driven_subassemblies.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

namespace {

using Error = RvcTransitionCsvError;
using Groups = RvcCorridorTransitionGroupVector;

/// A road with stairs beside the lane, for a parameter that is a whole number.
struct TransitionCsv : RebuildTest {
    struct Stairs : Subassembly::Code {
        static constexpr Subassembly::Input<int32_t> steps{"Steps", 3};
        static constexpr Subassembly::Input<double> rise{"Rise", 0.15};
        void inputs(Subassembly::Declaration& declare) const override {
            declare(steps);
            declare(rise);
        }
        void draw(Subassembly::CrossSection& /*section*/) const override {}
    };
    const CxDbObjectId lane = addLane(), stairs = addLane();
    const std::string header = "Version 1.0\nTransition Set Name,Comment,Subassembly,Subassembly Name Type,Lock,"
                               "Parameter,Start Station,Start Value,End Station,End Value,Transition Type,Side\n";

    TransitionCsv() {
        const RvcFilename file = folder.write("Stairs.dll", "stands for the class above");
        RvcDotNetUtils::offer(file, {{"Stairs", Subassembly::makeCode<Stairs>}});
        open<RvcDbSubassembly>(lane, Access::write)->setSubassemblyName("5\" lane, \"narrow\"");
        const auto second = open<RvcDbSubassembly>(stairs, Access::write);
        second->setAssemblyAndClassName({file, "Stairs"});
        second->upgradeSubassemblyParams();
        second->setSubassemblyName("Stairs");
    }
    RvcCorridorTransitionDataCodecCsv read(std::string_view text) const {
        RvcCorridorTransitionDataCodecCsv codec(CxDbObjectIdArray{lane, stairs});
        codec.groups = Groups(7);
        codec.decode(text);
        return codec;
    }
};

/// Clears what the table does not have.
Groups withoutIds(Groups groups) {
    for (RvcCorridorTransitionGroup& group : groups) {
        group.id = group.baseline = {};
        group.saByRegion.clear();
        for (RvcCorridorTransition& transition : group.transitions)
            transition.id = {};
    }
    return groups;
}

} // namespace

TEST_F(TransitionCsv, ComesBackAsItWas) {
    using enum RvcTransitionSide;
    RvcCorridorTransitionGroup bay{.name = "Bus bay \"North\",", .comment = "Ü,\"", .stationLock = true};
    bay.saName = describeSubassembly(lane, false).name;
    bay.transitions = {{.param = "Width",
                        .startStation = -10.123456,
                        .endStation = 20,
                        .startValue = 3.5,
                        .endValue = 7.0,
                        .transitionType = RvcTransitionType::reverseParabolic,
                        .saSide = left},
                       {.param = "Width", .startStation = 20, .saSide = left}};
    RvcCorridorTransitionGroup stair{.name = "Stairs", .saName = "Stairs"};
    stair.nameType = RvcCorridorTransitionGroup::NameType::code;
    stair.transitions = {{.param = "Steps", .startStation = 0, .endStation = 9, .startValue = 2, .endValue = 5}};

    RvcCorridorTransitionDataCodecCsv writer(&drawing);
    writer.groups = {bay, stair};
    const auto codec = read(writer.writeUtf8());
    EXPECT_EQ(codec.fatalError, Error()) << codec.fatalError.message();
    EXPECT_TRUE(codec.errors.empty()) << codec.errors[0].message();
    EXPECT_EQ(withoutIds(codec.groups), withoutIds({bay, stair}));
    EXPECT_EQ(withoutIds(read(writer.encode()).groups), withoutIds({bay, stair}));

    // A group in memory may drive two parameters: they come back in a group each. Without a name the table gives one.
    stair.name.clear();
    stair.transitions.push_back({.param = "Rise", .startStation = 0, .endStation = 9, .startValue = 0.1});
    writer.groups = {stair};
    const Groups split = read(writer.encode()).groups;
    ASSERT_EQ(split.size(), 2u);
    EXPECT_EQ(split[0].name, "Stairs, Steps");
    EXPECT_EQ(split[1].parameterAt(0), "Rise");
}

TEST_F(TransitionCsv, SaysWhatIsWrongWithARow) {
    const std::string lead = "Set,,Stairs,0,0,";
    const struct {
        std::string rows;
        std::vector<Error> errors;
        size_t groups, transitions; // that are read all the same
    } cases[] = {
        {"Set,,Stairs", {{3, 1, Error::shortFirstRow}}, 0, 0},
        {",,Stairs,0,0,Rise,1,1,2,2,,Right", {{3, 1, Error::noName}}, 0, 0},
        {"Set,,,0,0,Rise,1,1,2,2,,Right", {{3, 3, Error::noSubassembly}}, 0, 0},
        {"Set,,stairs,0,0,Rise,1,1,2,2,,Right\n,,,,,,1,1,2,2,,Left", {{3, 3, Error::unknownSubassembly}}, 0, 0},
        {lead + "Width,1,1,2,2,,Right", {{3, 6, Error::unknownParameter}}, 0, 0},
        {lead + "Rise,abc,1,2,2,,Right", {{3, 7, Error::noNumber}}, 1, 1},
        {lead + "Rise,.,1,2,2,,Right", {{3, 7, Error::noNumber}}, 1, 1},
        {lead + "Rise,1e5,1,2,2,,Right", {{3, 7, Error::noNumber}}, 1, 1},
        {lead + "Steps,1,1.5,2,2,,Right", {{3, 8, Error::noNumber}}, 1, 1},
        {lead + "Rise,150,1,100,2,,Right", {{3, 9, Error::endsBeforeStart}}, 1, 1},
        {lead + "Rise,1,1,2,2,Round,Right", {{3, 11, Error::unknownType}}, 1, 1},
        {lead + "Rise,1,1,2,2,,", {{3, 12, Error::unknownSide}}, 1, 1},
        {lead + "Rise,1,1,2,2,,Right\n\n,,,,,,1,1", {{5, 1, Error::shortRow}}, 1, 1},
        {lead + "Rise,1,1,2,2,,Right\n,x,,,,,1,1,2,2,,Right", {{4, 2, Error::textInFurtherRow}}, 1, 1},
        {lead + "Rise,1,1,2,2,,Right\n,,,,,,1,1,2,2,,Left", {{4, 12, Error::otherSide}}, 1, 1},
        {lead + "Rise,1,1,2,2,,Right\n,\"x\n,,,,,,1,1,2,2,,Right", {{4, 1, Error::openQuotes}}, 1, 1},
        {lead + "Rise,1,1,2,2,,right\nNext,,Stairs,1,1,Rise,,,,,linear,no side", {}, 2, 2},
    };
    for (const auto& [rows, errors, groups, transitions] : cases) {
        const auto codec = read(header + rows);
        EXPECT_EQ(codec.errors, errors) << rows;
        ASSERT_EQ(codec.groups.size(), groups) << rows;
        size_t count = 0;
        for (const auto& group : codec.groups)
            count += group.transitions.size();
        EXPECT_EQ(count, transitions) << rows;
        for (const Error& error : codec.errors)
            EXPECT_GT(error.message().size(), std::string("Line 3, column 1: ").size());
    }
    EXPECT_EQ(read(header + lead + "Rise,abc,1,2,2,,Right").groups[0].parameterAt(0), "Rise");
}

TEST_F(TransitionCsv, ReadsColumnsByTheirNames) {
    const auto codec = read("Version 1.10,,,\r\n\r\nside,Note,Transition Type,End Value,End Station,Start Value,"
                            "Start Station,PARAMETER,Subassembly,Comment,Transition Set Name\r\n"
                            "Left,seen,,5,20,4,10,Rise,Stairs,,Set\r\n");
    ASSERT_EQ(codec.groups.size(), 1u) << codec.fatalError.message();
    const RvcCorridorTransition& transition = codec.groups[0].transitions.at(0);
    EXPECT_EQ(transition.span(), (StationSpan{10, 20}));
    EXPECT_EQ(transition.endValue->asDouble(), 5);
    EXPECT_EQ(transition.saSide, RvcTransitionSide::left);
}

TEST_F(TransitionCsv, RefusesFilesOfStrangersAndChangesNothing) {
    std::string many = header + "Set,,Stairs,0,0,Rise,1,1,2,2,,Right\n";
    for (int i = 0; i < 100'000; ++i)
        many += ",,,,,,1,1,2,2,,Right\n";
    const struct {
        std::string text;
        Error error;
    } cases[] = {
        {"", {1, 1, Error::noVersion}},
        {"PK\x03\x04 \x00\xFF no text at all", {1, 1, Error::noVersion}},
        {"\n,Version 2.0\n", {2, 2, Error::noVersion}},
        {"Release 1.0\n", {1, 1, Error::noVersion}},
        {"Version 1.0\n", {1, 1, Error::missingColumn}},
        {"Version 1.0;;;\nTransition Set Name;Comment;Subassembly;Lock\n", {1, 1, Error::otherSeparator}},
        {"Version 1.0\nTransition Set Name\tComment\tSubassembly\tLock\n", {2, 1, Error::otherSeparator}},
        {"Version 1.0\na,b,c,d,e,f,g,h,i,j,k\n", {2, 1, Error::missingColumn}},
        {header.substr(0, header.size() - 1) + ",Side\n", {2, 13, Error::columnTwice}},
        {many, {100'003, 1, Error::tooManyRows}},
    };
    for (const auto& [text, error] : cases) {
        const auto codec = read(text);
        EXPECT_EQ(codec.fatalError, error) << text.substr(0, 60);
        EXPECT_EQ(codec.groups.size(), 7u);
    }
}

TEST_F(TransitionCsv, ReadsOtherEncodings) {
    using namespace RvcWin32Utils;
    const std::string text = header + "Stra\u00DFe,,Stairs,0,0,Rise,1,1,2,2,,Right\n";
    const std::string wide = "\xFF\xFE" + encode(text, TextEncoding::utf16le);
    for (const std::string& file : {text, wide, encode(text, TextEncoding::ansi)})
        EXPECT_EQ(read(file).groups[0].name, "Stra\u00DFe");
}
