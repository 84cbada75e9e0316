// A corridor along a short road, for tests of its data.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/module/host_program.h"
#include "sample/road.h"
#include "tests/support/undone.h"

#include <gtest/gtest.h>

struct CorridorTest : testing::Test {
    using Imp = RvcImpCorridor;

    const LoadedModule module;
    CxDbDatabase drawing;
    const SampleRoad road = addShortRoad(drawing); // from 0 to 230
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbCorridor>())->objectId();
    Opened<RvcDbCorridor> corridor = open<RvcDbCorridor>(id, Access::write);
    Imp& model = corridor->imp();

    /// Adds a baseline on the road, with these regions.
    uint32_t addBaseline(std::vector<StationSpan> regions = {}) {
        const uint32_t baseline = corridor->addBaseline(road.alignment);
        model.baselines[baseline].profileId = road.profile;
        for (const StationSpan& span : regions)
            model.baselines[baseline].regions.emplace_back(model.stationReferenceKind, CxDbObjectId(), road.alignment,
                                                           span);
        return baseline;
    }
    /// Lets the corridor be up to date, as after a rebuild.
    void settle() {
        model.build.settle();
        for (CorridorBaseline& baseline : model.baselines) {
            baseline.settle();
            baseline.settleLines();
        }
    }
    StationSpan spanOf(uint32_t baseline, uint32_t region) const {
        return model.baselines[baseline].regions[region].stations.range.span();
    }

    /// Expects that undo takes a change back, see expectUndone.
    template <class Change>
    void isUndone(Change change, const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
        const testing::ScopedTrace trace(file, line, "this change");
        expectUndone(*corridor, [&] { return change(*corridor); });
    }
};

inline void PrintTo(const StationSpan& span, std::ostream* out) { *out << span.start << " to " << span.end; }
