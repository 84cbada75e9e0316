/*
 * Runs small subassemblies written as lambdas through an assembly at one station and checks where
 * each ran, in which order and what the run reported. A test fills `structure` and calls apply(),
 * which writes it to the assembly, loads the roadway state from there and runs the station. The
 * lambdas read their position from the context of that state and draw into the section record.
 * `status` belongs to the fixture and is handed to each run as it stands.
 */
#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "platform/services/event_log.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/offset_baseline.h"
#include "roadway/corridor/rebuild/offset_run.h"
#include "tests/roadway/assembly/assembly_fixture.h"
#include "tests/support/road_lines.h"

namespace {

using Code = RvcSubassemblyRunStatus::Code;

/// A straight road to the east, climbing by 1 %.
struct ApplyTest : AssemblyTest {
    const CxDbObjectId alignment = addAlignment({0, 0});
    const CxDbObjectId profile = addProfile(alignment, 10);
    RvcAssemblyData structure;
    RvcSubassemblyRunStatus status;

    CxDbObjectId addAlignment(const CxGePoint2d& start) {
        const AlignmentPath path{{start.x, start.y}, 0, 0, {{200}}};
        return drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
    }
    CxDbObjectId addProfile(CxDbObjectId of, double elevation) {
        const std::vector<ProfilePoint> points{{0, elevation}, {200, elevation + 2}};
        return ::addProfile(drawing, of, points);
    }
    /// Code for a lane of the given width; a negative one runs to the left.
    static CodedSubassembly::Code lane(double width, double slope = 0) {
        // Taking the absolute width gives the slope the same sense on both sides: 3.5 or -3.5 wide
        // at -0.02, the lane ends 0.07 lower.
        return [=](RvcImpRoadwayState&, RvcSubassemblyData& section) {
            section.addPoint(0, 0);
            section.addPoint(width, std::abs(width) * slope);
            section.addLink(0, 1);
        };
    }

    RvcImpRoadwayState& apply(double station) {
        // The structure must reach the assembly first, because prepareState() copies the
        // assembly's data into the roadway state, and the coded subassemblies look for their
        // records there.
        open<RvcDbAssembly>(assemblyId, Access::write)->setAssemblyData(structure);
        RvcImpRoadwayState& state = prepareState();
        open<RvcDbAssembly>(assemblyId, Access::read)->applyAtStation({station, alignment, profile, noTargets}, status);
        return state;
    }
};

} // namespace

TEST_F(ApplyTest, EachSubassemblyFindsItsPlaceBehindThoseBeforeIt) {
    struct Seen {
        std::string group, name;
        double offset, elevation;
        bool operator==(const Seen&) const = default;
    };
    std::vector<Seen> seen;
    const auto looking = [&](CodedSubassembly::Code draw) {
        return [&seen, draw](RvcImpRoadwayState& state, RvcSubassemblyData& section) {
            const RvcCurrentRoadwayState& now = state.context;
            // Rounding to six decimals lets the defaulted operator== compare computed elevations.
            seen.push_back({now.groupName, now.subassemblyName, now.offset, std::round(now.elevation * 1e6) / 1e6});
            draw(state, section);
        };
    };
    const CxDbObjectId lane1 = addSubassembly("Lane", looking(lane(3.5, -0.02)));
    const CxDbObjectId curb = addSubassembly("Curb", looking(lane(0.5)));
    const CxDbObjectId lane2 = addSubassembly("Lane", looking(lane(-4)));
    const CxDbObjectId beside = addSubassembly("Path", looking(lane(2)));
    structure.addGroup("Right");
    structure.addGroup("Left");
    structure.addOffsetBaseline("Path", 10, 0);
    structure.addGroup("Path", "Path");
    structure.addSubassembly(lane1, "Right");
    structure.addSubassembly(lane2, "Left");
    structure.addSubassembly(beside, "Path", "Path");
    // The curb joins the structure last, yet runs right behind its lane and before the left group.
    // It starts at the lane's outer end: offset 3.5, elevation 10.5 - 3.5 x 0.02 = 10.43.
    structure.attachSubassembly(curb, lane1, RvcAssemblyData::AttachTo::lastPoint);

    const RvcImpRoadwayState& state = apply(50);
    EXPECT_EQ(seen, (std::vector<Seen>{
                        {"Right", "Lane", 0, 10.5}, {"Right", "Curb", 3.5, 10.43}, {"Left", "Lane (2)", 0, 10.5}}));
    EXPECT_EQ(state.data.getSubassemblyData(curb)->firstPointX(), 50);
    EXPECT_FALSE(state.data.getSubassemblyData(beside)); // it has a run of its own
}

