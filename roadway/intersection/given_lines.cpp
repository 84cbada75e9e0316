#include "roadway/intersection/given_lines.h"

#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/region.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/regions_away.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

using Builder = RvcIxCorridorRegionBuilder;

bool isNothing(const RvcVantrelParamValue& target) {
    const auto* lines = target.getIf<std::vector<TesObjectReference>>();
    return lines ? lines->empty() : !target.get<CxDbObjectId>();
}

/// What a region was given to aim at, with what of that is erased now; null: nothing.
const RvcVantrelParamValue* givenTarget(const RvcDbCorridor& corridor, const RvcDbCorridor::TargetPlace& place,
                                        std::string_view name) {
    const auto& lost = *corridor.imp().regionAt(place.baseline, place.region)->lostTargets;
    const auto found = lost.find(place.subassembly);
    const RvcVantrelParamValue* whole = found == lost.end() ? nullptr : found->second.map(place.kind).find(name);
    return whole ? whole : corridor.regionTarget(place, name);
}

/// Lets a subassembly of a region aim at something, or no longer at anything.
void aim(RvcDbCorridor& corridor, const RvcDbCorridor::TargetPlace& place, const std::string& name,
         const RvcVantrelParamValue& target) {
    const RvcVantrelParamValue* now = corridor.regionTarget(place, name);
    if (!isNothing(target)) {
        corridor.setRegionTarget(place, name, target);
    } else if (now && !isNothing(*now)) {
        RvcVantrelScriptParamMap others = *corridor.regionTargets(place);
        others.remove(name);
        corridor.setRegionTargets(place, others);
    }
}

/// Gives a region the targets that it is to have now. A user's own ones stay; when the region has got the mirror image
/// of its old assembly, they go over to the other side.
void replaceTargets(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region,
                    const std::vector<Builder::Target>& old, const std::vector<Builder::Target>& now, bool isMirrored) {
    const auto placeOf = [&](const Builder::Target& target) {
        return RvcDbCorridor::TargetPlace{baseline, region, target.subassembly, target.kind};
    };
    std::vector<Builder::Target> left = old;
    for (const Builder::Target& wanted : now) {
        const auto isAlike = [&](const Builder::Target& each) {
            return each.kind == wanted.kind && each.name == wanted.name &&
                   (isMirrored || each.subassembly == wanted.subassembly);
        };
        auto before = std::ranges::find_if(left, [&](const Builder::Target& each) {
            return isAlike(each) && (each.isOnTheLeft != wanted.isOnTheLeft) == isMirrored;
        });
        if (before == left.end()) before = std::ranges::find_if(left, isAlike); // it has changed its side
        if (before == left.end()) continue;
        const RvcVantrelParamValue* given = givenTarget(corridor, placeOf(*before), before->name);
        const bool isOwn = given ? *given != before->value : !isNothing(before->value);
        if (!isOwn || (isMirrored && given))
            aim(corridor, placeOf(wanted), wanted.name, RvcVantrelParamValue(isOwn ? *given : wanted.value));
        left.erase(before);
    }
    if (!isMirrored) return;
    for (const Builder::Target& gone : old) {
        corridor.setRegionTargets(placeOf(gone), RvcVantrelScriptParamMap(*typeOf(gone.kind)));
        corridor.imp().editRegion(baseline, region)->lostTargets.write().erase(gone.subassembly);
    }
}

} // namespace

GivenLines::GivenLines(const RvcImpIntersection& intersection) : regions_(intersection.corridorRegions) {
    Builder::complete(intersection, regions_);
    for (const RvcIxBaselineInfo& baseline : regions_.baselines) {
        std::vector<Targets>& ofBaseline = targets_.emplace_back();
        for (const RvcIxRegionInfo& region : baseline.regions)
            ofBaseline.push_back(Builder::targetsOf(intersection, region, baseline.isCurbReturn));
    }
    for (const auto& quadrant : intersection.quadrants)
        curbReturns_.push_back(quadrant.curbReturnAlignmentId());
}

void GivenLines::replace(RvcDbIntersection& intersection) const {
    RvcImpIntersection& data = intersection.imp();
    RvcIxCorridorRegionData now = data.corridorRegions;
    const auto haveAsMany = [](auto& a, auto& b) { return a.regions.size() == b.regions.size(); };
    if (!std::ranges::equal(now.baselines, regions_.baselines, haveAsMany)) return; // laid out anew meanwhile
    for (size_t i = 0; i < now.baselines.size(); ++i) {
        RvcIxBaselineInfo& baseline = now.baselines[i];
        const auto corner = static_cast<size_t>(std::ranges::find(curbReturns_, regions_.baselines[i].alignmentId) -
                                                curbReturns_.begin());
        if (baseline.isCurbReturn && corner < std::min(curbReturns_.size(), data.quadrants.size()))
            baseline.alignmentId = data.quadrants[corner].curbReturnAlignmentId();
    }
    Builder::complete(data, now);
    intersection.assertWriteEnabled();
    data.corridorRegions = now;
    // One that is erased may come back, and nobody knows then which lines its regions had.
    const auto corridor = open<RvcDbCorridor>(data.corridorId, Access::write, {.acceptErased = true});
    if (!corridor) return;
    const RegionsTakenBack withThoseAway(*corridor, now);
    for (size_t i = 0; i < now.baselines.size(); ++i) {
        const RvcIxBaselineInfo &old = regions_.baselines[i], &baseline = now.baselines[i];
        const auto b = corridor->baselineIndexFromGuid(baseline.guid);
        if (!b) continue; // it went with its curb return, and is laid out anew
        if (corridor->baselineAlignmentId(*b) == old.alignmentId)
            corridor->setBaselineAlignment(*b, baseline.alignmentId);
        if (corridor->baselineProfileId(*b) == old.profileId) corridor->setBaselineProfile(*b, baseline.profileId);
        for (size_t k = 0; k < baseline.regions.size(); ++k)
            for (const Guid& guid : baseline.regions[k].inCorridor()) {
                const RvcIxRegionInfo &before = old.regions[k], &region = baseline.regions[k];
                const auto r = corridor->regionIndexFromGuid(*b, guid);
                if (!r) continue;
                const bool isMirrored =
                    region.assemblyId != before.assemblyId && corridor->regionAssembly(*b, *r) == before.assemblyId;
                if (isMirrored) corridor->setRegionAssembly(*b, *r, region.assemblyId);
                replaceTargets(*corridor, *b, *r, targets_[i][k],
                               Builder::targetsOf(data, region, baseline.isCurbReturn), isMirrored);
            }
    }
}

std::function<void()> followSide(CxDbObjectId id) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    const CxDbObjectId assembly = subassembly ? subassembly->assemblyId() : CxDbObjectId();
    if (assembly.isNull()) return nullptr;
    std::vector<std::pair<CxDbObjectId, GivenLines>> before;
    for (const CxDbObjectId each : RvcDbIntersection::getIntersectionIds(id.database()))
        if (const auto intersection = open<RvcDbIntersection>(each, Access::read);
            std::ranges::count(intersection->imp().regionAssemblies, assembly,
                               &RvcImpIntersection::REGION_ASSEMBLY::assemblyId) > 0)
            before.emplace_back(each, intersection->imp());
    if (before.empty()) return nullptr;
    return [before = std::move(before)] {
        for (const auto& [each, lines] : before)
            lines.replace(*open<RvcDbIntersection>(each, Access::write));
    };
}
