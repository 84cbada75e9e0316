// In which order baselines are built that run along feature lines of the same corridor.

#include "platform/land/feature_line.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"

std::optional<uint32_t> RvcImpCorridor::followedBaseline(uint32_t baseline) const {
    const auto source = open<RvcDbFeatureLine>(baselines[baseline].sourceId, Access::read);
    const auto* follower = dynamic_cast<const CorridorFollower*>(source.get());
    if (!follower || !entity() || follower->getCorridorId() != entity()->objectId()) return {};
    return follower->getBaselineIndex();
}

std::map<int, std::vector<uint32_t>> RvcImpCorridor::getBaselineDependencyLevels() const {
    std::vector<int> levels;
    std::map<int, std::vector<uint32_t>> baselinesOfLevel;
    for (uint32_t i = 0; i < baselines.size(); ++i) {
        const auto followed = followedBaseline(i);
        levels.push_back(!followed ? 0 : *followed < i ? levels[*followed] + 1 : 1);
        if (followed) baselinesOfLevel[levels[i]].push_back(i);
    }
    return baselinesOfLevel;
}
