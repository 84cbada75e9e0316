// A corridor that can be built: its subassemblies run code of the test.
#pragma once

#include "platform/files/environment.h"
#include "platform/subassemblycode/loader.h"
#include "roadway/assembly/assembly.h"
#include "roadway/subassembly/run/section_code.h"
#include "roadway/subassembly/subassembly.h"
#include "roadway/transitions/transition.h"
#include "tests/roadway/corridor/model/corridor_fixture.h"
#include "tests/support/road_lines.h"
#include "tests/support/scratch_folder.h"

struct RebuildTest : CorridorTest {
    /// Code for a lane that runs to the right of where it hangs, with a slope of 2 % downwards.
    struct Lane : Subassembly::Code {
        static constexpr Subassembly::Input<double> width{"Width", 4};
        void inputs(Subassembly::Declaration& declare) const override { declare(width); }
        void draw(Subassembly::CrossSection& section) const override {
            ++runs;
            if (onRun) onRun();
            section.turnWithRoad();
            const double edge = section[width];
            const auto crown = section.point(0, 0, {"Crown"});
            section.link({crown, section.point(edge, -0.02 * edge, {"Edge"})}, {"Top"});
        }
        inline static int runs;
        inline static std::function<void()> onRun;
    };

    const ScratchFolder folder;
    const RvcFilename code = folder.write("Lane.dll", "stands for the class above");
    const WorkingDatabase working{&drawing};

    RebuildTest() {
        RvcDotNetUtils::trust(folder.path().string());
        RvcDotNetUtils::offer(code, {{"Lane", Subassembly::makeCode<Lane>}});
        Lane::runs = 0;
        Lane::onRun = nullptr;
    }

    CxDbObjectId addLane() {
        const auto lane = drawing.add(std::make_unique<RvcDbSubassembly>());
        lane->setAssemblyAndClassName({code, "Lane"});
        lane->upgradeSubassemblyParams();
        return lane->objectId();
    }
    /// Adds an assembly of some lanes side by side.
    CxDbObjectId addAssembly(int lanes = 1) {
        RvcAssemblyData structure;
        structure.addGroup("Right");
        structure.addSubassembly(addLane(), "Right");
        while (--lanes > 0)
            structure.attachSubassembly(addLane(), structure.getSubassemblyIds().back(),
                                        RvcAssemblyData::AttachTo::lastPoint);
        const auto assembly = drawing.add(std::make_unique<RvcDbAssembly>());
        assembly->setAssemblyData(structure);
        return assembly->objectId();
    }
    /// Adds a path beside the road to an assembly: a lane on a baseline of its own. Gives that lane.
    CxDbObjectId addPathLane(CxDbObjectId assembly, double offset, double elevation = 0) {
        const CxDbObjectId lane = addLane();
        const auto opened = open<RvcDbAssembly>(assembly, Access::write);
        RvcAssemblyData structure = opened->getAssemblyData();
        structure.addOffsetBaseline("Path", offset, elevation);
        structure.addSubassembly(lane, structure.addGroup("Path", "Path"), "Path");
        opened->setAssemblyData(structure);
        return lane;
    }
    /// Lets the path of the first region run on an alignment of its own, 20 to the right of the road and level at 7.
    /// Its stations begin 5 further on.
    CxDbObjectId putPathOnOwnLine() {
        const CxDbObjectId line = addStraight(drawing, {5, -20}, 100);
        corridor->setOffsetBaselineAlignment(0, 0, "Path", {line});
        corridor->setOffsetBaselineProfile(0, 0, "Path", {addProfile(drawing, line, {{0, 7}, {100, 7}})});
        return line;
    }
    /// Adds a baseline with a region for each assembly, 20 long from station 0 on, with stations every 10.
    uint32_t addRoad(const CxDbObjectIdArray& assemblies) {
        const uint32_t baseline = addBaseline();
        RvcRegionFrequency frequency;
        frequency.tangentFrequency = 10;
        double start = 0;
        for (const CxDbObjectId assembly : assemblies) {
            corridor->insertRegionWithRange(baseline, assembly, frequency, {start, start + 20});
            start += 20;
        }
        return baseline;
    }
    /// Lets a lane of the first region of a baseline grow from 4 to 6, slowly at both ends: at 5 it is 4.25 wide.
    void widenAlongRoad(uint32_t baseline, CxDbObjectId lane) {
        RvcCorridorTransitionGroup group;
        group.baseline = model.baselines[baseline].guid;
        group.saByRegion.emplace(region(baseline, 0).stations.guid, lane);
        group.transitions.push_back({.param = "Width",
                                     .startStation = 0,
                                     .endStation = 20,
                                     .startValue = 4.0,
                                     .endValue = 6.0,
                                     .transitionType = RvcTransitionType::reverseParabolic});
        open<RvcDbCorridor>(id, Access::write)->setTransitionGroups(group.baseline, {group});
    }
    CorridorRegion& region(uint32_t baseline, uint32_t index) { return model.baselines[baseline].regions[index]; }
};
