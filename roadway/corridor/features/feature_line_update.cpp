// Keeps the feature lines of a corridor in step with its results.
#include "platform/base/attribute_ids.h"
#include "platform/base/settings.h"
#include "platform/base/style.h"
#include "platform/host/db/database.h"
#include "roadway/corridor/features/line_build.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/frame/corridor_settings.h"

#include <unordered_set>

namespace {

constexpr std::string_view corridorSettings = "RvcCorridor";

std::set<std::string_view> usedPointCodes(const std::vector<RvcImpCorridor::BASELINE>& baselines) {
    std::unordered_set<CodeList> lists;
    for (const auto& baseline : baselines)
        for (const auto& region : baseline.regions)
            for (const auto& [station, result] : region.stationData())
                for (const auto& [subassembly, section] : result.records())
                    for (const auto& point : section.points())
                        lists.insert(point.codes);
    std::set<std::string_view> codes;
    for (const CodeList& list : lists)
        codes.insert(list.begin(), list.end());
    return codes;
}

} // namespace

void RvcImpCorridor::updateFeatureLineCodeMap() {
    const std::set<std::string_view> used = usedPointCodes(baselines);
    std::erase_if(featureLineCodes, [&](const auto& entry) { return !used.contains(entry.first); });

    CxDbDatabase* drawing = database() ? database() : CxDbDatabase::working();
    const auto defaultLineStyle = [&] {
        if (!auxiliaryObjectId.isNull()) return auxiliaryObjectId;
        const auto set = setting(drawing, corridorSettings, attr::featureLineStyle, CxDbObjectId());
        return set.isNull() ? defaultStyle(styles::featureLine, drawing, true) : set;
    };
    for (const std::string_view code : used) {
        if (featureLineCodes.contains(code)) continue;
        featureLineCodes.try_emplace(std::string(code), FeatureLineCodeInfo{.styleId = defaultLineStyle()});
    }
}

void RvcImpCorridor::updateCodeSetStylesAndFeatureLines(bool all) {
    const ToleranceScope tolerance(1e-6);
    updateFeatureLineCodeMap();
    const RvcAttribute* isStatic = attributes().find(attr::isStatic);
    if (isStatic && isStatic->get<bool>().value_or(false)) return;

    std::vector<std::string> codes;
    for (const auto& [code, info] : featureLineCodes)
        if (info.isFormed) codes.push_back(code);
    const LineRules rules{.convergeAndDiverge = optionFlagA,
                          .fromOutside = optionWord != 0,
                          .crossBaseline = setting(nullptr, corridorSettings, attr::linesCrossBaseline, false)};
    for (uint32_t i = 0; i < baselines.size(); ++i) {
        BASELINE& baseline = baselines[i];
        if (!all && !baseline.featureLinesPending) continue;
        baseline.featureLines = buildFeatureLines(baseline, codes, rules);
        baseline.featureLinesPending = followedBaseline(i).has_value();
    }
}
