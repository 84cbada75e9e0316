// Changing what cuts the surfaces of a corridor, and the patterns on its slopes.

#include "platform/framework/texts.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/frame/app.h"

using Mask = RvcImpCorridor::MASK_DEFINITION;
using Pattern = RvcImpCorridor::SLOPEPATTERN_DEFINITION;

namespace {

std::vector<Mask>* masksOf(RvcDbCorridor& corridor, std::string_view surface, uint32_t mask) {
    return corridor.surfaceMaskAt(surface, mask) ? &corridor.imp().surfaceMasks.find(surface)->second : nullptr;
}

std::optional<RvcFeatureLineReference> pickedLine(const RvcDbCorridor& corridor, int64_t marker) {
    const auto address = corridor.featureLineAtMarker(marker);
    if (!address) return {};
    RvcFeatureLineReference line{.address = *address, .fromStart = true, .toEnd = true};
    if (!address->owner.isMain && address->owner.alignmentId.isNull())
        line.offsetName = corridor.findAssemblyOffsetNameByGuid(address->owner.guid).value_or("");
    return line;
}

} // namespace

std::optional<std::string> RvcDbCorridor::findAssemblyOffsetNameByGuid(const Guid& guid) const {
    for (const auto& baseline : readable(*this).baselines)
        for (const auto& region : baseline.regions)
            if (const auto* offset = region.assemblyData.getOffsetBaselineByGuid(guid)) return offset->name;
    return {};
}

// ---- Masks

bool RvcDbCorridor::replaceSurfaceMask(std::string_view surface, uint32_t index, const Mask& mask) {
    std::vector<Mask>* masks = masksOf(*this, surface, index);
    if (!masks) return false;
    recordChange(ChangeCode::maskReplaced);
    (*masks)[index] = mask;
    imp().state = BuildState::outOfDate;
    return true;
}

bool RvcDbCorridor::removeSurfaceMask(std::string_view surface, uint32_t index) {
    std::vector<Mask>* masks = masksOf(*this, surface, index);
    if (!masks) return false;
    recordChange(ChangeCode::maskRemoved);
    masks->erase(masks->begin() + index);
    return true;
}

uint32_t RvcDbCorridor::addSurfaceMaskFromFeatureLineCode(const std::string& surface, const std::string& name,
                                                          const std::string& code) {
    const auto* lines = getFeatureLines(0, {});
    if (!isSingleBaselineWithoutOffsets(true) || !lines) return 0;
    const auto found = lines->linesByCode.find(code);
    if (found == lines->linesByCode.end() || found->second.size() != 2) return 0;
    const auto line = [&](uint32_t index) {
        return RvcFeatureLineReference{
            .address = {.code = code, .line = index}, .isReversed = index == 1, .fromStart = true, .toEnd = true};
    };
    return addSurfaceMask(surface, {.name = name, .flags = Mask::outside, .references = {line(0), line(1)}});
}

bool RvcDbCorridor::addPickedFeatureLineToMask(std::string_view surface, uint32_t index, int64_t marker,
                                               const CxGePoint2d& pick) {
    const Mask* mask = surfaceMaskAt(surface, index);
    auto reference = pickedLine(*this, marker);
    const auto* line = reference ? getFeatureLine(reference->address) : nullptr;
    if (!mask || !mask->followsLines() || !line || line->points.empty()) return false;
    const auto distanceTo = [&](const RvcCorridorFeatureLine::Point& end) {
        return std::hypot(end.location.x - pick.x, end.location.y - pick.y);
    };
    reference->isReversed = distanceTo(line->points.front()) > distanceTo(line->points.back());
    Mask longer = *mask;
    longer.references.push_back(*reference);
    return replaceSurfaceMask(surface, index, longer);
}

std::string RvcDbCorridor::surfaceMaskDescription(std::string_view surface, uint32_t index) const {
    const Mask* mask = surfaceMaskAt(surface, index);
    if (!mask) return {};
    if (!mask->followsLines()) return resourceText(roadwayAppName(), mask->flags & Mask::isPolygon ? 1303 : 1304);
    std::string text;
    for (const RvcFeatureLineReference& line : mask->references) {
        const std::string name = line.address.code + "(" + std::to_string(line.address.line) + ")";
        text += (text.empty() ? "" : ",") + (line.isReversed ? "[" + name + "]" : name);
    }
    return text;
}

// ---- Slope patterns

const std::vector<Pattern>& RvcDbCorridor::slopePatterns() const { return readable(*this).slopePatterns; }

uint32_t RvcDbCorridor::addSlopePattern(int64_t upper, int64_t lower, CxDbObjectId style) {
    const auto above = pickedLine(*this, upper), below = pickedLine(*this, lower);
    if (above && below) {
        recordChange(ChangeCode::slopePatternAdded);
        imp().slopePatterns.push_back({.upper = *above, .lower = *below, .styleId = style});
    }
    return static_cast<uint32_t>(slopePatterns().size());
}

bool RvcDbCorridor::replaceSlopePattern(uint32_t index, const Pattern& pattern) {
    if (index >= slopePatterns().size()) return false;
    recordChange(ChangeCode::slopePatternReplaced);
    imp().slopePatterns[index] = pattern;
    return true;
}

bool RvcDbCorridor::removeSlopePattern(uint32_t index) {
    if (index >= slopePatterns().size()) return false;
    recordChange(ChangeCode::slopePatternRemoved);
    imp().slopePatterns.erase(imp().slopePatterns.begin() + index);
    return true;
}
