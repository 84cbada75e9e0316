/*
 * Files the settings of a solid export and keeps its tree of baselines, groups, regions,
 * subassemblies and styles in step with the corridor. Each fields method serves reading and
 * writing alike, so the order of its calls is the file format, and version checks fill in what
 * older drawings lack. Entries mean their baselines and regions by index, which a change of the
 * corridor can shift. So resolveEntryGuids has to run while the indices still hold,
 * resolveEntryIndices after the change, and dropStaleEntries after that.
 */
#include "roadway/solids/solid_settings.h"

#include "platform/common/text.h"
#include "platform/framework/registry.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/solid_record.h"

#include <algorithm>

// The codes Top and Pave, in that order, give "Top_Pave".
std::string RvcCorridorSolidStyle::keyOf(const CodeList& codes) { return join(codes.names(), "_"); }

void RvcCorridorSolidStyle::fields(FieldList& file) {
    file.value(solidColor);
    file.value(secondColor);
    file.value(layerMode);
    file.value(layerNameTemplate);
    file.value(layerName);
    file.value(subassemblyName);
    file.value(codesKey);
    file.value(extraText);
    file.value(corridorName);
    file.value(exported);
}

void RvcCorridorSolidSubassemblyEntry::fields(FieldList& file) {
    file.softPointer(subassemblyId);
    // Filed as a plain number, so the values of SolidChoice must not be renumbered.
    file.valueAs<uint32_t>(state);
    file.list(shapeStyles);
    file.list(linkStyles);
}

void RvcCorridorSolidRegionEntry::fields(FieldList& file) {
    file.value(span);
    file.value(regionIndex);
    file.valueAs<uint32_t>(state);
    file.value(rangeMode);
    file.value(color);
    file.value(text);
    file.list(subassemblies);
    // Drawings before 1219 give a null GUID here, which resolveEntryGuids fills in from the index.
    file.valueSince(1219, regionGuid, Guid());
}

void RvcCorridorSolidRegionGroup::fields(FieldList& file) {
    file.value(span);
    file.value(name);
    file.valueAs<uint32_t>(state);
    file.value(spare);
    file.value(color);
    file.value(text);
    file.list(regions);
}

void SolidExportOptions::fields(FieldList& file) {
    file.value(takesShapes);
    file.value(takesLinks);
    file.value(takesNewRegions);
    file.value(shapesAsSolids);
    file.value(plainLoft);
}

void RvcCorridorSolidBaselineEntry::dropOtherKinds() {
    for (RvcCorridorSolidRegionGroup& group : groups)
        for (RvcCorridorSolidRegionEntry& region : group.regions)
            for (RvcCorridorSolidSubassemblyEntry& entry : region.subassemblies) {
                // Only the lists of styles are emptied: the entry and its state stay, even when it
                // has no styles left.
                if (!options.takesShapes) entry.shapeStyles.clear();
                if (!options.takesLinks) entry.linkStyles.clear();
            }
}

void RvcCorridorSolidBaselineEntry::fields(FieldList& file) {
    file.value(baselineIndex);
    file.valueAs<uint32_t>(state);
    file.list(groups);
    file.valueSince(1219, baselineGuid, Guid());
    file.value(along);
    // For older versions the options come from elsewhere: fileKinds sets the kinds, noteOptions
    // the rest.
    if (file.version() >= 1220) file.value(options);
}

/// Whether an entry has styles of a kind. In old drawings that is all that tells whether solids of it are wanted.
static bool hasStyles(const SolidBaselines& baselines,
                      std::vector<RvcCorridorSolidStyle> RvcCorridorSolidSubassemblyEntry::*styles) {
    bool isAnyKnown = false;
    for (const RvcCorridorSolidBaselineEntry& baseline : baselines)
        for (const RvcCorridorSolidRegionGroup& group : baseline.groups)
            for (const RvcCorridorSolidRegionEntry& region : group.regions)
                for (const RvcCorridorSolidSubassemblyEntry& entry : region.subassemblies) {
                    if (!(entry.*styles).empty()) return true;
                    isAnyKnown = true;
                }
    // False only if there are entries and none has such styles. Entries with shape styles alone
    // give true for shapes and false for links; a selection without entries gives true for both.
    return !isAnyKnown;
}

