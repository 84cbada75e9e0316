// Which codes of a corridor are paid for, and as what.

#include "roadway/quantities/pay_items.h"

#include "roadway/corridor/model/accessors.h"
#include "roadway/styles/code_set_style.h"

#include <algorithm>

using Items = std::vector<RvcPayItemId>;

namespace {

/// The pay items of a code, or null: for points from the corridor, for links and shapes from its code set style.
const Items* payItemsOf(const RvcDbCorridor& corridor, const RvcDbRoadwayStyleSet* styles, ElementKind kind,
                        const std::string& code) {
    if (kind == ElementKind::point) {
        const auto info = corridor.featureLineCodes().find(code);
        return info == corridor.featureLineCodes().end() ? nullptr : &info->second.payItems;
    }
    const RvcCodeStyleEntry* entry = styles ? styles->styles().of(kind).find(code) : nullptr;
    return entry ? &entry->payItems : nullptr;
}

/// Calls `use(code, items)` for each code of the cross-sections that has pay items.
template <class Use>
void forEachPaidCode(const RvcDbCorridor& corridor, std::initializer_list<ElementKind> kinds, Use use) {
    const auto styles = open<RvcDbRoadwayStyleSet>(corridor.codeSetStyleId(), Access::read);
    for (const ElementKind kind : kinds)
        for (const std::string& code : corridor.getCodesUsed(kind))
            if (const Items* items = payItemsOf(corridor, styles.get(), kind, code); items && !items->empty())
                use(code, *items);
}

} // namespace

std::set<std::string> getCodesWithPayItems(const RvcDbCorridor& corridor, std::initializer_list<ElementKind> kinds,
                                           const std::optional<RvcPayItemId>& only) {
    std::set<std::string> codes;
    forEachPaidCode(corridor, kinds, [&](const std::string& code, const Items& items) {
        if (!only || std::ranges::count(items, *only)) codes.insert(code);
    });
    return codes;
}

Items getAllPayItems(const RvcDbCorridor& corridor) {
    Items all;
    forEachPaidCode(corridor, {ElementKind::point, ElementKind::link}, [&](const std::string&, const Items& items) {
        for (const RvcPayItemId& item : items)
            if (!std::ranges::count(all, item)) all.push_back(item);
    });
    return all;
}

static void addCodeFeatureLines(std::vector<CodeFeatureLine>& found, const RvcFeatureLineCodeMap& codes,
                                const BaselineFeatureLines& lines) {
    for (const auto& [code, ofCode] : lines.linesByCode) {
        const auto info = codes.find(code);
        if (info == codes.end() || !info->second.isShown || info->second.styleId.isNull()) continue;
        for (const RvcCorridorFeatureLine& line : ofCode)
            found.push_back({code, &line});
    }
}

std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor) {
    std::vector<CodeFeatureLine> found;
    for (const auto& baseline : corridor.imp().baselines)
        for (const auto& lines : baseline.featureLines)
            addCodeFeatureLines(found, corridor.featureLineCodes(), lines);
    return found;
}

std::vector<CodeFeatureLine> collectCodeFeatureLines(const RvcDbCorridor& corridor, uint32_t baseline,
                                                     const FeatureLineOwner& owner) {
    std::vector<CodeFeatureLine> found;
    if (const auto* lines = corridor.getFeatureLines(baseline, owner))
        addCodeFeatureLines(found, corridor.featureLineCodes(), *lines);
    return found;
}
