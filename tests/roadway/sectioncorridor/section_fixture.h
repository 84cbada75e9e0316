// A built road whose corridor is cut by sample lines.
#pragma once

#include "platform/sections/sample_line.h"
#include "roadway/sectioncorridor/section_corridor.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

/// A road to the east with two regions of 20 each, a lane of 4 to the right and results every 10.
struct SectionTest : RebuildTest {
    const uint32_t baseline = addRoad({addAssembly(), addAssembly()});
    // The group hangs on the alignment of the road, so the stations of its lines are those of the
    // road.
    const CxDbObjectId group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();

    SectionTest() {
        corridor->setName("Road");
        corridor->setRebuildAutomatic(true);
        corridor->rebuildAll(false);
        // From here on the tests open the corridor through its id, for reading or writing as they
        // need.
        corridor.close();
        open<RvcDbSampleLineGroup>(group, Access::write)->addSource({{id}, RvcSampledObjectInfo::corridor});
    }
    CxDbObjectId addLine(double station, double left = 10, double right = 10) {
        return drawing.add(std::make_unique<RvcDbSampleLine>(group, station, left, right))->objectId();
    }
    // Takes the first section of the line, so the line must have one; a corridor added to the
    // group later has its section behind it.
    Opened<RvcDbSectionCorridor> sectionOf(CxDbObjectId line, Access access = Access::read) {
        return open<RvcDbSectionCorridor>(open<RvcDbSampleLine>(line, Access::read)->sections().at(0), access);
    }
    /// The offset and elevation of the first point with the code.
    static CxGePoint2d pointWithCode(const RvcRoadwayStateData& section, const char* code) {
        // In the section data y is the offset and z the elevation.
        for (const auto& [subassembly, data] : section.records())
            for (const uint32_t i : data.getPointsWithCode(code))
                return {data.point(i)->y, data.point(i)->z};
        return {noValue, noValue};
    }
    // Looks into the first piece of the section and gives noValue twice if the section is empty or
    // lacks the code.
    CxGePoint2d edgeOf(CxDbObjectId line) {
        const auto section = sectionOf(line);
        return section->dataMap().empty() ? CxGePoint2d{noValue, noValue}
                                          : pointWithCode(section->dataMap().begin()->second.at(0), "Edge");
    }
    // The station must lie on the profile, as the result is used unchecked.
    double roadAt(double station) { return *open<RvcDbVAlignment>(road.profile, Access::read)->elevationAt(station); }
    CxDbObjectId laneOf(uint32_t region) {
        // The parameter hides the method of the same name, hence this.
        return this->region(baseline, region).assemblyData.getSubassemblyIds().at(0);
    }
    // A new width counts once the lane is laid out again. The corridor rebuilds by itself, so
    // callers need no rebuild of their own.
    void widen(uint32_t region, double width) {
        const auto lane = open<RvcDbSubassembly>(laneOf(region), Access::write);
        lane->setDoubleParam("Width", width);
        lane->runInLayout();
    }
};
