/*
 * Checks the parameters and elements that a region would have at a station if another assembly
 * were used there, without assigning that assembly to it. Parameter values come from the editor
 * data and reach the evaluation by subassembly, name and kind.
 */
#include "roadway/sectioneditor/watched_assembly.h"

#include "roadway/sectioneditor/editor_data.h"
#include "tests/roadway/corridor/rebuild/rebuild_fixture.h"

using WatchedAssembly = RebuildTest;

TEST_F(WatchedAssembly, GivesWhatTheRegionWouldHaveWithIt) {
    addRoad({addAssembly()});
    corridor->rebuildAll(false);
    const CxDbObjectId other = addAssembly(2);
    const CxDbObjectId first = open<RvcDbAssembly>(other, Access::read)->getAssemblyData().getSubassemblyIds().front();
    RvcParameterData edge;
    edge.name = "Edge";
    edge.subassemblyId = first;
    edge.targetKind = LogicalName::alignment;
    edge.value = RvcVantrelParamValue(ParamType::object);
    edge.value.set(road.alignment);
    // Keeps the alignment's id as its value but asks for offsets, so value and kind do not fit and
    // the evaluation must leave it out.
    RvcParameterData misfit = edge;
    misfit.name = "Other edge";
    misfit.targetKind = LogicalName::offsets;
    open<RvcCSVEditorData>(RvcCSVEditorData::create(id), Access::write)->setParameters({edge, misfit});
    const auto wide = evaluateStateDataAtStation(*corridor, 0, 0, 10, other);
    ASSERT_TRUE(wide);
    // The other assembly has two subassemblies; the region's own, evaluated below, still gives one
    // record.
    EXPECT_EQ(wide->records().size(), 2u);
    EXPECT_EQ(wide->findSubassemblyParam(first, "Edge", ParamKind::alignment)->get<CxDbObjectId>(), road.alignment);
    EXPECT_FALSE(wide->findSubassemblyParam(first, "Other edge", ParamKind::offsetTargets));
    EXPECT_EQ(evaluateStateDataAtStation(*corridor, 0, 0, 10)->records().size(), 1u);
    // Baseline 7 does not exist, and the next call passes an alignment as the assembly. Both give
    // null.
    EXPECT_FALSE(evaluateStateDataAtStation(*corridor, 7, 0, 10, region(0, 0).assemblyId));
    EXPECT_FALSE(evaluateStateDataAtStation(*corridor, 0, 0, 10, road.alignment));
}