TEST_F(ApplyTest, ResultCodesSkipAndRepeat) {
    // The assembly has a lane with a curb, another lane in the same group, and one in a second group
    const struct {
        uint32_t code;
        std::string runs;
    } cases[] = {
        {0, "abcd"},
        {Code::stopGroup, "ad"},
        {Code::stopBaselineToo, "ad"},
        {Code::stopDependents, "acd"},
        {Code::repeatSubassembly, "aabcd"},
        {Code::repeatAssembly, "abcdabcd"},
    };
    for (const auto& [code, runs] : cases) {
        std::string ran;
        structure = {};
        structure.addGroup("Right");
        structure.addGroup("Left");
        CxDbObjectId first;
        for (const char name : {'a', 'b', 'c', 'd'}) {
            const CxDbObjectId id = addSubassembly({name}, [&, name, code = code](auto&, RvcSubassemblyData& section) {
                // The code is set only while `ran` holds no 'a', that is in the first run, or the
                // repeat codes would ask again each time. A repeat of the assembly waits for the
                // pass to finish, hence abcdabcd.
                if (name == 'a' && ran.find('a') == ran.npos) section.setRunStatus({code});
                ran += name;
            });
            if (name == 'a') first = id;
            // b hangs from a while c only shares its group, which tells stopDependents (c still
            // runs) from stopGroup (it doesn't).
            if (name == 'b')
                structure.attachSubassembly(id, first, RvcAssemblyData::AttachTo::lastPoint);
            else
                structure.addSubassembly(id, name == 'd' ? "Left" : "Right");
        }
        apply(50);
        EXPECT_EQ(ran, runs) << std::hex << code;
    }
}

TEST_F(ApplyTest, WhatOneGroupAsksOfTheRebuildOutlastsTheNext) {
    const struct {
        uint32_t first, second, together;
    } cases[] = {
        {Code::stopBaseline, 0, Code::stopBaseline},
        {Code::repeatRegion, Code::codeFailed, Code::repeatRegion},
        {Code::stopStation, Code::stopBaselineToo, Code::stopBaselineToo},
        {0, 0, 0},
    };
    for (const auto& each : cases) {
        structure = {};
        // Without the reset a case could see the codes of the one before.
        status = {};
        for (const uint32_t code : {each.first, each.second}) {
            const CxDbObjectId lane =
                addSubassembly("Lane", [=](auto&, auto& section) { section.setRunStatus({code}); });
            // addGroup() is asked for the same name twice, so its result says which group to fill.
            // The second group runs even after stopStation: the third case ends with its code.
            structure.addSubassembly(lane, structure.addGroup("Group"));
        }
        apply(50);
        EXPECT_EQ(status.code, each.together) << std::hex << each.first;
    }
}

TEST_F(ApplyTest, CodeThatAlwaysAsksToRunAgainFails) {
    // A round ends only because the run gives up on code that keeps asking. The log is emptied so
    // that the single entry belongs to this round.
    for (const uint32_t code : {Code::repeatSubassembly, Code::repeatAssembly}) {
        eventLog(&drawing).clear();
        structure = {};
        structure.addGroup("Right");
        structure.addSubassembly(addSubassembly("Endless", [&](auto&, auto& section) { section.setRunStatus({code}); }),
                                 "Right");
        apply(50);
        ASSERT_EQ(eventLog(&drawing).size(), 1);
        EXPECT_NE(eventLog(&drawing)[0].message.find("Endless"), std::string::npos);
    }
}

