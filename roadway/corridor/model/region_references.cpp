#include "roadway/corridor/model/region_references.h"

#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/host/db/polyline.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/model/baseline.h"

#include <algorithm>
#include <ranges>

namespace {

CxDbObjectIdArray linesOfOffsets(const CorridorRegion& region) {
    CxDbObjectIdArray lines;
    for (const OffsetBaseline& offset : region.offsetBaselines)
        for (const CxDbObjectId id : {offset.offsetAlignmentId, offset.offsetProfileId, offset.creationAlignmentId,
                                      offset.secondProfileId, offset.lostAlignmentId})
            lines.push_back(id);
    return lines;
}

/// Whether an object may be aimed at by its layer.
bool mayBeLine(const TesObjectReference& target) {
    const CxRxClass* type = target.id().runtimeClass();
    return !type || isPolyline(target.id()) || type->derivesFrom(desc<RvcDbFeatureLine>());
}

} // namespace

RegionReferences::RegionReferences(const CorridorRegion& region)
    : assembly_(region.assemblyId),
      structure_(region.assemblyData),
      params_(region.subassemblyParams),
      lost_(region.lostTargets),
      layers_(region.targetLayers),
      results_(region.stamp()),
      offsetLines_(linesOfOffsets(region)) {
    const auto assembly = open<RvcDbAssembly>(assembly_, Access::read);
    if (!assembly || !assembly->isOpenForWrite()) assemblies_ = desc<RvcDbAssembly>()->changeCount();

    CxDbObjectIdArray ids = offsetLines_;
    ids.push_back(assembly_);
    ofStations_ = region.subassembliesOfStations();
    ids.insert(ids.end(), ofStations_.begin(), ofStations_.end());
    const auto add = [&](const RvcVantrelRoadwayParams& params) {
        constexpr size_t isLong = 8;
        for (const ParamKind kind : targetKinds)
            for (const auto& [name, value] : params.map(kind).values()) {
                if (const auto* object = value.getIf<CxDbObjectId>()) ids.push_back(*object);
                const auto* targets = value.getIf<SharedTargets>();
                if (targets && (*targets)->size() >= isLong)
                    longLists_.push_back(*targets);
                else if (targets)
                    for (const TesObjectReference& each : **targets)
                        ids.push_back(each.objectHere());
            }
    };
    for (const auto& [subassembly, params] : *lost_)
        add(params);
    for (const auto& [subassembly, params] : *params_)
        if (region.runs(subassembly))
            add(params);
        else
            areAllRun_ = false;
    for (const TargetLayers& each : *layers_)
        ids.insert(ids.end(), each.layers.begin(), each.layers.end()); // what lies there counts too, see derived.h
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
    std::erase(ids, CxDbObjectId());
    ids_ = std::move(ids);
    ids_.shareRepeated();
    lookAtTargets(*params_);
}

void RegionReferences::lookAtTargets(const ParamsBySubassembly& all) {
    mayAimAtLayers_ = !layers_->empty();
    for (const auto& [subassembly, params] : all)
        for (const ParamKind kind : {ParamKind::offsetTargets, ParamKind::elevationTargets})
            for (const auto& [name, value] : params.map(kind).values())
                if (const auto* targets = value.getIf<std::vector<TesObjectReference>>()) {
                    reachAttachedDrawings_ |= std::ranges::any_of(*targets, &TesObjectReference::isExternal);
                    const auto line = std::ranges::find_if(*targets, mayBeLine);
                    mayAimAtLayers_ |= line != targets->end() && std::any_of(line + 1, targets->end(), mayBeLine);
                }
}

bool RegionReferences::isOf(const CorridorRegion& region) const {
    return assembly_ == region.assemblyId && assemblies_ == desc<RvcDbAssembly>()->changeCount() &&
           structure_.isSharedWith(region.assemblyData) && params_.isSharedWith(region.subassemblyParams) &&
           lost_.isSharedWith(region.lostTargets) && layers_.isSharedWith(region.targetLayers) &&
           results_ == region.stamp() &&
           (region.offsetBaselines.empty() ? offsetLines_.empty() : offsetLines_ == linesOfOffsets(region));
}

CorridorReferences::CorridorReferences() : assemblies_(desc<RvcDbAssembly>()->changeCount()) {}

void CorridorReferences::add(const CorridorBaseline& baseline) {
    ofBaselines_.add({baseline.sourceId, baseline.alignmentId, baseline.profileId});
    for (const CorridorRegion& region : baseline.regionsAway)
        ofBaselines_.add({region.assemblyId});
    for (const CorridorReferences* part : baseline.regions.sums())
        add(*part);
    followLines_ |= !baseline.sourceId.isNull();
    areOutOfDate_ |= baseline.isOutOfDate();
    areSomeHidden_ |= !baseline.enabled;
}

