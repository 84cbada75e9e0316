// Baselines that run along feature lines of their own corridor, and the order that follows from it.

#include "platform/featurelines/feature_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"

std::optional<uint32_t> baselineFollowedBy(CxDbObjectId line, CxDbObjectId corridor) {
    if (line.isNull()) return {}; // as of most baselines
    const auto opened = open<RvcDbFeatureLine>(line, Access::read);
    const auto* follower = dynamic_cast<const CorridorFollower*>(opened.get());
    // The cast also gives null when the line could not be opened, so that case ends here too. The
    // index returned below is not checked against the number of baselines.
    if (!follower || !follower->isLinked() || follower->getCorridorId() != corridor) return {};
    return follower->getBaselineIndex();
}

std::optional<uint32_t> RvcImpCorridor::followedBaseline(uint32_t baseline) const {
    return entity() ? baselineFollowedBy(baselines[baseline].sourceId, entity()->objectId()) : std::nullopt;
}

std::map<int, std::vector<uint32_t>> RvcImpCorridor::getBaselineDependencyLevels() const {
    const uint32_t count = baselineCount();
    std::map<int, std::vector<uint32_t>> baselinesOfLevel;
    for (uint32_t i = 0; i < count; ++i) {
        uint32_t level = 0;
        // The level is the number of steps down the chain: if 2 follows 1 and 1 follows 0, then 2
        // gets level 2, 1 gets level 1 and 0 is left out. The limit ends circles: two baselines
        // that follow each other both get level 2. A place out of range counts as one step and
        // ends the chain.
        for (auto next = followedBaseline(i); next && level < count; ++level)
            next = *next < count ? followedBaseline(*next) : std::nullopt;
        if (level > 0) baselinesOfLevel[static_cast<int>(level)].push_back(i);
    }
    return baselinesOfLevel;
}
