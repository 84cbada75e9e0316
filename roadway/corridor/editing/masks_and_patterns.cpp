// Changing what cuts the surfaces of a corridor, and the patterns on its slopes.

#include "roadway/common/texts.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

namespace {

using References = std::vector<RvcFeatureLineReference>;

// The whole list is returned, not the single mask, because removeSurfaceMask has to erase from it.
// Both the surface name and the index are left to surfaceMaskAt to check; the iterator from find
// is dereferenced only after that check has passed. Null means that there is no such mask.
std::vector<SurfaceMask>* masksOf(RvcDbCorridor& corridor, std::string_view surface, uint32_t mask) {
    return corridor.surfaceMaskAt(surface, mask) ? &corridor.imp().surfaceMasks.find(surface)->second : nullptr;
}

/// Edits a mask. False: there is no such mask, or `edit` finds nothing to edit.
template <class Edit>
bool editMask(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, ChangeCode change, Edit edit) {
    std::vector<SurfaceMask>* masks = masksOf(corridor, surface, index);
    if (!masks) return false;
    SurfaceMask& mask = (*masks)[index];
    // The edit works on a copy, so an edit that gives up, or that ends where it began, leaves the
    // stored mask untouched and nothing recorded.
    SurfaceMask edited = mask;
    if (!edit(edited)) return false;
    // Storing what is already there is a success without a recorded change: naming a mask "A" that
    // is called "A" returns true and stops here.
    if (edited == mask) return true;
    // The change is recorded while the stored mask still has its old content, and only then is the
    // mask overwritten. Removal and the slope pattern edits below keep the same order.
    corridor.recordChange(change);
    mask = std::move(edited);
    return true;
}

// Sets one member, chosen by a pointer to member, through editMask, so the simple setters share
// its lookup and its comparison with the old value. The callback always reports success, hence
// false can only mean that the mask does not exist. V is deduced from both `field` and `value`, so
// the two must have exactly the same type.
template <class V>
bool storeInMask(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, ChangeCode change,
                 V SurfaceMask::*field, const V& value) {
    return editMask(corridor, surface, index, change, [&](SurfaceMask& mask) {
        mask.*field = value;
        return true;
    });
}

/// Edits the lines that a mask follows. False also when it follows none.
template <class Edit>
bool editLines(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, ChangeCode change, Edit edit) {
    // followsLines is asked first, so `edit` never runs on the references of a mask that is
    // defined in another way.
    return editMask(corridor, surface, index, change,
                    [&](SurfaceMask& mask) { return mask.followsLines() && edit(mask.references); });
}

// Narrows editLines to one reference, addressed by its position in the list and not by its feature
// line. With two references, places 0 and 1 are edited, while place 2 gives false without a call
// of `edit`.
template <class Edit>
bool editLine(RvcDbCorridor& corridor, std::string_view surface, uint32_t index, uint32_t place, ChangeCode change,
              Edit edit) {
    return editLines(corridor, surface, index, change, [&](References& lines) {
        if (place < lines.size()) edit(lines[place]);
        return place < lines.size();
    });
}

// Works like editMask: change a copy, compare, record, store. The callback returns nothing here,
// so false has one meaning, an index beyond the last pattern.
template <class Edit> bool editPattern(RvcDbCorridor& corridor, uint32_t index, ChangeCode change, Edit edit) {
    if (index >= corridor.slopePatterns().size()) return false;
    SlopePattern& pattern = corridor.imp().slopePatterns[index];
    SlopePattern edited = pattern;
    edit(edited);
    if (edited == pattern) return true;
    corridor.recordChange(change);
    pattern = std::move(edited);
    return true;
}

} // namespace

// Takes the first match in the order of baselines and their regions. An empty optional means that
// no region's assembly data has the guid, which differs from a match whose name is empty.
std::optional<std::string> RvcDbCorridor::findAssemblyOffsetNameByGuid(const Guid& guid) const {
    for (const auto& baseline : readable(*this).baselines)
        for (const auto& region : baseline.regions)
            if (const auto* offset = region.assemblyData.getOffsetBaselineByGuid(guid)) return offset->name;
    return {};
}

// ---- Masks