void CorridorReferences::add(const CorridorRegion& region) {
    const RegionReferences& references = region.references();
    if (!last_.isSharedWith(references.ids_)) ofRegions_.add(*(last_ = references.ids_));
    for (const SharedTargets& list : references.longLists_)
        if (longLists_.empty() || !longLists_.back().isSharedWith(list)) longLists_.push_back(list);
    if (!references.offsetLines_.empty()) sourcesOfRegions_.add(references.offsetLines_);
    if (region.derivedTargets) {
        const auto targets = *region.derivedTargets | std::views::keys;
        sourcesOfRegions_.add({targets.begin(), targets.end()});
    }
    add(references.assembly_, references.structure_);
    if (!references.ofStations_.empty())
        ofStations_.insert(references.ofStations_.begin(), references.ofStations_.end());
    if (references.assemblies_ != assemblies_) assemblies_.reset();
    haveLostTargets_ |= !references.lost_->empty() || !references.areAllRun_;
    reachAttachedDrawings_ |= references.reachAttachedDrawings_;
    aimAtLayers_ |= !region.targetLayers->empty();
    mayAimAtLayers_ |= references.mayAimAtLayers_;
    haveOffsetBaselines_ |= !region.offsetBaselines.empty();
    areSomeHidden_ |= !region.shown;
}

void CorridorReferences::add(CxDbObjectId assembly, const RvcAssemblyData& structure) {
    const auto isSame = [&](const Applied& each) {
        return each.assembly == assembly && (each.structure.isSharedWith(structure) || each.structure == structure);
    };
    if (std::ranges::none_of(applied_, isSame)) applied_.push_back({assembly, structure});
}

void CorridorReferences::add(const CorridorReferences& others) {
    if (!others.sourcesOfRegions_.isEmpty()) sourcesOfRegions_.add(others.sourcesOfRegions_.ids());
    ofRegions_.add(others.ofRegions_.ids());
    longLists_.insert(longLists_.end(), others.longLists_.begin(), others.longLists_.end());
    for (const Applied& each : others.applied_)
        add(each.assembly, each.structure);
    if (!others.ofStations_.empty()) ofStations_.insert(others.ofStations_.begin(), others.ofStations_.end());
    if (others.assemblies_ != assemblies_) assemblies_.reset();
    haveLostTargets_ |= others.haveLostTargets_;
    reachAttachedDrawings_ |= others.reachAttachedDrawings_;
    aimAtLayers_ |= others.aimAtLayers_;
    mayAimAtLayers_ |= others.mayAimAtLayers_;
    haveOffsetBaselines_ |= others.haveOffsetBaselines_;
    areOutOfDate_ |= others.areOutOfDate_;
    areSomeHidden_ |= others.areSomeHidden_;
}

bool CorridorReferences::mayReferTo(CxDbObjectId id) const {
    return !longLists_.empty() || ofBaselines_.contains(id) || ofRegions_.contains(id);
}

bool CorridorReferences::mayMissTargets(const CxDbObjectIdArray& erased) const {
    return haveLostTargets_ || std::ranges::any_of(erased, [this](CxDbObjectId id) { return mayReferTo(id); });
}

void CorridorReferences::addErased(std::set<CxDbObjectId>& erased) const {
    for (const ObjectGroup* group : {&ofBaselines_, &ofRegions_})
        erased.insert(group->erased().begin(), group->erased().end());
}

bool CorridorReferences::isLasting() const { return assemblies_ == desc<RvcDbAssembly>()->changeCount(); }

uint64_t CorridorReferences::sources() const {
    const uint64_t lines = ofBaselines_.content(), others = sourcesOfRegions_.content();
    return lines && others ? combinedRevision(lines, others) : 0;
}

void CorridorReferences::collect(ReferenceCollector& references) const {
    for (const ObjectGroup* group : {&ofBaselines_, &ofRegions_})
        if (!group->ids().empty()) references.add(group->sharedIds());
    for (const SharedTargets& list : longLists_)
        references.add(list);
}

bool RefersTo::operator()(const CorridorRegion& region) {
    const RegionReferences& references = region.references();
    return std::ranges::binary_search(references.ids(), id_) ||
           std::ranges::any_of(references.longLists(), [&](const SharedTargets& list) {
               const auto [known, isNew] = lists_.try_emplace(list.held());
               if (isNew) known->second = std::ranges::find(*list, id_, &TesObjectReference::objectHere) != list->end();
               return known->second;
           });
}
