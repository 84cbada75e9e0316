#include "roadway/corridor/model/made_from.h"

#include "platform/alignments/alignment.h"
#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/framework/resource_texts.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor_follower.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

namespace {

bool isOf(CxDbObjectId id, const CxRxClass* type) {
    return id.isValid() && id.runtimeClass()->derivesFrom(type); // what was erased is in no file
}

/// Whether a profile names a surface only as the place from where its points once came.
bool wasOnlySampled(CxDbObjectId profileId, CxDbObjectId source) {
    if (!isOf(source, desc<RvcDbSurface>())) return false;
    const auto profile = open<RvcDbVAlignment>(profileId, Access::read);
    return profile && !(profile->flags() & RvcDbVAlignment::followsSurface);
}

/// Finds what is made directly from an object.
class DirectlyMade {
public:
    DirectlyMade() = default;
    /// Takes a feature line and a corridor that it is to follow, to see what comes of that.
    DirectlyMade(CxDbObjectId line, CxDbObjectId corridor) : newLine_(line), followedByIt_(corridor) {}

    CxDbObjectIdArray from(CxDbObjectId source) {
        CxDbObjectIdArray made;
        for (const CxRxClass* type : {desc<RvcDbSurface>(), desc<RvcDbFeatureLine>(), desc<RvcDbAlignment>()})
            std::ranges::copy(dependentsOf(source, type), std::back_inserter(made));
        for (const CxDbObjectId profile : dependentsOf(source, desc<RvcDbVAlignment>()))
            if (!wasOnlySampled(profile, source)) made.push_back(profile);

        // Corridors also name what is made from them: their surfaces, feature lines along which they run, and the
        // alignments of these.
        const CxDbObjectIdArray& sources = namedBy(source);
        CxDbObjectIdArray corridors = dependentsOf(source, desc<RvcDbCorridor>());
        for (const CxDbObjectId corridor : corridors)
            if (!std::ranges::binary_search(sources, corridor) && !linesOf(corridor).contains(source) &&
                !(source == newLine_ && corridor == followedByIt_))
                made.push_back(corridor);
        if (!isOf(source, desc<RvcDbFeatureLine>())) return made;
        // While a corridor is being changed nobody knows yet that it runs along a line that follows it.
        std::ranges::copy_if(sources, std::back_inserter(corridors),
                             [](CxDbObjectId id) { return isOf(id, desc<RvcDbCorridor>()); });
        for (const CxDbObjectId corridor : corridors)
            for (const auto& [alongIt, line] : linesOf(corridor))
                if (line == source) made.push_back(alongIt);
        return made;
    }

private:
    const MadeLines& linesOf(CxDbObjectId corridor) {
        const auto [lines, isNew] = lines_.try_emplace(corridor);
        if (!isNew) return lines->second;
        if (const auto road = open<RvcDbCorridor>(corridor, Access::read)) lines->second = madeLinesOf(road->imp());
        return lines->second;
    }

    const CxDbObjectId newLine_, followedByIt_;
    std::map<CxDbObjectId, MadeLines> lines_;
};

DependencyGraph allMadeFrom(const CxDbObjectIdArray& sources, DirectlyMade made) {
    DependencyGraph graph;
    CxDbObjectIdArray waiting = sources;
    std::unordered_set<CxDbObjectId> known(waiting.begin(), waiting.end());
    for (const CxDbObjectId source : sources)
        graph.addNode(source);
    for (size_t next = 0; next < waiting.size(); ++next) {
        const CxDbObjectId source = waiting[next];
        for (const CxDbObjectId dependent : made.from(source)) {
            graph.addEdge(source, dependent);
            if (known.insert(dependent).second) waiting.push_back(dependent);
        }
    }
    return graph;
}

/// Whether a baseline is another one, or runs along a feature line that follows it, also by way of further baselines.
bool isLedBy(const RvcImpCorridor& corridor, uint32_t baseline, std::optional<uint32_t> leader) {
    std::optional<uint32_t> next = baseline;
    for (uint32_t step = 0; next && next != leader && step <= corridor.baselineCount(); ++step)
        next = corridor.baselineAt(*next) ? corridor.followedBaseline(*next) : std::nullopt;
    return next.has_value();
}

void add(MadeLines& made, CxDbObjectId line, CxDbObjectId source) {
    if (!line.isNull() && !source.isNull()) made.emplace(line, source);
}

/// Erases an object or brings it back, unless that is done.
void setErased(CxDbObjectId id, bool erased) {
    const auto object = open<CxDbObject>(id, Access::write, {.acceptErased = true});
    if (object && object->isErased() != erased) object->erase(erased);
}

void refuse(const ResourceText& text, CxDbObjectId line, const RvcDbCorridor& corridor) {
    cxutPrintf("\n%s\n", resourceText(text, nameOf(line), corridor.name()).c_str());
}

} // namespace

