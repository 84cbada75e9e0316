#include "roadway/solids/solid_export.h"

#include "roadway/common/events.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/solid_properties.h"

#include <algorithm>

RvcCorridorSolidExportRequest::RvcCorridorSolidExportRequest(CxDbObjectId corridor) : corridorId(corridor) {
    settings.addLoftedSolids = settings.shapesAsSolids = true;
    RvcCorridorSolidStyle& style = settings.selection.defaultStyle;
    style.layerName = "0";
    const auto opened = open<RvcDbCorridor>(corridor, Access::read);
    if (!opened) return;
    style.corridorName = opened->name();
    for (uint32_t i = 0; i < opened->baselineCount(); ++i)
        selectedEntry(i);
}

RvcCorridorSolidBaselineEntry& RvcCorridorSolidExportRequest::selectedEntry(uint32_t baseline) {
    SolidBaselines& entries = settings.selection.baselines;
    const auto known = std::ranges::find(entries, baseline, &RvcCorridorSolidBaselineEntry::baselineIndex);
    if (known != entries.end()) return *known;
    RvcCorridorSolidBaselineEntry& entry = entries.emplace_back();
    entry.baselineIndex = baseline;
    entry.state = SolidChoice::none;
    return entry;
}

const RvcCorridorSolidBaselineEntry* RvcCorridorSolidExportRequest::fullBaselineEntry(uint32_t baseline) {
    if (const auto known = fullEntries_.find(baseline); known != fullEntries_.end()) return &known->second;
    const auto corridor = open<RvcDbCorridor>(corridorId, Access::read);
    if (!corridor || baseline >= corridor->baselineCount()) return nullptr;
    return &fullEntries_.emplace(baseline, buildBaselineEntry(*corridor, baseline, settings.selection.defaultStyle))
                .first->second;
}

void RvcCorridorSolidExportRequest::selectAll(const SolidFilter& filter) {
    const auto corridor = open<RvcDbCorridor>(corridorId, Access::read);
    for (uint32_t i = 0; corridor && i < corridor->baselineCount(); ++i)
        selectBaseline(i, filter);
}

bool RvcCorridorSolidExportRequest::selectBaseline(uint32_t baseline, const SolidFilter& filter) {
    const RvcCorridorSolidBaselineEntry* full = fullBaselineEntry(baseline);
    if (!full) return false;
    RvcCorridorSolidBaselineEntry& entry = selectedEntry(baseline);
    const bool isWhole =
        !filter.span && filter.subassembly.isNull() && filter.required.empty() && filter.excluded.empty();
    if (isWhole) {
        entry = *full;
        return true;
    }
    entry.groups.clear();
    entry.state = SolidChoice::none;
    for (uint32_t group = 0; group < full->groups.size(); ++group)
        selectGroup(baseline, group, filter);
    return entry.state != SolidChoice::none;
}

namespace {

/// Leaves in a region what the filter admits. Tells whether anything is left.
bool narrow(RvcCorridorSolidRegionEntry& region, const SolidFilter& filter) {
    const auto holds = [](const RvcCorridorSolidStyle& style, const std::string& code) {
        return !code.empty() && style.codesKey.find(code) != std::string::npos;
    };
    const auto isLeftOut = [&](const RvcCorridorSolidStyle& style) {
        return std::ranges::any_of(filter.required,
                                   [&](const auto& code) { return !code.empty() && !holds(style, code); }) ||
               std::ranges::any_of(filter.excluded, [&](const auto& code) { return holds(style, code); });
    };
    std::erase_if(region.subassemblies, [&](RvcCorridorSolidSubassemblyEntry& entry) {
        if (!filter.subassembly.isNull() && entry.subassemblyId != filter.subassembly) return true;
        std::erase_if(entry.shapeStyles, isLeftOut);
        std::erase_if(entry.linkStyles, isLeftOut);
        return entry.shapeStyles.empty() && entry.linkStyles.empty();
    });
    if (!filter.span) return !region.subassemblies.empty();
    region.rangeMode = RvcCorridorSolidRegionEntry::ownRange;
    region.span = {std::max(region.span.start, filter.span->start), std::min(region.span.end, filter.span->end)};
    return !region.subassemblies.empty() && region.span.start < region.span.end;
}

} // namespace

