// Tells the surfaces of a corridor in the drawing whether what they are made from has changed.
#include "platform/alignments/alignment.h"
#include "platform/common/signature.h"
#include "platform/framework/drawing_data.h"
#include "platform/geometry/polygon.h"
#include "platform/hooks/corridor_surface_revision.h"
#include "platform/host/db/field_list.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/features/line_build.h"
#include "roadway/corridor/features/mask_runs.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/road_changes.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "roadway/sections/code_test.h"

#include <algorithm>
#include <bit>
#include <ranges>
#include <set>
#include <string>

RvcSignature signatureOfCodes(const CorridorSurface& surface) {
    RvcSignature signature(RvcSignature::forSurfaces);
    for (const auto* codes : {&surface.linkCodes, &surface.pointCodes, &surface.featureLineCodes}) {
        signature.addCount(static_cast<uint32_t>(codes->size()));
        for (const auto& [code, option] : *codes) {
            signature.add(code);
            if (codes == &surface.linkCodes) signature.add(int32_t{option});
        }
    }
    signature.addCount(static_cast<uint32_t>(surface.linkMergeMode));
    return signature;
}

namespace {

/// A number for where an alignment runs, and how high, to the last digit: drawings keep signatures of the places that
/// follow from it, and compare them with those of places that are computed anew.
uint64_t courseOf(CxDbObjectId alignmentId, CxDbObjectId profileId) {
    std::string course;
    FieldList file(course, FilerKind::copy);
    if (const auto alignment = open<RvcDbAlignment>(alignmentId, Access::read)) {
        AlignmentPath path = alignment->curve().path();
        file.value(path);
    }
    if (const auto profile = open<RvcDbVAlignment>(profileId, Access::read)) {
        std::vector<ProfilePoint> points = profile->points();
        file.list(points);
    }
    RvcSignature signature;
    signature.add(course);
    return signature.value();
}

/// A number for the codes of links and points that a surface takes.
uint64_t codesOf(const CorridorSurface& surface) {
    RvcSignature signature;
    for (const auto* codes : {&surface.linkCodes, &surface.pointCodes}) {
        signature.addCount(static_cast<uint32_t>(codes->size()));
        for (const auto& [code, option] : *codes)
            signature.add(code);
    }
    return signature.value();
}

class Inputs {
public:
    explicit Inputs(const CorridorSurface& surface)
        : surface_(surface),
          hasLinkCode_(namesOf(surface.linkCodes)),
          hasPointCode_(namesOf(surface.pointCodes)) {}

