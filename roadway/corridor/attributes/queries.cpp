/*
 * Answers questions about corridors from their stored records, without changing them: which
 * corridors use an assembly, where an alignment is used and at which stations, how much parameters
 * vary, and which point codes lie at a place. The search mostly runs from baselines down to
 * regions, and where needed on to offset baselines or sections. Results are returned as copies. No
 * query leaves anything behind for another, so they can be called in any order.
 */
#include "roadway/corridor/attributes/queries.h"

#include "platform/attributes/attribute.h"
#include "platform/common/text.h"
#include "platform/entities/references.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/corridor/model/region_queries.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/corridor/model/surface_definitions.h"

#include <algorithm>

std::set<CxDbObjectId> findCorridorsUsingAssemblies(const std::set<CxDbObjectId>& assemblies, CxDbDatabase* database,
                                                    CxDbObjectId except) {
    std::set<CxDbObjectId> corridors;
    if (assemblies.empty()) return corridors;
    const auto appliesOne = [&](const CorridorBaseline& baseline) {
        return std::ranges::any_of(baseline.regions,
                                   [&](auto& region) { return assemblies.contains(region.assemblyId); });
    };
    // The fallback takes the drawing of the first assembly, which the early return for an empty
    // set makes possible; assemblies of several drawings are therefore searched for in that one
    // drawing only.
    for (const CxDbObjectId id : RvcDbCorridor::getAllCorridorIds(database ? database : assemblies.begin()->database()))
        if (const auto corridor = open<RvcDbCorridor>(id, Access::read);
            corridor && id != except && std::ranges::any_of(corridor->imp().baselines, appliesOne))
            corridors.insert(id);
    return corridors;
}

std::vector<uint32_t> baselinesWithAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment) {
    std::vector<uint32_t> places;
    // A baseline whose alignment is not set holds a null id too, and would otherwise match.
    if (alignment.isNull()) return places;
    const auto& baselines = readable(corridor).baselines;
    for (uint32_t i = 0; i < baselines.size(); ++i)
        if (baselines[i].alignmentId == alignment) places.push_back(i);
    return places;
}

bool usesAlignment(const RvcDbCorridor& corridor, CxDbObjectId alignment) {
    if (alignment.isNull()) return false;
    const auto isBeside = [&](const CorridorRegion& region) {
        return std::ranges::find(region.offsetBaselines, alignment, &OffsetBaseline::offsetAlignmentId) !=
               region.offsetBaselines.end();
    };
    return std::ranges::any_of(readable(corridor).baselines, [&](const CorridorBaseline& baseline) {
        return baseline.alignmentId == alignment || std::ranges::any_of(baseline.regions, isBeside);
    });
}

std::set<double> collectAlignmentStations(const RvcDbCorridor& corridor, CxDbObjectId alignment,
                                          const StationSpan& limits) {
    std::set<double> stations;
    // The corridor stores ids of its own drawing, so an id from another one is first exchanged for
    // its counterpart here; otherwise no comparison below could match.
    if (corridor.database() && alignment.database() != corridor.database())
        alignment = counterpart(alignment, *corridor.database());
    const auto add = [&](double station) {
        // Both ends count: limits of 100 to 200 keep 100 and 200.
        if (station >= limits.start && station <= limits.end) stations.insert(station);
    };
    for (uint32_t baseline = 0; baseline < corridor.baselineCount(); ++baseline) {
        if (corridor.baselineAlignmentId(baseline) == alignment)
            std::ranges::for_each(*corridor.baselineStations(baseline), add);
        // Each pair is a station of the baseline and the one beside it on `alignment`. Results are
        // stations of `alignment`, so of 100 and 103.2 the second is tested and kept.
        for (const auto& [station, beside] : corridor.collectOffsetBaselineStationPairs(baseline, alignment))
            add(beside);
    }
    return stations;
}

std::optional<std::string> findOffsetBaselineNameByAlignment(const RvcDbCorridor& corridor, uint32_t baseline,
                                                             CxDbObjectId alignment) {
    for (uint32_t region = 0; region < corridor.regionCount(baseline).value_or(0); ++region)
        if (auto name = findRegionOffsetBaselineNameByAlignment(corridor, baseline, region, alignment)) return name;
    return {};
}

bool isSurfaceFeatureLineCode(const RvcDbCorridor& corridor, std::string_view code) {
    return std::ranges::any_of(corridor.surfaces(),
                               [&](const CorridorSurface& surface) { return surface.featureLineCodes.contains(code); });
}

std::vector<std::string> getPairedFeatureLineCodes(const RvcDbCorridor& corridor, uint32_t baseline) {
    std::vector<std::string> codes;
    const CorridorBaseline* record = readable(corridor).baselineAt(baseline);
    if (!record) return codes;
    // A pair is exactly two lines of one code along the baseline itself, as with an edge on either
    // side; a code with one or three lines is left out.
    for (const BaselineFeatureLines& lines : record->featureLines)
        for (const auto& [code, ofCode] : lines.linesByCode)
            if (lines.owner.isMain && ofCode.size() == 2) codes.push_back(code);
    return codes;
}

// ---- How much parameters change

