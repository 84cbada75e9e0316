// What of a corridor becomes solids in the drawing, and how these look.
#pragma once

#include "platform/host/db/entity.h"
#include "roadway/common/station_range.h"
#include "roadway/corridor/model/corridor_follower.h"
#include "roadway/sections/elements.h"

#include <span>
#include <string>
#include <vector>

class RvcDbCorridor;

/// The shapes, or the free links, of one subassembly that carry the same codes.
struct RvcCorridorSolidStyle {
    enum LayerMode : uint32_t { fromTemplate = 0, named = 1 };

    CxCmColor solidColor;
    CxCmColor secondColor; // of a layer that is made for the solid
    uint32_t layerMode = fromTemplate;
    std::string layerNameTemplate, layerName;
    std::string subassemblyName;
    std::string codesKey;  // the codes, joined by "_"
    std::string extraText; // the side of the subassembly
    std::string corridorName;
    bool exported = true;

    static std::string keyOf(const CodeList& codes);
    bool operator==(const RvcCorridorSolidStyle&) const = default;
    void fields(FieldList& file);
};

/// How much of an entry is selected. Only entries that are full as a whole take up what comes new to their corridor.
enum class SolidChoice : uint32_t { none = 0, part = 1, full = 2 };

struct RvcCorridorSolidSubassemblyEntry {
    CxDbObjectId subassemblyId;
    std::vector<RvcCorridorSolidStyle> shapeStyles, linkStyles;
    SolidChoice state = SolidChoice::full;

    void fields(FieldList& file);
};

struct RvcCorridorSolidRegionEntry {
    enum RangeMode : uint32_t { wholeRegion = 0, ownRange = 1, alsoWholeRegion = 3 };

    StationSpan span;
    uint32_t regionIndex = 0;
    Guid regionGuid; // null after reading an old drawing, until `resolveEntryGuids`
    std::vector<RvcCorridorSolidSubassemblyEntry> subassemblies;
    SolidChoice state = SolidChoice::full;
    uint32_t rangeMode = wholeRegion;
    CxCmColor color;
    std::string text;

    bool followsRegion() const { return rangeMode == wholeRegion || rangeMode == alsoWholeRegion; }
    void fields(FieldList& file);
};

/// How an export was asked for. Solids that come later are made in the same way.
struct SolidExportOptions {
    bool takesShapes = true, takesLinks = true;
    bool takesNewRegions = false; // and new baselines
    bool shapesAsSolids = false;  // else all become bodies
    bool plainLoft = false;       // without holes

    void fields(FieldList& file);
};

/// A group of regions. Those that are made here have one region each; drawings may hold more.
struct RvcCorridorSolidRegionGroup {
    StationSpan span; // the whole region, also when only a part of it is selected
    std::string name;
    std::vector<RvcCorridorSolidRegionEntry> regions;
    SolidChoice state = SolidChoice::full;
    uint32_t spare = 0;
    CxCmColor color;
    std::string text;

    void fields(FieldList& file);
};

/// What one export takes of a baseline.
struct RvcCorridorSolidBaselineEntry {
    uint32_t baselineIndex = 0;
    Guid baselineGuid; // null as long as the GUID of a region
    std::vector<RvcCorridorSolidRegionGroup> groups;
    SolidChoice state = SolidChoice::full;
    CountedLine along; // of all stations in the groups
    SolidExportOptions options;

    /// Removes the styles of kinds that the export does not take.
    void dropOtherKinds();
    void fields(FieldList& file);
};

struct RvcCorridorSolidSelection {
    std::vector<RvcCorridorSolidBaselineEntry> baselines;
    RvcCorridorSolidStyle defaultStyle; // what new entries begin with
    uint32_t refreshFlag = 1;           // 0: baselines that are selected in full take up what comes new
    std::vector<CxDbObjectId> extraIds; // kept for others

    void fields(FieldList& file);
};

/// How solids are made. The switches in front are for looking for faults: those of the user's registry count, not what
/// a drawing keeps of them.
struct RvcCorridorSolidSettings {
    RvcCorridorSolidSettings();

    bool relationFlag = false;             // kept for others
    bool addLoftedSolids, addSlicedSolids; // what sections are cut from, and the cuts, go into the drawing too
    bool reportComputationTime;            // kept for others
    bool spareFlag = true;                 // kept for others
    bool recordDebugInfo;                  // what cannot be made is written to the file
    std::string debugOutputFilePath;
    bool recordJournalForLoft, recordJournalForSlice;
    std::string journalDir;                         // gets what the solid kernel is asked to do
    bool shapesAsSolids = false, plainLoft = false; // see SolidExportOptions
    RvcCorridorSolidSelection selection;

    /// Notes in all selected baselines how this export was asked for, but for the kinds that it takes.
    void noteOptions();

    void fields(FieldList& file);
};

using SolidBaselines = std::vector<RvcCorridorSolidBaselineEntry>;
/// Whether all baselines and all their regions are selected in full.
bool allEntriesFullySelected(std::span<const RvcCorridorSolidBaselineEntry> baselines);

/// Removes entries that are not selected, and styles that are not exported.
void pruneUnselectedEntries(SolidBaselines& baselines);
/// Removes the entries of what the corridor has no more.
void dropStaleEntries(SolidBaselines& baselines, const RvcDbCorridor& corridor);
/// Notes by their GUIDs which baselines and regions the entries mean. Those that are known already stay.
void resolveEntryGuids(SolidBaselines& baselines, const RvcDbCorridor& corridor);
/// Finds the baselines and regions of entries again after a change. What is gone gets a place that none has.
void resolveEntryIndices(SolidBaselines& baselines, const RvcDbCorridor& corridor);

/// Calls with every style of a region entry.
template <class Visit> void forEachStyle(RvcCorridorSolidRegionEntry& region, Visit&& visit) {
    for (RvcCorridorSolidSubassemblyEntry& subassembly : region.subassemblies)
        for (const ElementKind kind : {ElementKind::shape, ElementKind::link})
            for (auto& style : kind == ElementKind::shape ? subassembly.shapeStyles : subassembly.linkStyles)
                visit(kind, style);
}