/// Files which kinds exports take as older versions do: once for all baselines.
static void fileKinds(FieldList& file, SolidBaselines& baselines) {
    const auto fileKind = [&](bool SolidExportOptions::*isTaken, auto styles) {
        // Older files have one flag for all baselines, so it is true as soon as one baseline takes
        // the kind. After reading, every baseline gets the same value. The baselines must have
        // been read before.
        bool isAnyTaken = std::ranges::any_of(baselines, [&](const auto& entry) { return entry.options.*isTaken; });
        if (file.version() >= 1219)
            file.value(isAnyTaken);
        else if (file.reading())
            isAnyTaken = hasStyles(baselines, styles);
        for (RvcCorridorSolidBaselineEntry& entry : baselines)
            if (file.reading()) entry.options.*isTaken = isAnyTaken;
    };
    fileKind(&SolidExportOptions::takesShapes, &RvcCorridorSolidSubassemblyEntry::shapeStyles);
    fileKind(&SolidExportOptions::takesLinks, &RvcCorridorSolidSubassemblyEntry::linkStyles);
}

void RvcCorridorSolidSelection::fields(FieldList& file) {
    file.value(defaultStyle);
    file.list(baselines);
    file.value(refreshFlag);
    file.softPointers(extraIds);
    if (file.version() < 1220) fileKinds(file, baselines);
}

// The cutting of sections makes a new object for its switches, so values that fields has read from
// a drawing do not reach it.
RvcCorridorSolidSettings::RvcCorridorSolidSettings() {
    const RegistryKey sections(RegistryKey::Root::user, "TES\\CorridorSection");
    const RegistryKey kernel(RegistryKey::Root::user, "TES\\CorridorSection\\Kgm");
    addLoftedSolids = sections.number("AddLoftedSolidsToDatabase") != 0;
    addSlicedSolids = sections.number("AddSlicedSolidsToDatabase") != 0;
    reportComputationTime = sections.number("ReportComputationTime") != 0;
    recordDebugInfo = sections.number("RecordDebugInfo") != 0;
    debugOutputFilePath = sections.text("DebugOutPutFilePath");
    recordJournalForLoft = kernel.number("RecordJournalForLoft") != 0;
    recordJournalForSlice = kernel.number("RecordJournalForSlice") != 0;
    journalDir = kernel.text("JournalDir", "C:\\Temp\\");
}

void RvcCorridorSolidSettings::noteOptions() {
    for (RvcCorridorSolidBaselineEntry& entry : selection.baselines) {
        // Entries take up new regions when the flag is 0, not when it is set.
        entry.options.takesNewRegions = selection.refreshFlag == 0;
        entry.options.shapesAsSolids = shapesAsSolids;
        entry.options.plainLoft = plainLoft;
    }
}

void RvcCorridorSolidSettings::fields(FieldList& file) {
    // Where a user keeps what the program tells of its work is nobody else's business: a file has no such paths, and
    // those in old ones count for nothing.
    const auto privatePath = [&](std::string& path) {
        // Stands in for the path in files: an empty text is written to keep the order of values,
        // and a text that is read ends here, so the path stays as it was. Other kinds of filers
        // carry the path itself.
        std::string none;
        file.value(file.kind() == FilerKind::file ? none : path);
    };
    file.value(relationFlag);
    file.value(addLoftedSolids);
    file.value(addSlicedSolids);
    file.value(reportComputationTime);
    file.value(spareFlag);
    file.value(recordDebugInfo);
    privatePath(debugOutputFilePath);
    file.value(recordJournalForLoft);
    file.value(recordJournalForSlice);
    privatePath(journalDir);
    file.value(shapesAsSolids);
    file.value(plainLoft);
    file.value(selection);
    // Has to come last, as it copies the two flags and the refresh flag of the selection that were
    // read just above.
    if (file.reading() && file.version() < 1220) noteOptions();
}