    void addSections(const CorridorBaseline& baseline) {
        if (surface_.linkCodes.empty() && surface_.pointCodes.empty()) return;
        const uint64_t basis = combinedRevision(codesOf(surface_), courseOf(baseline.alignmentId, baseline.profileId));
        for (const uint32_t region : baseline.regionsByStation())
            if (baseline.showsResultsOf(baseline.regions[region]))
                for (const CxGePoint3d& point : pointsOf(baseline, region, basis))
                    signature_.add(point);
        for (const auto& [code, isBreakline] : surface_.linkCodes) {
            signature_.add(code);
            signature_.add(int32_t{isBreakline});
        }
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

    const RvcSignature& signature() const { return signature_; }

private:
    static std::set<std::string> namesOf(const CorridorSurface::Codes& codes) {
        const auto names = std::views::keys(codes);
        return {names.begin(), names.end()};
    }

    /// Gives the points of one region. Nearly all regions of a long road still have those of the last time.
    const CxGePoint3dArray& pointsOf(const CorridorBaseline& baseline, uint32_t place, uint64_t basis) {
        const CorridorRegion& region = baseline.regions[place];
        for (const OffsetBaseline& offset : region.offsetBaselines)
            basis = combinedRevision(basis, courseOf(offset.offsetAlignmentId, offset.offsetProfileId));
        auto& [knownBasis, known] = region.findings().surfacePoints[surface_.guid];
        if (known && knownBasis == basis) return *known;
        CxGePoint3dArray points;
        for (SectionWalk walk(baseline, place); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection())
                addPoints(*section, points);
        known = std::make_shared<const CxGePoint3dArray>(std::move(points));
        knownBasis = basis;
        return *known;
    }

    void addPoints(const PlacedSection& section, CxGePoint3dArray& all) {
        const auto& points = section.data->points();
        counts_.assign(points.size(), false);
        for (const RvcSubassemblyLinkData& link : section.data->links())
            if (hasLinkCode_(link.codes))
                for (const uint32_t point : link.pointIndices)
                    if (point < points.size()) counts_[point] = true;
        for (size_t i = 0; i < points.size(); ++i)
            if (counts_[i] || hasPointCode_(points[i].codes)) all.push_back(section.locationOf(points[i]));
    }

    const CorridorSurface& surface_;
    CodeTest hasLinkCode_, hasPointCode_;
    std::vector<bool> counts_; // the points of one section that the surface takes
    RvcSignature signature_{RvcSignature::forSurfaces};
};

/// Adds the ground that a mask encloses.
void addArea(RvcSignature& signature, const MaskArea& area, const SurfaceMask& mask) {
    const auto flags = static_cast<int32_t>(mask.flags);
    if (area.outline) signature.add(*area.outline);
    if (area.outline || mask.kind() == SurfaceMask::Kind::corridorExtents) signature.add(flags);
    for (const RvcGeUtils::Outline& outline : area.ground)
        for (const CxGePoint2d& point : outline)
            signature.add(CxGePoint3d{point.x, point.y, 0});
}

/// Adds the masks of a surface that it heeds: holes by their numbers, others by a function.
template <class Add>
void addMasks(RvcSignature& signature, const RvcImpCorridor& corridor, const CorridorSurface& surface, Add addOther) {
    for (const MaskRun& run : runsOfMasks(corridor, surface)) {
        if (!run.number.isOfNothing()) signature.addSignature(run.number.value);
        if (run.other) addOther(*run.other);
    }
}

/// What was last found out about each surface. Each of thousands of sample lines asks for it.
struct KnownSurfaces {
    struct Known {
        std::optional<uint64_t> changes; // of roads, when the rest was found; none: in the middle of a change
        uint64_t definition = 0;
        bool isOutOfDate = false, isWaiting = false; // the corridor, and the surface for its rebuild
        std::optional<uint64_t> results;             // none: nobody has needed them
    };
    std::map<std::pair<CxDbObjectId, Guid>, Known> bySurface;
    // Signatures of the surfaces, and of their data before masks cut these; with a number for what each follows from
    std::map<std::pair<CxDbObjectId, Guid>, std::pair<uint64_t, uint64_t>> signatures;
    std::map<std::pair<CxDbObjectId, Guid>, std::pair<uint64_t, RvcSignature>> ofData;
};

/// A number that stands for the codes and masks of a surface.
uint64_t definitionOf(const RvcImpCorridor& corridor, const CorridorSurface& surface) {
    RvcSignature signature = signatureOfCodes(surface);
    addMasks(signature, corridor, surface, [&](const SurfaceMask& mask) { addMask(signature, mask); });
    return signature.value();
}

} // namespace

uint64_t RvcImpCorridor::surfaceDefinitionsRevision() const {
    uint64_t revision = 1; // also without surfaces never 0
    for (const CorridorSurface& surface : surfaceDefinitions)
        if (surface.keepsSurface) // nobody gets the triangles of others
            revision = combinedRevision(combinedRevision(revision, std::hash<Guid>()(surface.guid)),
                                        definitionOf(*this, surface));
    return revision;
}

uint64_t RvcImpCorridor::surfaceDataRevision(const CorridorSurface& surface) const {
    uint64_t revision = combinedRevision(signatureOfCodes(surface).value(), placedResultsSignature());
    const LineRules rules = lineRulesOf(*this);
    for (const bool option : {rules.convergeAndDiverge, rules.fromOutside, rules.crossBaseline, isCorridorStatic()})
        revision = combinedRevision(revision, option);
    return revision;
}

uint64_t RvcImpCorridor::computeSurfaceSourceSignature(const CorridorSurface& surface) const {
    auto& [revision, ofData] = drawingData<KnownSurfaces>(*database()).ofData[{entity()->objectId(), surface.guid}];
    if (const uint64_t now = surfaceDataRevision(surface); revision != now) {
        Inputs inputs(surface);
        for (const CorridorBaseline& baseline : baselines) {
            inputs.addSections(baseline);
            inputs.addFeatureLines(baseline);
        }
        ofData = inputs.signature();
        revision = now;
    }
    RvcSignature signature = ofData;
    addMasks(signature, *this, surface, [&](const SurfaceMask& mask) { addArea(signature, maskArea(mask), mask); });
    return signature.value();
}

std::vector<uint64_t> RvcImpCorridor::placedResultsByRegion(const CorridorBaseline& baseline) {
    const uint64_t course = courseOf(baseline.alignmentId, baseline.profileId);
    const std::vector<RegionRange> ranges = baseline.regionRanges();
    std::vector<uint64_t> numbers;
    for (size_t i = 0; i < ranges.size(); ++i) {
        uint64_t number = course;
        const auto add = [&](uint64_t part) { number = combinedRevision(number, part); };
        const auto addSpan = [&](const StationSpan& span) {
            add(std::bit_cast<uint64_t>(span.start));
            add(std::bit_cast<uint64_t>(span.end));
        };
        const CorridorRegion& region = baseline.regions[i];
        addSpan(ranges[i]); // outlines end there
        add(region.stamp());
        add(baseline.showsResultsOf(region));
        for (const OffsetBaseline& offset : region.offsetBaselines) {
            add(courseOf(offset.offsetAlignmentId, offset.offsetProfileId));
            addSpan(offset.range.span());
        }
        numbers.push_back(number);
    }
    return numbers;
}

uint64_t RvcImpCorridor::placedResultsSignature() const {
    uint64_t all = 0;
    const auto add = [&](uint64_t number) { all = combinedRevision(all, number); };
    for (const CorridorBaseline& baseline : baselines) {
        std::ranges::for_each(baseline.linesBuiltFrom, add);
        std::ranges::for_each(placedResultsByRegion(baseline), add);
    }
    return all;
}

bool RvcImpCorridor::updateSurfaceRevision(const Guid& guid, CorridorSurfaceRevision& made) const {
    const auto index = surfaceIndexFromGuid(guid);
    if (!index || !database()) return false;
    const CorridorSurface& surface = surfaceDefinitions[*index];
    const std::pair key(entity()->objectId(), guid);
    auto& all = drawingData<KnownSurfaces>(*database());
    KnownSurfaces::Known& known = all.bySurface[key];
    const std::optional changes = entity()->isOpenForWrite() ? std::nullopt : std::optional(changesOfRoads());
    if (!changes || known.changes != changes) {
        const bool isOutOfDate = buildState() != BuildState::upToDate;
        known = {
            changes, definitionOf(*this, surface), isOutOfDate, isOutOfDate && !owningCorridor()->isLeftAsBuilt(), {}};
    }

    const bool isSameSurface = made.definition == known.definition;
    if (known.isWaiting && made.results != 0 && isSameSurface) return true;
    if (!known.results) {
        if (!std::ranges::all_of(baselines, &CorridorBaseline::canPlaceResults)) return false;
        const uint64_t basis = combinedRevision(known.definition, placedResultsSignature());
        auto& [lastBasis, signature] = all.signatures[key];
        if (lastBasis != basis) signature = computeSurfaceSourceSignature(surface);
        lastBasis = basis;
        // Old results may lie between new ends of their regions, which a signature does not tell: what is made from
        // them is made again as soon as these are others, or the corridor is up to date, be it because of undo.
        known.results = known.isOutOfDate ? combinedRevision(signature, basis) : signature;
    }
    if (made.results != *known.results || !isSameSurface) made = {known.definition, *known.results};
    return true;
}

std::optional<uint64_t> RvcImpCorridor::computeSurfaceSourceSignatureByGuid(const Guid& guid) const {
    const auto index = surfaceIndexFromGuid(guid);
    if (!index || !database()) return {};
    return computeSurfaceSourceSignature(surfaceDefinitions[*index]);
}
