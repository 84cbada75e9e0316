#include "roadway/corridor/rebuild/baseline_usage.h"

#include "platform/alignments/alignment.h"
#include "platform/common/usage.h"
#include "platform/profiles/profile.h"

#include <algorithm>

namespace {

enum BaselineCounter {
    onCentreLine = 6, // by the kind of the alignment
    onOtherLine,
    onRail,
    onCurbReturn,
    onOffsetLine = 11,
    alongFeatureLines,
    withSampledProfile,
    withDesignedProfile,
    allBaselines = 17,
    withAlignment,
    withProfile,
    outOfDate,
    partlyOutOfDate,
    allRegions,
    regionsToBuild,
};

} // namespace

void countBaselineUsage(const CorridorBaseline& baseline) {
    const auto count = [](int counter, int64_t amount = 1) { countUsage(UsageGroup::baselines, counter, amount); };
    const auto regions = std::ssize(baseline.regions);
    count(allBaselines);
    count(allRegions, regions);
    if (baseline.buildState() == BuildState::outOfDate) {
        count(outOfDate);
        count(regionsToBuild, regions);
    } else if (baseline.buildState() == BuildState::partly) {
        count(partlyOutOfDate);
        count(regionsToBuild,
              std::ranges::count_if(baseline.regions, [](const auto& region) { return region.build.isOutOfDate(); }));
    }
    if (!baseline.sourceId.isNull()) {
        count(alongFeatureLines);
        return;
    }
    if (const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read)) {
        count(withAlignment);
        switch (alignment->kind()) {
        case RvcDbAlignment::centreLine: count(onCentreLine); break;
        case RvcDbAlignment::offsetLine: count(onOffsetLine); break;
        case RvcDbAlignment::rail: count(onRail); break;
        case RvcDbAlignment::curbReturn: count(onCurbReturn); break;
        case RvcDbAlignment::otherLine: count(onOtherLine); break;
        }
    }
    if (const auto profile = open<RvcDbVAlignment>(baseline.profileId, Access::read)) {
        count(withProfile);
        count(profile->flags() & RvcDbVAlignment::followsSurface ? withSampledProfile : withDesignedProfile);
    }
}