bool RvcCorridorSolidExportRequest::selectGroup(uint32_t baseline, uint32_t group, const SolidFilter& filter) {
    const RvcCorridorSolidBaselineEntry* full = fullBaselineEntry(baseline);
    if (!full || group >= full->groups.size()) return false;
    RvcCorridorSolidRegionGroup added = full->groups[group];
    RvcCorridorSolidRegionEntry& region = added.regions.front();
    const bool hasFilter = !filter.subassembly.isNull() || !filter.required.empty() || !filter.excluded.empty();
    if ((hasFilter || filter.span) && !narrow(region, filter)) return false;
    if (hasFilter) region.state = added.state = SolidChoice::part; // nothing comes back at a change of the corridor
    RvcCorridorSolidBaselineEntry& entry = selectedEntry(baseline);
    if (!hasFilter && !filter.span)
        std::erase_if(entry.groups, [&](const RvcCorridorSolidRegionGroup& each) {
            return each.regions.empty() || each.regions.front().regionIndex == region.regionIndex;
        });
    entry.state = SolidChoice::part;
    entry.groups.push_back(std::move(added));
    return true;
}

namespace {

template <class Visit> void forEachSelected(RvcCorridorSolidExportRequest& request, Visit visit) {
    for (auto& baseline : request.settings.selection.baselines)
        for (auto& group : baseline.groups)
            for (auto& region : group.regions)
                forEachStyle(region, visit);
}

} // namespace

void RvcCorridorSolidExportRequest::useNamedLayer(const std::string& layer) {
    forEachSelected(*this, [&](ElementKind, RvcCorridorSolidStyle& style) {
        style.layerMode = RvcCorridorSolidStyle::named;
        style.layerName = layer;
    });
}

void RvcCorridorSolidExportRequest::useLayerTemplate(const std::string& layerTemplate) {
    forEachSelected(*this, [&](ElementKind, RvcCorridorSolidStyle& style) {
        style.layerMode = RvcCorridorSolidStyle::fromTemplate;
        style.layerNameTemplate = layerTemplate;
    });
}

CxDbObjectIdArray exportSolids(RvcCorridorSolidExportRequest& request, CxDbDatabase* drawing) {
    request.results.clear();
    const auto corridor = open<RvcDbCorridor>(request.corridorId, Access::read);
    if (!corridor) return {};
    if (!drawing) drawing = corridor->database();
    request.settings.noteOptions();
    SolidBaselines& baselines = request.settings.selection.baselines;
    for (RvcCorridorSolidBaselineEntry& entry : baselines) {
        entry.options.takesShapes = request.exportShapes;
        entry.options.takesLinks = request.exportLinks;
        entry.dropOtherKinds();
    }
    pruneUnselectedEntries(baselines);
    dropStaleEntries(baselines, *corridor);
    resolveEntryGuids(baselines, *corridor);
    const std::string layerTemplate = solidLayerTemplate(*corridor);
    forEachSelected(request, [&](ElementKind, RvcCorridorSolidStyle& style) {
        if (style.layerNameTemplate.empty()) style.layerNameTemplate = layerTemplate;
    });
    CxDbObjectIdArray entities;
    GeneratedSolids generated = generateSolids(*corridor, baselines);
    for (const std::string& problem : generated.problems)
        postEvent(rebuildEvent(RvcEvent::warning, problem), drawing);
    for (GeneratedSolid& solid : generated.solids) {
        if (!solid.addTo(*drawing)) continue;
        entities.push_back(solid.record.solidId);
        request.results.push_back(std::move(solid.record));
    }
    applyCorridorSolidProperties(*corridor, request.results, *drawing);
    return entities;
}
