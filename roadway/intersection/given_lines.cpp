#include "roadway/intersection/given_lines.h"

#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/region_builder.h"

#include <algorithm>

namespace {

using Builder = RvcIxCorridorRegionBuilder;

bool isNothing(const RvcVantrelParamValue& target) {
    const auto* lines = target.getIf<std::vector<TesObjectReference>>();
    return lines ? lines->empty() : !target.get<CxDbObjectId>();
}

void replaceTargets(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                    const std::vector<Builder::Target>& old, const std::vector<Builder::Target>& now) {
    for (size_t i = 0; i < std::min(old.size(), now.size()); ++i) {
        const RvcDbCorridor::TargetPlace place{baseline, region, now[i].subassembly, now[i].kind};
        const RvcVantrelParamValue* given = corridor.regionTarget(place, now[i].name);
        if (given ? *given == old[i].value : isNothing(old[i].value))
            corridor.setRegionTarget(place, now[i].name, now[i].value);
    }
}

} // namespace

GivenLines::GivenLines(const RvcImpIntersection& intersection, const CxDbObjectIdArray& missing)
    : regions_(intersection.corridorRegions) {
    Builder::complete(intersection, regions_);
    const auto isMissing = [&](const RvcObjectReference& line) { return std::ranges::count(missing, line.id()) > 0; };
    for (RvcIxBaselineInfo& baseline : regions_.baselines)
        for (RvcIxRegionInfo& region : baseline.regions)
            for (auto* targets : {&region.alongCurbReturn, &region.onTheRight, &region.onTheLeft}) {
                std::erase_if(targets->horizontal, isMissing);
                std::erase_if(targets->vertical, isMissing);
            }
    for (const auto& quadrant : intersection.quadrants)
        curbReturns_.push_back(quadrant.curbReturnAlignmentId());
}

void GivenLines::replace(RvcDbIntersection& intersection) const {
    RvcImpIntersection& data = intersection.imp();
    RvcIxCorridorRegionData now = regions_;
    for (RvcIxBaselineInfo& baseline : now.baselines) {
        const auto corner =
            static_cast<size_t>(std::ranges::find(curbReturns_, baseline.alignmentId) - curbReturns_.begin());
        if (baseline.isCurbReturn && corner < std::min(curbReturns_.size(), data.quadrants.size()))
            baseline.alignmentId = data.quadrants[corner].curbReturnAlignmentId();
    }
    Builder::complete(data, now);
    intersection.assertWriteEnabled();
    data.corridorRegions = now;
    const auto corridor = open<RvcDbCorridor>(data.corridorId, Access::write);
    if (!corridor) return;
    for (size_t i = 0; i < now.baselines.size(); ++i) {
        const RvcIxBaselineInfo &old = regions_.baselines[i], &baseline = now.baselines[i];
        const auto b = corridor->baselineIndexFromGuid(baseline.guid);
        if (!b) continue; // it went with its curb return, and is laid out anew
        if (corridor->baselineAlignmentId(*b) == old.alignmentId)
            corridor->setBaselineAlignment(*b, baseline.alignmentId);
        if (corridor->baselineProfileId(*b) == old.profileId) corridor->setBaselineProfile(*b, baseline.profileId);
        for (size_t k = 0; k < baseline.regions.size(); ++k)
            if (const auto r = corridor->regionIndexFromGuid(*b, baseline.regions[k].guid))
                replaceTargets(*corridor, *b, *r, Builder::targetsOf(data, old.regions[k], old.isCurbReturn),
                               Builder::targetsOf(data, baseline.regions[k], baseline.isCurbReturn));
    }
    if (data.updatesRegions && corridor->isAutoRebuildEnabled()) corridor->markForRebuild();
}