DependencyGraph allMadeFrom(const CxDbObjectIdArray& sources) { return allMadeFrom(sources, DirectlyMade()); }

bool isMadeFrom(CxDbObjectId object, CxDbObjectId source) {
    return !object.isNull() && allMadeFrom({source}).contains(object);
}

MadeLines madeLinesOf(const CorridorRegion& region) {
    MadeLines made;
    for (const auto* offsets : {&region.offsetBaselines, &region.offsetsAway})
        for (const OffsetBaseline& offset : *offsets) {
            add(made, offset.offsetAlignmentId, offset.creationAlignmentId);
            add(made, offset.offsetProfileId, offset.secondProfileId);
        }
    return made;
}

MadeLines madeLinesOf(const CorridorBaseline& baseline) {
    MadeLines made;
    for (const CxDbObjectId line : {baseline.alignmentId, baseline.madeProfileId()})
        add(made, line, baseline.sourceId);
    for (const CorridorRegion& region : baseline.regions)
        made.merge(madeLinesOf(region));
    return made;
}

MadeLines madeLinesOf(const RvcImpCorridor& corridor) {
    MadeLines made;
    for (const CorridorBaseline& baseline : corridor.baselines)
        made.merge(madeLinesOf(baseline));
    return made;
}

void eraseLines(const MadeLines& lines, CxDbObjectId corridor) {
    for (const auto& [made, source] : std::views::reverse(lines)) { // profiles are younger than their alignments
        CxDbObjectIdArray others = dependentsOf(made, desc<RvcDbCorridor>());
        std::erase(others, corridor);
        if (others.empty()) setErased(made, true);
    }
}

void eraseLinesLetGo(const MadeLines& lines, const RvcImpCorridor& corridor) {
    if (lines.empty() || !corridor.entity()) return;
    ReferenceCollector needed;
    corridor.collectReferences(needed);
    MadeLines letGo = lines;
    for (const CxDbObjectId id : needed.ids())
        letGo.erase(id);
    for (const ReferenceCollector::List& targets : needed.lists())
        for (const TesObjectReference& target : *targets)
            letGo.erase(target.objectHere());
    eraseLines(letGo, corridor.entity()->objectId());
}

void bringBackLines(const MadeLines& lines) {
    for (const auto& [made, source] : lines)
        setErased(made, false);
}

void keepLines(const MadeLines& lines) {
    for (const auto& [made, source] : lines)
        if (const auto line = open<CxDbObject>(made, Access::write)) line->assertWriteEnabled(true, false);
}

bool canRunAlong(const RvcDbCorridor& corridor, CxDbObjectId line, std::optional<uint32_t> baseline) {
    if (!canReferTo(corridor, line)) return false;
    const auto followed = baselineFollowedBy(line, corridor.objectId());
    if (followed ? !isLedBy(corridor.imp(), *followed, baseline) : !isMadeFrom(line, corridor.objectId())) return true;
    constexpr ResourceText cannotRunAlong{1836};
    refuse(cannotRunAlong, line, corridor);
    return false;
}

bool canFollow(CxDbObjectId line, const RvcDbCorridor& corridor, uint32_t followed) {
    const RvcImpCorridor& model = corridor.imp();
    bool isBuiltFrom = allMadeFrom({line}, {line, corridor.objectId()}).contains(corridor.objectId());
    const SoughtObject sought(line);
    for (uint32_t baseline = 0; baseline < model.baselineCount(); ++baseline) {
        isBuiltFrom |= model.baselines[baseline].sourceId == line && isLedBy(model, followed, baseline);
        for (const CorridorRegion& region : model.baselines[baseline].regions)
            for (const auto& [subassembly, params] : *region.subassemblyParams)
                isBuiltFrom |= params.refersTo(sought);
    }
    constexpr ResourceText cannotFollow{1839};
    if (isBuiltFrom) refuse(cannotFollow, line, corridor);
    return !isBuiltFrom;
}