namespace {

/// The values of one column in one region.
class ValueCount {
public:
    /// Adds the parameters of the first of these kinds that the subassembly has any of.
    void add(const RvcSubassemblyData& section, CxDbObjectId subassembly, std::span<const ParamKind> kinds) {
        // The order of `kinds` is a priority: with alignment, profile, surface, a subassembly that
        // has an alignment parameter adds nothing for its profiles.
        for (const ParamKind kind : kinds) {
            RvcVantrelScriptParamMap parameters(*typeOf(kind));
            section.getParams(parameters, kind, RvcSubassemblyData::ParamSource::merged);
            if (parameters.isEmpty()) continue;
            for (auto [name, value] : parameters.values()) {
                ++all_;
                // Works on a copy, so the section keeps its flag. It must be cleared before the
                // search, or the same value given in two ways would count as two.
                value.isDriven = false; // who gave it makes no difference
                std::vector<RvcVantrelParamValue>& known = different_[{subassembly, name}];
                if (std::ranges::find(known, value) == known.end()) known.push_back(value);
            }
            return;
        }
    }
    // Different values as a share of all: 10 stations with 3.0 at eight and 3.5 at two give 2 / 10
    // = 0.2. A value that stays the same gives 0.1 there, not 0. No parameters at all give -1,
    // which also avoids a division by zero.
    double ratio() const {
        size_t different = 0;
        for (const auto& [parameter, values] : different_)
            different += values.size();
        return all_ ? static_cast<double>(different) / static_cast<double>(all_) : -1;
    }

private:
    size_t all_ = 0;
    std::map<std::pair<CxDbObjectId, std::string>, std::vector<RvcVantrelParamValue>> different_;
};

ParamVariability variabilityOf(const CorridorRegion& region) {
    using enum ParamKind;
    static const std::vector<ParamKind> kinds[]{{boolean},
                                                {integer},
                                                {real},
                                                {text},
                                                {point},
                                                {alignment, profile, surface},
                                                {offsetTargets, elevationTargets}};
    // Runs parallel to `kinds` and must have as many entries. The last two groups fill 3 and 2
    // columns with one shared ratio, which makes 5 + 3 + 2 = 10 columns.
    constexpr size_t repeats[]{1, 1, 1, 1, 1, 3, 2};
    ParamVariability columns;
    for (size_t i = 0; i < std::size(kinds); ++i) {
        ValueCount count;
        for (const auto& [station, result] : region.stationData())
            for (const auto& [subassembly, section] : result.records())
                count.add(section, subassembly.id(), kinds[i]);
        columns.insert(columns.end(), repeats[i], count.ratio());
    }
    return columns;
}

} // namespace

std::map<std::string, std::map<std::string, ParamVariability>> getParamVariability(const RvcDbCorridor& corridor) {
    std::map<std::string, std::map<std::string, ParamVariability>> all;
    for (const CorridorBaseline& baseline : readable(corridor).baselines) {
        // Of several baselines with one name only the first counts; a baseline without regions
        // still gets an empty entry.
        const auto [entry, isNew] = all.try_emplace(baseline.name);
        for (const CorridorRegion& region : baseline.regions)
            if (isNew) std::ranges::copy(variabilityOf(region), std::back_inserter(entry->second[region.name]));
    }
    return all;
}

// ---- Codes at a place

namespace {

/// The station of the baseline at which an assembly stands at this station of its own alignment, or of one beside it.
std::optional<double> appliedStation(const CorridorBaseline& baseline, const AlignmentLocation& location) {
    // Maps stations of the baseline to stations beside it, and is searched backwards below: with
    // 100 to 103.2 stored, a location at 103.2 gives 100. Stations are compared exactly, so the
    // location has to carry a station as the corridor stores it. If several fit, the lowest wins.
    std::map<double, double> beside;
    for (const CorridorRegion& region : baseline.regions) {
        if (baseline.alignmentId == location.alignment && region.stationSet.contains(location.station))
            return location.station;
        for (const OffsetBaseline& offset : region.offsetBaselines)
            if (offset.offsetAlignmentId == location.alignment)
                beside.insert(offset.stationValues.begin(), offset.stationValues.end());
    }
    // The baseline's own alignment is not looked up among those beside it: a station without an
    // assembly there has no answer.
    if (baseline.alignmentId == location.alignment) return {};
    for (const auto& [station, there] : beside)
        if (there == location.station) return station;
    return {};
}

bool liesAt(const PlacedSection& section, const RvcSubassemblyPointData& point, const AlignmentLocation& location) {
    const auto isSame = [](double a, double b) { return std::abs(a - b) <= pointTolerance(std::max(a, b)); };
    return isSame(section.alignmentOffsetOf(point), location.offset) &&
           isSame(section.locationOf(point).z, location.elevation);
}

} // namespace

std::vector<std::string> getPointCodesAtLocation(const RvcDbCorridor& corridor, const AlignmentLocation& location) {
    std::vector<std::string> codes;
    if (location.alignment.isNull()) return codes;
    for (const CorridorBaseline& baseline : readable(corridor).baselines) {
        const auto station = appliedStation(baseline, location);
        const auto region = station ? baseline.regionIndexAt(*station) : std::nullopt;
        if (!region) continue;
        const bool isMain = baseline.alignmentId == location.alignment;
        for (SectionWalk walk(baseline, *region, {*station, *station}); walk.nextStation();)
            while (const PlacedSection* section = walk.nextSection()) {
                const FeatureLineOwner& owner = walk.lines()[section->line].owner;
                // A section belongs to the baseline or to one of the offset baselines; only those
                // of the location's alignment have offsets that can be compared with it.
                if (owner.isMain != isMain || (!isMain && owner.alignmentId != location.alignment)) continue;
                for (const RvcSubassemblyPointData& point : section->data->points())
                    if (liesAt(*section, point, location))
                        for (const std::string& code : point.codes.names())
                            addOnce(codes, code);
            }
    }
    return codes;
}
