#include "roadway/corridor/model/region_references.h"

#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/host/db/polyline.h"
#include "roadway/assembly/assembly.h"
#include "roadway/common/content_state.h"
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

/// The list itself, or an equal one that a region has found lately.
std::shared_ptr<const CxDbObjectIdArray> sharedList(CxDbObjectIdArray ids) {
    CopyOnWrite<CxDbObjectIdArray> list(std::move(ids));
    list.shareRepeated();
    return std::static_pointer_cast<const CxDbObjectIdArray>(list.held());
}

/// Whether an object may be aimed at by its layer.
bool mayBeLine(const TesObjectReference& target) {
    const CxRxClass* type = target.id().runtimeClass();
    return !type || isPolyline(target.id()) || type->derivesFrom(desc<RvcDbFeatureLine>());
}

/// Appends what some records refer to, unless those before them refer to the same.
template <class List> void addUnlessLast(List& list, const List& others) {
    if (list.size() < others.size() || !std::equal(others.begin(), others.end(), list.end() - std::ssize(others)))
        list.insert(list.end(), others.begin(), others.end());
}

} // namespace

RegionReferences::RegionReferences(const CorridorRegion& region, const RegionReferences* before)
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
    std::ranges::copy(region.subassembliesOfStations(), std::back_inserter(ids));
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
    ids_ = before && before->ids() == ids ? before->ids_ : sharedList(std::move(ids));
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

bool RegionReferences::mayHaveErasedTargets() const {
    return hasOtherTargets() || std::ranges::any_of(*ids_, &CxDbObjectId::isErased);
}

CorridorReferences::CorridorReferences() : assemblies_(desc<RvcDbAssembly>()->changeCount()) {}

void CorridorReferences::add(const CorridorBaseline& baseline) {
    CxDbObjectIdArray lines{baseline.sourceId, baseline.alignmentId, baseline.profileId};
    std::erase(lines, CxDbObjectId());
    CxDbObjectIdArray& ids = ofBaselines_.write();
    addUnlessLast(ids, lines);
    addUnlessLast(sources_, lines);
    for (const CorridorRegion& region : baseline.regionsAway)
        ids.push_back(region.assemblyId);
    for (const CorridorReferences* part : baseline.regions.sums())
        add(*part);
    areOutOfDate_ |= baseline.isOutOfDate();
}

void CorridorReferences::add(const CorridorRegion& region) {
    const RegionReferences& references = region.references();
    if (ofRegions_.empty() || ofRegions_.back() != references.ids_) ofRegions_.push_back(references.ids_);
    for (const SharedTargets& list : references.longLists_)
        if (longLists_.empty() || !longLists_.back().isSharedWith(list)) longLists_.push_back(list);
    addUnlessLast(sources_, references.offsetLines_);
    if (region.derivedTargets) {
        const auto targets = *region.derivedTargets | std::views::keys;
        addUnlessLast(sources_, CxDbObjectIdArray(targets.begin(), targets.end()));
    }
    if (references.assemblies_ != assemblies_) assemblies_.reset();
    haveOtherTargets_ |= references.hasOtherTargets();
    reachAttachedDrawings_ |= references.reachAttachedDrawings_;
    aimAtLayers_ |= !region.targetLayers->empty();
    haveOffsetBaselines_ |= !region.offsetBaselines.empty();
}

void CorridorReferences::add(const CorridorReferences& others) {
    addUnlessLast(sources_, others.sources_);
    addUnlessLast(ofRegions_, others.ofRegions_);
    longLists_.insert(longLists_.end(), others.longLists_.begin(), others.longLists_.end());
    if (others.assemblies_ != assemblies_) assemblies_.reset();
    haveOtherTargets_ |= others.haveOtherTargets_;
    reachAttachedDrawings_ |= others.reachAttachedDrawings_;
    aimAtLayers_ |= others.aimAtLayers_;
    haveOffsetBaselines_ |= others.haveOffsetBaselines_;
    areOutOfDate_ |= others.areOutOfDate_;
}

bool CorridorReferences::mayReferTo(CxDbObjectId id) const {
    const auto isNamed = [id](const auto& ids) { return std::ranges::binary_search(*ids, id); };
    return !longLists_.empty() || std::ranges::count(*ofBaselines_, id) || std::ranges::any_of(ofRegions_, isNamed);
}

bool CorridorReferences::isLasting() const { return assemblies_ == desc<RvcDbAssembly>()->changeCount(); }

uint64_t CorridorReferences::sources() const {
    ContentState state;
    for (const CxDbObjectId id : sources_)
        state.add(id);
    return state.number();
}

void CorridorReferences::collect(ReferenceCollector& references) const {
    references.add(std::static_pointer_cast<const CxDbObjectIdArray>(ofBaselines_.held()));
    for (const auto& ids : ofRegions_)
        references.add(ids);
    for (const SharedTargets& list : longLists_)
        references.add(list);
}

bool CorridorReferences::mayHaveErasedTargets() const {
    const auto isAnyErased = [](const auto& ids) { return std::ranges::any_of(*ids, &CxDbObjectId::isErased); };
    return haveOtherTargets_ || std::ranges::any_of(ofRegions_, isAnyErased);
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
