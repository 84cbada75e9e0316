// Tells the surfaces of a corridor in the drawing whether what they are made from has changed.
#include "platform/alignments/alignment.h"
#include "platform/common/signature.h"
#include "platform/framework/drawing_data.h"
#include "platform/geometry/polygon.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/road_changes.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

namespace {

/// Tells which elements carry one of some codes.
class CodeTest {
public:
    explicit CodeTest(const CorridorSurface::Codes& codes) : codes_(codes) {}
    bool operator()(const CodeList& list) {
        const auto [known, isNew] = known_.try_emplace(list);
        if (isNew) known->second = std::ranges::any_of(list, [&](auto& code) { return codes_.contains(code); });
        return known->second;
    }

private:
    const CorridorSurface::Codes& codes_;
    std::unordered_map<CodeList, bool> known_;
};

class Inputs {
public:
    explicit Inputs(const CorridorSurface& surface)
        : surface_(surface),
          hasLinkCode_(surface.linkCodes),
          hasPointCode_(surface.pointCodes) {}

    void addSections(const CorridorBaseline& baseline) {
        if (surface_.linkCodes.empty() && surface_.pointCodes.empty()) return;
        for (SectionWalk walk(baseline); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection())
                addPoints(*section);
        for (const auto& [code, isBreakline] : surface_.linkCodes) {
            signature_.add(code);
            signature_.add(int32_t{isBreakline});
        }
        // The points may be those of the links, but they come first then, and where several triangulations are as good
        // as each other that decides.
        for (const auto& [code, option] : surface_.pointCodes)
            signature_.add(code);
        signature_.addCount(static_cast<uint32_t>(surface_.linkMergeMode));
    }

    void addFeatureLines(const CorridorBaseline& baseline) {
        for (const auto& [code, option] : surface_.featureLineCodes)
            for (const auto& lines : baseline.featureLines)
                if (const auto ofCode = lines.linesByCode.find(code); ofCode != lines.linesByCode.end())
                    for (const RvcCorridorFeatureLine& line : ofCode->second)
                        for (const auto& point : line.points) {
                            signature_.add(point.location);
                            signature_.add(int32_t{point.endsPiece});
                        }
    }

    void addMask(const RvcImpCorridor& corridor, const SurfaceMask& mask) {
        if (mask.flags & SurfaceMask::notApplied) return;
        const auto flags = static_cast<int32_t>(mask.flags);
        const MaskArea area = corridor.maskArea(mask);
        if (area.isUnited) {
            signature_.add(flags);
            for (const CxGePoint3dArray& polygon : area.polygons)
                for (const CxGePoint3d& point : polygon)
                    signature_.add(point);
            return;
        }
        for (const CxGePoint3dArray& polygon : area.polygons) {
            if (!RvcGeUtils::isSimplePolygon(RvcGeUtils::inPlan(polygon))) continue;
            signature_.add(polygon);
            signature_.add(flags);
        }
    }

    uint64_t signature() const { return signature_.value(); }

private:
    void addPoints(const PlacedSection& section) {
        const auto& points = section.data->points();
        counts_.assign(points.size(), false);
        for (const RvcSubassemblyLinkData& link : section.data->links())
            if (hasLinkCode_(link.codes))
                for (const uint32_t point : link.pointIndices)
                    if (point < points.size()) counts_[point] = true;
        for (size_t i = 0; i < points.size(); ++i)
            if (counts_[i] || hasPointCode_(points[i].codes)) signature_.add(section.locationOf(points[i]));
    }

    const CorridorSurface& surface_;
    CodeTest hasLinkCode_, hasPointCode_;
    std::vector<bool> counts_; // the points of one section that the surface takes
    RvcSignature signature_{RvcSignature::forSurfaces};
};

} // namespace

uint64_t RvcImpCorridor::computeSurfaceSourceSignature(const CorridorSurface& surface) const {
    Inputs inputs(surface);
    for (const CorridorBaseline& baseline : baselines) {
        inputs.addSections(baseline);
        inputs.addFeatureLines(baseline);
    }
    if (const auto masks = surfaceMasks.find(surface.name); masks != surfaceMasks.end())
        for (const SurfaceMask& mask : masks->second)
            inputs.addMask(*this, mask);
    return inputs.signature();
}

