#include "roadway/roadwaystate/sections_in_assembly.h"

#include <algorithm>

std::vector<SectionInAssembly> sectionsInAssembly(const RvcRoadwayStateData& result, std::string_view baseline,
                                                  bool includeOffsetBaselines) {
    std::vector<SectionInAssembly> sections;
    const RvcAssemblyBaseline* found = result.getAssemblyData().findBaseline(baseline);
    if (!found) return sections;
    sections.reserve(result.records().size());
    const auto shiftOf = [&](const RvcAssemblyReferencePair& entry) -> std::optional<CxGeVector3d> {
        const auto parent = std::ranges::find(sections, entry.parent.id(), &SectionInAssembly::subassembly);
        if (parent == sections.end()) return result.subassemblyShift(entry.subassembly.id(), includeOffsetBaselines);
        const auto* point = parent->data->attachmentPoint(entry.pointIndex, entry.point);
        const CxGeVector3d hook = point ? CxGeVector3d{0, point->y, point->z} : CxGeVector3d();
        return parent->shift + hook + CxGeVector3d{0, entry.offset, entry.elevation};
    };
    for (const RvcAssemblySAGroup& group : found->groups)
        for (const RvcAssemblyReferencePair& entry : group.entries) {
            const RvcSubassemblyData* data = result.getSubassemblyData(entry.subassembly.id());
            if (!data) continue;
            if (const auto shift = shiftOf(entry)) sections.push_back({entry.subassembly.id(), data, *shift});
        }
    return sections;
}