bool RvcDbCorridor::replaceSurfaceMask(std::string_view surface, uint32_t index, const SurfaceMask& mask) {
    return editMask(*this, surface, index, ChangeCode::maskReplaced, [&](SurfaceMask& edited) {
        // Name, flags and references are all overwritten at once. The comparison in editMask still
        // applies, so replacing a mask with an equal one records nothing.
        edited = mask;
        return true;
    });
}
bool RvcDbCorridor::setSurfaceMaskName(std::string_view surface, uint32_t index, const std::string& name) {
    return storeInMask(*this, surface, index, ChangeCode::maskName, &SurfaceMask::name, name);
}
bool RvcDbCorridor::setSurfaceMaskDescription(std::string_view surface, uint32_t index, const std::string& text) {
    return storeInMask(*this, surface, index, ChangeCode::maskDescription, &SurfaceMask::description, text);
}
bool RvcDbCorridor::setSurfaceMaskRenderMaterialId(std::string_view surface, uint32_t index, CxDbObjectId material) {
    return storeInMask(*this, surface, index, ChangeCode::maskMaterial, &SurfaceMask::renderMaterialId, material);
}
bool RvcDbCorridor::setSurfaceMaskKind(std::string_view surface, uint32_t index, uint32_t flags) {
    // The flags are replaced as a whole, not combined with the old ones. A caller that wants to
    // add one flag has to pass those already set along with it.
    return storeInMask(*this, surface, index, ChangeCode::maskFlags, &SurfaceMask::flags, flags);
}

bool RvcDbCorridor::addSurfaceMaskReference(std::string_view surface, uint32_t index,
                                            const RvcFeatureLineReference& line) {
    return editLines(*this, surface, index, ChangeCode::maskReplaced, [&](References& lines) {
        // The address is not looked up first, so a feature line can be referred to more than once,
        // for example with different spans.
        lines.push_back(line);
        return true;
    });
}

bool RvcDbCorridor::removeSurfaceMaskReference(std::string_view surface, uint32_t index,
                                               const FeatureLineAddress& line) {
    return editLines(*this, surface, index, ChangeCode::maskLineRemoved, [&](References& lines) {
        // Only the address is compared; span and direction of the reference play no part. If
        // several references share the address, the first one goes.
        const auto found = std::ranges::find(lines, line, &RvcFeatureLineReference::address);
        if (found == lines.end()) return false;
        lines.erase(found);
        return true;
    });
}

bool RvcDbCorridor::swapSurfaceMaskReferences(std::string_view surface, uint32_t index, uint32_t place,
                                              uint32_t other) {
    return editLines(*this, surface, index, ChangeCode::maskLinesSwapped, [&](References& lines) {
        // Testing the larger place covers both. With three lines, 0 and 2 are swapped, but 0 and 3
        // are refused, and so are 1 and 1, because swapping a line with itself changes nothing.
        if (place == other || std::max(place, other) >= lines.size()) return false;
        std::swap(lines[place], lines[other]);
        return true;
    });
}

bool RvcDbCorridor::setSurfaceMaskReferenceStart(std::string_view surface, uint32_t index, uint32_t place,
                                                 bool fromStart, double station) {
    // Flag and station are set in one edit, so a single recorded change covers both. The station
    // is stored even if `fromStart` is true.
    return editLine(*this, surface, index, place, ChangeCode::maskLineStart, [&](RvcFeatureLineReference& line) {
        line.fromStart = fromStart;
        line.span.start = station;
    });
}

bool RvcDbCorridor::setSurfaceMaskReferenceEnd(std::string_view surface, uint32_t index, uint32_t place, bool toEnd,
                                               double station) {
    return editLine(*this, surface, index, place, ChangeCode::maskLineEnd, [&](RvcFeatureLineReference& line) {
        line.toEnd = toEnd;
        line.span.end = station;
    });
}

bool RvcDbCorridor::setSurfaceMaskReferenceReversed(std::string_view surface, uint32_t index, uint32_t place,
                                                    bool isReversed) {
    return editLine(*this, surface, index, place, ChangeCode::maskLineDirection,
                    [&](RvcFeatureLineReference& line) { line.isReversed = isReversed; });
}

bool RvcDbCorridor::removeSurfaceMask(std::string_view surface, uint32_t index) {
    std::vector<SurfaceMask>* masks = masksOf(*this, surface, index);
    if (!masks) return false;
    recordChange(ChangeCode::maskRemoved);
    // Masks behind the erased one move down by one, so indexes held for them no longer fit. After
    // removing 1 from masks 0 to 3, the former 2 and 3 are 1 and 2.
    masks->erase(masks->begin() + index);
    return true;
}

