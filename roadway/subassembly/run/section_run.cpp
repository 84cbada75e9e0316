/*
 * Gives a cross-section what it needs from its surroundings while code draws it: which way offsets
 * run, what a target refers to, from which elevation a point counts and where earlier links end.
 * The constructor settles the direction and the line across the road, on which the level at an
 * offset rests. The search for earlier links climbs from parent to parent up to the baseline.
 */
#include "roadway/subassembly/run/section_run.h"

#include "platform/alignments/alignment.h"
#include "platform/profiles/profile.h"
#include "roadway/roadwaystate/roadway_state.h"

namespace {

// Links without a lowest end mean that the code occurs in the section but stops at other offsets;
// the climb then ends there with no result.
struct LinkEnds {
    bool hasLinks = false;
    std::optional<double> lowest; // of those at the offset
};
LinkEnds linkEndsAt(const RvcSubassemblyData& section, double offset, std::string_view code) {
    LinkEnds ends;
    for (const RvcSubassemblyLinkData& link : section.links()) {
        if (!link.codes.contains(code) || link.pointIndices.empty()) continue;
        ends.hasLinks = true;
        for (const uint32_t index : {link.pointIndices.front(), link.pointIndices.back()}) {
            const auto* point = section.point(index);
            if (point && std::abs(point->y - offset) <= CxGeContext::gTol.equalPoint)
                ends.lowest = std::min(ends.lowest.value_or(point->z), point->z);
        }
    }
    return ends;
}

/// Finds where links with a code end in the subassemblies before this one that hang from the same baseline.
std::optional<double> endOfLinksOnBaseline(const RvcRoadwayStateData& sections, CxDbObjectId last,
                                           const PlanVector& hinge, std::string_view code) {
    std::optional<double> lowest;
    for (const RvcAssemblySAGroup& group : sections.getAssemblyData().findSubassembly(last).baseline->groups)
        for (const RvcAssemblyReferencePair& entry : group.entries) {
            // The groups are walked in order up to this subassembly. Entries with a parent are
            // passed over, since they do not hang from the baseline itself.
            if (entry.subassembly.id() == last) return lowest;
            const auto* section =
                entry.parent.isEmpty() ? sections.getSubassemblyData(entry.subassembly.id()) : nullptr;
            if (!section) continue;
            const LinkEnds ends = linkEndsAt(*section, hinge.x - entry.offset, code);
            // Link elevations count from their own section: an end at -0.4 in one that hangs at
            // 0.1 lies at -0.3 for a hinge at 0.
            const double shift = entry.elevation - hinge.y;
            if (ends.lowest) lowest = std::min(lowest.value_or(*ends.lowest + shift), *ends.lowest + shift);
        }
    return lowest;
}

} // namespace

using Subassembly::CrossSection;

// The side is read through a Run that is still being built, so `direction` has to stay declared
// after `record`; `line` is not set by then.
CrossSection::Run::Run(RvcSubassemblyData& record, const Place& place, const RvcDbRoadwayState* state)
    : record(record),
      state(state),
      place(place),
      direction(CrossSection(*this)[side] == 1 ? -1 : 1) {
    if (const auto alignment = open<RvcDbAlignment>(place.alignment, Access::read))
        line = SectionLine::at(alignment->curve(), place.station, place.road);
}

TesObjectReference CrossSection::Run::object(const Target& target) const {
    constexpr ParamKind kinds[] = {ParamKind::surface, ParamKind::alignment, ParamKind::profile,
                                   ParamKind::offsetTargets, ParamKind::elevationTargets};
    // Target kinds start at 1 and the table keeps their order: offset, 4, picks entry 3.
    const auto found = record.findParam(target.name, kinds[target.kind - 1]);
    if (!found) return {};
    if (const auto* id = found.value->getIf<CxDbObjectId>()) return *id;
    const auto* list = found.value->getIf<std::vector<TesObjectReference>>();
    return list && !list->empty() ? list->front() : TesObjectReference();
}

AlignmentSide CrossSection::Run::sideTowards(int towards) const {
    return direction * towards < 0 ? AlignmentSide::left : AlignmentSide::right;
}

double CrossSection::Run::levelAt(double offset) const {
    const double level = line ? line->stationAt(place.offset + direction * offset) : place.station;
    // Only another station needs the profile: with 4.0 on it here and 4.3 there, an elevation of
    // 10 becomes 10.3.
    if (level == place.station) return place.elevation;
    const auto profile = open<RvcDbVAlignment>(place.profile, Access::read);
    return place.elevation + levelOf(profile.get(), level) - levelOf(profile.get(), place.station);
}

std::optional<double> CrossSection::Run::endOfLinksBefore(std::string_view code) const {
    if (!state) return std::nullopt;
    const RvcRoadwayStateData& sections = state->imp().data;
    const RvcAssemblyData& assembly = sections.getAssemblyData();
    const CxDbObjectId own = state->imp().context.subassemblyId;

    PlanVector hinge; // as the section sees it that is looked at
    CxDbObjectId id = own;
    // The number of records limits the climb, so parents that form a ring cannot keep it going.
    for (size_t steps = sections.records().size(); steps > 0; --steps) {
        const RvcAssemblyReferencePair* entry = assembly.findSubassemblyEntry(id);
        if (!entry) return std::nullopt;
        hinge = hinge + PlanVector{entry->offset, entry->elevation};
        id = entry->parent.id();
        if (id.isNull()) return endOfLinksOnBaseline(sections, own, hinge, code);
        const RvcSubassemblyData* section = sections.getSubassemblyData(id);
        if (!section) return std::nullopt;
        if (const auto* point = section->attachmentPoint(entry->pointIndex, entry->point))
            hinge = hinge + PlanVector{point->y, point->z};
        // Hung without a shift from a point at 3.5, -0.07, the hinge is that point; a link that
        // ends there at -0.47 gives -0.4.
        const LinkEnds ends = linkEndsAt(*section, hinge.x, code);
        if (ends.hasLinks) return ends.lowest ? std::optional(*ends.lowest - hinge.y) : std::nullopt;
    }
    return std::nullopt;
}