namespace {

/// The latest signatures of surfaces. Each of thousands of sample lines asks for them.
struct KnownSignatures {
    struct Signature {
        std::optional<uint64_t> changes; // of roads, when the rest was found; none: in the middle of a change
        size_t settings = 0;
        bool isWaiting = false, isComputed = false;
        uint64_t basis = 0, value = 0;
        /// Settings and signature as they were when the corridor was last up to date.
        std::optional<std::pair<size_t, uint64_t>> built;
    };
    std::map<std::pair<CxDbObjectId, Guid>, Signature> bySurface;
};

/// A number that stands for the codes and masks of a surface.
size_t settingsOf(const RvcImpCorridor& corridor, const CorridorSurface& surface) {
    std::string settings;
    FieldList file(settings, FilerKind::undo);
    file.value(surface);
    if (const auto masks = corridor.surfaceMasks.find(surface.name); masks != corridor.surfaceMasks.end())
        file.value(masks->second);
    return std::hash<std::string>()(settings);
}

} // namespace

uint64_t RvcImpCorridor::placedResultsSignature() const {
    uint64_t basis = 0;
    const auto add = [&](uint64_t number) { basis = combinedRevision(basis, number); };
    const auto addLines = [&](CxDbObjectId alignmentId, CxDbObjectId profileId) {
        if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read))
            add(alignment->fingerprint(everywhere.start, everywhere.end));
        if (const auto profile = open<RvcDbVAlignment>(profileId, Access::read))
            add(profile->fingerprint(everywhere.start, everywhere.end));
    };
    const auto addSpan = [&](const StationSpan& span) {
        add(std::bit_cast<uint64_t>(span.start));
        add(std::bit_cast<uint64_t>(span.end));
    };
    for (const CorridorBaseline& baseline : baselines) {
        addLines(baseline.alignmentId, baseline.profileId);
        std::ranges::for_each(baseline.regionRanges(), addSpan); // outlines end there
        std::ranges::for_each(baseline.linesBuiltFrom, add);
        for (const CorridorRegion& region : baseline.regions) {
            add(region.stamp());
            add(baseline.showsResultsOf(region));
            for (const OffsetBaseline& offset : region.offsetBaselines) {
                addLines(offset.offsetAlignmentId, offset.offsetProfileId);
                addSpan({offset.range.start(), offset.range.end()});
            }
        }
    }
    return basis;
}

std::optional<uint64_t> RvcImpCorridor::computeSurfaceSourceSignatureByGuid(const Guid& guid, uint64_t last) const {
    const auto index = surfaceIndexFromGuid(guid);
    if (!index || !database()) return {};
    auto& known = drawingData<KnownSignatures>(*database()).bySurface[{entity()->objectId(), guid}];
    const CorridorSurface& surface = surfaceDefinitions[*index];
    const std::optional changes = entity()->isOpenForWrite() ? std::nullopt : std::optional(changesOfRoads());
    if (!changes || known.changes != changes) {
        known.changes = changes;
        known.settings = settingsOf(*this, surface);
        known.isWaiting = buildState() != BuildState::upToDate;
        known.isComputed = false;
    }
    if (known.isWaiting && last != 0) {
        if (!known.built) known.built = {known.settings, last};
        if (known.built == std::pair(known.settings, last)) return last;
    }
    if (known.isComputed) return known.value;
    if (!std::ranges::all_of(baselines, &CorridorBaseline::canPlaceResults)) return {};
    // This number stands for all that the signature is computed from, without a look at any cross-section.
    const uint64_t basis = combinedRevision(known.settings, placedResultsSignature());
    if (known.basis != basis) known.value = computeSurfaceSourceSignature(surface);
    known.basis = basis;
    known.isComputed = true;
    if (!known.isWaiting) known.built = {known.settings, known.value};
    return known.value;
}