uint32_t RvcDbCorridor::addSurfaceMaskFromFeatureLineCode(const std::string& surface, const std::string& name,
                                                          const std::string& code) {
    const auto* lines = getFeatureLines(0, {});
    if (!isSingleBaselineWithoutOffsets(true) || !lines) return 0;
    const auto found = lines->linesByCode.find(code);
    // Two lines form the two sides of the outline. A code with one line or with three adds no mask
    // and gives 0.
    if (found == lines->linesByCode.end() || found->second.size() != 2) return 0;
    const auto line = [&](uint32_t index) {
        return RvcFeatureLineReference{
            .address = {.code = code, .line = index}, .isReversed = index == 1, .fromStart = true, .toEnd = true};
    };
    return addSurfaceMask(surface, {.name = name, .flags = SurfaceMask::outside, .references = {line(0), line(1)}});
}

bool RvcDbCorridor::addPickedFeatureLineToMask(std::string_view surface, uint32_t index, int64_t marker,
                                               const CxGePoint2d& pick) {
    auto reference = featureLineReferenceFromMarker(marker);
    const auto* line = reference ? getFeatureLine(reference->address) : nullptr;
    // The points must not be empty, because their front and back are read below.
    if (!line || line->points.empty()) return false;
    const auto distanceTo = [&](const RvcCorridorFeatureLine::Point& end) {
        return std::hypot(end.location.x - pick.x, end.location.y - pick.y);
    };
    // The line is made to begin at the end nearer to the pick, measured in plan. With ends at (0,
    // 0) and (100, 0), a pick at (90, 5) is about 90.1 from the first and 11.2 from the last, so
    // the line is reversed. Equal distances leave it as it is.
    reference->isReversed = distanceTo(line->points.front()) > distanceTo(line->points.back());
    return addSurfaceMaskReference(surface, index, *reference);
}

std::string RvcDbCorridor::surfaceMaskDescription(std::string_view surface, uint32_t index) const {
    const SurfaceMask* mask = surfaceMaskAt(surface, index);
    if (!mask) return {};
    if (!mask->followsLines()) return roadwayText(mask->flags & SurfaceMask::isPolygon ? 1303 : 1304);
    std::string text;
    for (const RvcFeatureLineReference& line : mask->references) {
        const std::string name = line.address.code + "(" + std::to_string(line.address.line) + ")";
        text += (text.empty() ? "" : ",") + (line.isReversed ? "[" + name + "]" : name);
    }
    return text;
}

// ---- Slope patterns

const std::vector<SlopePattern>& RvcDbCorridor::slopePatterns() const { return readable(*this).slopePatterns; }

// The result is the number of patterns after the call, not an index. Both markers must stand for
// feature lines, otherwise nothing is recorded or added: with two patterns present, the call
// returns 3 on success and 2 if a marker does not fit.
uint32_t RvcDbCorridor::addSlopePattern(int64_t upper, int64_t lower, CxDbObjectId style) {
    const auto above = featureLineReferenceFromMarker(upper), below = featureLineReferenceFromMarker(lower);
    if (above && below) {
        recordChange(ChangeCode::slopePatternAdded);
        imp().slopePatterns.push_back({.upper = *above, .lower = *below, .styleId = style});
    }
    return static_cast<uint32_t>(slopePatterns().size());
}

bool RvcDbCorridor::replaceSlopePattern(uint32_t index, const SlopePattern& pattern) {
    return editPattern(*this, index, ChangeCode::slopePatternReplaced, [&](SlopePattern& edited) { edited = pattern; });
}

bool RvcDbCorridor::setSlopePatternStyleId(uint32_t index, CxDbObjectId style) {
    return editPattern(*this, index, ChangeCode::slopePatternReplaced,
                       [&](SlopePattern& edited) { edited.styleId = style; });
}

bool RvcDbCorridor::setSlopePatternStart(uint32_t index, bool fromStart, double station) {
    return editPattern(*this, index, ChangeCode::slopePatternStart, [&](SlopePattern& edited) {
        edited.fromStart = fromStart;
        edited.span.start = station;
    });
}

bool RvcDbCorridor::setSlopePatternEnd(uint32_t index, bool toEnd, double station) {
    return editPattern(*this, index, ChangeCode::slopePatternEnd, [&](SlopePattern& edited) {
        edited.toEnd = toEnd;
        edited.span.end = station;
    });
}

bool RvcDbCorridor::removeSlopePattern(uint32_t index) {
    if (index >= slopePatterns().size()) return false;
    recordChange(ChangeCode::slopePatternRemoved);
    // Later patterns move down by one, so their old indexes become invalid.
    imp().slopePatterns.erase(imp().slopePatterns.begin() + index);
    return true;
}
