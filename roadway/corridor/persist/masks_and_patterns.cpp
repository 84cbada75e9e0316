// Changing what cuts the surfaces of a corridor, and the patterns on its slopes.

#include "platform/framework/texts.h"
#include "roadway/corridor/features/surface_definitions.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/frame/app.h"

#include <algorithm>

using Mask = RvcImpCorridor::MASK_DEFINITION;
using Pattern = RvcImpCorridor::SLOPEPATTERN_DEFINITION;

namespace {

std::vector<Mask>* masksOf(RvcDbCorridor& corridor, std::string_view surface, uint32_t mask) {
    return corridor.surfaceMaskAt(surface, mask) ? &corridor.imp().surfaceMasks.find(surface)->second : nullptr;
}

/// False: there is no such mask, or `edit` says so.
template <class Edit> bool editMask(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, Edit edit) {
    const Mask* mask = corridor.surfaceMaskAt(surface, index);
    if (!mask) return false;
    Mask edited = *mask;
    return edit(edited) && corridor.replaceSurfaceMask(surface, index, edited);
}

template <class Edit>
bool editReferences(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, Edit edit) {
    return editMask(corridor, surface, index, [&](Mask& mask) { return mask.followsLines() && edit(mask.references); });
}

using References = std::vector<RvcFeatureLineReference>;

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
    if (!mask.cutsLike((*masks)[index])) imp().state = BuildState::outOfDate;
    (*masks)[index] = mask;
    return true;
}

bool RvcDbCorridor::setSurfaceMaskName(std::string_view surface, uint32_t index, const std::string& name) {
    return editMask(*this, surface, index, [&](Mask& mask) { return mask.name = name, true; });
}

bool RvcDbCorridor::setSurfaceMaskDescription(std::string_view surface, uint32_t index,
                                              const std::string& description) {
    return editMask(*this, surface, index, [&](Mask& mask) { return mask.description = description, true; });
}

bool RvcDbCorridor::setSurfaceMaskRenderMaterialId(std::string_view surface, uint32_t index, CxDbObjectId material) {
    return editMask(*this, surface, index, [&](Mask& mask) { return mask.renderMaterialId = material, true; });
}

bool RvcDbCorridor::setSurfaceMaskKind(std::string_view surface, uint32_t index, uint32_t flags) {
    return editMask(*this, surface, index, [&](Mask& mask) { return mask.flags = flags, true; });
}

bool RvcDbCorridor::addSurfaceMaskReference(std::string_view surface, uint32_t index,
                                            const RvcFeatureLineReference& line) {
    return editReferences(*this, surface, index, [&](References& lines) { return lines.push_back(line), true; });
}

bool RvcDbCorridor::setSurfaceMaskReference(std::string_view surface, uint32_t index, uint32_t place,
                                            const RvcFeatureLineReference& line) {
    return editReferences(*this, surface, index, [&](References& lines) {
        if (place < lines.size()) lines[place] = line;
        return place < lines.size();
    });
}

bool RvcDbCorridor::removeSurfaceMaskReference(std::string_view surface, uint32_t index,
                                               const FeatureLineAddress& line) {
    return editReferences(*this, surface, index, [&](References& lines) {
        const auto found = std::ranges::find(lines, line, &RvcFeatureLineReference::address);
        const bool isThere = found != lines.end();
        if (isThere) lines.erase(found);
        return isThere;
    });
}

bool RvcDbCorridor::swapSurfaceMaskReferences(std::string_view surface, uint32_t index, uint32_t place,
                                              uint32_t other) {
    return editReferences(*this, surface, index, [&](References& lines) {
        if (place == other || std::max(place, other) >= lines.size()) return false;
        std::swap(lines[place], lines[other]);
        return true;
    });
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
    auto reference = featureLineReferenceFromMarker(marker);
    const auto* line = reference ? getFeatureLine(reference->address) : nullptr;
    if (!line || line->points.empty()) return false;
    const auto distanceTo = [&](const RvcCorridorFeatureLine::Point& end) {
        return std::hypot(end.location.x - pick.x, end.location.y - pick.y);
    };
    reference->isReversed = distanceTo(line->points.front()) > distanceTo(line->points.back());
    return addSurfaceMaskReference(surface, index, *reference);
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
    const auto above = featureLineReferenceFromMarker(upper), below = featureLineReferenceFromMarker(lower);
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

bool RvcDbCorridor::setSlopePatternStyleId(uint32_t index, CxDbObjectId style) {
    if (index >= slopePatterns().size()) return false;
    Pattern pattern = slopePatterns()[index];
    pattern.styleId = style;
    return replaceSlopePattern(index, pattern);
}

bool RvcDbCorridor::removeSlopePattern(uint32_t index) {
    if (index >= slopePatterns().size()) return false;
    recordChange(ChangeCode::slopePatternRemoved);
    imp().slopePatterns.erase(imp().slopePatterns.begin() + index);
    return true;
}
