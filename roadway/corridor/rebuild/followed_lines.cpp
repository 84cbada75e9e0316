// Baselines that run along a feature line, and those that run along one of their own corridor.

#include "roadway/corridor/rebuild/followed_lines.h"

#include "platform/alignments/alignment.h"
#include "platform/common/scope.h"
#include "platform/featurelines/feature_line.h"
#include "platform/profiles/feature_line_alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_follower.h"

bool copyFeatureLine(CxDbObjectId lineId, CxDbObjectId alignmentId, CxDbObjectId profileId) {
    const auto line = open<RvcDbFeatureLine>(lineId, Access::read);
    if (!line) return false;
    const auto along = RvcDbAlignment::fromCurve(*line);
    const std::vector<ProfilePoint> points = profileOf(*line);
    if (!along->path().isValid() || !ProfileCurve::areValid(points)) return false;
    bool isChanged = false;
    if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::write)) {
        const AlignmentPath before = alignment->path();
        alignment->copyPath(*along);
        isChanged = alignment->path() != before;
    }
    if (const auto profile = open<RvcDbVAlignment>(profileId, Access::write)) {
        const std::vector<ProfilePoint> before = profile->points();
        profile->setPoints(points);
        isChanged |= profile->points() != before;
    }
    return isChanged;
}

bool followFeatureLine(const OffsetBaseline& offset, CxDbObjectId line) {
    if (offset.creationAlignmentId == line) {
        const CxDbObjectIdArray profiles = profilesOf(offset.offsetAlignmentId);
        const CxDbObjectId first = profiles.empty() ? CxDbObjectId() : profiles.front();
        return copyFeatureLine(line, offset.offsetAlignmentId,
                               offset.secondProfileId == line ? offset.offsetProfileId : first);
    }
    if (offset.secondProfileId != line) return false;
    const auto profile = open<RvcDbVAlignment>(offset.offsetProfileId, Access::read);
    return profile && copyFeatureLine(line, profile->alignmentId(), offset.offsetProfileId);
}

namespace {

/// The offset baselines of a baseline that run along feature lines, each with the line: along those that follow its own
/// corridor, or along all others.
std::vector<std::pair<const OffsetBaseline*, CxDbObjectId>> offsetsAlongLines(const CorridorBaseline& baseline,
                                                                              CxDbObjectId corridor, bool ownLines) {
    std::vector<std::pair<const OffsetBaseline*, CxDbObjectId>> found;
    for (const CorridorRegion& region : baseline.regions)
        for (const OffsetBaseline& offset : region.offsetBaselines)
            for (const CxDbObjectId line : {offset.creationAlignmentId, offset.secondProfileId})
                if (!line.isNull() && baselineFollowedBy(line, corridor).has_value() == ownLines)
                    found.emplace_back(&offset, line);
    return found;
}

} // namespace

bool RvcImpCorridor::refreshBaselineFromFeatureLine(uint32_t index) {
    const CorridorBaseline& baseline = baselines[index];
    if (isCorridorStatic()) return false; // it stays where it was built
    if (!copyFeatureLine(baseline.sourceId, baseline.alignmentId, baseline.madeProfileId())) return false;
    if (const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read))
        relocateBaselineStationReferences(index, *alignment);
    return true;
}

bool RvcImpCorridor::refreshOffsetBaselinesFromFeatureLines(uint32_t index) {
    bool isChanged = false;
    for (const auto& [offset, line] : offsetsAlongLines(baselines[index], entity()->objectId(), false))
        isChanged |= followFeatureLine(*offset, line);
    return isChanged;
}

Crvx::ErrorStatus RvcDbCorridor::finishRebuild() {
    const auto status = rebuildSelfFollowingBaselines();
    request_ = Request::none;
    return status;
}

Crvx::ErrorStatus RvcDbCorridor::rebuildSelfFollowingBaselines() {
    if (imp().isCorridorStatic()) return Crvx::eOk;
    const ValueScope rebuilding(isRebuilding_, true);
    Crvx::ErrorStatus failure = Crvx::eOk;
    const auto rebuild = [&](const std::vector<uint32_t>& baselines) {
        forgetTargets();
        for (const uint32_t baseline : baselines) {
            const auto result = imp().rebuildBaseline(baseline);
            if (failure == Crvx::eOk) failure = result;
        }
        imp().changed(Change::geometry);
    };
    const RvcImpCorridor& model = imp();
    std::vector<uint32_t> withOffsets;
    for (uint32_t baseline = 0; baseline < model.baselines.size(); ++baseline)
        if (!offsetsAlongLines(model.baselines[baseline], objectId(), true).empty()) withOffsets.push_back(baseline);
    if (!withOffsets.empty()) {
        tellRelated();
        followChanges(*database()); // the feature lines take over what was built so far
        bool hasMoved = false;
        for (const uint32_t baseline : withOffsets)
            for (const auto& [offset, line] : offsetsAlongLines(model.baselines[baseline], objectId(), true))
                hasMoved |= followFeatureLine(*offset, line);
        if (hasMoved) rebuild(withOffsets);
    }
    for (const auto& [level, baselines] : getBaselineDependencyLevels()) {
        tellRelated();
        followChanges(*database());
        for (const uint32_t baseline : baselines)
            imp().refreshBaselineFromFeatureLine(baseline);
        rebuild(baselines);
    }
    return failure;
}
