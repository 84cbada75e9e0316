// What corridors are built along that is made from corridors, and the order that follows from it.

#include "platform/common/command_line.h"
#include "platform/common/text.h"
#include "platform/featurelines/feature_line.h"
#include "platform/framework/relations.h"
#include "platform/settings/name_templates.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"

#include <algorithm>
#include <set>

std::optional<uint32_t> baselineFollowedBy(CxDbObjectId line, CxDbObjectId corridor) {
    const auto opened = open<RvcDbFeatureLine>(line, Access::read);
    const auto* follower = dynamic_cast<const CorridorFollower*>(opened.get());
    if (!follower || follower->getCorridorId() != corridor) return {};
    return follower->getBaselineIndex();
}

MadeLines madeLinesOf(CxDbObjectId id) {
    MadeLines made;
    const auto corridor = open<RvcDbCorridor>(id, Access::read);
    if (!corridor) return made;
    const auto add = [&](CxDbObjectId line, CxDbObjectId source) {
        if (!line.isNull() && !source.isNull()) made.emplace(line, source);
    };
    for (const CorridorBaseline& baseline : corridor->imp().baselines) {
        for (const CxDbObjectId line : {baseline.alignmentId, baseline.madeProfileId()})
            add(line, baseline.sourceId);
        for (const CorridorRegion& region : baseline.regions)
            for (const OffsetBaseline& offset : region.offsetBaselines) {
                add(offset.offsetAlignmentId, offset.creationAlignmentId);
                add(offset.offsetProfileId, offset.secondProfileId);
            }
    }
    return made;
}

bool isMadeFrom(CxDbObjectId object, CxDbObjectId source) {
    if (object.isNull()) return false;
    CxDbObjectIdArray sources{object};
    std::set<CxDbObjectId> known{object};
    const auto add = [&](CxDbObjectId id) {
        if (known.insert(id).second) sources.push_back(id);
    };
    std::map<CxDbObjectId, MadeLines> made; // of each corridor that was asked
    for (size_t next = 0; next < sources.size(); ++next) {
        const CxDbObjectId id = sources[next];
        if (id == source) return true;
        CxDbObjectIdArray makers = dependentsOf(id, desc<RvcDbCorridor>());
        makers.push_back(source); // which nobody may know yet as one, since it is being changed
        for (const CxDbObjectId maker : makers) {
            const auto [lines, isNew] = made.try_emplace(maker);
            if (isNew) lines->second = madeLinesOf(maker);
            if (const auto line = lines->second.find(id); line != lines->second.end()) add(line->second);
        }
        const bool isCorridor = id.isValid() && id.runtimeClass()->derivesFrom(desc<RvcDbCorridor>());
        for (const CxDbObjectId each : namedBy(id))
            if (!isCorridor || !std::ranges::binary_search(namedBy(each), id))
                add(each); // corridors also name what is made from them
    }
    return false;
}

bool canRunAlong(const RvcDbCorridor& corridor, CxDbObjectId line) {
    if (!isMadeFrom(line, corridor.objectId())) return true;
    constexpr int32_t text = 1836;
    cxutPrintf("\n%s\n", formatText(roadwayText(text), nameOf(line), corridor.name()).c_str());
    return false;
}

std::optional<uint32_t> RvcImpCorridor::followedBaseline(uint32_t baseline) const {
    return entity() ? baselineFollowedBy(baselines[baseline].sourceId, entity()->objectId()) : std::nullopt;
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
