// A feature line that follows a baseline of a corridor, and nothing more.
#pragma once

#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "roadway/corridor/model/corridor_follower.h"

/// Follows a baseline. Its class is to be registered first: `registerClass({"FollowingLine", "RvcDbFeatureLine"})`.
struct FollowingLine : RvcDbFeatureLine, CorridorFollower {
    FollowingLine(CxDbObjectId corridor, uint32_t baseline) : corridor(corridor), baseline(baseline) {}
    CxDbObjectId getCorridorId() const override { return corridor; }
    uint32_t getBaselineIndex() const override { return baseline; }
    void collectReferences(ReferenceCollector& references) const override { references.add(corridor); }
    CxDbObjectId corridor;
    uint32_t baseline;
};