TEST_F(ApplyTest, ValuesOfTheStationOverruleInEveryRun) {
    std::vector<double> widths;
    const CxDbObjectId lane = addSubassembly("Lane", [&](auto&, RvcSubassemblyData& section) {
        widths.push_back(*section.findParam("Width", ParamKind::real).value->get<double>());
        // Asking for one repeat shows that the station's value holds in the second run too: both
        // see 4, not the subassembly's own 1.
        if (widths.size() == 1) section.setRunStatus({Code::repeatAssembly});
    });
    for (const char* name : {"Width", "Depth"})
        open<RvcDbSubassembly>(lane, Access::write)->imp().addParam(name, ParamKind::real)->set(1.0);
    structure.addGroup("Right");
    structure.addSubassembly(lane, "Right");

    // prepareState() clears the data of the roadway state but leaves the context alone, so
    // parameter sets put here before apply() are still there in the run.
    RvcCurrentRoadwayState& context = RvcDbRoadwayState::getRoadwayState(&drawing)->imp().context;
    context.useParamSets = true;
    context.paramSets[lane].addParam("Width", ParamKind::real)->set(4.0);
    const RvcSubassemblyData& section = *apply(50).data.getSubassemblyData(lane);
    EXPECT_EQ(widths, (std::vector<double>{4, 4}));
    EXPECT_TRUE(section.findParam("Width", ParamKind::real).isRunParam);
    EXPECT_FALSE(section.findParam("Depth", ParamKind::real).isRunParam); // still follows the subassembly
}

TEST_F(ApplyTest, OffsetBaselinesRunAlongTheirOwnAlignment) {
    CxGePoint3d seen;
    const CxDbObjectId ditch = addSubassembly("Ditch", [&](RvcImpRoadwayState& state, RvcSubassemblyData& section) {
        seen = {state.context.station, state.context.offset, state.context.elevation};
        section.addPoint(0, 0);
        section.addPoint(2, 0);
    });
    structure.addOffsetBaseline("Ditch", 12, 1);
    structure.addGroup("Ditch", "Ditch");
    structure.addSubassembly(ditch, "Ditch", "Ditch");
    // Stores the structure in the assembly and the roadway state for the calls below. The ditch
    // doesn't run here, since its group belongs to an offset baseline.
    apply(50);

    OffsetBaseline offset(StationReferenceKind::plainStations, alignment, {50, 150});
    offset.key = structure.findOffsetBaseline("Ditch")->guid;
    offset.range.followsStart = false;
    CorridorBaseline baseline(StationReferenceKind::plainStations, alignment);
    const auto assembly = open<RvcDbAssembly>(assemblyId, Access::read);
    const auto applyAt = [&](double station) {
        seen = {};
        // The line is worked out anew in each call because the offset's alignment changes between
        // them. The result is the station where the offset baseline ran, or nothing.
        return applyOffsetAtStation(offset, ownLineOf(offset, baseline).get(), *assembly,
                                    {station, alignment, profile, noTargets}, status);
    };
    EXPECT_EQ(applyAt(49.999), std::nullopt) << "before its start";
    EXPECT_EQ(applyAt(50), 50);
    // It keeps the main station here and takes its distances from the assembly: offset 12 and
    // elevation 10.5 + 1.
    EXPECT_EQ(seen, CxGePoint3d(50, 12, 11.5)) << "without an alignment beside the main one";

    // The offset alignment begins 30 further on, 5 to the right
    offset.offsetAlignmentId = addAlignment({30, -5});
    offset.offsetProfileId = addProfile(offset.offsetAlignmentId, 20);
    // Station 130 of the road lies at 130 - 30 = 100 on the offset alignment. Its own profile
    // gives 20 + 1 % of 100 = 21, and the 12 and 1 of the assembly no longer count.
    EXPECT_EQ(applyAt(130), 100);
    EXPECT_EQ(seen, CxGePoint3d(100, 0, 21));

    offset.offsetAlignmentId = addAlignment({500, -5});
    EXPECT_EQ(applyAt(60), std::nullopt) << "it does not run here";
}
