#include "roadway/corridor/editing/region_parts.h"

#include "roadway/corridor/editing/junction_notes.h"
#include "roadway/corridor/model/baseline.h"
#include "roadway/corridor/model/corridor.h"

#include <algorithm>
#include <tuple>
#include <vector>

bool isPart(const CorridorRegion& region, const CorridorBaseline& baseline) {
    return !region.partOf.isNull() && std::ranges::any_of(baseline.regions, [&](const CorridorRegion& each) {
        return each.stations.guid == region.partOf;
    });
}

namespace {

/// The parts of a region that others build beyond one of its ends, the nearest one first.
std::vector<uint32_t> partsBeyond(const CorridorBaseline& baseline, const CorridorRegion& whole, RangeEnd which) {
    const Guid& guid = whole.stations.guid;
    if (std::ranges::count(baseline.regions, guid, &CorridorRegion::partOf) == 0) return {};
    std::vector<std::pair<double, uint32_t>> found;
    const StationSpan now = placeOf(whole);
    const double round = roundOf(baseline.alignmentId);
    for (uint32_t r = 0; r < baseline.regions.size(); ++r) {
        if (baseline.regions[r].partOf != guid) continue;
        const StationSpan part = nearestTo(now, placeOf(baseline.regions[r]), round);
        const double apart = part.start + part.end - now.start - now.end;
        if ((which == RangeEnd::end) == (apart >= 0)) found.emplace_back(std::abs(apart), r);
    }
    std::ranges::sort(found);
    std::vector<uint32_t> parts;
    for (const auto& [distance, r] : found)
        parts.push_back(r);
    return parts;
}

/// Makes one region of the parts of another one that lie beyond an end of it: of all, or from one on.
void partAt(RvcDbCorridor& corridor, uint32_t b, uint32_t r, RangeEnd which, std::optional<uint32_t> from = {}) {
    const CorridorBaseline& baseline = std::as_const(corridor).imp().baselines[b];
    const std::vector<uint32_t> parts = partsBeyond(baseline, baseline.regions[r], which);
    if (parts.empty()) return;
    const auto first = from ? std::ranges::find(parts, *from) : parts.begin();
    const auto edit = [&](uint32_t each) -> CorridorRegion& {
        corridor.imp().recordSettings(ChangeCode::regionStart, {b, each});
        return *corridor.imp().editRegion(b, each);
    };
    CorridorRegion &region = edit(r), &made = edit(*first);
    made.partOf = {};
    for (auto each = std::next(first); each != parts.end(); ++each)
        edit(*each).partOf = made.stations.guid;

    const StationSpan next = nearestTo(placeOf(region), placeOf(made), roundOf(baseline.alignmentId));
    if (next.overlaps(placeOf(region))) { // a junction has drawn it past the end of its ring
        const double border = next.at(otherEnd(which));
        moveEnd(corridor, b, r, which, {{}, {}, border, false}, border);
    } else if (auto& end = endOf(region, which), &last = endOf(made, which); end) {
        const auto besideOf = [](const EndAtJunction& each) {
            return each.keptBy.isNull() ? each.junction : each.keptBy;
        };
        const CxDbObjectId beside = besideOf(*end), behind = last ? besideOf(*last) : CxDbObjectId();
        last = end;
        last->keptBy = behind == end->junction ? CxDbObjectId() : behind;
        end = {beside, {}, placeOf(region).at(which), false};
        if (first == parts.begin()) return;
        const CorridorRegion& kept = baseline.regions[*std::prev(first)];
        if (const auto& border = endOf(kept, which)) end = {border->junction, beside, placeOf(kept).at(which), false};
    }
}

/// Whether a region builds a part of another one, and a user has given either of them other settings since.
bool isChangedPart(const CorridorRegion& region, const CorridorBaseline& baseline) {
    const auto settings = [](const CorridorRegion& each) {
        return std::tie(each.assemblyId, static_cast<const RvcRegionFrequency&>(each.stations), each.subassemblyParams,
                        each.targetLayers, each.shown);
    };
    return !region.partOf.isNull() && std::ranges::any_of(baseline.regions, [&](const CorridorRegion& each) {
        return each.stations.guid == region.partOf && settings(each) != settings(region);
    });
}

} // namespace

void becomeWhole(RvcDbCorridor& corridor, uint32_t b, uint32_t r) {
    const CorridorBaseline& baseline = std::as_const(corridor).imp().baselines[b];
    if (!isPart(baseline.regions[r], baseline)) return;
    const uint32_t whole = *corridor.regionIndexFromGuid(b, baseline.regions[r].partOf);
    for (const RangeEnd which : bothEnds)
        if (std::ranges::count(partsBeyond(baseline, baseline.regions[whole], which), r) > 0)
            return partAt(corridor, b, whole, which, r);
}

void separateChangedParts(RvcDbCorridor& corridor, uint32_t b) {
    const CorridorBaseline& baseline = std::as_const(corridor).imp().baselines[b];
    const auto isChanged = [&](uint32_t r) { return isChangedPart(baseline.regions[r], baseline); };
    for (uint32_t r = 0; r < baseline.regions.size(); ++r) {
        if (!isChanged(r)) continue;
        const WriteAccess access(corridor);
        if (!access) return;
        const uint32_t whole = *corridor.regionIndexFromGuid(b, baseline.regions[r].partOf);
        for (const RangeEnd which : bothEnds) {
            // Those behind the nearest changed part go with it. They may differ from that one, too.
            for (std::optional<uint32_t> from = whole; from;) {
                const std::vector<uint32_t> parts = partsBeyond(baseline, baseline.regions[*from], which);
                const auto changed = std::ranges::find_if(parts, isChanged);
                if (changed != parts.end()) partAt(corridor, b, *from, which, *changed);
                from = changed != parts.end() ? std::optional(*changed) : std::nullopt;
            }
        }
    }
}

void endForItself(RvcDbCorridor& corridor, uint32_t b, uint32_t r, RangeEnd which) {
    becomeWhole(corridor, b, r);
    partAt(corridor, b, r, which);
}

void handOver(RvcDbCorridor& corridor, uint32_t b, uint32_t region, uint32_t made) {
    RvcImpCorridor& model = corridor.imp();
    CorridorRegion &first = *model.editRegion(b, region), &second = *model.editRegion(b, made);
    for (const uint32_t part : partsBeyond(model.baselines[b], first, RangeEnd::end)) {
        model.recordSettings(ChangeCode::regionStart, {b, part});
        model.editRegion(b, part)->partOf = second.stations.guid;
    }
    if (const auto& end = endOf(first, RangeEnd::end)) endOf(second, RangeEnd::end) = end;
}