void pruneUnselectedEntries(SolidBaselines& baselines) {
    const auto dropUnselected = [](auto& entries) {
        std::erase_if(entries, [](const auto& entry) { return entry.state == SolidChoice::none; });
    };
    const auto isLeftOut = [](const RvcCorridorSolidStyle& style) { return !style.exported; };
    dropUnselected(baselines);
    for (auto& baseline : baselines) {
        dropUnselected(baseline.groups);
        for (auto& group : baseline.groups) {
            dropUnselected(group.regions);
            for (auto& region : group.regions) {
                dropUnselected(region.subassemblies);
                // The sum makes both removals run; with a logical "or", link styles would stay
                // whenever a shape style was removed. The state of the baseline is left alone, but
                // allEntriesFullySelected sees the change in the group.
                for (auto& subassembly : region.subassemblies) {
                    // A narrowed region does not take up again what is left out here.
                    if (std::erase_if(subassembly.shapeStyles, isLeftOut) +
                        std::erase_if(subassembly.linkStyles, isLeftOut))
                        region.state = group.state = SolidChoice::part;
                }
            }
        }
    }
}

void dropStaleEntries(SolidBaselines& baselines, const RvcDbCorridor& corridor) {
    for (auto& baseline : baselines) {
        // Where the corridor gives no count, 0 makes every region of the entry stale. With 3
        // regions, index 2 stays and index 3 goes, which is what resolveEntryIndices gives to a
        // region that is gone.
        const uint32_t count = corridor.regionCount(baseline.baselineIndex).value_or(0);
        for (auto& group : baseline.groups)
            std::erase_if(group.regions, [&](const auto& region) { return region.regionIndex >= count; });
        std::erase_if(baseline.groups, [](const auto& group) { return group.regions.empty(); });
    }
    std::erase_if(baselines, [&](const auto& baseline) {
        // An entry without groups may still wait for new regions, but only while its baseline
        // exists.
        const bool mayGetRegions =
            baseline.options.takesNewRegions && baseline.baselineIndex < corridor.baselineCount();
        return baseline.groups.empty() && !mayGetRegions;
    });
}

void resolveEntryGuids(SolidBaselines& baselines, const RvcDbCorridor& corridor) {
    for (auto& baseline : baselines) {
        // If the corridor knows no GUID for the index, it stays null and a later call tries again.
        if (baseline.baselineGuid.isNull())
            baseline.baselineGuid = corridor.getBaselineGuid(baseline.baselineIndex).value_or(Guid());
        for (auto& group : baseline.groups)
            for (auto& region : group.regions)
                if (region.regionGuid.isNull())
                    region.regionGuid =
                        corridor.getRegionGuid(baseline.baselineIndex, region.regionIndex).value_or(Guid());
    }
}

void resolveEntryIndices(SolidBaselines& baselines, const RvcDbCorridor& corridor) {
    const RegionPlaces places = regionPlaces(corridor);
    for (auto& baseline : baselines) {
        if (baseline.baselineGuid.isNull()) continue; // not known yet
        const auto index = corridor.baselineIndexFromGuid(baseline.baselineGuid);
        // A baseline that is gone gets the count as its index, one past the last. Its regions keep
        // theirs.
        baseline.baselineIndex = index.value_or(corridor.baselineCount());
        if (!index) continue;
        for (auto& group : baseline.groups)
            for (auto& region : group.regions) {
                // Regions need their GUIDs by now: one that is not found among the places counts
                // as gone.
                const auto place = places.find(region.regionGuid);
                region.regionIndex =
                    place == places.end() ? corridor.regionCount(*index).value_or(0) : place->second.second;
            }
    }
}

// True for an empty list. It looks at baselines and groups, not into the regions, so whoever
// narrows a region must also mark its group, as pruneUnselectedEntries does.
bool allEntriesFullySelected(std::span<const RvcCorridorSolidBaselineEntry> baselines) {
    const auto isFull = [](const auto& entry) { return entry.state == SolidChoice::full; };
    return std::ranges::all_of(baselines, [&](const auto& baseline) {
        return isFull(baseline) && std::ranges::all_of(baseline.groups, isFull);
    });
}
