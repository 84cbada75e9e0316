// A corridor along a short road, for tests of its data.
#pragma once

#include "platform/host/db/database.h"
#include "platform/land/alignment.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "tests/support/host_program.h"
#include "tests/support/sample_road.h"

#include <gtest/gtest.h>

struct CorridorTest : testing::Test {
    using Imp = RvcImpCorridor;

    const LoadedModule module;
    CxDbDatabase drawing;
    const SampleRoad road = addShortRoad(drawing); // from 0 to 230
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbCorridor>())->objectId();
    Opened<RvcDbCorridor> corridor = open<RvcDbCorridor>(id, Access::write);
    Imp& model = corridor->imp();

    /// On the road.
    uint32_t addBaseline(std::vector<StationSpan> regions = {}) {
        const uint32_t baseline = corridor->addBaseline(road.alignment);
        model.baselines[baseline].profileId = road.profile;
        for (const StationSpan& span : regions)
            model.baselines[baseline].regions.emplace_back(model.stationReferenceKind, CxDbObjectId(), road.alignment,
                                                           span);
        return baseline;
    }
    /// As after a rebuild.
    void settle() {
        model.state = BuildState::upToDate;
        for (Imp::BASELINE& baseline : model.baselines)
            baseline.buildState = BuildState::upToDate;
    }
    StationSpan spanOf(uint32_t baseline, uint32_t region) const {
        const StationRange& range = model.baselines[baseline].regions[region].stations.range;
        return {range.start(), range.end()};
    }
    bool isReleased(const Guid& key) const {
        return open<RvcDbAlignment>(road.alignment, Access::read)->isReleased(key);
    }

    /// A change, in one command: undo takes it back exactly, redo makes it again.
    template <class Change>
    void isUndone(Change change, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
        const testing::ScopedTrace trace(file, line, "this change");
        UndoStack& undo = drawing.undo();
        const std::string before = bytes();
        {
            const CommandScope command(drawing, "EDIT");
            EXPECT_TRUE(change(*corridor));
        }
        const std::string after = bytes();
        EXPECT_TRUE(after != before);
        for (int round = 0; round < 2; ++round) {
            ASSERT_EQ(undo.undo(), Crvx::eOk);
            EXPECT_TRUE(bytes() == before) << "undo " << round;
            ASSERT_EQ(undo.redo(), Crvx::eOk);
            EXPECT_TRUE(bytes() == after) << "redo " << round;
        }
        ASSERT_EQ(undo.undo(), Crvx::eOk);
    }

    /// Everything that undo has to bring back.
    std::string bytes() const {
        std::string bytes;
        FieldList file(bytes, FilerKind::undo);
        corridor->dwgOutFields(file);
        return bytes;
    }
};

inline void PrintTo(const StationSpan& span, std::ostream* out) { *out << span.start << " to " << span.end; }
