#include "roadway/corridor/rebuild/erased_inputs.h"

#include "platform/framework/relations.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>

namespace {

/// The targets without the object. None: it is not among them.
std::optional<RvcVantrelScriptParamMap> without(const RvcVantrelScriptParamMap& targets, CxDbObjectId object) {
    if (!targets.refersTo(object)) return {};
    RvcVantrelScriptParamMap others = targets;
    for (const auto& [name, value] : targets.values()) {
        const auto* list = value.getIf<std::vector<TesObjectReference>>();
        if (!list) {
            if (value.get<CxDbObjectId>() == object) others.remove(name);
            continue;
        }
        std::vector<TesObjectReference> left = *list;
        std::erase(left, TesObjectReference(object));
        others.find(name)->set(std::move(left));
    }
    return others;
}

bool releaseTarget(RvcDbCorridor& corridor, CxDbObjectId target) {
    struct Change {
        RvcDbCorridor::TargetPlace place;
        RvcVantrelScriptParamMap targets;
    };
    std::vector<Change> changes;
    const auto& baselines = corridor.imp().baselines;
    for (uint32_t b = 0; b < baselines.size(); ++b)
        for (uint32_t r = 0; r < baselines[b].regions.size(); ++r)
            for (const auto& [subassembly, params] : baselines[b].regions[r].subassemblyParams)
                for (const ParamKind kind : targetKinds)
                    if (auto left = without(params.map(kind), target))
                        changes.push_back({{b, r, subassembly, kind}, std::move(*left)});
    for (const Change& each : changes)
        corridor.setRegionTargets(each.place, each.targets);
    return !changes.empty();
}

/// Lets the offset baselines of a region that run along the alignment lie beside their baseline.
bool releaseOffsets(RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, CxDbObjectId alignment) {
    bool released = false;
    for (const std::string& name :
         corridor.getRegionOffsetBaselineNames(baseline, region).value_or(std::vector<std::string>()))
        if (corridor.getOffsetBaselineAlignmentId(baseline, region, name) == alignment)
            released |= corridor.setOffsetBaselineAlignment(baseline, region, name, {});
    return released;
}

/// Removes a region whose assembly has gone, and keeps it in case that comes back.
void sendAway(RvcDbCorridor& corridor, uint32_t baseline, uint32_t index) {
    RvcImpCorridor& model = corridor.imp();
    CorridorRegion& region = model.baselines[baseline].regions[index];
    CorridorRegion away(model.stationReferenceKind, {}, {});
    corridor.recordChange(ChangeCode::regionDeleted, {.baseline = baseline, .region = index});
    away.stations.guid = region.stations.guid;
    std::swap(away, region);
    model.deleteRegion(baseline, index); // an empty one: the other follows the road further on
    model.baselines[baseline].regionsAway.push_back(std::move(away));
}

/// Whether the object is the surface of a corridor that hides it for the time being.
bool isHiddenSurface(CxDbObjectId id) {
    const auto surface = open<RvcDbSurfaceTin>(id, Access::read, {.acceptErased = true});
    if (!surface || !surface->isCorridorSurface()) return false;
    const auto& source = std::get<RvcSurfaceOpCreatedFromCorridor>(surface->operations().front());
    const auto corridor = open<RvcDbCorridor>(source.corridor, Access::read);
    return corridor && corridor->surfaceIndexFromEntity(id);
}

} // namespace

bool releaseErasedInput(RvcDbCorridor& corridor, CxDbObjectId id) {
    if (corridor.isCorridorStatic() || isHiddenSurface(id)) return false;
    auto& baselines = corridor.imp().baselines;
    bool released = false;
    corridor.imp().changeTogether([&] {
        released = releaseTarget(corridor, id);
        for (uint32_t b = 0; b < baselines.size(); ++b)
            for (auto r = static_cast<uint32_t>(baselines[b].regions.size()); r-- > 0;)
                if (baselines[b].regions[r].assemblyId == id) {
                    sendAway(corridor, b, r);
                    released = true;
                } else
                    released |= releaseOffsets(corridor, b, r, id);
    });
    for (auto b = static_cast<uint32_t>(baselines.size()); b-- > 0;) {
        if (baselines[b].sourceId == id) baselines[b].eraseMadeAlignment(true);
        // An alignment that was made from a feature line is made again, or goes with the corridor.
        const bool isMade = baselines[b].sourceId.isAlive();
        if (baselines[b].sourceId == id || (baselines[b].alignmentId == id && !isMade))
            released |= corridor.deleteBaseline(b);
    }
    return released;
}

bool takeBackRegions(RvcDbCorridor& corridor, CxDbObjectId assembly) {
    RvcImpCorridor& model = corridor.imp();
    bool areThere = false;
    for (uint32_t b = 0; b < model.baselineCount(); ++b) {
        std::vector<CorridorRegion>& away = model.baselines[b].regionsAway;
        for (size_t i = away.size(); i-- > 0;) {
            const StationSpan span{away[i].stations.range.start(), away[i].stations.range.end()};
            const std::vector<RegionRange> others = model.baselines[b].regionRanges();
            const auto overlaps = [&](const RegionRange& other) { return intersectRanges(other, span).has_value(); };
            if (away[i].assemblyId != assembly || std::ranges::any_of(others, overlaps)) continue;
            const auto isBefore = [&](const RegionRange& other) { return other.start < span.start; };
            const auto place = static_cast<uint32_t>(std::ranges::count_if(others, isBefore));
            corridor.recordChange(ChangeCode::regionAdded, {.baseline = b, .region = place});
            model.insertRegion(b, std::move(away[i]), place);
            away.erase(away.begin() + static_cast<ptrdiff_t>(i));
            areThere = true;
        }
    }
    return areThere;
}

void releaseErasedInputs(RvcDbCorridor& corridor) {
    ReferenceCollector references;
    corridor.collectReferences(references);
    for (const CxDbObjectId id : references.ids())
        if (id.isErased())
            if (const WriteAccess access(corridor); access) releaseErasedInput(corridor, id);
}

void releaseErasedTargets(RvcDbCorridor& corridor) {
    if (corridor.isCorridorStatic()) return;
    ReferenceCollector references;
    corridor.collectReferences(references);
    corridor.imp().changeTogether([&] {
        for (const CxDbObjectId id : references.ids())
            if (id.isErased() && !isHiddenSurface(id)) releaseTarget(corridor, id);
    });
}
