// Baselines that run along a feature line, and those that run along one of their own corridor.

#include "roadway/corridor/rebuild/followed_lines.h"

#include "platform/host/scope.h"
#include "platform/land/alignment.h"
#include "platform/land/feature_line.h"
#include "platform/land/feature_line_alignment.h"
#include "platform/land/profile.h"
#include "roadway/common/target_points.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

bool copyFeatureLine(CxDbObjectId lineId, CxDbObjectId alignmentId, CxDbObjectId profileId) {
    const auto line = open<RvcDbFeatureLine>(lineId, Access::read);
    if (!line) return false;
    const auto along = RvcDbAlignment::fromCurve(*line);
    const std::vector<ProfilePoint> points = profileOf(*line);
    if (!along->path().isValid() || !ProfileCurve::areValid(points)) return false;
    bool isChanged = false;
    if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::write)) {
        isChanged = alignment->path() != along->path();
        alignment->copyPath(*along);
    }
    if (const auto profile = open<RvcDbVAlignment>(profileId, Access::write)) {
        isChanged |= profile->points() != points;
        profile->setPoints(points);
    }
    return isChanged;
}

bool RvcImpCorridor::refreshBaselineFromFeatureLine(uint32_t index) {
    const CorridorBaseline& baseline = baselines[index];
    if (!copyFeatureLine(baseline.sourceId, baseline.alignmentId, baseline.profileId)) return false;
    if (const auto alignment = open<RvcDbAlignment>(baseline.alignmentId, Access::read))
        relocateBaselineStationReferences(index, *alignment);
    return true;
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
    for (const auto& [level, baselines] : getBaselineDependencyLevels()) {
        tellRelated(); // the feature lines take over what was built so far
        for (const uint32_t baseline : baselines)
            imp().refreshBaselineFromFeatureLine(baseline);
        forgetTargets();
        for (const uint32_t baseline : baselines) {
            const auto result = imp().rebuildBaseline(baseline);
            if (failure == Crvx::eOk) failure = result;
        }
        imp().changed(Change::geometry);
    }
    return failure;
}
